import { useEffect, useEffectEvent } from 'react';
import { onReturn } from '@/platform/appState/onReturn';

/** Asks again whenever the application comes back to the front. */
export function useForegroundRefetch(refetch: () => Promise<unknown>, enabled = true): void {
  const ask = useEffectEvent(refetch);
  useEffect(() => {
    if (!enabled) return;
    return onReturn(() => ask().catch(() => undefined));
  }, [enabled]);
}
