/*
 * Handles buying and what surrounds it: plans, extra device slots, gifts, offers, payment history
 * and StoreKit. The three calls that start a checkout ask canStartYooKassaCheckout first, and send
 * an idempotency key and a session epoch with the purchase. Gift previews and redemptions are
 * instead closed by the App Store build flag. Answers pass through normalizers on their way to the
 * caller, apart from payments, which are handed on as they come. The StoreKit calls reduce
 * failures to null or false.
 */
import {
  normalizeExperimentAssignment,
  normalizeExtraDeviceOffer,
  normalizeFirstMonthOffer,
  normalizeGiftOrder,
  normalizeGiftProduct,
  normalizeGrowthExperiment,
  normalizeGrowthOffer,
  normalizePayment,
  normalizePlan,
  type ExperimentAssignment,
  type ExtraDeviceOffer,
  type FirstMonthOffer,
  type GiftOrder,
  type GiftProduct,
  type GrowthOfferList,
  type PaymentHistoryItem,
  type Plan,
} from '@/api/commerceRecords';
import { handleError, type ApiFailure, type ApiResult, type ApiSuccess } from '@/api/result';
import { asRecord, firstPresent, type JsonRecord } from '@/tools/jsonRecord';
import { api } from '@/api/transport';
import { apiPath } from '@/tools/path';
import { canStartYooKassaCheckout, isAppStoreBuild } from '@/core/paymentPolicy';
import { storage } from '@/core/storage';

import { CHECKOUT_UNAVAILABLE } from './checkoutGate';
import { resultOf } from './envelope';

/**
 * The calls that give a Payment pass no mapper to resultOf, so nothing checks these fields;
 * callers must test payment_id before using it.
 */
export interface Payment {
  payment_id?: string;
  status?: string;
  confirmation?: { confirmation_url?: string };
  amount_rub?: number | string;
  payment_method_type?: string;
}

/**
 * Both ids are required here, because createGiftOrder rejects an answer that lacks either.
 */
export interface GiftPayment {
  paymentId: string;
  giftOrderId: string;
  status: string;
  confirmation?: { confirmation_url?: string };
}

export interface GiftPreview {
  status: string;
  days: number;
  title: string;
}

export interface GiftRedemption {
  order: GiftOrder;
  subscriptionExpiresAt: string;
  daysAdded: number;
}

/** The plans, the one that the user has, and the offer for a first month. */
interface TariffsAnswer extends ApiSuccess<Plan[]> {
  /**
   * Passed on unchecked from the backend, or null when the answer has none.
   */
  currentPlan: unknown;
  firstMonthOffer: FirstMonthOffer | null;
  firstMonthExperiment: ExperimentAssignment | null;
}

/** The key makes a repeated request the same purchase. */
export async function createYooKassaPayment(
  body: object,
  idempotencyKey: string,
): Promise<ApiResult<Payment>> {
  // Taken before the policy check, which is asynchronous: the user could sign out or switch
  // accounts while it runs.
  const epoch = storage.getSessionEpoch();
  const allowed = await canStartYooKassaCheckout();
  // A session that changed during the check gets the same answer as a forbidden checkout, and
  // nothing is sent.
  if (!allowed || epoch !== storage.getSessionEpoch()) return CHECKOUT_UNAVAILABLE;
  return resultOf(
    api.post('/payments/yookassa/create/', body, {
      timeout: 15_000,
      headers: purchaseHeaders(idempotencyKey),
      _requiredSessionEpoch: epoch,
    }),
  );
}

export function getYooKassaPaymentStatus(paymentId: string): Promise<ApiResult<Payment>> {
  return resultOf(api.get(apiPath`/payments/yookassa/${paymentId}/`, { timeout: 8000 }));
}

export function getExtraDeviceOffer(): Promise<ApiResult<ExtraDeviceOffer>> {
  return resultOf(api.get('/devices/extra-offer/', { timeout: 8000 }), (data) =>
    asRecord(data) ? normalizeExtraDeviceOffer(data) : undefined,
  );
}

/**
 * The epoch comes from the caller, who can pass the one under which the offer was loaded. A price
 * and a saved card's revision then can't be submitted for a different session.
 */
export async function createExtraDeviceCheckout(
  body: object,
  idempotencyKey: string,
  epoch: number,
): Promise<ApiResult<Payment>> {
  if (!(await canStartYooKassaCheckout())) return CHECKOUT_UNAVAILABLE;
  return resultOf(
    api.post(
      '/devices/extra-checkout/',
      { ...body, platform: 'android' },
      {
        timeout: 15_000,
        headers: purchaseHeaders(idempotencyKey),
        _requiredSessionEpoch: epoch,
      },
    ),
  );
}

/**
 * Shared by the plan and device checkouts; a gift order sends the idempotency key alone.
 */
function purchaseHeaders(idempotencyKey: string) {
  return { 'Idempotency-Key': idempotencyKey, 'X-Corvath-Checkout-Email': 'contact' };
}

export function getGiftCatalog(): Promise<ApiResult<GiftProduct[]>> {
  return resultOf(
    api.get('/gifts/catalog/', { timeout: 8000 }),
    (data) => (Array.isArray(data.products) ? data.products.map(normalizeGiftProduct) : undefined),
    'Неверный формат каталога подарков',
  );
}

export async function createGiftOrder(
  order: { productId: string },
  idempotencyKey: string,
): Promise<ApiResult<GiftPayment>> {
  const epoch = storage.getSessionEpoch();
  // A session change during this wait isn't compared here; the epoch read above travels with the
  // request and is enforced there.
  if (!(await canStartYooKassaCheckout())) return CHECKOUT_UNAVAILABLE;
  const body = { product_id: order.productId, platform: 'android', checkout_mode: 'hosted' };
  // A gift payment is useless without both ids, since one leads to the payment and the other to
  // the gift. Numeric ids become text, so 17 turns into '17'.
  return resultOf(
    api.post('/gifts/orders/', body, {
      timeout: 15_000,
      headers: { 'Idempotency-Key': idempotencyKey },
      _requiredSessionEpoch: epoch,
    }),
    (data) =>
      data.payment_id && data.gift_order_id
        ? {
            paymentId: String(data.payment_id),
            giftOrderId: String(data.gift_order_id),
            status: data.status,
            confirmation: data.confirmation,
          }
        : undefined,
    'Неверный формат подарочного платежа',
  );
}

export function getGiftOrder(orderId: string): Promise<ApiResult<GiftOrder>> {
  return resultOf(
    api.get(apiPath`/gifts/orders/${orderId}/`, { timeout: 8000 }),
    normalizeGiftOrder,
    'Подарок не найден',
  );
}

export function getMyGiftOrders(): Promise<ApiResult<GiftOrder[]>> {
  // An empty list is a valid answer and gives no gifts; a missing list is reported as a format
  // error.
  return resultOf(
    api.get('/gifts/orders/mine/', { timeout: 8000 }),
    (data) => (Array.isArray(data.orders) ? data.orders.map(normalizeGiftOrder) : undefined),
    'Неверный формат списка подарков',
  );
}

/** Gives the gift a new link; the old one stops working. */
export function rotateGiftOrder(orderId: string): Promise<ApiResult<GiftOrder>> {
  // The answer is the whole order with its new code, so callers should replace the copy they hold.
  return resultOf(
    api.post(apiPath`/gifts/orders/${orderId}/rotate/`, {}, { timeout: 8000 }),
    normalizeGiftOrder,
    'Не удалось обновить ссылку',
  );
}

export async function previewGift(code: string): Promise<ApiResult<GiftPreview>> {
  // The build flag alone decides here, as no payment is started; the checkout policy isn't asked.
  if (isAppStoreBuild) return CHECKOUT_UNAVAILABLE;
  return resultOf(
    api.post('/gifts/preview/', { code }, { timeout: 8000 }),
    (data) => ({ status: data.status, days: Number(data.days ?? 0), title: String(data.title ?? '') }),
    'Не удалось проверить подарок',
  );
}

export async function redeemGift(code: string): Promise<ApiResult<GiftRedemption>> {
  if (isAppStoreBuild) return CHECKOUT_UNAVAILABLE;
  // The order is what proves the redemption, so an answer without one is rejected. A missing
  // expiry becomes empty text and missing days become 0.
  return resultOf(
    api.post('/gifts/redeem/', { code }, { timeout: 15_000 }),
    (data) =>
      data.order
        ? {
            order: normalizeGiftOrder(data.order),
            subscriptionExpiresAt: String(data.subscription_expires_at ?? ''),
            daysAdded: Number(data.days_added ?? 0),
          }
        : undefined,
    'Не удалось активировать подарок',
  );
}

export function getGrowthOffers(): Promise<ApiResult<GrowthOfferList>> {
  return resultOf(
    api.get('/growth/offers/', { params: { platform: 'android' }, timeout: 8000 }),
    (data) => {
      // Without a list the answer counts as malformed, whereas a single unusable offer is merely
      // dropped below.
      if (!Array.isArray(data.offers)) return undefined;
      // May be null when the answer has no experiments; the normalizers are then given undefined.
      const experiments = asRecord(data.experiments);
      return {
        offers: data.offers.map(normalizeGrowthOffer).filter((offer: unknown) => offer !== null),
        hasFirstConnected: Boolean(firstPresent(data, ['has_first_connected', 'hasFirstConnected'])),
        experiments: {
          recurringPaywall: normalizeGrowthExperiment(experiments?.recurring_paywall),
          sessionCap: normalizeGrowthExperiment(experiments?.session_cap),
        },
      };
    },
    'Неверный формат growth offers',
  );
}

/**
 * Reads the envelope directly because the current plan and the first-month offer lie beside data,
 * and the mappers given to resultOf receive data alone.
 */
export async function getTariffs(): Promise<TariffsAnswer | ApiFailure> {
  try {
    const { data: body } = await api.get('/plans/', { timeout: 8000 });
    if (!body?.success || !Array.isArray(body.data)) return handleError(new Error('Неверный формат ответа'));
    // Plans that normalizePlan can't read are left out, so the list may be shorter than the one
    // received.
    return {
      success: true,
      data: body.data.map(normalizePlan).filter((plan: Plan | null) => plan !== null),
      currentPlan: body.current_plan ?? null,
      firstMonthOffer: normalizeFirstMonthOffer(body.first_month_offer),
      firstMonthExperiment: normalizeExperimentAssignment(body.experiments?.first_month_discount),
    };
  } catch (failure) {
    return handleError(failure);
  }
}

export async function getPaymentHistory(): Promise<ApiResult<PaymentHistoryItem[]>> {
  try {
    const { data: body } = await api.get('/payments/history/', {
      params: { history_version: 2 },
      timeout: 8000,
    });
    // Accepts three shapes: { data: [...] }, { results: [...] } and a bare list, which has neither
    // field and so is taken itself. An empty data list stops the search and gives an empty
    // history.
    const list = body?.data ?? body?.results ?? body;
    // Tests for an explicit false, because a bare list carries no success field.
    if (body?.success === false || !Array.isArray(list)) {
      return handleError(new Error('Неверный формат истории платежей'));
    }
    return { success: true, data: list.map(normalizePayment) };
  } catch (failure) {
    return handleError(failure);
  }
}

/**
 * Null covers a failed request, a refusal, an empty catalog field and a changed session alike;
 * callers can't tell them apart.
 */
export async function getStoreKitCatalog(): Promise<JsonRecord | null> {
  const epoch = storage.getSessionEpoch();
  try {
    const { data: body } = await api.get('/payments/storekit/catalog/', {
      timeout: 8000,
      _requiredSessionEpoch: epoch,
    });
    // Compared again after the answer, so a catalog fetched for a session that has since ended is
    // discarded.
    return body?.success && epoch === storage.getSessionEpoch() ? (body.data ?? null) : null;
  } catch {
    return null;
  }
}

export async function confirmStoreKitTransaction(signedTransaction: string, epoch: number): Promise<boolean> {
  try {
    const { data: body } = await api.post(
      '/payments/storekit/confirm/',
      { signed_transaction: signedTransaction },
      { timeout: 15_000, _requiredSessionEpoch: epoch },
    );
    // False doesn't prove that the backend turned the transaction down: the session may have
    // changed after it was confirmed, or the answer may have been lost.
    return body?.success === true && epoch === storage.getSessionEpoch();
  } catch {
    return false;
  }
}
