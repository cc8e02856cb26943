import { deviceTimeout } from './deviceTimeout';

/** What a test or a person can do to a stand-in: let its next call fail or wait, and see what it was asked. */
export interface Controls {
  failNext(operation: string, error?: unknown): void;
  delayNext(operation: string, ms: number): void;
  readonly calls: { operation: string; args: unknown[] }[];
  reset(): void;
}

interface Controlled<T> {
  api: T;
  controls: Controls;
}

const MAX_CALLS = 500;

/** Every method of `target` that returns a promise obeys the controls before it runs. */
export function controlled<T extends object>(target: T): Controlled<T> {
  const failures = new Map<string, unknown[]>();
  const delays = new Map<string, number[]>();
  const calls: Controls['calls'] = [];
  const api = {} as Record<string, unknown>;
  for (const [name, member] of Object.entries(target)) {
    if (typeof member !== 'function') {
      api[name] = member;
      continue;
    }
    api[name] = (...args: unknown[]) => {
      calls.push({ operation: name, args });
      if (calls.length > MAX_CALLS) calls.shift();
      const ms = delays.get(name)?.shift();
      const failing = failures.get(name);
      const fail = failing?.length ? { error: failing.shift() } : null;
      if (ms === undefined && !fail) return (member as (...a: unknown[]) => unknown).apply(target, args);
      return (async () => {
        if (ms !== undefined) await new Promise<void>((resolve) => deviceTimeout(resolve, ms));
        if (fail) throw fail.error;
        return (member as (...a: unknown[]) => unknown).apply(target, args);
      })();
    };
  }
  return {
    api: api as T,
    controls: {
      failNext(operation, error = new Error(`${operation} failed`)) {
        failures.set(operation, [...(failures.get(operation) ?? []), error]);
      },
      delayNext(operation, ms) {
        delays.set(operation, [...(delays.get(operation) ?? []), ms]);
      },
      calls,
      reset() {
        failures.clear();
        delays.clear();
        calls.length = 0;
      },
    },
  };
}
