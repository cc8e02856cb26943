/*
 * Maps the codes of failed payments to a fixed list that has texts, and judges whether a failure
 * closes an attempt. That judgement protects against double charges: a failure taken for final
 * lets the next tap create a new payment, so doubtful ones count as open.
 */
import type { ApiFailure } from '@/api/result';
import type { TextKey } from '@/i18n/textKey';

/** Each has its text under "paymentErrors". */
export const PAYMENT_ERROR_CODES = [
  'IN_PROGRESS',
  'AUTH_REQUIRED',
  'ACCOUNT_CHANGED',
  'PREVIOUS_SUCCEEDED',
  'PAYMENT_PENDING',
  'PAYMENT_UNKNOWN',
  'RENEWAL_UNAVAILABLE',
  'RENEWAL_CHOICE_REQUIRED',
  'BACKEND_ERROR',
  'NO_CONFIRMATION_URL',
  'JOURNAL_UNREADABLE',
  'EMAIL_REQUIRED',
  'NO_PAID_SUBSCRIPTION',
  'SAVED_METHOD_DECLINED',
  'SAVED_METHOD_CHANGED',
  'EXTRA_PRICE_CHANGED',
  'RENEW_CURRENT_PLAN',
  'APPLE_SUBSCRIPTION_ACTIVE',
  'STOREKIT_REQUIRED',
] as const;

export type PaymentErrorCode = (typeof PAYMENT_ERROR_CODES)[number];

/**
 * Keys are in lower case because the lookup lowers the server's code first.
 */
const SERVER_CODES = new Map<string, PaymentErrorCode>([
  ['renew_current_plan', 'RENEW_CURRENT_PLAN'],
  ['apple_subscription_active', 'APPLE_SUBSCRIPTION_ACTIVE'],
  ['storekit_required', 'STOREKIT_REQUIRED'],
  ['email_verification_required', 'EMAIL_REQUIRED'],
  ['email_required', 'EMAIL_REQUIRED'],
  ['no_paid_subscription', 'NO_PAID_SUBSCRIPTION'],
  ['saved_method_unavailable', 'SAVED_METHOD_DECLINED'],
  ['saved_method_changed', 'SAVED_METHOD_CHANGED'],
  ['extra_price_changed', 'EXTRA_PRICE_CHANGED'],
  ['payment_outcome_unknown', 'PAYMENT_UNKNOWN'],
  ['idempotency_conflict', 'PAYMENT_UNKNOWN'],
]);

/**
 * Own codes must match exactly, the server's in any case: "Email_Required" gives EMAIL_REQUIRED.
 * Unknown or missing codes become BACKEND_ERROR.
 */
export function paymentErrorCode(code: string | undefined): PaymentErrorCode {
  const own = PAYMENT_ERROR_CODES.find((one) => one === code);
  return own ?? SERVER_CODES.get(code?.toLowerCase() ?? '') ?? 'BACKEND_ERROR';
}

export function paymentErrorKey(code: string | undefined): TextKey {
  return `paymentErrors.${paymentErrorCode(code)}`;
}

/** Whether a failed answer means that nothing was bought and nothing will be. */
export function isDefinitiveRejection({ error = '', errorCode = '', httpStatus }: ApiFailure): boolean {
  if (['payment_outcome_unknown', 'idempotency_conflict'].includes(errorCode.toLowerCase())) return false;
  // A real status outweighs the text, which is searched only without one.
  if (httpStatus !== undefined) return isRefusal(httpStatus);
  if (/неизвест|unknown|временно недоступ|temporarily/i.test(error)) return false;
  // "Request failed with status code 422" is a refusal, the same text with 502 is not.
  const status = /status code (\d{3})(?!\w)/i.exec(error)?.[1];
  if (status) return isRefusal(Number(status));
  if (/network|timeout|timed out|econn|enotfound|aborted|cancel|session changed/i.test(error)) return false;
  // An empty failure, or an answer that couldn't be read, says nothing about the payment.
  return errorCode !== '' || (error !== '' && error !== 'Неверный формат ответа');
}

function isRefusal(status: number): boolean {
  // 400 and 422 are final; 409, 429 and 500 leave the attempt open.
  return status >= 400 && status <= 499 && ![401, 403, 408, 409, 425, 429].includes(status);
}

/**
 * Whether this refusal settles an attempt, so that the next one may be a new payment. Stricter than the rule above:
 * a fault of the device itself may have come after a request got out.
 */
export function settlesAttempt(answer: ApiFailure, { sentBefore }: { sentBefore: boolean }): boolean {
  const isServerAnswer = answer.httpStatus !== undefined;
  // A failure with a code but no status settles a first request, never a repeated one.
  if (!isServerAnswer && (sentBefore || !answer.errorCode)) return false;
  return isDefinitiveRejection(answer);
}
