/** Calls made while one is running wait for it and share its result; the next call after it starts anew. */
export function singleFlight<T>(work: () => Promise<T>): () => Promise<T> {
  let current: Promise<T> | null = null;
  return () => {
    // An async wrapper, so that a synchronous throw is a failed call too.
    current ??= (async () => work())().finally(() => {
      current = null;
    });
    return current;
  };
}
