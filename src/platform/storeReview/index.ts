import type { StoreReview } from './types';

/** Loaded when it is first needed: few users are ever asked. */
const library = () => require('expo-store-review') as typeof import('expo-store-review');

export const storeReview: StoreReview = {
  async isAvailable() {
    try {
      return (await library().isAvailableAsync()) === true;
    } catch {
      return false;
    }
  },
  async request() {
    // Android's store never tells what the user did; its window ends without an answer.
    const answer: unknown = await library().requestReview();
    return answer === true;
  },
};
