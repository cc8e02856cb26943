import { apiService } from '@/api/apiService';
import type { GiftProduct } from '@/api/commerceRecords';
import type { GiftPayment } from '@/api/endpoints/commerce';
import type { ApiFailure } from '@/api/result';
import {
  giftAttemptStorageKey,
  giftOutcome,
  readGiftAttempt,
  writeGiftAttempt,
  type GiftAttempt,
} from '@/commerce/giftAttempts';
import { isDefinitiveRejection } from '@/commerce/paymentErrors';
import { storage } from '@/core/storage';
import { analyticsService } from '@/telemetry/analyticsService';
import { createSerialChain } from '@/tools/serialChain';
import { createStore } from '@/tools/store';

interface GiftCheckoutState {
  /** The attempt key has been looked for: before that a press could begin a second payment. */
  isReady: boolean;
  isBusy: boolean;
  amountRub: number;
  /** The user has to see the new price before the provider's page. */
  hasPriceMoved: boolean;
  /** Why the last press led to no payment. It has a text of its own only when the service refused. */
  failure: ApiFailure | null;
}

interface Exits {
  /** `storageKey` names the entry of the attempt key, to be removed when the payment has come to nothing. */
  pay(payment: GiftPayment, confirmationUrl: string, amountRub: number, storageKey: string): void;
  paid(giftOrderId: string): void;
  /** The price in the catalogue is out of date. */
  priceMoved(): void;
}

/** One order at a time, also where the screen was opened anew: the later press finds what the earlier one began. */
const inTurn = createSerialChain();

/**
 * Buys one gift. The attempt key makes repeated requests the same payment; it is kept until that payment is known
 * to be over, or the next press could pay a second time.
 */
export function createGiftCheckout(product: GiftProduct, accountId: string, exits: Exits) {
  const storageKey = giftAttemptStorageKey(product.id, accountId);
  const state = createStore<GiftCheckoutState>({
    isReady: false,
    isBusy: false,
    amountRub: product.amountRub,
    hasPriceMoved: false,
    failure: null,
  });
  const { patch } = state;
  /** What the store couldn't take yet: what it holds is older. */
  let unstored: GiftAttempt | null = null;

  /** Fails when the store does: lost with the application, the attempt would let the next press pay once more. */
  async function keep(attempt: GiftAttempt): Promise<GiftAttempt> {
    unstored = attempt;
    await writeGiftAttempt(storageKey, attempt);
    unstored = null;
    return attempt;
  }
  const begin = () => keep({ key: newAttemptKey(product.id) });

  /** The attempt whose payment may still be open, or else a new one. Fails when nobody can tell. */
  async function findAttempt(): Promise<GiftAttempt> {
    return unstored ? keep(unstored) : ((await readGiftAttempt(storageKey)) ?? begin());
  }

  async function start(isSameSession: () => boolean): Promise<ApiFailure | null> {
    if (!isSameSession()) return null;
    let { key, orderId } = await findAttempt();
    const outcome = orderId ? await giftOutcome(orderId) : null;
    // Somebody has that gift already, perhaps shown to the buyer on another device: this press is for the next one.
    if (outcome === 'over') ({ key, orderId } = await begin());
    if (!isSameSession()) return null;
    if (outcome === 'ready') {
      // Asked for this order again, the service might refuse what it no longer sells.
      exits.paid(orderId!);
      return null;
    }
    const answer = await apiService.createGiftOrder({ productId: product.id }, key);
    // Whoever signs in again finds the payment at the next press.
    if (!isSameSession()) return null;
    if (!answer.success) {
      // Without an answer from the server an earlier request may have got through all the same, and what was refused
      // now may still be paid in a bank.
      const isOver =
        answer.httpStatus !== undefined && outcome !== 'pending' && isDefinitiveRejection(answer);
      if (isOver) await begin();
      return answer;
    }
    const { status, confirmation, giftOrderId } = answer.data;
    // The application may end before the payment does: the next start asks for this gift.
    if (giftOrderId !== orderId) await keep({ key, orderId: giftOrderId });
    if (status === 'succeeded') {
      exits.paid(giftOrderId);
      return null;
    }
    if (status === 'pending' && confirmation?.confirmation_url) {
      const { data: order } = await apiService.getGiftOrder(giftOrderId);
      if (!isSameSession()) return null;
      const { amountRub } = state.get();
      // A price that the answer doesn't name stands on the provider's page.
      if (order?.amountRub && order.amountRub !== amountRub) {
        patch({ amountRub: order.amountRub, hasPriceMoved: true });
        exits.priceMoved();
      } else {
        exits.pay(answer.data, confirmation.confirmation_url, amountRub, storageKey);
      }
      return null;
    }
    if (status === 'canceled') await begin();
    return { success: false };
  }

  return {
    state,

    /** When the screen comes to the front: the payment page may have ended the attempt meanwhile. */
    async prepare(): Promise<void> {
      if (state.get().isBusy) return;
      patch({ isReady: false });
      // A key that can't be read here is looked for again at the press.
      await findAttempt().catch(() => undefined);
      patch({ isReady: true });
    },

    async pay(): Promise<void> {
      const { isReady, isBusy, amountRub } = state.get();
      if (!isReady || isBusy) return;
      patch({ isBusy: true, hasPriceMoved: false, failure: null });
      analyticsService.trackNow('gift_checkout_started', {
        product_id: product.id,
        days: product.days,
        amount_rub: amountRub,
      });
      const isSameSession = storage.sameSession();
      const failure = await inTurn(() => start(isSameSession)).catch((): ApiFailure => ({ success: false }));
      patch({ isBusy: false, failure });
    },
  };
}

function newAttemptKey(productId: string): string {
  const random = Math.random().toString(36).slice(2, 9).padEnd(7, '0');
  return `gift:${productId}:${Date.now().toString(36)}:${random}`;
}
