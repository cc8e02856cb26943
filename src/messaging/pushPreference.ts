import { apiService } from '@/api/apiService';
import { readFlag, writeFlag } from '@/core/flags';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { keyValueStore } from '@/platform/keyValueStore';

/**
 * Whether the user wants push messages: the service knows it, the device remembers what it said last. The service
 * knows one answer for an account, which is its owner's: what a member chooses stays on the member's device.
 */

const isMember = async () => (await storage.getUserRole()) === 'child';

export async function getCachedPushPreferenceEnabled(): Promise<boolean | null> {
  if (await isMember()) return !(await readFlag(APP_STORAGE_KEYS.pushRefusedByMember));
  const stored = await keyValueStore.getItem(APP_STORAGE_KEYS.pushEnabled);
  return stored === 'true' ? true : stored === 'false' ? false : null;
}

let timesCached = 0;

export function cachePushPreferenceEnabled(enabled: boolean): Promise<void> {
  timesCached += 1;
  return writeFlag(APP_STORAGE_KEYS.pushEnabled, enabled);
}

/** Without an answer the last known one counts, and with none at all a yes. */
export async function syncPushPreferenceFromBackend(): Promise<boolean> {
  if (await isMember()) return (await getCachedPushPreferenceEnabled()) ?? true;
  if (await readFlag(APP_STORAGE_KEYS.pushRefusalUnsent)) {
    await setPushPreferenceEnabled(false);
    return false;
  }
  const before = timesCached;
  const answer = await apiService.getPushPreferences();
  // What was chosen here meanwhile is newer than the answer.
  const isOutdated = timesCached !== before;
  if (isOutdated || !answer.success || !answer.data) return (await getCachedPushPreferenceEnabled()) ?? true;
  const enabled = Boolean(answer.data.enabled);
  await cachePushPreferenceEnabled(enabled);
  return enabled;
}

/** False when the service didn't take it; the device then remembers what was true before. */
export async function setPushPreferenceEnabled(enabled: boolean): Promise<boolean> {
  if (await isMember()) {
    await writeFlag(APP_STORAGE_KEYS.pushRefusedByMember, !enabled);
    return true;
  }
  if (!(await apiService.setPushPreferences(enabled)).success) return false;
  await cachePushPreferenceEnabled(enabled);
  await keyValueStore.removeItem(APP_STORAGE_KEYS.pushRefusalUnsent);
  return true;
}

/** A no holds on this device at once; the service hears of it as soon as it answers. */
export async function refusePushMessages(): Promise<void> {
  const isSameSession = storage.sameSession();
  if ((await setPushPreferenceEnabled(false)) || !isSameSession()) return;
  await writeFlag(APP_STORAGE_KEYS.pushRefusalUnsent, true);
  await cachePushPreferenceEnabled(false);
}
