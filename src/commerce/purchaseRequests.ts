/*
 * Turns what the user chose into the bodies that the backend gets, and tells whether two purchases
 * are the same one. The plan's body and the comparison follow the same rules for "addon", hosted
 * checkouts and the payment method; change them together, or a stored purchase may be taken for
 * one that sends something else. Keys are made apart from the bodies, and whoever wants to repeat
 * a request has to keep its key.
 */
import { withoutAbsent } from '@/tools/jsonRecord';

export interface PurchaseRequest {
  /** The term's id, or "addon" for more traffic. */
  tariffId: string;
  /** The price that the user was shown. */
  amountRub: number;
  rateId?: number;
  devices?: number;
  /** Absent for "addon". */
  autoRenew?: boolean;
  preferredPaymentMethod?: string;
  offerId?: string;
  /** The provider's page; otherwise a direct payment method. */
  checkoutMode?: string;
}

export interface ExtraDeviceCheckoutRequest {
  amountRub?: number;
  checkoutMode?: 'hosted' | 'saved';
  /** The saved payment method that the price was shown with. */
  savedMethodRevision?: string;
  /** The end of the subscription that the price was computed for. */
  expectedSubEnd?: string;
  preferredPaymentMethod?: string;
}

export interface PaymentCreateBody {
  tariff_id: string;
  amount_rub: number;
  rate_id?: number;
  devices?: number;
  save_payment_method: boolean;
  auto_renew?: boolean;
  checkout_mode?: 'hosted';
  payment_method_type?: string;
  device_id: string;
  offer_id?: string;
  platform: 'android';
}

export interface ExtraDeviceCheckoutBody {
  amount_rub?: number;
  checkout_mode?: 'hosted' | 'saved';
  payment_method_type?: string;
  saved_method_revision?: string;
  expected_sub_end?: string;
  save_payment_method: false;
  device_id: string;
  platform: 'android';
}

export function methodOf(preferred: string | undefined): 'sbp' | 'sberbank' | 'bank_card' {
  return preferred === 'sbp' || preferred === 'sberbank' ? preferred : 'bank_card';
}

export function paymentBody(request: PurchaseRequest, deviceId: string): PaymentCreateBody {
  const isPlan = request.tariffId !== 'addon';
  const isHosted = request.checkoutMode === 'hosted';
  // `save_payment_method` is a required field, so a missing `autoRenew` counts as false there,
  // while `auto_renew` itself stays undefined.
  return withoutAbsent({
    tariff_id: request.tariffId,
    amount_rub: request.amountRub,
    rate_id: request.rateId,
    devices: request.devices,
    save_payment_method: isPlan && request.autoRenew === true,
    auto_renew: isPlan ? request.autoRenew : undefined,
    checkout_mode: isHosted ? ('hosted' as const) : undefined,
    payment_method_type: isHosted ? undefined : methodOf(request.preferredPaymentMethod),
    device_id: deviceId,
    offer_id: request.offerId,
    platform: 'android',
  });
}

export function extraDeviceBody(
  request: ExtraDeviceCheckoutRequest,
  deviceId: string,
): ExtraDeviceCheckoutBody {
  // Either mode, hosted or saved, takes the place of a direct method, so one is named only when
  // there is no mode. The revision belongs to "saved" alone.
  const { checkoutMode } = request;
  return withoutAbsent({
    amount_rub: request.amountRub,
    checkout_mode: checkoutMode,
    payment_method_type: checkoutMode ? undefined : methodOf(request.preferredPaymentMethod),
    saved_method_revision: checkoutMode === 'saved' ? request.savedMethodRevision : undefined,
    expected_sub_end: request.expectedSubEnd,
    save_payment_method: false as const,
    device_id: deviceId,
    platform: 'android',
  });
}

/** The key under which the backend creates one payment, however often it is asked. */
export function buildIdempotencyKey(deviceId: string, tariff: string, method: string): string {
  let hash = 5381;
  for (let index = 0; index < deviceId.length; index++) {
    // For "ab" the value goes 5381, 177670, 5863208. Taking the remainder at every step keeps the
    // product an exact integer, however long the id is.
    hash = (hash * 33 + deviceId.charCodeAt(index)) % 2147483647;
  }
  // Together with the time this gives a new key on each call: a retry must reuse the stored key,
  // since a rebuilt one would stand for another payment.
  const random = Math.random().toString(36).slice(2, 8);
  return `pay:${hash.toString(36)}:${tariff}:${method}:${Date.now().toString(36)}${random}`;
}

export function isSamePurchaseRequest(one: PurchaseRequest, other: PurchaseRequest): boolean {
  const wanted = whatIsBought(one);
  return whatIsBought(other).every((value, index) => value === wanted[index]);
}

/**
 * The lists are compared by position, so both must come from here. What the body leaves out counts
 * as null: a differing `autoRenew` is no difference for "addon", nor is the preferred method in a
 * hosted checkout. A changed price does make it another purchase.
 */
function whatIsBought(request: PurchaseRequest) {
  return [
    request.tariffId,
    request.amountRub,
    request.rateId ?? null,
    request.devices ?? null,
    request.tariffId === 'addon' ? null : (request.autoRenew ?? null),
    request.checkoutMode === 'hosted' ? null : methodOf(request.preferredPaymentMethod),
    request.offerId ?? null,
  ];
}
