import { createStore, useStore } from '@/tools/store';
import type { InAppMessage } from '../inAppMessages';

/** What stands on each surface that is no window of its own: at most one message. */
const surfaces = createStore<ReadonlyMap<string, InAppMessage>>(new Map());

/** The keys of the messages that were closed, the latest last: an answer from before would bring them back. */
const finishedKeys: string[] = [];

/** Of several messages for one surface the first counts. */
export function setInAppMessages(messages: readonly InAppMessage[]): void {
  const next = new Map<string, InAppMessage>();
  for (const message of messages) {
    if (!next.has(message.surface)) next.set(message.surface, message);
  }
  surfaces.set(next);
}

/** The surface's message is done with. */
export function clearInAppSurface(surface: string): void {
  const message = getInAppSurface(surface);
  if (!message) return;
  finishedKeys.push(message.key);
  const rest = new Map(surfaces.get());
  rest.delete(surface);
  surfaces.set(rest);
}

export function clearAllInAppMessages(): void {
  if (surfaces.get().size > 0) surfaces.set(new Map());
}

export function getInAppSurface(surface: string): InAppMessage | null {
  return surfaces.get().get(surface) ?? null;
}

export const subscribeToInApp = surfaces.subscribe;

export function useInAppSurface(surface: string): InAppMessage | null {
  return useStore(surfaces, (messages) => messages.get(surface) ?? null);
}

/** Call it before asking the service; the result tells what was closed since. */
export function watchFinishedInAppKeys(): () => readonly string[] {
  const before = finishedKeys.length;
  return () => finishedKeys.slice(before);
}
