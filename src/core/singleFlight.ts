export interface SingleFlight<T> {
  (): Promise<T>;
  running(): Promise<T> | null;
}

/** Calls made while one is running wait for it and share its result; the next call after it starts anew. */
export function singleFlight<T>(work: () => Promise<T>): SingleFlight<T> {
  let current: Promise<T> | null = null;
  const call = () => {
    if (current) return current;
    // An async wrapper, so that a synchronous throw is a failed call too.
    const started: Promise<T> = (async () => work())().finally(() => {
      if (current === started) current = null;
    });
    current = started;
    return started;
  };
  return Object.assign(call, { running: () => current });
}
