import { useEffect, useRef } from 'react';
import { isAppStoreBuild } from '@/core/paymentPolicy';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { navigateRoot, rootNavigationRef } from '@/navigation/navigate';
import { isRouteAvailable } from '@/navigation/routes';

const DELAY_MS = 700;

interface GiftOwner {
  isSignedIn: boolean;
  isDeviceLimited: boolean;
  userRole: string;
  userId: string | number | undefined;
}

/** Offers a gift code that came by a link before anybody could redeem it; once until the next sign-out. */
export function usePendingGift({ isSignedIn, isDeviceLimited, userRole, userId }: GiftOwner): void {
  const wasOffered = useRef(false);
  useEffect(() => {
    if (isAppStoreBuild || !isRouteAvailable('GiftRedeem')) return;
    if (!isSignedIn) {
      wasOffered.current = false;
      return;
    }
    if (isDeviceLimited) return;
    let isCurrent = true;
    const offer = async () => {
      const token = await storage.getString(APP_STORAGE_KEYS.pendingGiftCode).catch(() => null);
      if (!isCurrent || !token || wasOffered.current || !rootNavigationRef.isReady()) return;
      const shown = rootNavigationRef.getCurrentRoute()?.name;
      if (shown === 'GiftRedeem' || shown === 'AccountAccess') return;
      wasOffered.current = true;
      navigateRoot('GiftRedeem', { token });
    };
    const timer = setTimeout(() => void offer(), DELAY_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [isSignedIn, isDeviceLimited, userRole, userId]);
}
