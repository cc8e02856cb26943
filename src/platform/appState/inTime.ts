import { appState } from '@/platform/appState';

/**
 * Does the work after `ms`. Android stops the application's timers while it isn't in front, so that there, and as
 * soon as it is left, the work is done at once. The result calls it off.
 */
export function inTime(ms: number, work: () => void): () => void {
  let isOver = false;
  const end = () => {
    isOver = true;
    clearTimeout(timer);
    unsubscribe();
  };
  const run = () => {
    if (isOver) return;
    end();
    work();
  };
  const runOutOfSight = () => {
    if (appState.current() !== 'active') run();
  };
  const unsubscribe = appState.subscribe(runOutOfSight);
  const timer = setTimeout(run, ms);
  void Promise.resolve().then(runOutOfSight);
  return end;
}

/** A wait that doesn't last until the application is opened again. */
export function pause(ms: number): Promise<void> {
  return new Promise((resolve) => {
    inTime(ms, resolve);
  });
}
