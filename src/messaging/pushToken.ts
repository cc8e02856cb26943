import { apiService } from '@/api/apiService';
import { getDeviceId, getDeviceType } from '@/core/identity';
import { readFlag, writeFlag } from '@/core/flags';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { pushMessaging } from '@/platform/pushMessaging';
import { createSerialChain } from '@/tools/serialChain';
import { withTimeout } from '@/tools/withTimeout';
import { syncPushPreferenceFromBackend } from './pushPreference';

/**
 * The address at which the push service reaches this device. It belongs to the account that is signed in:
 * whatever is on its way when somebody signs in or out goes no further.
 */

/** Requests and deletions of the token run one after another: a new one must not fall to a deletion under way. */
const inOrder = createSerialChain();

const REMOVAL_LIMIT_MS = 2500;
const DELETION_LIMIT_MS = 1500;

/** The session epoch of the last logout: the account stays signed in for a while after its token has gone. */
let leftIn: number | null = null;

/** The session epoch in which the service got the token that the device has now. */
let registeredIn: number | null = null;

export const isFcmTokenRegistered = () => registeredIn === storage.getSessionEpoch();

/** The push service has given the device another token. */
export function noteNewFcmToken(): void {
  registeredIn = null;
}

/** True when the service has it. The caller has seen to the system's permission. */
export async function registerFcmTokenWithBackend(): Promise<boolean> {
  const isSameSession = storage.sameSession();
  const isStaying = () => isSameSession() && storage.getSessionEpoch() !== leftIn;
  registeredIn = null;
  try {
    if (!(await storage.getAuthToken())) return false;
    if (!(await syncPushPreferenceFromBackend()) || !isStaying()) return false;
    await pushMessaging.enableAutoInit();
    await giveUpUnwantedToken();
    const token = await getToken(isStaying);
    if (!token) return false;
    const deviceId = await getDeviceId().catch(() => '');
    if (!isStaying()) return false;
    const { success } = await apiService.saveFCMToken(token, { deviceId, platform: getDeviceType() });
    if (success && isStaying()) registeredIn = storage.getSessionEpoch();
    return success;
  } catch {
    return false;
  }
}

export async function unregisterFcmTokenWithBackend(): Promise<void> {
  const isSameSession = storage.sameSession();
  try {
    if (!(await storage.getAuthToken()) || !isSameSession()) return;
    // Without a network the token can't be deleted either: the next return or start does it.
    await storage.remove(APP_STORAGE_KEYS.pushTokenIsOwn).catch(() => undefined);
    const deviceId = await getDeviceId().catch(() => '');
    const token = await getToken(isSameSession).catch(() => '');
    if (isSameSession()) await apiService.removeFCMToken({ deviceId, token });
  } catch {
    // The token is deleted next, and messages sent to it no longer arrive.
  }
}

export async function deleteLocalFcmToken(): Promise<void> {
  const isSameSession = storage.sameSession();
  registeredIn = null;
  await inOrder(() => (isSameSession() ? pushMessaging.deleteToken() : undefined)).catch(() => undefined);
}

/** A logout doesn't wait long for this, and goes on whether or not it succeeds. */
export async function unregisterPushOnLogout(): Promise<void> {
  leftIn = storage.getSessionEpoch();
  const isSameSession = storage.sameSession();
  const nothing = () => undefined;
  await withTimeout(unregisterFcmTokenWithBackend(), REMOVAL_LIMIT_MS, nothing);
  if (isSameSession()) await withTimeout(deleteLocalFcmToken(), DELETION_LIMIT_MS, nothing);
}

/**
 * The service may still send messages to the token that nobody here wants: those of whoever was here before, or those
 * that were turned off without a network.
 */
export async function giveUpUnwantedToken(): Promise<void> {
  const isSameSession = storage.sameSession();
  await inOrder(async () => {
    if ((await readFlag(APP_STORAGE_KEYS.pushTokenIsOwn)) || !isSameSession()) return;
    await pushMessaging.deleteToken();
    if (isSameSession()) await writeFlag(APP_STORAGE_KEYS.pushTokenIsOwn, true);
  });
}

function getToken(isSameSession: () => boolean): Promise<string> {
  return inOrder(async () => {
    const token = isSameSession() ? await pushMessaging.getToken() : '';
    return isSameSession() ? token : '';
  });
}
