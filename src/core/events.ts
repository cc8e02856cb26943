import { createEmitter, type Emitter } from '@/tools/emitter';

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
