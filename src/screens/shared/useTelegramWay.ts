import { useNavigation } from '@react-navigation/native';
import { useRef, useState } from 'react';
import { forgetAwaitedSignIn } from '@/core/awaitedSignIn';
import { storage } from '@/core/storage';
import type { TextKey } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import { leaveGuestAccount } from '@/navigation/leaveGuestAccount';
import { showAlert } from '@/platform/alerts';
import { useAuth } from '@/session/useAuth';

/**
 * Signs in with Telegram, or adds it to the present account. The user may take minutes to confirm, or close the
 * bot and press again: the newest attempt has the word.
 */
export function useTelegramWay(isBinding: boolean, onDone?: () => void, onOpen?: (link: string) => void) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { startTelegramLinking } = useAuth();
  const newest = useRef(0);
  const [busy, setBusy] = useState(false);
  const [errorKey, setErrorKey] = useState<TextKey | null>(null);

  const offerSignIn = () => {
    const openSignIn = () => navigation.navigate('AccountAccess', { intent: 'login' });
    showAlert(t('auth.telegramTakenTitle'), t('auth.telegramTaken'), [
      { text: t('common.cancel'), style: 'cancel' },
      { text: t('auth.signIn'), onPress: () => void leaveGuestAccount(openSignIn) },
    ]);
  };

  const start = async (awaited?: string) => {
    const attempt = ++newest.current;
    const isCurrent = storage.sameSession();
    setBusy(true);
    setErrorKey(null);
    let isTaken = false;
    const onTaken = () => {
      isTaken = true;
    };
    const mode = isBinding ? 'link' : 'login';
    const succeeded = await startTelegramLinking(mode, { onTaken, onOpen, awaited });
    // An earlier attempt that was confirmed after all ends the wait of the later one, too.
    if (!succeeded && attempt !== newest.current) return;
    newest.current += 1;
    setBusy(false);
    if (succeeded) onDone?.();
    // Another sign-in came first: there is nothing left to confirm.
    if (succeeded || !isCurrent()) return;
    if (isTaken) {
      void forgetAwaitedSignIn();
      return offerSignIn();
    }
    setErrorKey(isBinding ? 'auth.telegramNotConfirmed' : 'auth.telegramOpenFailed');
  };
  return { busy, errorKey, setErrorKey, start: () => void start(), goOn: (link: string) => void start(link) };
}
