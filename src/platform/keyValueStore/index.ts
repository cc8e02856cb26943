import AsyncStorage from '@react-native-async-storage/async-storage';
import { createLimit } from '@/tools/withTimeout';
import type { KeyValueStore } from './types';

/** Many things wait for one another's writes: one that never ended would stop them all. */
const limited = createLimit(10_000, 'The store gives no answer');

export const keyValueStore: KeyValueStore = {
  getItem: (key) => limited(AsyncStorage.getItem(key)),
  setItem: (key, value) => limited(AsyncStorage.setItem(key, value)),
  removeItem: (key) => limited(AsyncStorage.removeItem(key)),
  multiGet: (keys) => limited(AsyncStorage.multiGet(keys)),
  async multiSet(entries) {
    // The library refuses an empty list.
    if (entries.length > 0) await limited(AsyncStorage.multiSet(entries.map(([key, value]) => [key, value])));
  },
  multiRemove: (keys) => limited(AsyncStorage.multiRemove(keys)),
  getAllKeys: () => limited(AsyncStorage.getAllKeys()),
};
