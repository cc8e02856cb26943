import { useEffect, useEffectEvent } from 'react';
import { appState } from '@/platform/appState';

/** Asks again whenever the application comes back to the front. */
export function useForegroundRefetch(refetch: () => Promise<unknown>, enabled = true): void {
  const ask = useEffectEvent(refetch);
  useEffect(() => {
    if (!enabled) return;
    return appState.subscribe((state) => {
      if (state === 'active') ask().catch(() => undefined);
    });
  }, [enabled]);
}
