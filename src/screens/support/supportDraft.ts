import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { createStore } from '@/tools/store';

const KEY = APP_STORAGE_KEYS.supportDraft;

/** What the user has typed to the support desk and not sent yet: it outlives the chat's screen. */
export const supportDraft = createStore('');

/** Sent, and not known to have arrived; each in a record of its own, as two may be the same. */
const onTheirWay = new Set<{ text: string }>();
let epochOfDraft: number | undefined;
/** Until then nothing is written over what a restart has left. */
let isRead = false;

/** Brings back what a restart has left; never what somebody else typed. */
export async function openSupportDraft(): Promise<void> {
  const epoch = storage.getSessionEpoch();
  if (epoch !== epochOfDraft) {
    epochOfDraft = epoch;
    isRead = false;
    onTheirWay.clear();
    supportDraft.set('');
  }
  if (isRead) return;
  const kept = await storage.getString(KEY).catch(() => undefined);
  if (kept === undefined || isRead || epoch !== storage.getSessionEpoch()) return;
  isRead = true;
  if (kept) supportDraft.set((typed) => (typed ? `${kept}\n${typed}` : kept));
  keepSupportDraft();
}

/** A text on its way stays stored until the result is called, in case the application ends before that. */
export function keepOnItsWay(text: string): () => void {
  const sent = { text };
  onTheirWay.add(sent);
  keepSupportDraft();
  return () => {
    onTheirWay.delete(sent);
    keepSupportDraft();
  };
}

export function keepSupportDraft(): void {
  // Whoever is signing out can still type, and the next account must not find it.
  if (!isRead || epochOfDraft !== storage.getSessionEpoch()) return;
  // At worst a restart loses the text.
  const unsent = [...onTheirWay, { text: supportDraft.get() }].map(({ text }) => text);
  storage.setString(KEY, unsent.filter(Boolean).join('\n')).catch(() => undefined);
}
