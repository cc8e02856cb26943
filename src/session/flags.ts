import { storage } from '@/core/storage';

/** The session's own entries in the plain store; flags hold "true" or "false". */
export const SESSION_KEYS = {
  guestMode: '@corvath:guest_mode',
  userRole: '@corvath:user_role',
  deviceRegistered: '@corvath:device_registered',
  identityPending: '@corvath:identity_pending',
  telegramAuthMode: '@corvath:telegram_auth_mode',
  trialStart: '@corvath:trial_start',
} as const;

export const PENDING_TRIAL_AFTER_AUTH_KEY = '@corvath:pending_trial_after_auth';
export const INSTALLATION_TRIAL_USED_KEY = '@corvath:installation_trial_used';

export async function readFlag(key: string): Promise<boolean> {
  return (await storage.getString(key)) === 'true';
}

export function writeFlag(key: string, on: boolean): Promise<void> {
  return storage.setString(key, on ? 'true' : 'false');
}

export async function removeEach(keys: readonly string[]): Promise<void> {
  await Promise.all(keys.map((key) => storage.remove(key)));
}
