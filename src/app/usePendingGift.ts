/*
 * Waits a little after sign-in, reads the stored gift code and opens the redeeming screen with it.
 * A ref holds the session epoch of the last offer, so later runs of the effect in the same session
 * offer nothing.
 */
import { useEffect, useRef } from 'react';
import { isAppStoreBuild } from '@/core/paymentPolicy';
import { readPendingGiftCode } from '@/core/pendingGift';
import { storage } from '@/core/storage';
import { navigateRoot, rootNavigationRef } from '@/navigation/navigate';

const DELAY_MS = 700;

interface GiftOwner {
  isSignedIn: boolean;
  isDeviceLimited: boolean;
  userRole: string;
  userId: string | number | undefined;
}

/** Offers a gift code that came before it could be redeemed; once for each sign-in. */
export function usePendingGift({ isSignedIn, isDeviceLimited, userRole, userId }: GiftOwner): void {
  /** One account may follow another without a sign-out between them. */
  const offeredIn = useRef<number>(undefined);
  useEffect(() => {
    if (isAppStoreBuild || !isSignedIn || isDeviceLimited) return;
    let isCurrent = true;
    const offer = async () => {
      const token = await readPendingGiftCode().catch(() => null);
      const session = storage.getSessionEpoch();
      // The read may end after the effect was cleaned up, when clearing the timer no longer helps;
      // isCurrent stops it here.
      if (!isCurrent || !token || offeredIn.current === session || !rootNavigationRef.isReady()) return;
      const shown = rootNavigationRef.getCurrentRoute()?.name;
      // Leaves before the session is marked, so a later run of the effect can still offer the
      // code.
      if (shown === 'GiftRedeem' || shown === 'AccountAccess') return;
      offeredIn.current = session;
      navigateRoot('GiftRedeem', { token });
    };
    const timer = setTimeout(() => void offer(), DELAY_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [isSignedIn, isDeviceLimited, userRole, userId]);
}
