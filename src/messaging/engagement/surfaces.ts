import { createStore, useStore, type Store } from '@/tools/store';
import { stillPage } from '@/ui/stillPage';
import type { InAppMessage, SlotSurface } from '../inAppMessages';

type Surfaces = ReadonlyMap<string, InAppMessage>;

/** What the service offers for each surface that is no window of its own: at most one message. */
const offered = createStore<Surfaces>(new Map());

/** What the pages show. While a page has to stand still, it keeps its messages, and new ones wait. */
const standing = createStore<Surfaces>(new Map());

const bringUpToDate = () => {
  if (!stillPage.get()) standing.set(offered.get());
};
offered.subscribe(bringUpToDate);
stillPage.subscribe(bringUpToDate);

/** A toast floats over the pages and moves nothing. */
const storeOf = (surface: SlotSurface) => (surface === 'toast' ? offered : standing);

/** The keys of the messages that were closed, the latest last: an answer from before would bring them back. */
const finishedKeys: string[] = [];

/** Of several messages for one surface the first counts. */
export function setInAppMessages(messages: readonly InAppMessage[]): void {
  const next = new Map<string, InAppMessage>();
  for (const message of messages) {
    if (!next.has(message.surface)) next.set(message.surface, message);
  }
  offered.set(next);
}

/** Takes away the surface's message for good: the user has closed or followed it. */
export function clearInAppSurface(surface: SlotSurface): void {
  const message = getInAppSurface(surface);
  if (!message) return;
  finishedKeys.push(message.key);
  for (const store of [offered, standing]) takeOff(store, message);
}

function takeOff(store: Store<Surfaces>, { surface, key }: InAppMessage): void {
  // The surface may hold the next message already.
  if (store.get().get(surface)?.key !== key) return;
  const rest = new Map(store.get());
  rest.delete(surface);
  store.set(rest);
}

/** For a sign-out: the messages were chosen for that account. */
export function clearAllInAppMessages(): void {
  for (const store of [offered, standing]) {
    if (store.get().size > 0) store.set(new Map());
  }
}

export function getInAppSurface(surface: SlotSurface): InAppMessage | null {
  return storeOf(surface).get().get(surface) ?? null;
}

export function subscribeToInApp(listener: () => void): () => void {
  const removers = [offered.subscribe(listener), standing.subscribe(listener)];
  return () => removers.forEach((remove) => remove());
}

export function useInAppSurface(surface: SlotSurface): InAppMessage | null {
  return useStore(storeOf(surface), (messages) => messages.get(surface) ?? null);
}

/** Call it before asking the service; the result tells what was closed since. */
export function watchFinishedInAppKeys(): () => readonly string[] {
  const before = finishedKeys.length;
  return () => finishedKeys.slice(before);
}
