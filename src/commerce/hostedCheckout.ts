/*
 * Creates payments for plans and add-ons and leads the user to the provider's page. A call first
 * deals with what the account's journal holds: a payment with a known id is asked about, an entry
 * without one is sent again. Only if that leaves nothing open is a new entry written and sent,
 * through the same `sendCreate` that repeats an old one. The answer decides whether the entry is
 * cleared, marked as paid, completed with the payment or left as it was. The account is checked
 * again along the way, so that a purchase doesn't go on under another sign-in.
 */
import { apiService } from '@/api/apiService';
import { addBreadcrumb } from '@/core/crashReporting';
import { storage } from '@/core/storage';
import { analyticsService } from '@/telemetry/analyticsService';
import { failure, oneAtATime, type CheckoutResult } from './checkoutResult';
import { paymentAccount, type PaymentAccount } from './paymentAccount';
import { settlesAttempt } from './paymentErrors';
import {
  purchaseJournal,
  type PaymentJournal,
  type PendingPayment,
  type PendingPurchase,
} from './paymentJournals';
import {
  buildIdempotencyKey,
  isSamePurchaseRequest,
  methodOf,
  paymentBody,
  type PurchaseRequest,
} from './purchaseRequests';
import { notifySubscriptionChanged } from './subscriptionChange';

/**
 * Buys a plan or an add-on. What is sent is written down before, and sent again with the same key until its outcome
 * is known: an attempt that was interrupted never becomes a second charge.
 */
export const createYooKassaCheckout = oneAtATime(async (request: PurchaseRequest) => {
  const account = await paymentAccount();
  if (!account) return failure('AUTH_REQUIRED');
  const result = await checkOut(request, account);
  // Whoever signed in meanwhile must not see the page of this payment, nor hear what became of an earlier one.
  return account.isSameSession() ? result : failure('ACCOUNT_CHANGED');
});

/** Goes on with the purchase that was interrupted. */
export async function resumePendingPurchase(): Promise<CheckoutResult> {
  const entry = await getPendingPurchase();
  // Handing back the stored request makes this the same purchase, so a payment that is still open
  // returns its page. If it was canceled meanwhile, the call goes on to create a new one.
  return entry ? createYooKassaCheckout(entry.request) : failure('BACKEND_ERROR', 'no pending purchase');
}

export async function getPendingPurchase(): Promise<PendingPurchase | null> {
  const account = await paymentAccount();
  return account && purchaseJournal(account.ownerId).read();
}

async function checkOut(request: PurchaseRequest, account: PaymentAccount): Promise<CheckoutResult> {
  const journal = purchaseJournal(account.ownerId);
  let earlier: PendingPurchase | null;
  try {
    // An earlier success answers this tap before anything else happens, or the user would buy
    // again without knowing of it.
    if (await journal.takeNote()) return failure('PREVIOUS_SUCCEEDED');
    earlier = await journal.read();
  } catch {
    // An unreadable journal may hide an open payment, so no new one is made.
    return failure('JOURNAL_UNREADABLE');
  }
  const deviceId = (await storage.getCurrentDeviceId()) || 'unknown';
  if (earlier) {
    // A tap for another purchase must not be answered with the page of the earlier one.
    const isSame = isSamePurchaseRequest(earlier.request, request);
    const answer = earlier.result
      ? await settleCreated(earlier.result, isSame, journal, account)
      : await settleUnknown(earlier, isSame, journal, account, deviceId);
    if (answer) return answer;
  }

  // Asked only after the earlier attempt, which is therefore settled even while the flag is off. A
  // failed config request counts as off too.
  const config = await apiService.getAppConfig();
  if (config.data?.feature_flags?.mobile_explicit_auto_renew_v1 !== true) {
    return failure('RENEWAL_UNAVAILABLE');
  }
  // `false` is a choice as well; only a missing one stops a plan. An add-on passes without it.
  if (request.tariffId !== 'addon' && typeof request.autoRenew !== 'boolean') {
    return failure('RENEWAL_CHOICE_REQUIRED');
  }
  if (!(await account.isCurrent())) return failure('ACCOUNT_CHANGED');

  const method = methodOf(request.preferredPaymentMethod);
  const entry: PendingPurchase = {
    ownerId: account.ownerId,
    request,
    key: buildIdempotencyKey(deviceId, request.tariffId, method),
    body: paymentBody(request, deviceId),
  };
  await journal.write(entry);
  // Writing takes time in which the user may change. This is the last moment when the entry can be
  // dropped without knowing the server's answer.
  if (!(await account.isCurrent())) {
    await journal.clear(); // nothing has been sent
    return failure('ACCOUNT_CHANGED');
  }
  reportStart(request, method);
  return (await sendCreate(entry, journal, account, { sentBefore: false })).result;
}

/** For a payment that exists. Null when it came to nothing, and a new one may be made. */
async function settleCreated(
  payment: PendingPayment,
  isSame: boolean,
  journal: PaymentJournal<PendingPurchase>,
  account: PaymentAccount,
): Promise<CheckoutResult | null> {
  const { data } = await apiService.getYooKassaPaymentStatus(payment.paymentId);
  if (!(await account.isCurrent())) return failure('ACCOUNT_CHANGED');
  if (data?.status === 'canceled') {
    await journal.clear();
    return null;
  }
  if (data?.status === 'succeeded') {
    // Noted before the rest of the application hears of it, so that an interruption in between
    // doesn't lose the success.
    await journal.notePaid(payment.paymentId);
    await notifySubscriptionChanged('previous_succeeded');
    return failure('PREVIOUS_SUCCEEDED');
  }
  // A status that couldn't be had counts as pending. Any other purchase has to wait until this
  // payment has ended.
  return isSame && payment.confirmationUrl ? payment : failure('PAYMENT_PENDING');
}

/**
 * For an attempt whose answer never came: asks again, with the same key and body. Null when it came to
 * nothing, and a new one may be made.
 */
async function settleUnknown(
  entry: PendingPurchase,
  isSame: boolean,
  journal: PaymentJournal<PendingPurchase>,
  account: PaymentAccount,
  deviceId: string,
): Promise<CheckoutResult | null> {
  if (!(await account.isCurrent())) return failure('ACCOUNT_CHANGED');
  // An entry may lack its body. It is then rebuilt from the stored request, and written along with
  // the outcome if a payment comes of it.
  const body = entry.body ?? paymentBody(entry.request, deviceId);
  const { outcome, result } = await sendCreate({ ...entry, body }, journal, account, { sentBefore: true });
  // While the outcome is unknown no purchase may start, neither this one nor another.
  if (outcome === 'open') return result;
  // For the same purchase a cancellation leads to a new payment within this tap, while a refusal
  // is shown to the user.
  if (isSame) return outcome === 'canceled' ? null : result;
  // With "3m" on record and a tap for "year", a refused or canceled "3m" clears the way for
  // "year". An accepted one stops it.
  if (!result.ok) return null;
  return failure(result.status === 'succeeded' ? 'PREVIOUS_SUCCEEDED' : 'PAYMENT_PENDING');
}

/**
 * `result` is for the screen, `outcome` for `settleUnknown`, which can't tell a refusal from a
 * cancellation by the failure alone.
 */
interface CreateOutcome {
  /** "open": the attempt stays in the journal with its outcome unknown. */
  outcome: 'accepted' | 'rejected' | 'canceled' | 'open';
  result: CheckoutResult;
}

async function sendCreate(
  entry: PendingPurchase,
  journal: PaymentJournal<PendingPurchase>,
  account: PaymentAccount,
  attempt: { sentBefore: boolean },
): Promise<CreateOutcome> {
  const { tariffId: tariff_id, amountRub: amount_rub } = entry.request;
  const reportFailure = (errorCode: string, details: object) =>
    analyticsService.trackNow(
      'payment_failed',
      { tariff_id, amount_rub, ...details },
      { status: 'failed', errorCode, severity: 'error' },
    );

  // The body is there: `checkOut` builds it for a new entry and `settleUnknown` fills it in for an
  // old one.
  const answer = await apiService.createYooKassaPayment(entry.body!, entry.key);
  // The answer is dropped unread and the entry stays, so its owner's next checkout repeats the
  // request with the same key.
  if (!(await account.isCurrent())) return { outcome: 'open', result: failure('ACCOUNT_CHANGED') };

  if (!answer.success) {
    const { error: reason, errorCode: code } = answer;
    const rejected = settlesAttempt(answer, attempt);
    reportFailure(rejected ? 'PAYMENT_BACKEND_REJECTED' : 'PAYMENT_OUTCOME_UNKNOWN', {
      reason,
      code,
      rejected,
    });
    if (!rejected) {
      return { outcome: 'open', result: failure('PAYMENT_UNKNOWN', reason || 'outcome unknown') };
    }
    await journal.clear();
    return { outcome: 'rejected', result: failure(code || 'BACKEND_ERROR', reason || 'backend error') };
  }

  const { payment_id, status, confirmation } = answer.data;
  const confirmationUrl = confirmation?.confirmation_url ?? '';
  const has_confirmation_url = confirmationUrl !== '';
  const amount = Number(answer.data.amount_rub);
  // "299.00" becomes 299. A missing, zero or unreadable amount leaves the field out, so that no
  // screen shows a wrong sum.
  const amountRub = Number.isFinite(amount) && amount > 0 ? { amountRub: amount } : {};
  addBreadcrumb({
    category: 'payment',
    message: 'checkout_created',
    data: { payment_id, status, hasConfirmationUrl: has_confirmation_url },
  });
  analyticsService.trackNow(
    'payment_created',
    { payment_id, status, tariff_id, amount_rub, has_confirmation_url },
    { status },
  );

  if (status === 'canceled') {
    await journal.clear();
    return { outcome: 'canceled', result: failure('BACKEND_ERROR', 'payment canceled') };
  }
  if (status === 'succeeded') {
    analyticsService.trackNow(
      'payment_succeeded',
      { payment_id, tariff_id, amount_rub },
      { status: 'success' },
    );
    await journal.write({ ...entry, isPaid: true });
    await notifySubscriptionChanged('payment_succeeded');
    return { outcome: 'accepted', result: { ok: true, paymentId: payment_id ?? '', status, ...amountRub } };
  }
  // The id is stored even if there is no page to show: the next tap then asks about this payment.
  // Without an id the entry stays as it was and is sent again.
  if (payment_id) {
    const result: PendingPayment = {
      ok: true,
      paymentId: payment_id,
      status: 'pending',
      confirmationUrl,
      ...amountRub,
    };
    await journal.write({ ...entry, result });
    if (status === 'pending' && confirmationUrl) return { outcome: 'accepted', result };
  }
  reportFailure('NO_CONFIRMATION_URL', { payment_id, status, has_confirmation_url });
  return { outcome: 'open', result: failure('NO_CONFIRMATION_URL', 'no confirmation url') };
}

/**
 * Only for the breadcrumb; a tariff that isn't listed has no label there.
 */
const PERIOD_TITLES = new Map([
  ['month', '1 месяц'],
  ['1m', '1 месяц'],
  ['3m', '3 месяца'],
  ['year', '12 месяцев'],
  ['12m', '12 месяцев'],
  ['addon', '+3 ГБ'],
]);

/**
 * Called once the entry is written and the account confirmed, so neither a tap that was stopped
 * earlier nor a repeated request counts as a start.
 */
function reportStart(request: PurchaseRequest, method: string): void {
  const { tariffId, amountRub, rateId, devices, offerId } = request;
  analyticsService.trackNow(
    'checkout_started',
    {
      tariff_id: tariffId,
      amount_rub: amountRub,
      rate_id: rateId,
      devices,
      offer_id: offerId,
      payment_method_type: method,
    },
    { status: 'started' },
  );
  addBreadcrumb({
    category: 'payment',
    message: 'checkout_started',
    data: { tariffId, paymentMethodType: method, label: PERIOD_TITLES.get(tariffId) },
  });
}
