/*
 * Sells one more device slot and keeps the attempt in the account's journal, so that an
 * interrupted purchase is taken up again and not paid twice. A call first asks for the note of an
 * earlier success, then either asks about the payment that the journal entry names or sends the
 * entry's key and body. A new entry is written before its request goes out, and is cleared when
 * nothing was sent or the payment was refused or canceled. The session is compared again after
 * waiting, and a change ends the call with ACCOUNT_CHANGED.
 */
import { apiService } from '@/api/apiService';
import { captureError } from '@/core/crashReporting';
import { storage } from '@/core/storage';
import { analyticsService } from '@/telemetry/analyticsService';
import { failure, oneAtATime, type CheckoutResult } from './checkoutResult';
import { paymentAccount } from './paymentAccount';
import { settlesAttempt } from './paymentErrors';
import {
  extraDeviceJournal,
  type PaymentJournal,
  type PendingExtraDevicePurchase,
  type PendingPayment,
} from './paymentJournals';
import {
  buildIdempotencyKey,
  extraDeviceBody,
  methodOf,
  type ExtraDeviceCheckoutRequest,
} from './purchaseRequests';
import { notifySubscriptionChanged } from './subscriptionChange';

type Journal = PaymentJournal<PendingExtraDevicePurchase>;

/** Buys one more device slot, on the provider's page or at once with the saved payment method. */
export const createExtraDeviceCheckout = oneAtATime(async (request: ExtraDeviceCheckoutRequest) => {
  // Taken before the first await, so a change of user at any point of the checkout keeps the
  // result from whoever is signed in by then.
  const isSameSession = storage.sameSession();
  try {
    const result = await checkOut(request);
    return isSameSession() ? result : failure('ACCOUNT_CHANGED');
  } catch (error) {
    captureError(error);
    // The error may have come after the request got out, for example while its answer was being
    // stored, so nobody can say that nothing was charged.
    return failure('PAYMENT_UNKNOWN');
  }
});

async function checkOut(request: ExtraDeviceCheckoutRequest): Promise<CheckoutResult> {
  const epoch = storage.getSessionEpoch();
  const isSameSession = storage.sameSession();
  const account = await paymentAccount();
  if (!isSameSession()) return failure('ACCOUNT_CHANGED');
  if (!account) return failure('AUTH_REQUIRED');

  const journal = extraDeviceJournal(account.ownerId);
  let entry: PendingExtraDevicePurchase | null;
  try {
    // Comes before anything is sent: a user who never heard of the earlier success would otherwise
    // pay for a second slot.
    if (await journal.takeNote()) return failure('PREVIOUS_SUCCEEDED');
    entry = await journal.read();
  } catch {
    return failure('JOURNAL_UNREADABLE');
  }
  if (!isSameSession()) return failure('ACCOUNT_CHANGED');
  // The payment on record answers the tap, whatever the new request says: an open hosted payment
  // is also what a tap for the saved card gets.
  if (entry?.result) return settleCreated(entry, entry.result, journal, isSameSession);

  // An entry that was found may have reached the server already. `settlesAttempt` then accepts no
  // refusal without an HTTP status.
  const sentBefore = entry !== null;
  if (!entry) {
    const deviceId = (await storage.getCurrentDeviceId()) || 'unknown';
    if (!isSameSession()) return failure('ACCOUNT_CHANGED');
    const key = buildIdempotencyKey(deviceId, 'extra_device', methodOf(request.preferredPaymentMethod));
    entry = { key, body: extraDeviceBody(request, deviceId) };
    try {
      await journal.write(entry);
    } catch {
      return failure('JOURNAL_UNREADABLE');
    }
    if (!isSameSession()) {
      await journal.clear(); // nothing has been sent
      return failure('ACCOUNT_CHANGED');
    }
  }
  return send(entry, journal, { epoch, isSameSession, sentBefore });
}

async function settleCreated(
  { body }: PendingExtraDevicePurchase,
  payment: PendingPayment,
  journal: Journal,
  isSameSession: () => boolean,
): Promise<CheckoutResult> {
  const { data } = await apiService.getYooKassaPaymentStatus(payment.paymentId);
  if (!isSameSession()) return failure('ACCOUNT_CHANGED');
  if (data?.status === 'canceled') {
    await journal.clear();
    return canceled(body);
  }
  // A failed status request counts as still open and leads back to the page. A saved charge that
  // was reported as succeeded has an empty URL, so it gives PAYMENT_UNKNOWN and stays in the
  // journal for the next tap.
  if (data?.status !== 'succeeded') return payment.confirmationUrl ? payment : failure('PAYMENT_UNKNOWN');
  await journal.notePaid(payment.paymentId);
  await notifySubscriptionChanged('extra_device');
  return { ...paid(payment.paymentId), amountRub: payment.amountRub };
}

async function send(
  entry: PendingExtraDevicePurchase,
  journal: Journal,
  attempt: { epoch: number; isSameSession(): boolean; sentBefore: boolean },
): Promise<CheckoutResult> {
  const { key, body } = entry;
  analyticsService.trackNow(
    'extra_device_checkout_started',
    { amount_rub: body.amount_rub ?? null },
    { status: 'started' },
  );
  const answer = await apiService.createExtraDeviceCheckout(body, key, attempt.epoch);
  if (!attempt.isSameSession()) return failure('ACCOUNT_CHANGED');

  if (!answer.success) {
    const { error: reason, errorCode } = answer;
    analyticsService.trackNow(
      'extra_device_checkout_failed',
      { reason, code: errorCode },
      { status: 'failed', errorCode: 'EXTRA_DEVICE_BACKEND_ERROR', severity: 'warning' },
    );
    // The entry stays, and the next tap repeats the same key and body.
    if (!settlesAttempt(answer, attempt)) return failure('PAYMENT_UNKNOWN', reason);
    await journal.clear();
    // Only decides when the server sent no code: "Подтвердите почту" alone gives EMAIL_REQUIRED,
    // while any code that came with it wins.
    const isAboutEmail = /e-?mail|почт/i.test(reason ?? '');
    return failure(errorCode || (isAboutEmail ? 'EMAIL_REQUIRED' : 'BACKEND_ERROR'), reason);
  }

  const { payment_id: paymentId, status, confirmation } = answer.data;
  if (status === 'canceled') {
    await journal.clear();
    return canceled(body);
  }
  if (!paymentId || (status !== 'pending' && status !== 'succeeded')) return failure('PAYMENT_UNKNOWN');

  const isCharge = body.checkout_mode === 'saved';
  // A saved charge goes in as pending even when the answer says succeeded. Its id is then on
  // record if the check below fails, and the next tap asks about that payment.
  if (status === 'pending' || isCharge) {
    const result: PendingPayment = {
      ok: true,
      paymentId,
      status: 'pending',
      confirmationUrl: status === 'pending' ? (confirmation?.confirmation_url ?? '') : '',
      amountRub: body.amount_rub,
    };
    await journal.write({ ...entry, result });
    if (!attempt.isSameSession()) return failure('ACCOUNT_CHANGED');
    if (status === 'pending') return result.confirmationUrl ? result : failure('PAYMENT_UNKNOWN');
    // The saved card is charged without the user seeing a page: the payment itself has to say so too.
    const check = await apiService.getYooKassaPaymentStatus(paymentId);
    if (!attempt.isSameSession()) return failure('ACCOUNT_CHANGED');
    if (check.data?.status !== 'succeeded') return failure('PAYMENT_UNKNOWN');
  }
  await journal.write({ ...entry, isPaid: true });
  await notifySubscriptionChanged('extra_device');
  return paid(paymentId);
}

function paid(paymentId: string) {
  return { ok: true, paymentId, status: 'succeeded' } as const;
}

/**
 * A saved method has no page that the user could have left, so its cancellation counts as a
 * decline.
 */
function canceled({ checkout_mode }: PendingExtraDevicePurchase['body']): CheckoutResult {
  return failure(checkout_mode === 'saved' ? 'SAVED_METHOD_DECLINED' : 'BACKEND_ERROR', 'payment canceled');
}
