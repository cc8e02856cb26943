import type { KeyValueStore } from '../keyValueStore/types';

/** A key-value store that lasts as long as the process; `entries` shows what it holds. */
export function createMemoryStore(): KeyValueStore & { entries: Map<string, string> } {
  const entries = new Map<string, string>();
  return {
    entries,
    async getItem(key) {
      return entries.get(key) ?? null;
    },
    async setItem(key, value) {
      entries.set(key, value);
    },
    async removeItem(key) {
      entries.delete(key);
    },
    async multiGet(keys) {
      return keys.map((key) => [key, entries.get(key) ?? null] as const);
    },
    async multiSet(list) {
      // As the library on the phone does.
      if (list.length === 0) throw new Error('Expected array of key-value pairs');
      for (const [key, value] of list) entries.set(key, value);
    },
    async multiRemove(keys) {
      for (const key of keys) entries.delete(key);
    },
    async getAllKeys() {
      return [...entries.keys()];
    },
  };
}
