import * as Library from 'react-native-keychain';
import type { Keychain } from './types';

/** Stands for an empty secret, which the library refuses. */
const EMPTY = '\u0000';

export const keychain: Keychain = {
  async setGenericPassword(account, password, { service }) {
    const stored = await Library.setGenericPassword(account, password || EMPTY, {
      service,
      accessible: Library.ACCESSIBLE.AFTER_FIRST_UNLOCK_THIS_DEVICE_ONLY,
    });
    if (stored === false) throw new Error('The keychain refused the entry');
  },
  async getGenericPassword({ service }) {
    const entry = await Library.getGenericPassword({ service });
    if (!entry) return false;
    return { username: entry.username, password: entry.password === EMPTY ? '' : entry.password };
  },
  async resetGenericPassword({ service }) {
    const removed = await Library.resetGenericPassword({ service });
    if (removed === false) throw new Error('The keychain kept the entry');
  },
};
