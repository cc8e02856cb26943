import { useEffect } from 'react';
import { tellOfUnseenGifts } from '@/messaging/unseenGifts';
import { useAccountId } from '@/session/useAccountId';
import { askAfterBank } from './askAfterBank';

/** Tells at the start, and on the way back from a bank, of a gift whose payment went through with its page closed. */
export function useUnseenGifts(canBeShown: boolean): void {
  const accountId = useAccountId();
  useEffect(() => {
    if (!canBeShown || accountId === undefined) return;
    return askAfterBank(tellOfUnseenGifts, ['PaymentWebView', 'GiftSuccess']);
  }, [canBeShown, accountId]);
}
