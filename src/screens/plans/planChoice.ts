import type { CurrentPaidPlan, Plan, PlanPeriod } from '@/api/commerceRecords';
import { termOf } from '@/commerce/planLabels';
import type { FirstMonthOfferState } from '@/screens/shared/useFirstMonthOffer';

const TERMS = ['month', '3m', 'year'] as const;
export type Term = (typeof TERMS)[number];

export function termFrom(id: string | undefined): Term | undefined {
  return TERMS.find((term) => term === id);
}

export interface PlanRow {
  plan: Plan;
  /** The price for the chosen term; a plan may lack one. */
  quote?: PlanPeriod;
  offer?: { amountRub: number; oldAmountRub: number };
  /** What is due now. */
  amount?: number;
  /** Whole percent against paying monthly. */
  savings: number;
}

/** A row that can be bought. */
type PricedRow = PlanRow & { quote: PlanPeriod; amount: number };

export interface Wish {
  plans: readonly Plan[];
  minDevices?: number;
  current: CurrentPaidPlan | null;
  discount: FirstMonthOfferState | null;
  /** What the user has chosen so far. */
  term?: Term;
  rateId?: number;
}

export interface PlanChoice {
  terms: readonly Term[];
  term: Term;
  rows: readonly PlanRow[];
  selected: PricedRow;
  /** Set where the account has more than it chooses: what it must renew first, to keep its terms and paid slots. */
  renewal: { rateId: number; term: Term } | null;
}

/** What can be chosen and what is; null when nothing is for sale. */
export function choosePlan(wish: Wish): PlanChoice | null {
  const { current, discount } = wish;
  const plans = listedPlans(wish.plans, wish.minDevices ?? 0);
  const terms = TERMS.filter((term) => plans.some((plan) => quoteFor(plan, term)));
  const paidTerm = current ? termFrom(termOf(current.period)) : undefined;
  const wanted = wish.term ?? paidTerm ?? 'month';
  const term = terms.includes(wanted) ? wanted : terms[0];
  if (!term) return null;

  const rows = plans.map((plan) => rowOf(plan, term, discount));
  const priced = rows.filter(isPriced);
  const rateId = wish.rateId ?? current?.rate_id;
  const selected = priced.find(({ plan }) => plan.rateId === rateId) ?? priced[0];
  if (!selected) return null;

  // Found by its id, since the account's number of devices may include slots that were bought beside the plan.
  // A plan that is no longer sold can't be renewed.
  const paid = plans.find((plan) => plan.rateId === current?.rate_id);
  const canRenew = paid && paidTerm && quoteFor(paid, paidTerm);
  const isLess =
    canRenew &&
    (selected.plan.devices < paid.devices ||
      (selected.plan === paid && TERMS.indexOf(term) < TERMS.indexOf(paidTerm)));
  return { terms, term, rows, selected, renewal: isLess ? { rateId: paid.rateId, term: paidTerm } : null };
}

function listedPlans(plans: readonly Plan[], minDevices: number): Plan[] {
  return plans
    .filter(
      (plan) => plan.devices >= minDevices && plan.rateId > 0 && TERMS.some((term) => quoteFor(plan, term)),
    )
    .sort((one, other) => orderOf(one) - orderOf(other));
}

// A price list that was stored by an earlier version may have no order.
const orderOf = ({ sortOrder, devices }: Plan) => sortOrder ?? devices;

function quoteFor({ periods }: Plan, term: Term): PlanPeriod | undefined {
  const priced = periods.filter(({ amountRub }) => Number.isFinite(amountRub) && amountRub > 0);
  return priced.find(({ id }) => id === term) ?? priced.find(({ id }) => termOf(id) === term);
}

function rowOf(plan: Plan, term: Term, discount: FirstMonthOfferState | null): PlanRow {
  const quote = quoteFor(plan, term);
  const offer = term === 'month' && quote ? discount?.priceFor(plan.rateId) : undefined;
  return {
    plan,
    quote,
    offer,
    amount: offer?.amountRub ?? quote?.amountRub,
    savings: savingsOf(plan, quote),
  };
}

function savingsOf(plan: Plan, quote: PlanPeriod | undefined): number {
  const monthly = quoteFor(plan, 'month');
  if (!quote || !monthly || quote.months <= 1) return 0;
  return Math.max(0, Math.round((1 - quote.amountRub / (monthly.amountRub * quote.months)) * 100));
}

const isPriced = (row: PlanRow): row is PricedRow => row.quote !== undefined;
