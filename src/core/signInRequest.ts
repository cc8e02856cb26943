import { isWithinLast } from '@/tools/dates';
import { storage } from './storage';
import { APP_STORAGE_KEYS } from './storageKeys';

const HOUR_MS = 3_600_000;

/** Remembers that the user asked for a sign-in on this device, until the account changes. */
export function noteSignInRequest(): void {
  storage.setString(APP_STORAGE_KEYS.signInRequestedAt, String(Date.now())).catch(() => undefined);
}

/** Whether a link that signs in may come from a request of the user's own. */
export async function isSignInRequested(): Promise<boolean> {
  const requestedAt = await storage.getString(APP_STORAGE_KEYS.signInRequestedAt).catch(() => null);
  return isWithinLast(HOUR_MS, Number(requestedAt ?? NaN));
}
