const waits = new Set<() => void>();

/**
 * Settles like `work`, or with `onTimeout` (a value, or an error to fail with) once `ms` have passed.
 * What `work` does after that is ignored, its failure included.
 */
export function withTimeout<T, F = never>(
  work: Promise<T>,
  ms: number,
  onTimeout: () => F | Error,
): Promise<T | F> {
  return new Promise((resolve, reject) => {
    const endsAt = Date.now() + ms;
    const end = () => {
      clearTimeout(timer);
      waits.delete(look);
    };
    const giveUp = () => {
      end();
      const outcome = onTimeout();
      if (outcome instanceof Error) reject(outcome);
      else resolve(outcome);
    };
    const look = () => {
      if (Date.now() >= endsAt) giveUp();
    };
    const timer = setTimeout(giveUp, ms);
    waits.add(look);
    work.then(
      (value) => {
        end();
        resolve(value);
      },
      (error) => {
        end();
        reject(error);
      },
    );
  });
}

const LIMIT_AFTER_SILENCE_MS = 1000;

/**
 * Limits the waits for something that works on one call at a time: those after one that hangs hang too, and needn't be
 * waited for as long.
 */
export function createLimit(ms: number, failure: string): <T>(work: Promise<T>) => Promise<T> {
  let limitMs = ms;
  return <T>(work: Promise<T>) => {
    const answer = work.finally(() => {
      limitMs = ms;
    });
    return withTimeout<T>(answer, limitMs, () => {
      limitMs = LIMIT_AFTER_SILENCE_MS;
      return new Error(failure);
    });
  };
}

/** Ends the waits whose time is over. For a device whose timers stand still, each time that anything happens there. */
export function endOverdueWaits(): void {
  for (const look of [...waits]) look();
}

export function delay(ms: number): Promise<void> {
  return withTimeout(new Promise<never>(() => undefined), ms, () => undefined);
}
