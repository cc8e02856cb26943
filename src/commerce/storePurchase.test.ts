/*
 * Runs `purchaseInStore` against a simulated backend and a fake store whose unfinished payments
 * lie in one array, which buying fills and finishing empties. A test prepares the backend or a
 * single store call, presses, and then looks at the outcome and at what the store was asked or
 * still holds. Each test starts with a new sign-in on the free plan.
 */
import { storage } from '@/core/storage';
import type { StoreKitModule, StoreTransaction } from '@/platform/storeKit';
import { purchaseInStore } from './storePurchase';
import { enterAs, shopForTests } from './testPurchase';

const shop = shopForTests();
const CONFIRM = '/payments/storekit/confirm/';
const PAID = { id: 't1', signedTransaction: 'signed' };

/** A store that keeps what was paid until it is finished. */
function storeWith(unfinished: StoreTransaction[] = []) {
  // `transactions` hands out a copy because `finish` removes entries while `purchaseInStore` is
  // still walking the list; walking the array itself would skip payments.
  const store = {
    products: async () => [],
    transactions: jest.fn(async () => [...unfinished]),
    purchase: jest.fn<ReturnType<StoreKitModule['purchase']>, [string, string]>(async () => {
      unfinished.push(PAID);
      return { status: 'purchased', ...PAID };
    }),
    finish: jest.fn(async (id: string) => {
      unfinished.splice(
        unfinished.findIndex((one) => one.id === id),
        1,
      );
    }),
  };
  return { store, unfinished };
}

beforeEach(async () => {
  await enterAs('apple@corvath.example');
  shop.turn('plan-free');
});

test('a purchase that could not be confirmed is confirmed by the next press, not bought again', async () => {
  const { store, unfinished } = storeWith();
  shop.failNext({ path: CONFIRM, status: 503, times: 4 });
  expect(await purchaseInStore(store, 'corvath.month')).toBe('pending');
  // The second press finds the first one's payment in the store and ends there, before the
  // catalogue or `purchase` is reached.
  expect(await purchaseInStore(store, 'corvath.month')).toBe('pending');
  expect(unfinished).toEqual([PAID]);
  shop.state.control.faults = [];
  expect(await purchaseInStore(store, 'corvath.month')).toBe('active');
  expect(unfinished).toEqual([]);
  expect(store.purchase).toHaveBeenCalledTimes(1);
});

test('nothing is sold that the service no longer lists, or beside a running subscription', async () => {
  const { store } = storeWith();
  expect(await purchaseInStore(store, 'corvath.gone')).toBe('unavailable');
  shop.turn('plan-paid');
  expect(await purchaseInStore(store, 'corvath.month')).toBe('unavailable');
  // Restoring ends before the catalogue is asked for, so the running plan makes no difference to
  // it.
  expect(await purchaseInStore(store)).toBe('nothingToRestore');
  expect(store.purchase).not.toHaveBeenCalled();
});

test('a purchase that was called off is passed over; one that was paid stands though the store stumbles', async () => {
  const { store } = storeWith();
  store.purchase.mockResolvedValueOnce({ status: 'canceled' });
  expect(await purchaseInStore(store, 'corvath.month')).toBeNull();
  // Confirming comes before finishing, so a failing `finish` leaves the purchase active; the
  // payment is merely listed again next time.
  store.finish.mockRejectedValueOnce(new Error('store'));
  expect(await purchaseInStore(store, 'corvath.month')).toBe('active');
});

test('nothing is bought for an account that has gone', async () => {
  const { store } = storeWith();
  // The session ends during the first wait. As there is no earlier payment to confirm, this is
  // noticed after the catalogue has come and before anything is bought.
  store.transactions.mockImplementationOnce(async () => {
    storage.invalidateSession();
    return [];
  });
  expect(await purchaseInStore(store, 'corvath.month')).toBeNull();
  expect(store.purchase).not.toHaveBeenCalled();
});
