import { useIsFocused } from '@react-navigation/native';
import { useEffect, useEffectEvent } from 'react';
import { apiService } from '@/api/apiService';
import { useNetworkStatus } from '@/core/reachability';
import { isRefused } from '@/session/signInErrors';
import { useAuth } from '@/session/useAuth';

const PERIOD_MS = 2000;

/**
 * A device whose first start found no network gets its free access as soon as the service can be reached, unless
 * the user is busy with something else by then.
 */
export function useAwaitedGuest(isIdle: boolean, continueFree: () => void): void {
  const { isGuestAwaited } = useAuth();
  const isFocused = useIsFocused();
  const isOnline = useNetworkStatus();
  const isWaiting = isGuestAwaited && isIdle && isFocused && isOnline;
  const enter = useEffectEvent(continueFree);
  useEffect(() => {
    if (!isWaiting) return;
    let timer = setTimeout(ask, PERIOD_MS);
    let stopped = false;
    // The registration blocks the page while it runs, so it begins only when somebody answers.
    async function ask() {
      const answer = await apiService.getAppConfig();
      if (stopped) return;
      if (answer.success || isRefused(answer)) enter();
      else timer = setTimeout(ask, PERIOD_MS);
    }
    return () => {
      stopped = true;
      clearTimeout(timer);
    };
  }, [isWaiting]);
}
