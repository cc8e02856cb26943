/** A set of listeners. One that throws doesn't keep the others from hearing. */
export interface Emitter<T> {
  emit(value: T): void;
  subscribe(listener: (value: T) => void): () => void;
}

export function createEmitter<T>(): Emitter<T> {
  const listeners = new Set<(value: T) => void>();
  return {
    emit(value) {
      let failure: { error: unknown } | undefined;
      for (const listener of [...listeners]) {
        if (!listeners.has(listener)) continue;
        try {
          listener(value);
        } catch (error) {
          failure ??= { error };
        }
      }
      if (failure) reportLater(failure.error);
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },
  };
}

/** A listener's fault is the runtime's to report, after everybody has been told. */
function reportLater(error: unknown): void {
  setTimeout(() => {
    throw error;
  }, 0);
}
