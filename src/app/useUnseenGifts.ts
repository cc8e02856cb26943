import { useEffect } from 'react';
import { appEvents } from '@/core/events';
import { tellOfUnseenGifts } from '@/messaging/unseenGifts';
import { rootNavigationRef } from '@/navigation/navigate';
import { onReturn } from '@/platform/appState/onReturn';
import { useAccountId } from '@/session/useAccountId';
import { delay } from '@/tools/withTimeout';

/** The service may learn only a moment after the user that a bank has paid. */
const AGAIN_MS = 15_000;

/** Screens that tell by themselves how a payment goes. */
const TELLING = ['PaymentWebView', 'GiftSuccess'];

/** Tells at the start, and on the way back from a bank, of a gift whose payment went through with its page closed. */
export function useUnseenGifts(canBeShown: boolean): void {
  const accountId = useAccountId();
  useEffect(() => {
    if (!canBeShown || accountId === undefined) return;
    let latest = 0;
    const ask = async () => {
      const mine = ++latest;
      for (const pause of [0, AGAIN_MS]) {
        await delay(pause);
        if (mine !== latest || isTold() || !(await tellOfUnseenGifts())) return;
      }
    };
    void ask();
    const stops = [appEvents.on('YooKassaReturn', ask), onReturn(ask)];
    return () => {
      latest = -1;
      stops.forEach((stop) => stop());
    };
  }, [canBeShown, accountId]);
}

function isTold(): boolean {
  const state = rootNavigationRef.isReady() ? rootNavigationRef.getRootState() : undefined;
  return state?.routes.some(({ name }) => TELLING.includes(name)) ?? false;
}
