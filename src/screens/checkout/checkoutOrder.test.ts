/*
 * Checks how orderFrom turns route params and a price list into an order, and when needsPriceList
 * asks for that list. Most cases go through outcome, which boils the result down to a short tuple
 * or a word, so that a table row can state it whole. The renewal and offer tests call orderFrom
 * directly, because they look at fields that outcome leaves out. All of them share one small price
 * list of two plans.
 */
import { normalizePlan, type Plan } from '@/api/commerceRecords';
import type { CheckoutRouteParams } from '@/navigation/routes';
import { needsPriceList, orderFrom } from './checkoutOrder';

/**
 * orderFrom reads rateId and amountRub, not the plan_id and amount written here, so the records
 * have to pass through normalizePlan first.
 */
const plan = (rateId: number, devices: number, prices: Record<string, number>): Plan => {
  const periods = Object.entries(prices).map(([id, amount]) => ({ id, amount }));
  return normalizePlan({ plan_id: rateId, devices, periods })!;
};
/**
 * The plans differ in both id and device count, so a result shows which of the two found it. With
 * neither given, one device is assumed and the first plan matches.
 */
const plans = [plan(1, 1, { month: 199, year: 1490 }), plan(2, 5, { month: 399, year: 2990 })];

/** What becomes of the order: its price and plan, or why there is none. */
function outcome(params: object | undefined, list: { plans?: Plan[]; isFetching?: boolean } = { plans }) {
  // The cast lets rows pass numbers as strings.
  const { order, isPayable, isMissing } = orderFrom(params as CheckoutRouteParams, {
    isFetching: false,
    ...list,
  });
  if (isPayable) return [order.planId, order.amountRub, order.rateId, order.devices];
  return isMissing ? 'missing' : 'unpriced';
}

// A given price beats the listed one: 2490 stays although five devices lead to plan 2, which lists
// 2990. '12m' has no period of its own and gets 1490 through termOf.
test.each<[string, object | undefined, unknown]>([
  ['nothing named', undefined, ['year', 1490, 1, 1]],
  ['a link', { planId: '12m' }, ['12m', 1490, 1, 1]],
  ['a plan by its id', { planId: 'month', rateId: '2' }, ['month', 399, 2, 5]],
  ['a given price', { planId: 'year', amountRub: '1290', rateId: 2, devices: 5 }, ['year', 1290, 2, 5]],
  ['an offer without a plan id', { planId: 'year', amountRub: 2490, devices: 5 }, ['year', 2490, 2, 5]],
  ['a price that is none', { planId: 'year', amountRub: 'abc' }, ['year', 1490, 1, 1]],
  ['a package of traffic', { planId: 'addon', amountRub: 79 }, ['addon', 79, undefined, 1]],
  ['a package without a price', { planId: 'addon' }, 'missing'],
  ['an unknown product', { planId: 'week', amountRub: 99, rateId: 1 }, 'missing'],
  ['a plan that is gone', { planId: 'year', rateId: 9 }, 'missing'],
  ['a term that is not sold', { planId: '3m' }, 'missing'],
])('%s', (_name, params, expected) => expect(outcome(params)).toEqual(expected));

test('a price list that is on its way or cannot be had is no missing plan', () => {
  // Without plans, or while they are being fetched, the search isn't over, so a term that wasn't
  // found can't be called missing yet.
  expect(outcome({ planId: 'year' }, {})).toBe('unpriced');
  expect(outcome({ planId: '3m' }, { plans, isFetching: true })).toBe('unpriced');
  expect(needsPriceList({ planId: 'year' })).toBe(true);
  expect(needsPriceList({ planId: 'addon' })).toBe(false);
});

// The listed price wins: after an offer at 1495 the year renews for 2990. Without a list only
// nextAmountRub can tell, and an offer's own price is never taken for the renewal.
test.each<[string, object, Plan[] | undefined, number | undefined]>([
  ['an offer', { amountRub: 1495, offerId: 'intro' }, plans, 2990],
  ['an offer without the list', { amountRub: 1495, offerId: 'intro' }, undefined, undefined],
  ['an offer that tells', { amountRub: 1495, offerId: 'intro', nextAmountRub: 2990 }, undefined, 2990],
  ['no offer', { amountRub: 2990 }, undefined, 2990],
])('what a renewal costs after %s', (_name, params, list, expected) => {
  const { order } = orderFrom({ planId: 'year', rateId: 2, ...params }, { plans: list, isFetching: false });
  expect(order.renewalRub).toBe(expected);
});

test('an offer counts with its own price only, and a later price only when it is higher', () => {
  const order = (params: CheckoutRouteParams) =>
    orderFrom({ planId: 'month', rateId: 1, ...params }, { plans, isFetching: false }).order;
  expect(order({ offerId: 'first', nextAmountRub: 199 })).toMatchObject({
    offerId: undefined,
    nextAmountRub: undefined,
  });
  expect(order({ offerId: 'first', amountRub: 99, nextAmountRub: 199 })).toMatchObject({
    offerId: 'first',
    nextAmountRub: 199,
  });
  // 199 is not above 199, so there is no later price to announce.
  expect(order({ offerId: 'first', amountRub: 199, nextAmountRub: 199 }).nextAmountRub).toBeUndefined();
});
