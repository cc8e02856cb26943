import { useCallback, useEffect, useState } from 'react';
import { useStore } from '@/core/store';
import { loadStreak, pingStreak, readStoredStreak } from './streak';
import { createStreakTracker } from './streakTracker';

/** The streak, loaded while `enabled`; a screen that says when the tunnel is connected also reports the day. */
export function useStreak(isConnected: boolean, enabled = true) {
  const [tracker] = useState(() =>
    createStreakTracker({ load: loadStreak, ping: pingStreak, readStored: readStoredStreak }),
  );
  useEffect(() => void tracker.restore(), [tracker]);
  useEffect(() => {
    if (enabled) void tracker.refresh();
  }, [tracker, enabled]);
  useEffect(() => {
    if (enabled && isConnected) void tracker.pingToday();
  }, [tracker, enabled, isConnected]);

  const refresh = useCallback(async () => {
    if (enabled) await tracker.refresh();
  }, [tracker, enabled]);
  return { ...useStore(tracker), refresh };
}
