import { useEffect, useRef } from 'react';
import { useStorePaymentPolicy } from '@/queries/useStorePaymentPolicy';
import { useGrowthOffersQuery } from '@/queries/account';

const LONG_STREAK_DAYS = 7;

/** A connection and a long streak earn offers: they are fetched ahead, for the screens that show them. */
export function useGrowthOffersRefresh(isReady: boolean, isConnected: boolean, streakDays: number): void {
  const { canUseYooKassa } = useStorePaymentPolicy();
  const { refetch } = useGrowthOffersQuery(isReady && canUseYooKassa);
  useEffect(() => {
    if (isReady && canUseYooKassa && streakDays >= LONG_STREAK_DAYS) void refetch();
  }, [isReady, canUseYooKassa, streakDays, refetch]);

  const isRefreshed = useRef(false);
  useEffect(() => {
    if (!isConnected) isRefreshed.current = false;
    else if (canUseYooKassa && !isRefreshed.current) {
      isRefreshed.current = true;
      void refetch();
    }
  }, [isConnected, canUseYooKassa, refetch]);
}
