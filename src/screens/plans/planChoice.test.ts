/*
 * Checks how choosePlan turns the plans on sale, the current plan, a discount and the user's wish
 * into rows, a selected plan with its term, and a possible renewal. Three plans serve nearly all
 * cases, each built through normalizePlan as a server record would be. choose() fills in a neutral
 * wish that a test overrides in part, and selection() cuts the result down to plan and term.
 */
import { normalizePlan, type CurrentPaidPlan, type Plan } from '@/api/commerceRecords';
import { choosePlan, type PlanChoice, type Wish } from './planChoice';

const plan = (rateId: number, devices: number, prices: Record<string, number>): Plan => {
  const periods = Object.entries(prices).map(([id, amount]) => ({ id, amount }));
  return normalizePlan({ plan_id: rateId, devices, sort_order: devices, periods })!;
};
const SOLO = plan(1, 1, { month: 200, year: 1500 });
const FAMILY = plan(2, 5, { month: 1000, '3m': 2700, year: 10_000 });
/**
 * The other spelling of the terms: '1m' and '12m' must end up in the same columns as 'month' and
 * 'year'. Its year also costs more than twelve months, 5000 against 3600.
 */
const OLD = plan(3, 3, { '1m': 300, '12m': 5000 });

/**
 * The plans are passed out of price order, so the order of the rows is the work of choosePlan.
 */
const choose = (wish: Partial<Wish>) =>
  choosePlan({ plans: [FAMILY, OLD, SOLO], current: null, discount: null, ...wish });
const selection = (choice: PlanChoice | null) => choice && [choice.selected.plan.rateId, choice.term];

test('the cheapest plan by the month, unless the account or the user says otherwise', () => {
  const choice = choose({})!;
  expect(choice.terms).toEqual(['month', '3m', 'year']);
  expect(choice.rows.map((row) => [row.plan.devices, row.amount])).toEqual([
    [1, 200],
    [3, 300],
    [5, 1000],
  ]);
  expect(selection(choice)).toEqual([1, 'month']);
  expect(selection(choose({ current: paid(2, 'year') }))).toEqual([2, 'year']);
  // An explicit wish wins over the plan the account has.
  expect(selection(choose({ current: paid(2, 'year'), rateId: 1, term: 'month' }))).toEqual([1, 'month']);
  expect(selection(choose({ minDevices: 4 }))).toEqual([2, 'month']);
});

test('a plan without a price for the term cannot be chosen', () => {
  // Plan 1 has no three-month price, so the selection moves to the one plan that has. If no plan
  // offers the term, as further down, the term gives way and becomes the month.
  const choice = choose({ term: '3m', rateId: 1 })!;
  expect(choice.rows.map((row) => row.amount)).toEqual([undefined, undefined, 2700]);
  expect(selection(choice)).toEqual([2, '3m']);
  expect(selection(choose({ plans: [SOLO, OLD], term: '3m' }))).toEqual([1, 'month']);
  expect(choose({ plans: [] })).toBeNull();
  expect(choose({ minDevices: 6 })).toBeNull();
});

test('savings are against paying monthly', () => {
  const savings = (term: Wish['term']) => choose({ term })!.rows.map((row) => row.savings);
  expect(savings('month')).toEqual([0, 0, 0]);
  // Plan 1: 1500 against 12 × 200 = 2400 is 37.5 %, rounded to 38. Plan 2: 10,000 against 12,000
  // gives 17. A negative saving is shown as 0.
  expect(savings('year')).toEqual([38, 0, 17]); // the old plan's year costs more than its months
});

test('the discount is for a first month only', () => {
  const discount = {
    offer: { offerId: 'first', expiresAt: '', discountPercent: 50, prices: [] },
    remainingMs: 1000,
    // Offers a price for plan 1 alone; the other rows must keep their regular amounts.
    priceFor: (rateId: number) => (rateId === 1 ? { amountRub: 100, oldAmountRub: 200 } : undefined),
  };
  expect(choose({ discount })!.rows.map((row) => row.amount)).toEqual([100, 300, 1000]);
  expect(choose({ discount, term: 'year' })!.selected).toMatchObject({ amount: 1500, offer: undefined });
});

// An account's number of devices counts the slots that were bought beside the plan.
const paid = (rateId: number, period: string, devices = 5): CurrentPaidPlan => ({
  rate_id: rateId,
  period,
  devices,
  title: '',
});

// A renewal is proposed when the wish is less than what the account has, in devices or in term,
// and that plan and term are still sold. The sixth device in the fourth row is a bought slot, so
// the same plan doesn't count as a step down. The table is evaluated while the module loads, so
// paid must be defined above it.
test.each<[string, CurrentPaidPlan, Partial<Wish>, PlanChoice['renewal']]>([
  ['fewer devices', paid(2, 'month'), { rateId: 1 }, { rateId: 2, term: 'month' }],
  ['a shorter term', paid(2, 'year'), { term: 'month' }, { rateId: 2, term: 'year' }],
  ['a longer term', paid(2, 'month'), { term: 'year' }, null],
  ['the same with a bought slot', paid(2, 'month', 6), {}, null],
  ['a plan that is no longer sold', paid(9, 'year', 10), { rateId: 1 }, null],
  ['a term that is no longer sold', paid(1, '3m', 1), { term: 'month' }, null],
])('renewing first: %s', (_name, current, wish, renewal) => {
  const choice = choose({ current, ...wish });
  expect(choice?.renewal).toEqual(renewal);
  // Whoever then chooses what is to be renewed isn't asked for it once more.
  if (renewal) expect(choose({ current, ...renewal })?.renewal).toBeNull();
});
