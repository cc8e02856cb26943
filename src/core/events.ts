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

/** The events by which distant parts of the application tell each other what happened. */
export interface AppEvents {
  ZavoruzAzuDeepLink: { action: 'connect' | 'disconnect'; locationId?: string };
  /** Back from the payment provider's page. */
  YooKassaReturn: { id?: string };
  CorvathSubscriptionChanged: { reason?: string };
  CorvathExtraDevicePaid: { paymentId?: string };
}

const emitters = new Map<string, Emitter<never>>();

function emitterOf<K extends keyof AppEvents>(name: K): Emitter<AppEvents[K]> {
  let emitter = emitters.get(name) as Emitter<AppEvents[K]> | undefined;
  if (!emitter) {
    emitter = createEmitter<AppEvents[K]>();
    emitters.set(name, emitter as unknown as Emitter<never>);
  }
  return emitter;
}

export const appEvents = {
  emit<K extends keyof AppEvents>(name: K, payload: AppEvents[K]): void {
    emitterOf(name).emit(payload);
  },
  on<K extends keyof AppEvents>(name: K, listener: (payload: AppEvents[K]) => void): () => void {
    return emitterOf(name).subscribe(listener);
  },
};

/** A listener's fault is the runtime's to report, after everybody has been told. */
function reportLater(error: unknown): void {
  setTimeout(() => {
    throw error;
  }, 0);
}
