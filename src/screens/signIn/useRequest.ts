import { useRef, useState } from 'react';
import { Keyboard } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';

export interface RequestNotice {
  text: string;
  type: 'error' | 'info';
}

type RequestKind = 'email' | 'telegram' | 'guest' | 'apple';

/**
 * One request of a sign-in screen at a time, and what came of it. Only the wait for Telegram, which can take
 * two minutes, gives way to another one, be it for Telegram again.
 */
export function useRequest() {
  const { t } = useTranslation();
  const running = useRef<{ kind: RequestKind } | null>(null);
  const [busy, setBusy] = useState<RequestKind | null>(null);
  const [notice, setNotice] = useState<RequestNotice | null>(null);

  const run = async (kind: RequestKind, work: () => Promise<RequestNotice | null>) => {
    const before = running.current?.kind;
    if (before && before !== 'telegram') return;
    const request = { kind };
    running.current = request;
    // Without the focus, the next tap selects the whole code.
    Keyboard.dismiss();
    setBusy(kind);
    setNotice(null);
    const outcome = await work().catch((): RequestNotice => ({
      type: 'error',
      text: t('common.networkError'),
    }));
    if (running.current !== request) return;
    running.current = null;
    setBusy(null);
    setNotice(outcome);
  };

  return {
    busy,
    /** Whether another request is in the way of this one. */
    isBlocked: (kind?: RequestKind) => busy !== null && busy !== 'telegram' && busy !== kind,
    notice,
    run,
    say: setNotice,
    hideNotice: () => setNotice(null),
  };
}
