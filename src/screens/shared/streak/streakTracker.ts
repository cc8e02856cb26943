import { singleFlight } from '@/tools/singleFlight';
import { createStore, type Store } from '@/tools/store';
import { NO_STREAK } from './streak';
import type { Streak } from '@/api/endpoints/telemetry';
import { localDay } from '@/tools/dates';

interface StreakServices {
  load(): Promise<Streak>;
  ping(): Promise<Streak>;
  readStored(): Promise<Streak | null>;
}

interface Shown {
  streak: Streak;
  loading: boolean;
}

interface StreakTracker extends Store<Shown> {
  restore(): Promise<void>;
  refresh(): Promise<void>;
  /** Reports a connected device, once for each local day. */
  pingToday(): Promise<void>;
}

/** The streak of one screen. */
export function createStreakTracker({ load, ping, readStored }: StreakServices): StreakTracker {
  const store = createStore<Shown>({ streak: NO_STREAK, loading: true });
  let pingedDay: string | null = null;
  let isPinging = false;

  return {
    ...store,
    /** Shows the stored streak until the backend has answered, so that the screen doesn't shift when it does. */
    async restore() {
      const stored = await readStored();
      if (stored) store.set((held) => (held.loading ? { ...held, streak: stored } : held));
    },
    refresh: singleFlight(async () => {
      try {
        store.set({ streak: await load(), loading: false });
      } catch {
        // The streak that is shown stays.
      }
    }),
    async pingToday() {
      const today = localDay();
      if (isPinging || pingedDay === today) return;
      isPinging = true;
      try {
        const streak = await ping();
        pingedDay = today;
        store.patch({ streak });
      } catch {
        // The next connection tries again.
      } finally {
        isPinging = false;
      }
    },
  };
}
