import { useEffect, useState } from 'react';

/** Milliseconds until a moment, counted down each second; 0 once it has passed, or without one. */
export function useTimeLeft(until: number | null): number {
  const [clock, setClock] = useState(() => clockFor(until));
  // The clock was last read for the previous `until`, which may be hours ago.
  if (clock.until !== until) setClock(clockFor(until));
  useEffect(() => {
    if (until === null || until <= Date.now()) return;
    const timer = setInterval(() => {
      setClock(clockFor(until));
      if (until <= Date.now()) clearInterval(timer);
    }, 1000);
    return () => clearInterval(timer);
  }, [until]);
  return until === null ? 0 : Math.max(0, until - clock.now);
}

const clockFor = (until: number | null) => ({ until, now: Date.now() });
