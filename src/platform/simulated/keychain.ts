import type { Keychain } from '../keychain/types';
import type { KeyValueStore } from '../keyValueStore/types';

/** A keychain over a store of its own, so that nobody meets its entries among the plain ones. */
export function createStoredKeychain(store: KeyValueStore): Keychain {
  return {
    async setGenericPassword(account, password, { service }) {
      await store.setItem(service, JSON.stringify({ username: account, password }));
    },
    async getGenericPassword({ service }) {
      const text = await store.getItem(service);
      return text === null ? false : JSON.parse(text);
    },
    async resetGenericPassword({ service }) {
      await store.removeItem(service);
    },
  };
}
