import { APP_STORAGE_KEYS } from './storageKeys';
import { keychain } from '@/platform/keychain';
import { pause } from '@/platform/appState/inTime';
import { keyValueStore } from '@/platform/keyValueStore';
import { delay } from '@/tools/withTimeout';
import { APPLICATION_ID } from './constants';

const READ_PAUSES_MS = [50, 250];
const FIRST_WRITE_PAUSE_MS = 1000;
const LONGEST_WRITE_PAUSE_MS = 60_000;

/** One keychain entry. A value still lying under the plain legacy key moves into it on the first read. */
export interface SecureValueStore {
  set(value: string): Promise<void>;
  get(): Promise<string | null>;
  clear(): Promise<void>;
  /** As `clear`, and tells whether the entry is gone: one that the keychain keeps is emptied. */
  remove(): Promise<boolean>;
}

export function createSecureValueStore(service: string, legacyKey?: string): SecureValueStore {
  // An unreadable value counts as absent: it can be fetched again from the backend.
  return createEntry(service, 'corvath_secure_value', legacyKey, (name) =>
    readSecret(name).catch(() => null),
  );
}

/** The text of a keychain entry. A busy keychain fails now and then: only one that goes on failing rejects. */
export async function readSecret(service: string): Promise<string | null> {
  for (const ms of READ_PAUSES_MS) {
    try {
      return await readOnce(service);
    } catch {
      await pause(ms);
    }
  }
  return readOnce(service);
}

async function readOnce(service: string): Promise<string | null> {
  const entry = await keychain.getGenericPassword({ service });
  return (entry && entry.password) || null;
}

/** The full service name of one of the application's keychain entries. */
export function keychainService(entryName: string): string {
  return `${APPLICATION_ID}.${entryName}`;
}

const authToken = createEntry(keychainService('auth_token'), 'corvath_jwt', APP_STORAGE_KEYS.authToken);
const refreshToken = createEntry(
  keychainService('refresh_token'),
  'corvath_refresh',
  APP_STORAGE_KEYS.refreshToken,
);

export const setSecureAuthToken = authToken.set;
export const getSecureAuthToken = authToken.get;
export const clearSecureAuthToken = authToken.clear;
export const setSecureRefreshToken = refreshToken.set;
export const keepSecureRefreshToken = refreshToken.keep;
export const getSecureRefreshToken = refreshToken.get;
export const clearSecureRefreshToken = refreshToken.clear;

function createEntry(
  service: string,
  account: string,
  legacyKey?: string,
  read: (service: string) => Promise<string | null> = readSecret,
) {
  let changes = 0;
  /** The value in force while the keychain refuses to take it. */
  let kept: string | null = null;

  async function removeLegacy(): Promise<void> {
    if (legacyKey) await keyValueStore.removeItem(legacyKey);
  }

  async function set(value: string): Promise<void> {
    const change = ++changes;
    kept = null;
    const write = () => keychain.setGenericPassword(account, value, { service });
    await write().catch((error) => {
      // A busy keychain refuses now and then. A newer value or a wipe has the last word.
      if (change !== changes) throw error;
      return write();
    });
    // The new value is stored, and read before the legacy one: failing to remove that one is no failure.
    await removeLegacy().catch(() => undefined);
  }

  /**
   * For a value that nothing could bring back: it counts at once, and from memory for as long as the keychain refuses
   * it. Resolves when it is stored, or when a newer value or a wipe has taken its place.
   */
  async function keep(value: string): Promise<void> {
    for (let ms = FIRST_WRITE_PAUSE_MS; ; ms = Math.min(ms * 2, LONGEST_WRITE_PAUSE_MS)) {
      const written = set(value);
      kept = value;
      const change = changes;
      const isStored = await written.then(
        () => true,
        () => false,
      );
      if (change !== changes) return;
      if (isStored) {
        kept = null;
        return;
      }
      // Not a `pause`, which is over at once in the background: the keychain would be asked without end.
      await delay(ms);
      if (change !== changes) return;
    }
  }

  async function get(): Promise<string | null> {
    if (kept) return kept;
    const secret = await read(service);
    if (secret) return secret;
    const legacy = legacyKey ? await keyValueStore.getItem(legacyKey) : null;
    if (!legacy) return null;
    await set(legacy);
    return legacy;
  }

  async function remove(): Promise<boolean> {
    changes += 1;
    kept = null;
    const isRemoved = await keychain.resetGenericPassword({ service }).then(
      () => true,
      () => false,
    );
    // What can't be removed can often still be overwritten; an empty entry reads as absent.
    if (!isRemoved) await keychain.setGenericPassword(account, '', { service }).catch(() => undefined);
    await removeLegacy();
    return isRemoved;
  }

  async function clear(): Promise<void> {
    await remove();
  }

  return { set, keep, get, clear, remove };
}
