import { APP_STORAGE_KEYS } from '@/core/storageKeys';
import { keyValueStore } from '@/platform/keyValueStore';
import { createSerialChain } from '@/tools/serialChain';
import { parseRecord } from '@/tools/jsonRecord';
import { isExpired, isSamePush, parsePushPayload, type PushData } from './pushPayload';

/** One message waits here: the last that came while nobody saw the application. */
export const PENDING_PUSH_KEY = APP_STORAGE_KEYS.pendingPushPayload;

const inOrder = createSerialChain();

/** False for what is not to be shown, and when it couldn't be kept. Runs without an interface. */
export async function stashBackgroundPush(data: unknown): Promise<boolean> {
  const payload = parsePushPayload(data);
  if (!payload || payload.silent || isExpired(payload)) return false;
  try {
    await inOrder(() => keyValueStore.setItem(PENDING_PUSH_KEY, JSON.stringify(payload.raw)));
    return true;
  } catch {
    return false;
  }
}

/** Takes the waiting message, if there is one that hasn't run out since. */
export async function consumePendingPushPayload(): Promise<PushData | null> {
  try {
    const text = await inOrder(async () => {
      const stored = await keyValueStore.getItem(PENDING_PUSH_KEY);
      if (stored) await keyValueStore.removeItem(PENDING_PUSH_KEY);
      return stored;
    });
    const payload = parsePushPayload(parseRecord(text));
    return payload && !isExpired(payload) ? payload.raw : null;
  } catch {
    return null;
  }
}

/** A message that the user has just opened must not be followed again at the next start. */
export async function forgetPendingPush(opened: PushData): Promise<void> {
  await inOrder(async () => {
    const stored = await keyValueStore.getItem(PENDING_PUSH_KEY);
    if (stored && isSamePush(parseRecord(stored), opened)) await keyValueStore.removeItem(PENDING_PUSH_KEY);
  }).catch(() => undefined);
}
