import { apiService } from '@/api/apiService';
import type { GiftProduct } from '@/api/commerceRecords';
import type { GiftPayment } from '@/api/endpoints/commerce';
import type { ApiFailure } from '@/api/result';
import { isDefinitiveRejection } from '@/commerce/paymentErrors';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { analyticsService } from '@/telemetry/analyticsService';
import { createStore } from '@/tools/store';

interface GiftCheckoutState {
  /** The attempt key has been looked for: before that a press could begin a second payment. */
  isReady: boolean;
  isBusy: boolean;
  /** Of the last start; without a text of its own when no refusal came. */
  failure: ApiFailure | null;
}

interface Exits {
  /** The entry of the attempt key goes when the payment has ended. */
  pay(payment: GiftPayment, confirmationUrl: string, storageKey: string): void;
  /** False when the user has left and doesn't see it. */
  paid(giftOrderId: string): boolean;
}

/**
 * Buys one gift. The attempt key makes repeated requests the same payment; it is kept until that payment is known
 * to be over, or the next press could pay a second time.
 */
export function createGiftCheckout(product: GiftProduct, accountId: string, exits: Exits) {
  const storageKey = giftAttemptStorageKey(product.id, accountId);
  const state = createStore<GiftCheckoutState>({ isReady: false, isBusy: false, failure: null });
  const change = (changes: Partial<GiftCheckoutState>) => state.set((now) => ({ ...now, ...changes }));
  let attempt: { key: string; isStored: boolean } | null = null;

  async function storeKey(key: string): Promise<string> {
    const isStored = await storage.setString(storageKey, key).then(
      () => true,
      () => false,
    );
    attempt = { key, isStored };
    return key;
  }

  /** The key of the payment that may still be open, or else a new one. Fails when nobody can tell. */
  async function findKey(): Promise<string> {
    // What the store holds is then older than the key in use.
    if (attempt && !attempt.isStored) return storeKey(attempt.key);
    const stored = await storage.getString(storageKey);
    if (!stored) return storeKey(newAttemptKey(product.id));
    attempt = { key: stored, isStored: true };
    return stored;
  }

  async function start(): Promise<ApiFailure | null> {
    // Kept in memory only, it would be gone with the application, and the next press would pay once more.
    const key = attempt?.isStored ? attempt.key : await findKey();
    const isSameSession = storage.sameSession();
    const answer = await apiService.createGiftOrder({ productId: product.id }, key);
    // Whoever signs in again finds the payment at the next press.
    if (!isSameSession()) return null;
    if (!answer.success) {
      // Without an answer from the server an earlier request may have got through all the same.
      const isOver = answer.httpStatus !== undefined && isDefinitiveRejection(answer);
      if (isOver) await storeKey(newAttemptKey(product.id));
      return answer;
    }
    const { status, confirmation, giftOrderId } = answer.data;
    if (status === 'succeeded') {
      // Who was not told would pay for the same gift again: the next press finds this payment once more.
      if (exits.paid(giftOrderId)) await storage.remove(storageKey).catch(() => undefined);
      return null;
    }
    if (status === 'pending' && confirmation?.confirmation_url) {
      exits.pay(answer.data, confirmation.confirmation_url, storageKey);
      return null;
    }
    if (status === 'canceled') await storeKey(newAttemptKey(product.id));
    return { success: false };
  }

  return {
    state,

    /** When the screen comes to the front: the payment page may have ended the attempt meanwhile. */
    async prepare(): Promise<void> {
      if (state.get().isBusy) return;
      change({ isReady: false });
      // Unreadable now, the key is looked for once more at the press.
      await findKey().catch(() => undefined);
      change({ isReady: true });
    },

    async pay(): Promise<void> {
      const { isReady, isBusy } = state.get();
      if (!isReady || isBusy) return;
      change({ isBusy: true, failure: null });
      analyticsService.trackNow('gift_checkout_started', {
        product_id: product.id,
        days: product.days,
        amount_rub: product.amountRub,
      });
      const failure = await start().catch((): ApiFailure => ({ success: false }));
      change({ isBusy: false, failure });
    },
  };
}

/** Each account has its own: the next one's payment must not end the attempt of somebody who comes back to it. */
export function giftAttemptStorageKey(productId: string, accountId: string): string {
  return `${APP_STORAGE_KEYS.giftCheckoutAttemptPrefix}:${productId}:hosted:${accountId}`;
}

function newAttemptKey(productId: string): string {
  const random = Math.random().toString(36).slice(2, 9).padEnd(7, '0');
  return `gift:${productId}:${Date.now().toString(36)}:${random}`;
}
