import { useIsFocused } from '@react-navigation/native';
import { useEffect, useEffectEvent, useRef } from 'react';
import { apiService } from '@/api/apiService';
import { isRefused } from '@/api/result';
import { useNetworkStatus } from '@/core/reachability';
import { useAuth } from '@/session/useAuth';

const FIRST_PAUSE_MS = 2000;
const LONGEST_PAUSE_MS = 60_000;

/**
 * A device whose first start reached nobody gets its free access as soon as the service can be reached, unless
 * the user is busy with something else by then. A service in trouble is asked ever more rarely.
 */
export function useAwaitedGuest(isIdle: boolean, continueFree: () => void): void {
  const { guestAwaits } = useAuth();
  const isFocused = useIsFocused();
  const isOnline = useNetworkStatus();
  const isWaiting = guestAwaits !== null && isIdle && isFocused && isOnline;
  const enter = useEffectEvent(continueFree);
  const pause = useRef(FIRST_PAUSE_MS);
  useEffect(() => {
    // With a new connection the service may be there at once.
    pause.current = FIRST_PAUSE_MS;
  }, [isOnline]);
  useEffect(() => {
    if (!isWaiting) return;
    let timer = setTimeout(ask, pause.current);
    let stopped = false;
    // The registration blocks the page while it runs, so it begins only when somebody answers.
    async function ask() {
      pause.current = Math.min(pause.current * 2, LONGEST_PAUSE_MS);
      const answer = await apiService.getAppConfig();
      if (stopped) return;
      if (answer.success || isRefused(answer)) enter();
      else timer = setTimeout(ask, pause.current);
    }
    return () => {
      stopped = true;
      clearTimeout(timer);
    };
  }, [isWaiting]);
}
