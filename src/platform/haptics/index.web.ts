import type { Haptics } from './types';

/** Browsers on phones can vibrate; elsewhere there is nothing to feel. */
export const haptics: Haptics = {
  async perform(kind) {
    navigator.vibrate?.(kind === 'heavy' || kind === 'error' ? 30 : 10);
  },
};
