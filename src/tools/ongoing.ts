const ends = new Map<() => () => void, () => void>();

/**
 * Starts what goes on without a window: Android may take that away, and the interface with it, while a tunnel keeps
 * the process alive. Started again with the next window, it begins anew. `start` gives back how to end it.
 */
export function startOngoing(start: () => () => void): void {
  ends.get(start)?.();
  ends.set(start, start());
}

export function endOngoing(): void {
  for (const end of ends.values()) end();
  ends.clear();
}
