import { world } from './simulated/world';

type Work = (...args: unknown[]) => void;
type Start = (work: Work, ms?: number, ...args: unknown[]) => ReturnType<typeof setTimeout>;

let forget = () => {};

/**
 * Jest's timers, as an Android phone has them: they stand still while the application isn't in front, and what came
 * due meanwhile runs at its return. Native events and promises go on. `jest.useRealTimers()` ends it.
 */
export function installPhoneTimers(now: number | Date): void {
  jest.useFakeTimers({ now });
  forget();
  const overdue = new Map<unknown, () => void>();
  const isInFront = () => world.appState.get() === 'active';
  const standingStill = (start: Start): Start => {
    const started: Start = (work, ms, ...args) => {
      const id = start(() => {
        if (isInFront()) work(...args);
        else overdue.set(id, () => work(...args));
      }, ms);
      return id;
    };
    // Jest notes on its functions how to put back the real ones.
    return Object.assign(started, start, { ofDevice: start });
  };
  const ending = (end: (id?: never) => void) => {
    const ended = (id?: unknown) => {
      overdue.delete(id);
      end(id as never);
    };
    return Object.assign(ended, end);
  };

  const { setTimeout, setInterval, clearTimeout, clearInterval } = globalThis;
  Object.assign(globalThis, {
    setTimeout: standingStill(setTimeout as unknown as Start),
    setInterval: standingStill(setInterval as unknown as Start),
    clearTimeout: ending(clearTimeout),
    clearInterval: ending(clearInterval),
  });
  const runOverdue = () => {
    for (const [id, work] of [...overdue]) if (overdue.delete(id)) work();
  };
  forget = world.appState.subscribe(() => {
    // With the next frame, when the application has heard of its return.
    if (isInFront()) setTimeout(runOverdue, 0);
  });
}
