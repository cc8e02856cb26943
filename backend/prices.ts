/*
 * Holds the price list and works out what a purchase costs. priceOf builds the same offers that
 * firstMonthOffer and growthOffers return, so a quoted price and an offer follow from one
 * calculation. The first-month offer is the stateful one: its end is kept for each account in the
 * shared commerce state, while the other offers are made afresh on each call.
 */
import type { Account, BackendState } from './state';
import { DAY, inFuture, planStatus } from './plans';

/**
 * Two spellings of a period share one length; an unknown one gives undefined.
 */
export const PERIOD_DAYS: Record<string, number> = { month: 30, '1m': 30, '3m': 90, year: 365, '12m': 365 };

const RATES = [
  { id: 1, devices: 1, title: 'Соло', month: 199, quarter: 549, year: 1490 },
  { id: 2, devices: 5, title: 'Семья', month: 399, quarter: 1090, year: 2990, featured: true },
  { id: 3, devices: 10, title: 'Максимум', month: 599, quarter: 1590, year: 4490 },
];
const FIRST_MONTH_PERCENT = 50;

export function planRecords() {
  return RATES.map(({ id, devices, title, month, quarter, year, featured = false }, index) => ({
    plan_id: id,
    name: title,
    devices_limit: devices,
    is_featured: featured,
    sort_order: index + 1,
    periods: [
      { id: 'month', label: 'Месяц', amount_rub: month, per_month_rub: month },
      { id: '3m', label: '3 месяца', amount_rub: quarter, per_month_rub: Math.round(quarter / 3) },
      { id: 'year', label: 'Год', amount_rub: year, per_month_rub: Math.round(year / 12) },
    ],
  }));
}

/**
 * Accepts 3 and "3" alike; an unknown or missing id falls back to the second rate, so the result
 * is never undefined.
 */
export function rateOf(id: unknown) {
  return RATES.find((rate) => rate.id === Number(id)) ?? RATES[1]!;
}

/** Half the price of the first month, for accounts that never paid, for a day from when it was first shown. */
export function firstMonthOffer({ commerce }: BackendState, account: Account) {
  if (planStatus(account.plan) === 'paid') return null;
  // The first call starts the clock, even one from priceOf. The end stays stored after it passes,
  // which keeps a later call from starting another day.
  const expiresAt = commerce.firstMonthEnds.get(account.id) ?? inFuture(DAY);
  commerce.firstMonthEnds.set(account.id, expiresAt);
  if (Date.parse(expiresAt) <= Date.now()) return null;
  return {
    offer_id: 'first_month',
    expires_at: expiresAt,
    discount_percent: FIRST_MONTH_PERCENT,
    prices: RATES.map(({ id, devices, month }) => ({
      rate_id: id,
      devices,
      amount_rub: Math.round((month * (100 - FIRST_MONTH_PERCENT)) / 100),
      old_amount_rub: month,
    })),
  };
}

/** Single offers that paywalls show by their id. */
export function growthOffers(account: Account) {
  const { month, year } = RATES[1]!;
  const expires_at = inFuture(DAY);
  const yearly = {
    period_id: 'year',
    rate_id: 2,
    devices: 5,
    per_month_rub: Math.round(year / 12),
    expires_at,
  };
  // 399 * 12 - 2990 = 1798 saved, which is 37.6 % of 4788 and shown as 38.
  const savings_rub = month * 12 - year;
  const offers: Record<string, unknown>[] = [
    {
      id: 'annual',
      ...yearly,
      amount_rub: year,
      old_amount_rub: month * 12,
      discount_percent: Math.round((savings_rub / (month * 12)) * 100),
      metadata: { savings_rub },
    },
    {
      id: 'intro_year',
      ...yearly,
      amount_rub: year / 2,
      old_amount_rub: year,
      per_month_rub: Math.round(year / 24),
      discount_percent: 50,
    },
    { id: 'addon_3gb', kind: 'traffic_addon', period_id: 'addon', amount_rub: 79, devices: 1 },
  ];
  if (account.plan.period && account.plan.period.days < 365) {
    // 2990 - 399 = 2591: the price of one month comes off the year.
    offers.push({ id: 'upgrade_year', ...yearly, amount_rub: year - month, metadata: { savings_rub } });
  }
  return offers;
}

/** What this purchase costs now; null when nothing of the kind is sold. */
export function priceOf(
  state: BackendState,
  account: Account,
  order: { tariffId: string; rateId: unknown; offerId: string },
): number | null {
  // An expired offer or an unknown rate gives null here and never falls through to the full price.
  if (order.offerId === 'first_month') {
    const prices = firstMonthOffer(state, account)?.prices;
    return prices?.find((price) => price.rate_id === Number(order.rateId))?.amount_rub ?? null;
  }
  // An offer id that matches nothing is ignored, and the tariff sets the price.
  const offer = growthOffers(account).find((one) => one.id === (order.offerId || undefined));
  if (offer) return offer.amount_rub as number;
  if (order.tariffId === 'addon') return 79;
  const rate = rateOf(order.rateId);
  if (['month', '1m'].includes(order.tariffId)) return rate.month;
  if (order.tariffId === '3m') return rate.quarter;
  return ['year', '12m'].includes(order.tariffId) ? rate.year : null;
}
