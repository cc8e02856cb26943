import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { apiService } from '@/api/apiService';
import { storage } from '@/core/storage';
import { useAuth } from '@/session/useAuth';
import { afterInteractions } from '@/tools/afterInteractions';

const REFRESH_PERIOD_MS = 30_000;
const FOCUS_DELAY_MS = 120;

/** Kept while the application runs, whatever is shown; another session starts anew. */
let lastRefresh = { epoch: -1, at: 0 };

/** Reads the account anew when the screen comes to the front, and counts its devices. */
export function useProfileRefresh() {
  const { user, subscription, refreshSubscription } = useAuth();
  const [isRefreshing, setRefreshing] = useState(false);

  const accountId = user?.id;
  const stated = subscription?.devicesUsed ?? subscription?.deviceCount;
  const [devices, setDevices] = useState({ accountId, stated, count: stated });
  if (devices.accountId !== accountId || devices.stated !== stated) {
    const known = devices.accountId === accountId ? devices.count : undefined;
    setDevices({ accountId, stated, count: stated ?? known });
  }

  const refresh = useCallback(
    async (force: boolean) => {
      const epoch = storage.getSessionEpoch();
      const isRecent = lastRefresh.epoch === epoch && Date.now() - lastRefresh.at < REFRESH_PERIOD_MS;
      if (isRecent && !force) return;
      const [list] = await Promise.all([apiService.getDevices(), refreshSubscription({ force })]);
      if (storage.getSessionEpoch() !== epoch) return;
      lastRefresh = { epoch, at: Date.now() };
      if (list.success) setDevices((known) => ({ ...known, count: list.data.length }));
    },
    [refreshSubscription],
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
