/*
 * Buys through the checkout functions and compares four things: the returned code, the payments
 * the shop holds, the keys of the create requests and the entry that the keychain keeps per
 * account. Each test starts with a signed-in buyer, no payments, a free plan and an empty list of
 * reasons. A purchase leaves a record under its account before its outcome is known, and later
 * calls go on from that record instead of paying anew. Paying and declining happen at the shop
 * alone, so the application learns of them only by its next checkout, settling or status check.
 */
import axios from 'axios';
import { expireAccessTokens } from '../../backend/sessions';
import { apiService } from '@/api/apiService';
import { appEvents } from '@/core/events';
import { storage } from '@/core/storage';
import * as alerts from '@/platform/alerts';
import { simulated } from '@/platform/testing';
import { queryClient } from '@/queries/queryClient';
import { createExtraDeviceCheckout } from './extraDeviceCheckout';
import { createYooKassaCheckout, getPendingPurchase, resumePendingPurchase } from './hostedCheckout';
import { isDefinitiveRejection, paymentErrorKey } from './paymentErrors';
import { paymentIsSeen, pollPaymentStatus, settleOpenPayments } from './paymentStatus';
import type { CheckoutResult } from './checkoutResult';
import { buildIdempotencyKey } from './purchaseRequests';
import { enterAs, ORDER, shopForTests } from './testPurchase';

const shop = shopForTests();
/**
 * Filled by one listener that stays for the whole run, so the list is emptied in place between
 * tests and its length also shows how often a success was announced.
 */
const reasons: (string | undefined)[] = [];
appEvents.on('CorvathSubscriptionChanged', ({ reason }) => reasons.push(reason));

let ownerId: string;
beforeEach(async () => {
  ownerId = await enterAs('buyer@corvath.example');
  shop.state.commerce.payments.clear();
  shop.turn('plan-free');
  reasons.length = 0;
});

/**
 * Folds both outcomes into one string: 'pending' or 'succeeded' when the checkout went through,
 * else the error code.
 */
const codeOf = (result: CheckoutResult) => (result.ok ? result.status : result.code);
const idOf = (result: CheckoutResult) => (result.ok ? result.paymentId : '');
const decline = (id: string) =>
  axios.post(`${apiService.getApiBaseUrl().replace(/\/api.*/, '')}/pay/${id}/decline`);
/** What an earlier start of the application leaves that ended before it told of a payment. */
const leaveNote = (key: string) => {
  // The record is JSON inside the password of an entry that is JSON itself, hence the two rounds
  // of stringify. The owner stays the buyer of beforeEach, even after another account has entered.
  const password = JSON.stringify({ ownerId, request: ORDER, key, isPaid: true });
  const service = `com.corvath.vpn.pending-payment.${ownerId}`;
  simulated.keychain.entries.set(service, JSON.stringify({ username: '', password }));
};
/**
 * Lists the key of each create request that arrived, including those whose answer got lost, so a
 * retry under a new key would show here.
 */
const createKeys = () =>
  shop.state.requests
    .filter(({ path }) => path.startsWith('/payments/yookassa/create'))
    .map(({ headers }) => headers['idempotency-key']);

// The shop books the payment although its answer is lost, so the outcome is unknown, not failed.
// Each later call must find that payment by the stored key; a fresh key would charge 399 a second
// time.
test('an answer that got lost is asked for again with the same key, also with a renewed token', async () => {
  shop.turn('next-payment-lost');
  expect(codeOf(await createYooKassaCheckout(ORDER))).toBe('PAYMENT_UNKNOWN');
  expireAccessTokens(shop.state);
  const result = await createYooKassaCheckout(ORDER);
  expect(result).toMatchObject({ ok: true, status: 'pending', amountRub: 399 });
  expect(await createYooKassaCheckout(ORDER)).toEqual(result);
  expect(await resumePendingPurchase()).toEqual(result);
  expect(shop.payments()).toHaveLength(1);
  expect(new Set(createKeys()).size).toBe(1);
});

test('a refusal without a request says nothing about the attempt before', async () => {
  shop.turn('next-payment-lost');
  await createYooKassaCheckout(ORDER);
  // Taken alone this code counts as a definitive refusal, as the table further down shows. Here it
  // must not, because the lost attempt before it may have made a payment.
  const refuse = { success: false as const, errorCode: 'checkout_unavailable' };
  const create = jest.spyOn(apiService, 'createYooKassaPayment').mockResolvedValue(refuse);
  expect(codeOf(await createYooKassaCheckout(ORDER))).toBe('PAYMENT_UNKNOWN');
  // The record has to outlive the refusal: it holds the key by which the next call finds the first
  // payment.
  expect(await getPendingPurchase()).not.toBeNull();
  create.mockRestore();
  expect(codeOf(await createYooKassaCheckout(ORDER))).toBe('pending');
  expect(shop.payments()).toHaveLength(1);
});

test('another wish waits for the open payment; a declined one makes room for a new payment', async () => {
  const first = await createYooKassaCheckout(ORDER);
  const year = { ...ORDER, tariffId: 'year', amountRub: 2990 };
  expect(codeOf(await createYooKassaCheckout(year))).toBe('PAYMENT_PENDING');
  await decline(idOf(first));
  const second = await createYooKassaCheckout(year);
  expect(codeOf(second)).toBe('pending');
  await shop.pay(idOf(second));
  // The year was paid at the shop without the application knowing. Asking again reports that
  // payment instead of opening another, announces it once and drops the record.
  expect(codeOf(await createYooKassaCheckout(year))).toBe('PREVIOUS_SUCCEEDED');
  expect(reasons).toEqual(['previous_succeeded']);
  expect(await getPendingPurchase()).toBeNull();
});

test('nothing is sent while the journal cannot be read or written', async () => {
  await createYooKassaCheckout(ORDER);
  // While reading fails, the checkout cannot tell whether a payment is open, so it stops instead
  // of taking the journal for empty.
  for (let time = 0; time < 3; time++) simulated.keychain.controls.failNext('getGenericPassword');
  expect(codeOf(await createYooKassaCheckout(ORDER))).toBe('JOURNAL_UNREADABLE');
  const service = `com.corvath.vpn.pending-payment.${ownerId}`;
  // The outer entry is valid JSON and only the password inside is broken, which must count as
  // unreadable too.
  simulated.keychain.entries.set(service, JSON.stringify({ username: '', password: '{broken' }));
  expect(codeOf(await createYooKassaCheckout(ORDER))).toBe('JOURNAL_UNREADABLE');
  // With the entry gone the journal reads as empty, so the call gets as far as writing. That
  // failure comes out as a rejection, not as a code, and the one payment is still that of the
  // first line.
  simulated.keychain.entries.delete(service);
  simulated.keychain.controls.failNext('setGenericPassword');
  simulated.keychain.controls.failNext('setGenericPassword');
  await expect(createYooKassaCheckout(ORDER)).rejects.toThrow('setGenericPassword failed');
  expect(shop.payments()).toHaveLength(1);
});

test('without a known answer about renewal nothing new is bought', async () => {
  const { feature_flags } = shop.state.control.appConfig;
  expect(codeOf(await createYooKassaCheckout({ ...ORDER, autoRenew: undefined }))).toBe(
    'RENEWAL_CHOICE_REQUIRED',
  );
  feature_flags.mobile_explicit_auto_renew_v1 = false;
  expect(codeOf(await createYooKassaCheckout(ORDER))).toBe('RENEWAL_UNAVAILABLE');
  feature_flags.mobile_explicit_auto_renew_v1 = true;
  expect(shop.payments()).toHaveLength(0);
  // Both refusals come before any create request leaves the application.
  expect(createKeys()).toHaveLength(0);
});

test('a repeated key tells how its payment stands, and an open payment runs out', async () => {
  const first = await createYooKassaCheckout(ORDER);
  shop.turn('payments-run-out');
  const second = await createYooKassaCheckout(ORDER);
  expect(codeOf(second)).toBe('pending');
  // The same order gets a new payment here, since the first can no longer be paid.
  expect(idOf(second)).not.toBe(idOf(first));
  await shop.pay(idOf(second));
  // The record is still there because only the shop knows of the payment. Its own key and body are
  // sent past the checkout, to see that the shop answers with the present status.
  const { key, body } = (await getPendingPurchase())!;
  expect((await apiService.createYooKassaPayment(body!, key)).data?.status).toBe('succeeded');
});

test('a renewed plan keeps the slots that were bought beside it', async () => {
  shop.turn('plan-paid');
  const { plan } = shop.state.accounts.get(ownerId)!;
  plan.maxDevices = 6;
  await shop.pay(idOf(await createYooKassaCheckout(ORDER)));
  expect(plan.maxDevices).toBe(6);
});

test('two taps are one purchase', async () => {
  const results = await Promise.all([createYooKassaCheckout(ORDER), createYooKassaCheckout(ORDER)]);
  // The second call is turned away while the first is under way; it does not wait for the first or
  // share its result.
  expect(results.map(codeOf)).toEqual(['pending', 'IN_PROGRESS']);
});

test('a payment stays with its account', async () => {
  shop.failNext({ path: '/payments/yookassa/create/', delayMs: 200 });
  const buying = createYooKassaCheckout(ORDER);
  // Waits until the shop has booked the payment while its answer is held back for 200 ms, so that
  // the account changes between the two.
  while (shop.payments().length === 0) await new Promise((resolve) => setTimeout(resolve, 5));
  const other = await enterAs('other@corvath.example');
  expect(other).not.toBe(ownerId);
  expect(codeOf(await buying)).toBe('ACCOUNT_CHANGED');
  expect(await getPendingPurchase()).toBeNull();
  const [payment] = shop.payments();
  await shop.pay(payment!.id);
  expect(await settleOpenPayments()).toBe(false);

  await enterAs('buyer@corvath.example');
  // Back in the buyer's account the same order leads to the payment made before the switch, by now
  // paid, and not to a second one.
  expect(codeOf(await createYooKassaCheckout(ORDER))).toBe('succeeded');
  expect(shop.payments()).toHaveLength(1);
});

// The purchases are wrapped in functions because the table is built before beforeEach has signed
// anybody in.
test.each([
  ['plan', 'plan-free', () => createYooKassaCheckout(ORDER)],
  ['slot', 'plan-paid', () => createExtraDeviceCheckout({})],
])(
  'whoever signs in while the subscription is read again hears nothing of a paid %s',
  async (_name, plan, buy) => {
    shop.turn(plan);
    await shop.pay(idOf(await buy()));
    // Only the first refresh is replaced, which puts the change of account between finding the
    // payment paid and returning the result.
    const read = jest.spyOn(queryClient, 'invalidateQueries').mockImplementationOnce(async () => {
      await enterAs('other@corvath.example');
    });
    expect(codeOf(await buy())).toBe('ACCOUNT_CHANGED');
    read.mockRestore();
  },
);

test('a payment that was finished elsewhere is found once', async () => {
  const { paymentId } = (await createYooKassaCheckout(ORDER)) as { paymentId: string };
  expect(await settleOpenPayments()).toBe(false);
  expect(await getPendingPurchase()).not.toBeNull();
  await shop.pay(paymentId);
  // Both calls report the success, yet only one event goes out.
  expect(await Promise.all([settleOpenPayments(), settleOpenPayments()])).toEqual([true, true]);
  expect(await settleOpenPayments()).toBe(false);
  expect(reasons).toEqual(['previous_succeeded']);
});

test('what is found out about a payment while somebody else signs in is kept for its account', async () => {
  const tell = jest.spyOn(alerts, 'showAlert').mockImplementation(() => undefined);
  shop.turn('plan-paid');
  await createExtraDeviceCheckout({});
  leaveNote('pay:0');
  const answer = shop.holdNextAnswer({ path: '/payments/yookassa/' });
  const former = settleOpenPayments();
  // Gives the settling time to reach the held answer, so that the account changes in the middle of
  // it.
  await new Promise((resolve) => setTimeout(resolve, 100));
  await enterAs('other@corvath.example');
  expect(await settleOpenPayments()).toBe(false);
  answer();
  await former;
  expect(tell).not.toHaveBeenCalled();
  await enterAs('buyer@corvath.example');
  expect(await settleOpenPayments()).toBe(true);
  expect(tell).toHaveBeenCalledTimes(1);

  // The news is still open when the next account comes, and is closed by it.
  await enterAs('other@corvath.example');
  // The fourth argument of the alert is what runs when it is closed. Closed under another account
  // it must not count as seen, so the buyer is told again.
  tell.mock.calls[0]![3]!();
  await enterAs('buyer@corvath.example');
  expect(await settleOpenPayments()).toBe(true);
  tell.mockRestore();
});

test('who has not been told of a payment before the application ended is told next time, and pays nothing anew', async () => {
  const service = `com.corvath.vpn.pending-payment.${ownerId}`;
  leaveNote('pay:1');
  expect(await getPendingPurchase()).toBeNull();
  expect(codeOf(await createYooKassaCheckout(ORDER))).toBe('PREVIOUS_SUCCEEDED');
  expect(shop.payments()).toHaveLength(0);

  // A new key is needed, since a key already told of in this start is passed over, as the second
  // settling below shows. Telling alone keeps the entry; paymentIsSeen removes it.
  leaveNote('pay:2');
  expect(await settleOpenPayments()).toBe(true);
  expect(await settleOpenPayments()).toBe(false);
  expect(simulated.keychain.entries.has(service)).toBe(true);
  await paymentIsSeen();
  expect(simulated.keychain.entries.has(service)).toBe(false);
  expect(codeOf(await createYooKassaCheckout(ORDER))).toBe('pending');
});

test('a status check settles its own payment only', async () => {
  const { paymentId } = (await createYooKassaCheckout(ORDER)) as { paymentId: string };
  expect(await pollPaymentStatus(paymentId, { attempts: 1 })).toBe('pending');
  await shop.pay(paymentId);
  const stopped = new AbortController();
  const check = pollPaymentStatus(paymentId, { signal: stopped.signal });
  // The payment is already paid, but a stopped check answers 'pending' and leaves the record for a
  // later one.
  stopped.abort();
  expect(await check).toBe('pending');
  expect(await getPendingPurchase()).not.toBeNull();

  const onSuccess = jest.fn();
  // Checked as a slot, the plan's payment reports its status without touching the plan's record,
  // and without the refresh no event goes out.
  expect(await pollPaymentStatus(paymentId, { extraDevice: true, invalidateSubscription: false })).toBe(
    'succeeded',
  );
  expect(reasons).toEqual([]);
  expect(await getPendingPurchase()).not.toBeNull();
  expect(await pollPaymentStatus(paymentId, { onSuccess })).toBe('succeeded');
  expect(onSuccess).toHaveBeenCalledWith(expect.objectContaining({ amount_rub: 399 }));
  expect(await getPendingPurchase()).toBeNull();
  await storage.clearAuth();
  await expect(pollPaymentStatus(paymentId)).rejects.toThrow('Войдите');
});

describe('one more device slot', () => {
  // Takes price, card revision and end date from the present offer, so that a purchase agrees with
  // what the shop expects.
  const offer = async (checkoutMode: 'hosted' | 'saved') => {
    const { priceNow, savedMethodRevision, subEnd } = (await apiService.getExtraDeviceOffer()).data!;
    return {
      amountRub: priceNow!,
      savedMethodRevision: savedMethodRevision!,
      expectedSubEnd: subEnd!,
      checkoutMode,
    };
  };
  // Runs after the outer beforeEach and so replaces its free plan.
  beforeEach(() => shop.turn('plan-paid'));

  test('is charged once when the answer about the saved card got lost', async () => {
    const request = await offer('saved');
    shop.failNext({ path: '/devices/extra-checkout/', loseAnswer: true, times: 2 });
    expect(codeOf(await createExtraDeviceCheckout(request))).toBe('PAYMENT_UNKNOWN');
    expect(codeOf(await createExtraDeviceCheckout(request))).toBe('succeeded');
    expect(shop.payments()).toHaveLength(1);
    expect(reasons).toEqual(['extra_device']);
  });

  test('is not believed before the payment itself says so', async () => {
    shop.failNext({ path: '/payments/yookassa/', status: 500, times: 2 });
    expect(codeOf(await createExtraDeviceCheckout(await offer('saved')))).toBe('PAYMENT_UNKNOWN');
    // An empty request names no price and can only carry on with a purchase that is already open.
    expect(codeOf(await createExtraDeviceCheckout({}))).toBe('succeeded');
    expect(shop.payments()).toHaveLength(1);
  });

  test('is told of next time when the application ended before its buyer saw it', async () => {
    const paymentId = idOf(await createExtraDeviceCheckout(await offer('hosted')));
    await shop.pay(paymentId);
    expect(await pollPaymentStatus(paymentId, { extraDevice: true })).toBe('succeeded');
    const service = `com.corvath.vpn.pending-extra-device.${ownerId}`;
    // What this start has told of is known by its key.
    const note = simulated.keychain.entries.get(service)!.replace('pay:', 'earlier:');
    simulated.keychain.entries.set(service, note);
    expect(codeOf(await createExtraDeviceCheckout({}))).toBe('PREVIOUS_SUCCEEDED');
    await paymentIsSeen();
    expect(codeOf(await createExtraDeviceCheckout(await offer('hosted')))).toBe('pending');
  });

  test('goes on at the same page, until that payment is declined', async () => {
    const result = await createExtraDeviceCheckout(await offer('hosted'));
    expect(codeOf(result)).toBe('pending');
    // Asking for the saved card does not start a second charge while the hosted page is open; the
    // same result comes back.
    expect(await createExtraDeviceCheckout(await offer('saved'))).toEqual(result);
    await decline(idOf(result));
    expect(codeOf(await createExtraDeviceCheckout({}))).toBe('BACKEND_ERROR');
    expect(codeOf(await createExtraDeviceCheckout({ ...(await offer('hosted')), amountRub: 1 }))).toBe(
      'extra_price_changed',
    );
    expect(shop.payments()).toHaveLength(1);
  });
});

// True means that no payment can have come of the request. Conflicts, 429, server errors, timeouts
// and unclear answers stay false, because the attempt may still have gone through. Without
// httpStatus the number is read from the message: 404 settles, 429 does not.
test.each([
  [{ httpStatus: 400 }, true],
  [{ httpStatus: 409, error: 'x', errorCode: 'y' }, false],
  [{ httpStatus: 400, errorCode: 'IDEMPOTENCY_CONFLICT' }, false],
  [{ httpStatus: 503 }, false],
  [{ error: 'Request failed with status code 404' }, true],
  [{ error: 'Request failed with status code 429' }, false],
  [{ error: 'timeout of 15000ms exceeded' }, false],
  [{ error: 'Session changed' }, false],
  [{ error: 'Неверный формат ответа' }, false],
  [{ errorCode: 'checkout_unavailable' }, true],
  [{}, false],
])('%j settles a payment: %s', (answer, expected) => {
  expect(isDefinitiveRejection({ success: false, ...answer })).toBe(expected);
});

test('every code has a text, and a key names device, tariff and method', () => {
  expect(paymentErrorKey('Email_Verification_Required')).toBe('paymentErrors.EMAIL_REQUIRED');
  expect(paymentErrorKey('checkout_unavailable')).toBe('paymentErrors.BACKEND_ERROR');
  expect(paymentErrorKey('PAYMENT_PENDING')).toBe('paymentErrors.PAYMENT_PENDING');
  // The device goes in as a derived value, 'abc' giving 3772q3, while tariff and method stay
  // readable. Of the last part only the alphabet is checked.
  expect(buildIdempotencyKey('abc', 'month', 'sbp')).toMatch(/^pay:3772q3:month:sbp:[0-9a-z]+$/);
});
