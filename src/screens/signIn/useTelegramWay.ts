import { useRef, useState } from 'react';
import { storage } from '@/core/storage';
import { useAuth } from '@/session/useAuth';

/**
 * Signs in with Telegram, or adds it to the present account. The user may take minutes to confirm, or close the
 * bot and press again: the newest attempt has the word.
 */
export function useTelegramWay(isBinding: boolean, onSignedIn?: () => void) {
  const { startTelegramLinking } = useAuth();
  const newest = useRef(0);
  const [busy, setBusy] = useState(false);
  const [errorKey, setErrorKey] = useState<string | null>(null);

  const start = async () => {
    const attempt = ++newest.current;
    const isCurrent = storage.sameSession();
    setBusy(true);
    setErrorKey(null);
    const succeeded = await startTelegramLinking(isBinding ? 'link' : 'login');
    // An earlier attempt that was confirmed after all ends the wait of the later one, too.
    if (!succeeded && attempt !== newest.current) return;
    newest.current += 1;
    setBusy(false);
    // What was linked shows here; after a sign-in there is nothing left to do.
    if (succeeded && !isBinding) onSignedIn?.();
    // Another sign-in came first: there is nothing left to confirm.
    if (succeeded || !isCurrent()) return;
    setErrorKey(isBinding ? 'auth.telegramNotConfirmed' : 'auth.telegramOpenFailed');
  };
  return { busy, errorKey, setErrorKey, start: () => void start() };
}
