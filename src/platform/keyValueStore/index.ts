import AsyncStorage from '@react-native-async-storage/async-storage';
import { withTimeout } from '@/tools/withTimeout';
import type { KeyValueStore } from './types';

const LIMIT_MS = 10_000;

export const keyValueStore: KeyValueStore = {
  getItem: (key) => inTime(AsyncStorage.getItem(key)),
  setItem: (key, value) => inTime(AsyncStorage.setItem(key, value)),
  removeItem: (key) => inTime(AsyncStorage.removeItem(key)),
  multiGet: (keys) => inTime(AsyncStorage.multiGet(keys)),
  async multiSet(entries) {
    // The library refuses an empty list.
    if (entries.length > 0) await inTime(AsyncStorage.multiSet(entries.map(([key, value]) => [key, value])));
  },
  multiRemove: (keys) => inTime(AsyncStorage.multiRemove(keys)),
  getAllKeys: () => inTime(AsyncStorage.getAllKeys()),
};

/** Many things wait for one another's writes: one that never ended would stop them all. */
function inTime<T>(answer: Promise<T>): Promise<T> {
  return withTimeout<T>(answer, LIMIT_MS, () => new Error('The store gives no answer'));
}
