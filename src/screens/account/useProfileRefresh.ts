/*
 * Refreshes the subscription and the device list when the screen gains focus or the user pulls,
 * and keeps a device count for display. The count starts from the number stated in the
 * subscription and is replaced by the length of the list once that arrives. A time kept outside
 * the hook spares repeated reads on focus, while a pull ignores it.
 */
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { apiService } from '@/api/apiService';
import type { Subscription, User } from '@/core/records';
import { storage } from '@/core/storage';
import { useAuth } from '@/session/useAuth';
import { afterInteractions } from '@/tools/afterInteractions';
import { isWithinLast } from '@/tools/dates';

const REFRESH_PERIOD_MS = 30_000;
const FOCUS_DELAY_MS = 120;

/** Kept while the application runs, whatever is shown; another session or account starts anew. */
let lastRefresh = { session: '', at: 0 };

/** Reads the account anew when the screen comes to the front, and counts its devices. */
export function useProfileRefresh(accountId: User['id'] | undefined, subscription: Subscription | null) {
  const { refreshSubscription } = useAuth();
  const [isRefreshing, setRefreshing] = useState(false);

  const stated = subscription?.devicesUsed ?? subscription?.deviceCount;
  const [devices, setDevices] = useState({ accountId, stated, count: stated });
  // Adjusts the state during rendering, so an old account's count isn't shown. The condition keeps
  // this from looping. With 2 stated and 3 listed, 3 stays until the stated number changes.
  if (devices.accountId !== accountId || devices.stated !== stated) {
    const known = devices.accountId === accountId ? devices.count : undefined;
    setDevices({ accountId, stated, count: stated ?? known });
  }

  const refresh = useCallback(
    async (force: boolean) => {
      const isCurrent = storage.sameSession();
      const session = `${storage.getSessionEpoch()} ${accountId}`;
      // Coming back after 10 seconds reads nothing; after 40 it reads again.
      const isRecent = lastRefresh.session === session && isWithinLast(REFRESH_PERIOD_MS, lastRefresh.at);
      if (isRecent && !force) return;
      const [list] = await Promise.all([apiService.getDevices(), refreshSubscription({ force })]);
      // An answer for an ended session must touch neither the time nor the count.
      if (!isCurrent()) return;
      lastRefresh = { session, at: Date.now() };
      if (!list.success) return;
      // The account may have changed during the request, and its count must not be overwritten.
      setDevices((known) => (known.accountId === accountId ? { ...known, count: list.data.length } : known));
    },
    [accountId, refreshSubscription],
  );

  useFocusEffect(
    useCallback(() => {
      const work = afterInteractions(() => void refresh(false), FOCUS_DELAY_MS);
      return () => work.cancel();
    }, [refresh]),
  );

  return {
    deviceCount: devices.count,
    isRefreshing,
    async pullToRefresh() {
      setRefreshing(true);
      await refresh(true);
      setRefreshing(false);
    },
  };
}
