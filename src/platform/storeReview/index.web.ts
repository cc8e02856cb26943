/*
 * Reports a rating window as available in the browser and shows an alert instead; `request`
 * resolves to true for "Rate" and false for "Not now".
 */
import { showAlert } from '../alerts';
import type { StoreReview } from './types';

/** Shows where the store's window would stand. */
export const storeReview: StoreReview = {
  isAvailable: async () => true,
  request: () =>
    new Promise((resolve) => {
      showAlert('Rate Corvath VPN', 'On a phone, the store asks for a rating here.', [
        { text: 'Not now', style: 'cancel', onPress: () => resolve(false) },
        { text: 'Rate', onPress: () => resolve(true) },
      ]);
    }),
};
