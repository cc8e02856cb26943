/** Everything that screens need to take a payment. */
export type { CheckoutFailure, CheckoutResult } from './checkoutResult';
export { createExtraDeviceCheckout } from './extraDeviceCheckout';
export { createYooKassaCheckout, getPendingPurchase, resumePendingPurchase } from './hostedCheckout';
export {
  isDefinitiveRejection,
  PAYMENT_ERROR_CODES,
  paymentErrorCode,
  paymentErrorKey,
  type PaymentErrorCode,
} from './paymentErrors';
export type { PendingPurchase } from './paymentJournals';
export {
  pollPaymentStatus,
  settleOpenPayments,
  type PaymentOutcome,
  type PaymentPollOptions,
} from './paymentStatus';
export {
  isSamePurchaseRequest,
  type ExtraDeviceCheckoutRequest,
  type PurchaseRequest,
} from './purchaseRequests';
export { EXTRA_DEVICE_PAID_EVENT, SUBSCRIPTION_CHANGED_EVENT } from './subscriptionChange';
