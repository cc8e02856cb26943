import { readFlag, writeFlag } from '@/core/flags';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { notificationPermission } from '@/platform/notificationPermission';
import {
  cachePushPreferenceEnabled,
  getCachedPushPreferenceEnabled,
  refusePushMessages,
  setPushPreferenceEnabled,
  syncPushPreferenceFromBackend,
} from './pushPreference';
import { deleteLocalFcmToken, registerFcmTokenWithBackend, unregisterFcmTokenWithBackend } from './pushToken';

export function isPushSystemPermissionGranted(): Promise<boolean> {
  return notificationPermission.isGranted().catch(() => false);
}

export function requestPushSystemPermission(): Promise<boolean> {
  return notificationPermission.request().catch(() => false);
}

/** What the push switch shows. */
export async function isPushNotificationsEnabledForUser(): Promise<boolean> {
  const cached = await getCachedPushPreferenceEnabled();
  if (cached === false || !(await isPushSystemPermissionGranted())) return false;
  return cached ?? syncPushPreferenceFromBackend();
}

/** False when the user or the service refused. */
export async function enablePushNotifications(): Promise<boolean> {
  if (!(await requestPushSystemPermission())) return false;
  return (await setPushPreferenceEnabled(true)) && registerFcmTokenWithBackend();
}

/** Without a token nothing arrives, whether or not the service has taken the preference. */
export async function disablePushNotifications(): Promise<true> {
  const isSameSession = storage.sameSession();
  try {
    await refusePushMessages();
  } finally {
    // Whoever has signed in meanwhile keeps the messages.
    if (isSameSession()) {
      await unregisterFcmTokenWithBackend();
      await deleteLocalFcmToken();
    }
  }
  return true;
}

/** Asks once in the life of an installation, when the user is about to see what the messages are good for. */
export async function requestPushBeforeFirstVpnConnect(): Promise<
  'skipped' | 'already_granted' | 'denied' | 'granted'
> {
  try {
    if (await readFlag(APP_STORAGE_KEYS.pushAfterConnectPrompted)) return 'skipped';
    await writeFlag(APP_STORAGE_KEYS.pushAfterConnectPrompted, true);
    if (await isPushSystemPermissionGranted()) {
      await storage.setPermissionsRequested(true);
      void registerFcmTokenWithBackend();
      return 'already_granted';
    }
    const isGranted = await requestPushSystemPermission();
    await storage.setPermissionsRequested(true);
    if (!isGranted) return 'denied';
    await cachePushPreferenceEnabled(true);
    turnOn().catch(() => undefined);
    return 'granted';
  } catch {
    return 'skipped';
  }
}

async function turnOn(): Promise<void> {
  if (await setPushPreferenceEnabled(true)) await registerFcmTokenWithBackend();
}
