/*
 * Implements the key-value store interface on IndexedDB. All stores of one client share a single
 * database connection, opened once per page; each operation waits for it and then runs in its own
 * transaction on the named object store. Values are read back as strings, or null where there is
 * none.
 */
import type { KeyValueStore } from '../keyValueStore/types';
import { clientName } from './client';

/** Each object store of the client's database is one key-value store; localStorage would be too small. */
const STORES = ['plain', 'secrets'] as const;

let opened: Promise<IDBDatabase> | null = null;

function database(): Promise<IDBDatabase> {
  // Concurrent callers get the same promise, so the database is opened once. A failure clears it
  // before rethrowing, so the next call tries again instead of receiving the old rejection for
  // ever.
  opened ??= new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open(`corvath-${clientName()}`, 1);
    // Runs only when the browser has no database of this version yet. A name added to STORES
    // therefore needs a higher version number, or existing databases lack that object store and
    // transactions on it throw.
    request.onupgradeneeded = () => {
      for (const name of STORES) request.result.createObjectStore(name);
    };
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error ?? new Error('The browser refused its storage'));
  }).catch((error) => {
    opened = null;
    throw error;
  });
  return opened;
}

/** Opening takes a while, which the start can use for loading the interface. */
void database().catch(() => undefined);

export function createIndexedStore(name: (typeof STORES)[number]): KeyValueStore {
  // `work` must issue its requests synchronously, because IndexedDB commits a transaction once it
  // has nothing pending. Results are read at `oncomplete`, so a resolved write has been committed,
  // and a batch is applied as a whole or not at all.
  async function transact<T>(
    mode: IDBTransactionMode,
    work: (store: IDBObjectStore) => IDBRequest<T>[],
  ): Promise<T[]> {
    const db = await database();
    return new Promise((resolve, reject) => {
      const transaction = db.transaction(name, mode);
      const requests = work(transaction.objectStore(name));
      transaction.oncomplete = () => resolve(requests.map((request) => request.result));
      transaction.onerror = () => reject(transaction.error);
      transaction.onabort = () => reject(transaction.error);
    });
  }
  // A missing key reads as undefined, which becomes null here.
  const text = (value: unknown) => (typeof value === 'string' ? value : null);
  return {
    async getItem(key) {
      const [value] = await transact<unknown>('readonly', (store) => [store.get(key)]);
      return text(value);
    },
    async setItem(key, value) {
      await transact('readwrite', (store) => [store.put(value, key)]);
    },
    async removeItem(key) {
      await transact('readwrite', (store) => [store.delete(key)]);
    },
    async multiGet(keys) {
      if (keys.length === 0) return [];
      const values = await transact<unknown>('readonly', (store) => keys.map((key) => store.get(key)));
      // Results come in request order, so the index pairs each key with its value; missing keys
      // stay in the list with null.
      return keys.map((key, index) => [key, text(values[index])] as const);
    },
    async multiSet(entries) {
      if (entries.length === 0) return;
      await transact('readwrite', (store) => entries.map(([key, value]) => store.put(value, key)));
    },
    async multiRemove(keys) {
      if (keys.length === 0) return;
      await transact('readwrite', (store) => keys.map((key) => store.delete(key)));
    },
    async getAllKeys() {
      const [keys] = await transact<IDBValidKey[]>('readonly', (store) => [store.getAllKeys()]);
      return (keys ?? []).map(String);
    },
  };
}
