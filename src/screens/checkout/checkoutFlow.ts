import { apiService } from '@/api/apiService';
import { trackCheckoutAbandonedPushEvent } from '@/api/pushEvents';
import { createYooKassaCheckout, getPendingPurchase, resumePendingPurchase } from '@/commerce/hostedCheckout';
import { isPaidMeanwhile, settleOpenPayments } from '@/commerce/paymentStatus';
import { notifySubscriptionChanged, SUBSCRIPTION_CHANGED_EVENT } from '@/commerce/subscriptionChange';
import type { CheckoutResult } from '@/commerce/checkoutResult';
import type { PendingPurchase } from '@/commerce/paymentJournals';
import { isSamePurchaseRequest, type PurchaseRequest } from '@/commerce/purchaseRequests';
import { appEvents } from '@/core/events';
import type { Subscription } from '@/core/records';
import { storage } from '@/core/storage';
import { paidUntil } from '@/core/subscription';
import type { TextKey } from '@/i18n/textKey';
import type { PaymentWebViewRouteParams, PaySuccessRouteParams } from '@/navigation/routes';
import { analyticsService } from '@/telemetry/analyticsService';
import { createStore } from '@/tools/store';
import { withTimeout } from '@/tools/withTimeout';
import { ADDON, type CheckoutOrder } from './checkoutOrder';

interface CheckoutState {
  /** Only one of them runs; what is pressed meanwhile does nothing. */
  running: 'payment' | 'check' | null;
  /** A purchase that was begun and not finished. */
  pending: PendingPurchase | null;
}

interface Exits {
  toPage(params: PaymentWebViewRouteParams): void;
  toSuccess(params: PaySuccessRouteParams): void;
  /** The order's price is no longer true. */
  toNewPrices(order: CheckoutOrder): void;
  /** The order has been paid for. */
  leave(): void;
  say(textKey: TextKey): void;
  sayFailure(code: string): void;
}

interface Payer {
  autoRenew: boolean;
  hasEmail: boolean;
  /** The subscription as the user knows it. */
  subscription: Subscription | null;
  /** Stores the address for the receipt; absent where the account has one. */
  saveEmail?: () => Promise<boolean>;
}

const DAY_MS = 86_400_000;
/** Nobody waits longer for news of the account before paying. */
const ANSWER_WITHIN_MS = 3000;
const MOVED_PRICE = ['price_changed', 'tariff_not_found'];

/** The steps from an order to its payment. */
export function createCheckoutFlow(checkoutSessionId: string, exits: Exits) {
  const state = createStore<CheckoutState>({ running: null, pending: null });
  const isSameSession = storage.sameSession();
  let isLeftForPayment = false;
  let isPaid = false;

  async function readPending(): Promise<void> {
    try {
      const pending = await getPendingPurchase();
      state.patch({ pending });
    } catch {
      // Paying tells when the journal can't be read; until then what was known stays.
    }
  }

  async function run(running: 'payment' | 'check', work: () => Promise<void>): Promise<void> {
    if (state.get().running) return;
    state.patch({ running });
    try {
      await work();
    } finally {
      state.patch({ running: null });
    }
  }

  /** To the provider's page, or past it when the money has been taken already. */
  function goOn(result: CheckoutResult & { ok: true }, about: PaymentWebViewRouteParams): void {
    isLeftForPayment = true;
    const { planId, devices, offerId, method } = about;
    const amountRub = result.amountRub ?? about.amountRub;
    if (result.status === 'succeeded') {
      exits.toSuccess({ planId, amountRub, devices, offerId, ...(method && { method }) });
    } else {
      const { paymentId, confirmationUrl } = result;
      exits.toPage({ ...about, amountRub, paymentId, confirmationUrl });
    }
  }

  /** Another device of the account may have bought the plan meanwhile: who pays now should know. */
  async function endIfBought(planId: string, subscription: Subscription | null): Promise<boolean> {
    if (planId === ADDON) return false;
    const me = await withTimeout(apiService.getMobileMe(), ANSWER_WITHIN_MS, () => null);
    const isNews = paidUntil(me?.data?.subscription) > paidUntil(subscription) + DAY_MS;
    if (!isNews || !isSameSession()) return false;
    // It may as well have been the payment that was left open here.
    const isTold = await settleOpenPayments();
    if (!isSameSession()) return false;
    if (!isTold) {
      exits.sayFailure('PREVIOUS_SUCCEEDED');
      void notifySubscriptionChanged('previous_succeeded');
    }
    // A payment that was left open here would still take money, for a second term.
    isPaid = true;
    exits.leave();
    return true;
  }

  async function create(order: CheckoutOrder, payer: Payer): Promise<void> {
    const { planId, amountRub, devices, offerId, context, source } = order;
    const about = { plan_id: planId, amount_rub: amountRub, devices };
    const isSameAccount = storage.sameSession();
    analyticsService.trackNow('checkout_pay_tapped', {
      ...about,
      context,
      source,
      checkout_session_id: checkoutSessionId,
      has_email: payer.hasEmail,
      offer_id: offerId,
    });
    // This press was for the same purchase.
    if (await isPaidMeanwhile()) return readPending();
    if (isPaid) return exits.leave();
    if (payer.saveEmail && !(await payer.saveEmail())) return;
    if (await endIfBought(planId, payer.subscription)) return;
    if (!isSameAccount()) return;

    const reportFailure = (details: object, errorCode: string) =>
      analyticsService.trackNow(
        'checkout_failed',
        { ...about, ...details },
        { status: 'failed', errorCode, severity: 'error' },
      );
    let result: CheckoutResult;
    try {
      result = await createYooKassaCheckout(requestFor(order, payer.autoRenew));
    } catch (error) {
      reportFailure({ reason: error instanceof Error ? error.message : '' }, 'CHECKOUT_UNEXPECTED_ERROR');
      exits.say('payment.statusFailed');
      return;
    }
    if (result.ok) {
      goOn(result, { planId, amountRub, devices, offerId, context, source, checkoutSessionId });
      return;
    }
    const { code, reason } = result;
    if (code === 'USER_CANCELLED') return;
    reportFailure({ reason, code }, code || 'CHECKOUT_FAILED');
    tellOfRefusal(code, order);
    await readPending();
  }

  function tellOfRefusal(code: string, order: CheckoutOrder): void {
    if (!MOVED_PRICE.includes(code)) return exits.sayFailure(code);
    exits.sayFailure('EXTRA_PRICE_CHANGED');
    exits.toNewPrices(order);
  }

  async function goOnWithPending(
    subscription: Subscription | null,
    work: (pending: PendingPurchase) => Promise<void>,
  ): Promise<void> {
    const { pending } = state.get();
    if (!pending) return;
    await run('check', async () => {
      if (await endIfBought(pending.request.tariffId, subscription)) return;
      if (isSameSession()) await work(pending);
    });
  }

  async function check({ request }: PendingPurchase, order: CheckoutOrder): Promise<void> {
    const { context, source } = order;
    try {
      const result = await resumePendingPurchase();
      if (result.ok) goOn(result, { ...paramsOf(request), context, source, checkoutSessionId });
      else if (result.code !== 'IN_PROGRESS') tellOfRefusal(result.code, order);
    } catch {
      exits.say('payment.statusFailed');
    }
    await readPending();
  }

  return {
    state,

    /** The screen has come to the front: what was left open may have been paid or declined meanwhile. */
    refresh(): void {
      // Whoever comes back from the receipt must not stand before the same button again.
      if (isPaid) return exits.leave();
      void readPending();
      void settleOpenPayments().then(readPending);
    },

    pay: (order: CheckoutOrder, payer: Payer) => run('payment', () => create(order, payer)),

    /** Finds out what became of the pending purchase, and goes on with it. */
    resume: (order: CheckoutOrder, subscription: Subscription | null) =>
      goOnWithPending(subscription, (pending) => check(pending, order)),

    /** Back to the provider's page of the pending purchase. */
    returnToPage: (subscription: Subscription | null) =>
      goOnWithPending(subscription, async ({ result, request }) => {
        if (result) goOn(result, paramsOf(request));
      }),

    /** Learns until the result is called that a payment has gone through, on its page or found out elsewhere. */
    open: () =>
      appEvents.on(SUBSCRIPTION_CHANGED_EVENT, ({ reason }) => {
        isPaid ||= isLeftForPayment && reason === 'payment_succeeded';
        void readPending();
      }),

    /** The screen closes. An order that went on to its payment isn't abandoned, even if the user came back. */
    close(order: CheckoutOrder): void {
      if (isLeftForPayment || isPaid || !isSameSession()) return;
      const payload = {
        reason: 'checkout_screen_closed',
        plan_id: order.planId,
        amount_rub: order.amountRub,
        devices: order.devices,
        rate_id: order.rateId,
        context: order.context,
        source: order.source,
        offer_id: order.offerId,
        checkout_session_id: checkoutSessionId,
      };
      analyticsService.trackNow('checkout_abandoned', payload, { status: 'cancelled', severity: 'info' });
      void trackCheckoutAbandonedPushEvent(order.planId, checkoutSessionId, payload);
    },
  };
}

/** What was agreed about renewal, if the purchase that waits is this very order: it can't be paid in another way. */
export function agreedRenewal(pending: PendingPurchase | null, order: CheckoutOrder): boolean | undefined {
  const agreed = pending?.request.autoRenew;
  if (agreed === undefined) return undefined;
  return isSamePurchaseRequest(pending!.request, requestFor(order, agreed)) ? agreed : undefined;
}

function requestFor(order: CheckoutOrder, autoRenew: boolean): PurchaseRequest {
  const { planId, amountRub, rateId, devices, offerId } = order;
  return {
    tariffId: planId,
    amountRub,
    rateId,
    devices,
    ...(planId !== ADDON && { autoRenew }),
    checkoutMode: 'hosted',
    offerId,
  };
}

function paramsOf({
  tariffId,
  amountRub,
  devices,
  preferredPaymentMethod,
  offerId,
}: PendingPurchase['request']) {
  return { planId: tariffId, amountRub, devices, method: preferredPaymentMethod, offerId };
}
