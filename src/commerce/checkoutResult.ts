import type { PendingPayment } from './paymentJournals';

/** What every checkout answers. A pending payment goes on at `confirmationUrl`. */
export type CheckoutResult = PendingPayment | PaidResult | CheckoutFailure;

interface PaidResult {
  ok: true;
  paymentId: string;
  status: 'succeeded';
  amountRub?: number;
}

/** `code` is for `paymentErrorKey`, `reason` for whoever looks for the cause. */
interface CheckoutFailure {
  ok: false;
  code: string;
  reason: string;
}

export function failure(code: string, reason = code): CheckoutFailure {
  return { ok: false, code, reason };
}

/** Refuses a second call while one runs: two taps are one purchase. */
export function oneAtATime<T>(
  work: (request: T) => Promise<CheckoutResult>,
): (request: T) => Promise<CheckoutResult> {
  let running = false;
  return async (request) => {
    if (running) return failure('IN_PROGRESS');
    running = true;
    try {
      return await work(request);
    } finally {
      running = false;
    }
  };
}
