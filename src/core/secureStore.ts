import { APP_STORAGE_KEYS } from './storageKeys';
import { keychain } from '@/platform/keychain';
import { keyValueStore } from '@/platform/keyValueStore';
import { APPLICATION_ID } from './constants';

/** One keychain entry. A value still lying under the plain legacy key moves into it on the first read. */
export interface SecureValueStore {
  set(value: string): Promise<void>;
  get(): Promise<string | null>;
  clear(): Promise<void>;
}

export function createSecureValueStore(service: string, legacyKey?: string): SecureValueStore {
  return createEntry(service, 'corvath_secure_value', legacyKey);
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
export const getSecureRefreshToken = refreshToken.get;
export const clearSecureRefreshToken = refreshToken.clear;

function createEntry(service: string, account: string, legacyKey?: string): SecureValueStore {
  async function removeLegacy(): Promise<void> {
    if (legacyKey) await keyValueStore.removeItem(legacyKey);
  }

  async function set(value: string): Promise<void> {
    await keychain.setGenericPassword(account, value, { service });
    await removeLegacy();
  }

  async function get(): Promise<string | null> {
    // An unreadable keychain counts as an empty one: the user signs in again instead of being stuck.
    const entry = await keychain.getGenericPassword({ service }).catch(() => false as const);
    if (entry && entry.password) return entry.password;
    const legacy = legacyKey ? await keyValueStore.getItem(legacyKey) : null;
    if (!legacy) return null;
    await set(legacy);
    return legacy;
  }

  async function clear(): Promise<void> {
    try {
      await keychain.resetGenericPassword({ service });
    } catch {
      // What can't be removed can often still be overwritten; an empty entry reads as absent.
      await keychain.setGenericPassword(account, '', { service }).catch(() => undefined);
    }
    await removeLegacy();
  }

  return { set, get, clear };
}
