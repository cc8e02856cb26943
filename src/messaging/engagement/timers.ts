/** Time as the schedule knows it: the runtime's, or a test's own. */
export interface Clock {
  now(): number;
  /** The result calls the work off. */
  after(ms: number, work: () => void): () => void;
}

export const systemClock: Clock = {
  now: () => Date.now(),
  after(ms, work) {
    const timer = setTimeout(work, ms);
    return () => clearTimeout(timer);
  },
};

/** Timers by name: a new one takes the place of the pending one, and all of them end together. */
export interface Timers {
  set(name: string, ms: number, work: () => void): void;
  cancel(name: string): void;
  cancelAll(): void;
}

export function createTimers(clock: Clock): Timers {
  const pending = new Map<string, () => void>();
  const cancel = (name: string) => {
    pending.get(name)?.();
    pending.delete(name);
  };
  return {
    set(name, ms, work) {
      cancel(name);
      pending.set(
        name,
        clock.after(ms, () => {
          pending.delete(name);
          work();
        }),
      );
    },
    cancel,
    cancelAll: () => [...pending.keys()].forEach(cancel),
  };
}
