/*
 * Checks the gift checkout against a simulated backend and key-value store, mostly by counting
 * payments and the idempotency keys that were sent. A new checkout object stands for a reopened
 * screen: it has no memory of its own and must find the attempt in the store. `prepare` has to
 * come before `pay`, as on the screen. Failures are injected one at a time to prove that an open
 * payment is found again and an ended one is replaced.
 */
import { apiService } from '@/api/apiService';
import { backendForTests, signInAsOwner } from '@/api/testBackend';
import { endGiftAttempt, giftAttemptStorageKey, readGiftAttempt } from '@/commerce/giftAttempts';
import { storage } from '@/core/storage';
import { simulated } from '@/platform/testing';
import { analyticsService } from '@/telemetry/analyticsService';
import { createGiftCheckout } from './giftCheckout';

const backend = backendForTests();
const PRODUCT = { id: 'gift_month', title: 'A month', days: 30, amountRub: 199 };
const ACCOUNT = '1001';
/**
 * The entry belongs to one product and one account, which is what keeps two buyers on one phone
 * apart.
 */
const STORAGE_KEY = giftAttemptStorageKey(PRODUCT.id, ACCOUNT);
const exits = { pay: jest.fn(), paid: jest.fn(), priceMoved: jest.fn() };
const trackNow = jest.spyOn(analyticsService, 'trackNow').mockImplementation(() => undefined);
const { keyValue } = simulated;

const payments = () => [...backend.state.commerce.payments.values()];
const lastPayment = () => payments().at(-1)!;
/**
 * Reading an order has its id at the end of the path, so the filter keeps the requests that create
 * orders and leaves the reads out.
 */
const sentKeys = () =>
  backend.state.requests
    .filter(({ path }) => path.endsWith('/gifts/orders/'))
    .map(({ headers }) => headers['idempotency-key']);

/** The screen as it is after the opening. */
async function openCheckout(accountId = ACCOUNT) {
  const checkout = createGiftCheckout(PRODUCT, accountId, exits);
  await checkout.prepare();
  return checkout;
}

// Clearing forgets the calls but keeps the empty implementation of `trackNow`. The request log is
// emptied in place, so the backend goes on writing to the same array.
beforeEach(async () => {
  jest.clearAllMocks();
  await signInAsOwner(`${Math.random()}@example.org`);
  backend.state.commerce.payments.clear();
  backend.state.requests.length = 0;
});

test('a gift is one payment, however often and from where it is asked for', async () => {
  const unprepared = createGiftCheckout(PRODUCT, ACCOUNT, exits);
  // Without `prepare` the key hasn't been looked for, so the press must end before anything is
  // sent.
  await unprepared.pay();
  expect(sentKeys()).toEqual([]);

  const checkout = await openCheckout();
  // The first call marks the state as busy before it waits for anything, so the second returns at
  // once and one payment is handed on.
  await Promise.all([checkout.pay(), checkout.pay()]);
  const { id, giftId } = lastPayment();
  expect(exits.pay.mock.calls).toEqual([
    [
      expect.objectContaining({ paymentId: id, giftOrderId: giftId }),
      expect.stringContaining(id),
      199,
      STORAGE_KEY,
    ],
  ]);
  backend.turn('next-payment-failing');
  await (await openCheckout()).pay();
  await checkout.prepare();
  await checkout.pay();
  expect(payments()).toHaveLength(1);
  expect(new Set(sentKeys()).size).toBe(1);
  expect(sentKeys()[0]).toMatch(/^gift:gift_month:[0-9a-z]+:[0-9a-z]{7}$/);
  const started = { product_id: 'gift_month', days: 30, amount_rub: 199 };
  // Three presses count: one of the pair, one on the reopened screen and one after the second
  // `prepare`. The unprepared press and the duplicate aren't tracked.
  expect(trackNow.mock.calls).toEqual(Array(3).fill(['gift_checkout_started', started]));

  await backend.pay(id);
  // The order is known to be ready now, so both presses leave through `paid` without asking for an
  // order again.
  await checkout.pay();
  await (await openCheckout()).pay();
  expect(exits.paid.mock.calls).toEqual([[giftId], [giftId]]);
  expect(payments()).toHaveLength(1);
  // Even when the entry can't be removed, an attempt that was declared ended must not be found
  // again: the next press makes a second payment.
  keyValue.controls.failNext('removeItem');
  await expect(endGiftAttempt(giftId!)).rejects.toThrow();
  await (await openCheckout()).pay();
  expect(payments()).toHaveLength(2);
});

test('a gift whose code has reached somebody is never sold as the next one', async () => {
  const checkout = await openCheckout();
  await checkout.pay();
  const { id, giftId } = lastPayment();
  await backend.pay(id);
  // Paid and redeemed elsewhere means that this order is over. The press has to take a fresh key,
  // which gives one succeeded and one pending payment.
  backend.state.commerce.gifts.get(giftId!)!.status = 'redeemed';
  await checkout.pay();
  expect(exits.paid).not.toHaveBeenCalled();
  expect(payments().map(({ status }) => status)).toEqual(['succeeded', 'pending']);
});

test('a gift that was paid for elsewhere is shown also when the service sells no more of them', async () => {
  const checkout = await openCheckout();
  await checkout.pay();
  const { id, giftId } = lastPayment();
  // Two refusals are prepared but one is used. The first press keeps its key because the order is
  // still pending; after the payment the next press sees the ready gift and sends no order
  // request.
  const refuse = { path: '/gifts/orders/', method: 'POST', status: 400, code: 'product_not_found', times: 2 };
  backend.failNext(refuse);
  await checkout.pay();
  expect(checkout.state.get().failure).toMatchObject({ errorCode: 'product_not_found' });
  await backend.pay(id);
  await checkout.pay();
  expect(exits.paid).toHaveBeenCalledWith(giftId);
  expect((await readGiftAttempt(STORAGE_KEY))?.orderId).toBe(giftId);
});

test('who leaves while a gift is ordered and presses again comes to the payment of the same order', async () => {
  const first = await openCheckout();
  await first.pay();
  const { id, giftId } = lastPayment();
  await backend.pay(id);
  backend.state.commerce.gifts.get(giftId!)!.status = 'redeemed';
  exits.pay.mockClear();
  // Holds back the answer about the old order, so the first press stands in the middle of its work
  // while the second begins.
  const answer = backend.holdNextAnswer({ path: `/gifts/orders/${giftId}/` });
  const left = first.pay();
  const second = (await openCheckout()).pay();
  // Gives the second press time to run ahead. Were the presses not served in turn, it would read
  // the old attempt and order a gift of its own.
  await new Promise((resolve) => setTimeout(resolve, 100));
  answer();
  await Promise.all([left, second]);
  expect(payments()).toHaveLength(2);
  expect(exits.pay.mock.calls.map(([payment]) => payment.paymentId)).toEqual(Array(2).fill(lastPayment().id));
});

test('a price that has moved is shown before the page opens', async () => {
  // The catalogue says 149 and the order 199. The first press takes over 199 and stops; the second
  // finds both equal and goes on to pay, with the same key and so the same payment.
  const checkout = createGiftCheckout({ ...PRODUCT, amountRub: 149 }, ACCOUNT, exits);
  await checkout.prepare();
  await checkout.pay();
  expect(checkout.state.get()).toMatchObject({ amountRub: 199, hasPriceMoved: true, failure: null });
  expect(exits.priceMoved).toHaveBeenCalledTimes(1);
  expect(exits.pay).not.toHaveBeenCalled();
  await checkout.pay();
  expect(exits.pay).toHaveBeenCalledTimes(1);
  expect(checkout.state.get().hasPriceMoved).toBe(false);
  expect(payments()).toHaveLength(1);
});

test('whoever comes back to the phone finds the own payment, though somebody else bought the same gift there', async () => {
  const buy = async (accountId: string) => {
    await signInAsOwner(`${accountId}@example.org`);
    await (await openCheckout(accountId)).pay();
  };
  await buy('ann');
  await backend.pay(lastPayment().id);
  await buy('ben');
  await backend.pay(lastPayment().id);
  // Each of the two returns to an order that is paid, so both presses end in `paid` and the number
  // of payments stays at two.
  await buy('ben');
  await buy('ann');
  expect(exits.paid).toHaveBeenCalledTimes(2);
  expect(payments()).toHaveLength(2);
});

test('a payment that died is told once, and the next press buys the gift', async () => {
  const checkout = await openCheckout();
  await checkout.pay();
  // The next press still sends the old key, learns that its payment is canceled, and stores a new
  // key. It reports a failure without a code; the press after it buys.
  lastPayment().status = 'canceled';
  await checkout.pay();
  expect(checkout.state.get().failure).toEqual({ success: false });
  await checkout.pay();
  expect(checkout.state.get()).toMatchObject({ isReady: true, isBusy: false, failure: null });
  expect(payments().map(({ status }) => status)).toEqual(['canceled', 'pending']);
});

test('whoever comes back from a payment that has ended begins a new one', async () => {
  const checkout = await openCheckout();
  await checkout.pay();
  // Does what ending the attempt elsewhere would do. `prepare` must look into the store again and
  // not rely on an attempt seen before.
  await storage.remove(STORAGE_KEY);
  await checkout.prepare();
  await checkout.pay();
  expect(payments()).toHaveLength(2);
});

test('a key that the store never took is used on, and not given up for an older one', async () => {
  // The key from the opening stays in memory when its write fails, and the press stores it before
  // sending it.
  keyValue.controls.failNext('setItem');
  const checkout = await openCheckout();
  await checkout.pay();
  keyValue.controls.failNext('setItem');
  await checkout.prepare();
  await checkout.pay();
  await checkout.prepare();
  await checkout.pay();
  expect(payments()).toHaveLength(1);
  expect((await readGiftAttempt(STORAGE_KEY))?.key).toBe(sentKeys()[0]);

  lastPayment().status = 'canceled';
  // Now the write of the replacement key fails. The one in memory has to win over the stored key
  // of the canceled payment, or later presses would go on asking for that payment.
  keyValue.controls.failNext('setItem');
  await checkout.pay();
  await checkout.pay();
  await checkout.prepare();
  await checkout.pay();
  expect(payments()).toHaveLength(2);
});

test('a key that the store did not take at the opening outlives the application all the same', async () => {
  keyValue.controls.failNext('setItem');
  await (await openCheckout()).pay();
  // This object knows nothing of the failed write; it finds the key because the first press stored
  // it before its request.
  await (await openCheckout()).pay();
  expect(payments()).toHaveLength(1);
});

test('nothing is paid before the store has taken the attempt, nor before it knows the order', async () => {
  keyValue.controls.failNext('setItem');
  const checkout = await openCheckout();
  // The second failure hits the press, which tries to store the key again and must stop before any
  // request.
  keyValue.controls.failNext('setItem');
  await checkout.pay();
  expect(checkout.state.get().failure).not.toBeNull();
  expect(sentKeys()).toEqual([]);

  const write = jest.spyOn(storage, 'setString');
  // Lets the key alone pass and refuses the longer entry that also names the order. The request
  // goes out, but the provider's page must not open. The mock stores nothing at all, so the last
  // press relies on the attempt kept in memory.
  write.mockImplementation(async (_key, value) => {
    if (value.includes('\n')) throw new Error('The store is full');
  });
  await checkout.pay();
  expect(exits.pay).not.toHaveBeenCalled();
  write.mockRestore();
  await checkout.pay();
  expect(exits.pay).toHaveBeenCalledTimes(1);
  expect((await readGiftAttempt(STORAGE_KEY))?.orderId).toBe(lastPayment().giftId);
  expect(payments()).toHaveLength(1);
});

test('a key that could not be read is looked for again before anything is sent', async () => {
  await (await openCheckout()).pay();
  // The first failed read is passed over at the opening, the second fails the press. Taking a new
  // key instead would have made a second payment, and two sent keys show that the failed press
  // sent none.
  keyValue.controls.failNext('getItem');
  const checkout = await openCheckout();
  keyValue.controls.failNext('getItem');
  await checkout.pay();
  expect(checkout.state.get().failure).not.toBeNull();
  await checkout.pay();
  expect(payments()).toHaveLength(1);
  expect(sentKeys()).toHaveLength(2);
});

// The last column is the number of different keys over two presses: 2 where the refusal is final
// and a new key is due, 1 where a payment may still exist or the same request may succeed later.
test.each([
  ['refuses the gift', { status: 400, code: 'product_not_found' }, 2],
  ['wants a saved account', { status: 403, code: 'identity_required' }, 1],
  ['has no answer yet', { status: 409, code: 'payment_outcome_unknown' }, 1],
  ['answers without a payment', { body: { success: true, data: { status: 'pending' } } }, 1],
])('when the service %s, %j, the next press sends the right key', async (_name, answer, keys) => {
  const checkout = await openCheckout();
  backend.failNext({ path: '/gifts/orders/', ...answer });
  await checkout.pay();
  expect(checkout.state.get().failure?.success).toBe(false);
  await checkout.pay();
  expect(new Set(sentKeys()).size).toBe(keys);
});

test('a build that may not sell for a moment keeps the key of an open payment', async () => {
  const checkout = await openCheckout();
  await checkout.pay();
  // Has no `httpStatus`, so the refusal doesn't come from the server and proves nothing about the
  // open payment. It is given once; the next press reaches the backend with the old key.
  const refusal = { success: false as const, errorCode: 'checkout_unavailable' };
  jest.spyOn(apiService, 'createGiftOrder').mockResolvedValueOnce(refusal);
  await checkout.pay();
  await checkout.pay();
  expect(payments()).toHaveLength(1);
});
