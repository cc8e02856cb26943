import { useSyncExternalStore } from 'react';

/** Small module-level state that screens follow. */
export interface Store<T> {
  get(): T;
  set(next: T | ((current: T) => T)): void;
  /** Lays these fields over the current ones. */
  patch(changes: Partial<T>): void;
  subscribe(listener: () => void): () => void;
}

export function createStore<T>(initial: T): Store<T> {
  let value = initial;
  const listeners = new Set<() => void>();
  const set: Store<T>['set'] = (next) => {
    const resolved = typeof next === 'function' ? (next as (current: T) => T)(value) : next;
    if (Object.is(resolved, value)) return;
    value = resolved;
    for (const listener of [...listeners]) listener();
  };
  return {
    get: () => value,
    set,
    patch: (changes) => set({ ...value, ...changes }),
    subscribe(listener) {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },
  };
}

/** The selector's result must keep its identity while nothing it reads changes. */
export function useStore<T>(store: Store<T>): T;
export function useStore<T, S>(store: Store<T>, selector: (value: T) => S): S;
export function useStore<T, S>(store: Store<T>, selector?: (value: T) => S): T | S {
  const read = () => (selector ? selector(store.get()) : store.get());
  return useSyncExternalStore(store.subscribe, read, read);
}
