import { useRef, useState } from 'react';

/**
 * Runs one thing at a time, and tells while it runs. A second press does nothing, even if it comes before the
 * screen has been drawn as busy.
 */
export function useOneAtATime() {
  const running = useRef(false);
  const [busy, setBusy] = useState(false);
  const run = async (work: () => Promise<void>) => {
    if (running.current) return;
    running.current = true;
    setBusy(true);
    await work().finally(() => {
      running.current = false;
      setBusy(false);
    });
  };
  return { busy, run };
}
