import { useCallback, useEffect, useState } from 'react';
import { useStore } from '@/core/store';
import { useAuth } from '@/session/useAuth';
import { loadStreak, pingStreak, readStoredStreak } from './streak';
import { createStreakTracker } from './streakTracker';

/** The streak, loaded while `enabled`; a screen that says when the tunnel is connected also reports the day. */
export function useStreak(isConnected: boolean, enabled = true) {
  const accountId = useAuth().user?.id;
  const [held, hold] = useState(() => ({ accountId, tracker: newTracker() }));
  // Another account has signed in under the screen, and has a streak of its own.
  if (held.accountId !== accountId) hold({ accountId, tracker: newTracker() });
  const { tracker } = held;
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

function newTracker() {
  return createStreakTracker({ load: loadStreak, ping: pingStreak, readStored: readStoredStreak });
}
