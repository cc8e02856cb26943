import { useCallback, useEffect, useEffectEvent } from 'react';
import { onReturn } from '@/platform/appState/onReturn';
import { useStore } from '@/tools/store';
import { useForAccount } from '@/session/useForAccount';
import { loadStreak, pingStreak, readStoredStreak } from './streak';
import { createStreakTracker } from './streakTracker';

/** The streak, loaded while `enabled`; a screen that says when the tunnel is connected also reports the day. */
export function useStreak(isConnected: boolean, enabled = true) {
  const tracker = useForAccount(newTracker);
  useEffect(() => void tracker.restore(), [tracker]);
  useEffect(() => {
    if (enabled) void tracker.refresh();
  }, [tracker, enabled]);
  useEffect(() => {
    if (enabled && isConnected) void tracker.pingToday();
  }, [tracker, enabled, isConnected]);
  // The application often outlives the day, with the tunnel up all the time.
  const catchUp = useEffectEvent(() => {
    if (enabled) void (isConnected ? tracker.pingToday() : tracker.refresh());
  });
  useEffect(() => onReturn(() => catchUp()), []);

  const refresh = useCallback(async () => {
    if (enabled) await tracker.refresh();
  }, [tracker, enabled]);
  return { ...useStore(tracker), refresh };
}

function newTracker() {
  return createStreakTracker({ load: loadStreak, ping: pingStreak, readStored: readStoredStreak });
}
