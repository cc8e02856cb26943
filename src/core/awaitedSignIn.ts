import { isWithinLast } from '@/tools/dates';
import { parseRecord } from '@/tools/jsonRecord';
import { createSecureValueStore, keychainService } from './secureStore';

/** As long as a code in a mail holds. */
const LIFETIME_MS = 600_000;

/**
 * What a sign-in waits for while the user reads the mail or is in Telegram. Small phones end this application
 * meanwhile, and the next start goes on with it. It lies in the keychain, since it may open an account or a gift.
 */
export interface AwaitedSignIn {
  /** Where a code was sent. */
  address?: string;
  /** The code adds the address to the present account. */
  challengeId?: string | null;
  /** What Telegram confirms, to add it to the present account. */
  telegramLink?: string;
  /** The screen on which the user was before. */
  place?: { name: string; params?: object };
}

const entry = createSecureValueStore(keychainService('awaited_sign_in'));

/** Without it a restart begins the sign-in anew, so nobody waits for it to be stored. */
export function keepAwaitedSignIn(awaited: AwaitedSignIn): void {
  entry.set(JSON.stringify({ ...awaited, at: Date.now() })).catch(() => undefined);
}

export async function readAwaitedSignIn(): Promise<AwaitedSignIn | null> {
  const awaited = parseRecord(await entry.get());
  return awaited && isWithinLast(LIFETIME_MS, Number(awaited.at)) ? awaited : null;
}

export function forgetAwaitedSignIn(): Promise<void> {
  return entry.clear();
}
