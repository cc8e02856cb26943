import type { Plan } from '@/api/commerceRecords';
import { termOf } from '@/commerce/planLabels';
import type { TextKey } from '@/i18n/textKey';
import type { CheckoutRouteParams } from '@/navigation/routes';
import { purchaseOrigin } from '@/screens/shared/purchaseOrigin';
import { nonBlank, numberFrom } from '@/tools/jsonRecord';

export const ADDON = 'addon';

/** What can be bought, with the name of each term. */
export const PRODUCT_NAMES: ReadonlyMap<string, TextKey> = new Map([
  ['month', 'checkout.periodMonth'],
  ['year', 'checkout.periodYear'],
  ['1m', 'checkout.period1m'],
  ['3m', 'checkout.period3m'],
  ['12m', 'checkout.period12m'],
  [ADDON, 'growth.addonTitle'],
]);

export interface CheckoutOrder {
  planId: string;
  /** 0 while the price isn't known. */
  amountRub: number;
  devices: number;
  rateId?: number;
  label?: string;
  /** Names the plan where there is no label. */
  planTitle?: string;
  offerId?: string;
  /** The price from the second month on, where the first one is cheaper. */
  nextAmountRub?: number;
  /** What a renewal costs: an offer is for one payment only. Absent while that isn't known. */
  renewalRub?: number;
  context: string;
  source: string;
}

interface PriceList {
  plans?: readonly Plan[];
  isFetching: boolean;
}

/** Whatever price a plan is offered at, the list knows what it renews for. */
export function needsPriceList(params: CheckoutRouteParams | undefined): boolean {
  const planId = params?.planId ?? 'year';
  return planId !== ADDON && PRODUCT_NAMES.has(planId);
}

/**
 * What the screen was opened to sell. Links name only the product: its price then comes from the price list, and so
 * does the plan's id where an offer has none.
 */
export function orderFrom(params: CheckoutRouteParams | undefined, { plans, isFetching }: PriceList) {
  const planId = params?.planId ?? 'year';
  const isKnown = PRODUCT_NAMES.has(planId);
  const isAddon = planId === ADDON;
  const given = positive(params?.amountRub);

  const plan = isAddon ? undefined : findPlan(plans, params);
  const listed = plan?.periods.find(({ id }) => id === planId || id === termOf(planId))?.amountRub;
  const amountRub = given ?? positive(listed) ?? 0;
  const rateId = numberFrom(params?.rateId) ?? plan?.rateId;
  const isPayable = isKnown && amountRub > 0 && (isAddon || rateId !== undefined);
  const isSearched = isAddon || (plans !== undefined && !isFetching);
  // Without its price an offer is only a name, and the listed price would be refused with it.
  const offerId = given === undefined ? undefined : nonBlank(params?.offerId);
  const next = positive(params?.nextAmountRub);
  const nextAmountRub = offerId && next && next > amountRub ? next : undefined;

  const order: CheckoutOrder = {
    planId,
    amountRub,
    devices: numberFrom(params?.devices) ?? plan?.devices ?? 1,
    rateId,
    label: nonBlank(params?.label),
    planTitle: plan?.title,
    offerId,
    nextAmountRub,
    renewalRub: positive(listed) ?? nextAmountRub ?? (offerId ? undefined : amountRub),
    ...purchaseOrigin(params),
  };
  const isMissing = !isPayable && (!isKnown || (isSearched && (isAddon || !plan || listed === undefined)));
  return { order, isPayable, isMissing };
}

function findPlan(plans: readonly Plan[] | undefined, params: CheckoutRouteParams | undefined) {
  const rateId = numberFrom(params?.rateId);
  if (rateId !== undefined) return plans?.find((plan) => plan.rateId === rateId);
  const devices = numberFrom(params?.devices) ?? 1;
  return plans?.find((plan) => plan.devices === devices);
}

function positive(value: unknown): number | undefined {
  const number = numberFrom(value);
  return number !== undefined && number > 0 ? number : undefined;
}
