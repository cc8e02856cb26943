/*
 * Turns loosely typed backend answers about plans, offers, gifts and payments into records with
 * fixed types. Each normaliser accepts `unknown`, reads the fields under several spellings and
 * converts them through the small helpers at the end. Input that is no record is treated as empty
 * by some normalisers, which then return defaults, and answered with null by those whose result
 * would be useless without certain fields. Optional fields are left out rather than set to
 * undefined, so their presence can be tested.
 */
import { parseValidDate } from '@/tools/dates';

import { asRecord, firstPresent, numberFrom, stringFrom, textOf, type JsonRecord } from '@/tools/jsonRecord';

export interface ExtraDeviceOffer {
  available: boolean;
  checkoutMode?: 'hosted' | 'saved';
  /**
   * Present exactly when `checkoutMode` is `saved`.
   */
  savedMethodRevision?: string;
  reason: string | null;
  priceNow: number | null;
  priceMonth: number | null;
  daysLeft: number | null;
  devicesTotal: number | null;
  used: number | null;
  subEnd: string | null;
}

/**
 * Returns a record for any input: without usable data the offer is unavailable and its details are
 * null.
 */
export function normalizeExtraDeviceOffer(value: unknown): ExtraDeviceOffer {
  const record = asRecord(value) ?? {};
  // Uses `numberFrom` rather than `finite` below, because `finite` would turn blank text into a
  // price of 0. It serves the counts as well as the prices.
  const price = (...keys: string[]) => numberFrom(firstPresent(record, keys)) ?? null;
  const mode = firstPresent(record, ['checkoutMode', 'checkout_mode']);
  const revision = firstPresent(record, ['savedMethodRevision', 'saved_method_revision']);
  const subEnd = firstPresent(record, ['subEnd', 'sub_end']);
  // `available` needs a real `true`; text such as "true" leaves the offer closed. Spreading
  // `false` adds nothing, which is how the checkout fields stay out when their condition fails.
  return {
    available: record.available === true,
    ...(mode === 'hosted' && { checkoutMode: mode }),
    ...(mode === 'saved' &&
      typeof revision === 'string' && { checkoutMode: mode, savedMethodRevision: revision }),
    reason: typeof record.reason === 'string' ? record.reason : null,
    priceNow: price('priceNow', 'price_now'),
    priceMonth: price('priceMonth', 'price_month'),
    daysLeft: price('daysLeft', 'days_left'),
    devicesTotal: price('devicesTotal', 'devices_total'),
    used: price('used'),
    subEnd: typeof subEnd === 'string' ? subEnd : null,
  };
}

export interface GiftOrder {
  id: string;
  status: string;
  days: number;
  amountRub: number;
  createdAt: string;
  purchasedAt: string | null;
  redeemedAt: string | null;
  code?: string;
  deepLink?: string;
  shareUrl?: string;
}

export function normalizeGiftOrder(value: unknown): GiftOrder {
  const record = asRecord(value) ?? {};
  // Empty values become undefined, so the code and links of a gift appear in the result only when
  // there is something to show.
  const text = (key: string) => (record[key] ? String(record[key]) : undefined);
  const [code, deepLink, shareUrl] = [text('code'), text('deep_link'), text('share_url')];
  return {
    id: textOf(record.id),
    status: record.status as string,
    days: numberOf(record.days),
    amountRub: numberOf(either(record, 'amount_rub')),
    createdAt: textOf(either(record, 'created_at')),
    purchasedAt: (either(record, 'purchased_at') as string) ?? null,
    redeemedAt: (either(record, 'redeemed_at') as string) ?? null,
    ...(code && { code }),
    ...(deepLink && { deepLink }),
    ...(shareUrl && { shareUrl }),
  };
}

export interface GiftProduct {
  id: string;
  title: string;
  days: number;
  amountRub: number;
}

export function normalizeGiftProduct(value: unknown): GiftProduct {
  const record = asRecord(value) ?? {};
  return {
    id: textOf(record.id),
    title: textOf(record.title),
    days: numberOf(record.days),
    amountRub: numberOf(either(record, 'amount_rub')),
  };
}

/**
 * `amountRub` is above zero and `devices` is at least 1; an old price, when present, exceeds the
 * current one.
 */
export interface GrowthOfferItem {
  id: string;
  kind: 'subscription' | 'traffic_addon';
  periodId: string;
  amountRub: number;
  rateId?: number;
  devices: number;
  oldAmountRub?: number;
  perMonthRub?: number;
  discountPercent: number;
  expiresAt?: string;
  metadata: JsonRecord;
}

/**
 * Period ids that are passed through unchanged; a subscription offer with another id is treated as
 * yearly.
 */
const OFFER_PERIODS = ['month', 'year', '1m', '3m', '12m', 'addon'];

/** Null for an offer that can't be bought. */
export function normalizeGrowthOffer(value: unknown): GrowthOfferItem | null {
  const record = asRecord(value) ?? {};
  const id = textOf(record.id).trim();
  // A missing amount counts as 0 and unreadable text gives undefined; the check below refuses
  // both.
  const amountRub = finite(either(record, 'amount_rub') ?? 0);
  if (!id || amountRub === undefined || amountRub <= 0) return null;

  // Anything but the exact add-on kind is a subscription, and this choice also decides the period
  // further down.
  const kind = record.kind === 'traffic_addon' ? 'traffic_addon' : 'subscription';
  const period = textOf(either(record, 'period_id')).trim();
  const rateId = finite(either(record, 'rate_id'));
  const old = finite(either(record, 'old_amount_rub'));
  const perMonth = finite(either(record, 'per_month_rub'));
  const expiresAt = either(record, 'expires_at') as string | undefined;
  // Doubtful details are dropped or clamped instead of refusing the offer: an old price must
  // exceed the current one, a monthly price must be positive, a discount of -5 becomes 0 and 0
  // devices become 1.
  return {
    id,
    kind,
    periodId: kind === 'traffic_addon' ? 'addon' : OFFER_PERIODS.includes(period) ? period : 'year',
    amountRub,
    ...(rateId !== undefined && { rateId }),
    devices: Math.max(1, finite(record.devices) ?? 1),
    ...(old !== undefined && old > amountRub && { oldAmountRub: old }),
    ...(perMonth !== undefined && perMonth > 0 && { perMonthRub: perMonth }),
    discountPercent: Math.max(0, finite(either(record, 'discount_percent')) ?? 0),
    ...(expiresAt !== undefined && { expiresAt }),
    metadata: asRecord(record.metadata) ?? {},
  };
}

export interface ExperimentAssignment {
  enabled: boolean;
  variant: 'control' | 'treatment';
  bucket: number;
}

/**
 * Null means that no assignment was sent. An empty object is an assignment: disabled, `control`,
 * bucket 0.
 */
export function normalizeExperimentAssignment(value: unknown): ExperimentAssignment | null {
  return typeof value === 'object' && value !== null ? assignmentOf(value as JsonRecord) : null;
}

/**
 * Shared by the plain assignment and the growth experiment, so both fall back to `control` for an
 * unknown variant.
 */
function assignmentOf(record: JsonRecord): ExperimentAssignment {
  return {
    enabled: Boolean(record.enabled),
    variant: record.variant === 'treatment' ? 'treatment' : 'control',
    bucket: numberOf(record.bucket),
  };
}

export interface GrowthExperiment extends ExperimentAssignment {
  rolloutPercent: number;
  everyNOpens?: number;
  cooldownHours?: number;
  closeDelaySeconds?: number;
  limitMinutes?: number;
}

/**
 * Unlike `normalizeExperimentAssignment` this has no null result; without data it gives a disabled
 * experiment with a rollout of 0.
 */
export function normalizeGrowthExperiment(value: unknown): GrowthExperiment {
  const record = asRecord(value) ?? {};
  // The `||` discards 0 along with unreadable values, so a setting of 0 means "not set" and its
  // key is omitted from the result.
  const setting = (name: string) => finite(either(record, name)) || undefined;
  const everyNOpens = setting('every_n_opens');
  const cooldownHours = setting('cooldown_hours');
  const closeDelaySeconds = setting('close_delay_seconds');
  const limitMinutes = setting('limit_minutes');
  return {
    ...assignmentOf(record),
    rolloutPercent: numberOf(either(record, 'rollout_percent')),
    ...(everyNOpens && { everyNOpens }),
    ...(cooldownHours && { cooldownHours }),
    ...(closeDelaySeconds && { closeDelaySeconds }),
    ...(limitMinutes && { limitMinutes }),
  };
}

export interface GrowthOfferList {
  offers: GrowthOfferItem[];
  hasFirstConnected: boolean;
  experiments: { recurringPaywall: GrowthExperiment; sessionCap: GrowthExperiment };
}

/**
 * `rateId` is positive, and at least one period costs more than 0.
 */
export interface Plan {
  rateId: number;
  title: string;
  devices: number;
  currency: 'RUB';
  periods: PlanPeriod[];
  featured: boolean;
  sortOrder: number;
}

export interface PlanPeriod {
  id: string;
  title: string;
  label: string;
  amountRub: number;
  perMonthRub: number;
  durationDays: number;
  months: number;
}

/** Null for a plan without a price. */
export function normalizePlan(value: unknown): Plan | null {
  const record = asRecord(value) ?? {};
  // `plan_id` is listed ahead of the plain `id`, so a record that carries both is identified by
  // its plan number.
  const rateId = finite(firstPresent(record, ['plan_id', 'rateId', 'rate_id', 'id']));
  // Periods without an id come back as null and are removed before the price check.
  const periods = (Array.isArray(record.periods) ? record.periods : [])
    .map(normalizePeriod)
    .filter((period) => period !== null);
  // `!rateId` covers both an unreadable id and 0. One priced period is enough: with amounts of 600
  // and 0 the plan is kept together with its free period.
  if (!rateId || rateId < 0 || !periods.some((period) => period.amountRub > 0)) return null;
  return {
    rateId,
    title: textOf(firstPresent(record, ['name', 'title'])),
    devices: Number(firstPresent(record, ['devices_limit', 'devices', 'amount_devices']) ?? 1),
    currency: 'RUB',
    periods,
    featured: Boolean(firstPresent(record, ['is_featured', 'featured'])),
    sortOrder: numberOf(either(record, 'sort_order')),
  };
}

/**
 * Both spellings stand for twelve months, and `normalizePeriod` gives them the same length.
 */
const YEARS = ['year', '12m'];

/**
 * Null for a value that is no record or has a blank id. A missing amount is no reason for refusal
 * here; it becomes 0 and `normalizePlan` weighs it.
 */
function normalizePeriod(value: unknown): PlanPeriod | null {
  const record = asRecord(value);
  const id = textOf(record?.id).trim();
  if (!record || !id) return null;
  const amountRub = numberOf(firstPresent(record, ['amount_rub', 'amountRub', 'amount']));
  const title = stringFrom(record.label) ?? stringFrom(record.title) ?? (id === 'year' ? 'Год' : 'Месяц');
  const year = YEARS.includes(id);
  // The length is derived from the id, not read from the record: `3m` gives 90 days and 3 months,
  // `12m` gives 365 and 12, and an id that isn't listed counts as one month of 30 days.
  return {
    id,
    title,
    label: title,
    amountRub,
    perMonthRub: numberOf(either(record, 'per_month_rub') ?? amountRub),
    durationDays: year ? 365 : id === '3m' ? 90 : 30,
    months: year ? 12 : id === '3m' ? 3 : 1,
  };
}

/** What the account has paid for now. */
export interface CurrentPaidPlan {
  /**
   * Keeps the backend's spelling, unlike the other records here, so callers must read `rate_id`.
   */
  rate_id: number;
  period: string;
  /** Including the slots that were bought beside the plan. */
  devices: number;
  title: string;
}

/**
 * Null when there is no plan to speak of, which includes a `rate_id` of 0.
 */
export function normalizeCurrentPlan(value: unknown): CurrentPaidPlan | null {
  const record = asRecord(value);
  const rateId = finite(record?.rate_id);
  if (!record || !rateId) return null;
  return {
    rate_id: rateId,
    period: textOf(record.period),
    devices: numberOf(record.devices),
    title: textOf(record.title),
  };
}

export interface FirstMonthOffer {
  offerId: string;
  expiresAt: string;
  discountPercent: number;
  prices: { rateId: number; devices: number; amountRub: number; oldAmountRub: number }[];
}

/**
 * An offer must have an id, a readable end, a positive discount and at least one lowered price;
 * otherwise the result is null.
 */
export function normalizeFirstMonthOffer(value: unknown): FirstMonthOffer | null {
  const record = asRecord(value);
  if (!record) return null;
  const offerId = textOf(either(record, 'offer_id')).trim();
  const expiresAt = textOf(either(record, 'expires_at'));
  const discountPercent = numberOf(either(record, 'discount_percent'));
  // Entries are converted first and judged afterwards, so one bad price is dropped without
  // spoiling the others.
  const prices = (Array.isArray(record.prices) ? record.prices : []).map(asRecord).map((price) => ({
    rateId: Number(either(price, 'rate_id')),
    devices: numberOf(price?.devices),
    amountRub: Number(either(price, 'amount_rub')),
    oldAmountRub: Number(either(price, 'old_amount_rub')),
  }));
  // Keeps 99 against an old 199 and drops 99 against 99. `oldAmountRub` needs no finite check of
  // its own against NaN, because a comparison with NaN is false.
  const lowered = prices.filter(
    ({ rateId, amountRub, oldAmountRub }) =>
      Number.isFinite(rateId) &&
      rateId > 0 &&
      Number.isFinite(amountRub) &&
      amountRub > 0 &&
      oldAmountRub > amountRub,
  );
  // The end is only checked for being a date; it is not compared with the current time here. The
  // chain may yield an empty string or null, so use it just for its truthiness.
  const usable = offerId && parseValidDate(expiresAt) && discountPercent > 0 && lowered.length > 0;
  return usable ? { offerId, expiresAt, discountPercent, prices: lowered } : null;
}

export interface PaymentHistoryItem {
  id: string;
  createdAt: string;
  /** Null when the backend names none. */
  amount: number | null;
  currency: string | null;
  status: 'succeeded' | 'pending' | 'canceled' | 'revoked' | 'failed';
  period: string | null;
  tariffLabel: string | null;
  method: string | null;
}

/**
 * Keys are lower case because the lookup lowers the status first. A status that isn't listed is
 * shown as `failed`, so a new backend word has to be added here.
 */
const PAYMENT_STATUSES = new Map<string, PaymentHistoryItem['status']>([
  ['succeeded', 'succeeded'],
  ['success', 'succeeded'],
  ['paid', 'succeeded'],
  ['ok', 'succeeded'],
  ['pending', 'pending'],
  ['waiting_for_capture', 'pending'],
  ['canceled', 'canceled'],
  ['cancelled', 'canceled'],
  ['revoked', 'revoked'],
]);

/**
 * `index` is the position in the list and serves just to build an id such as `payment-3` when the
 * record has nothing to be identified by. Such an id changes when the list shifts.
 */
export function normalizePayment(value: unknown, index: number): PaymentHistoryItem {
  const record = asRecord(value) ?? {};
  const first = (...keys: string[]) => firstPresent(record, keys);
  const words = (...keys: string[]) => stringFrom(first(...keys)) ?? null;
  // The currency may stand beside the amount or inside it, as in `{ value: '10.50', currency:
  // 'USD' }`.
  const currency = record.currency ?? asRecord(record.amount)?.currency;
  // Only three capital letters count, so `rub` is rejected and then replaced by the RUB default.
  const known = typeof currency === 'string' && /^[A-Z]{3}$/.test(currency);
  // A payment without a date gets the time of this call, so normalising it twice can give
  // different values. Without a known currency RUB is assumed, except for `app_store` payments,
  // where null admits that it isn't known.
  return {
    id: textOf(first('id', 'payment_id', 'pay_id', 'created_at') ?? `payment-${index}`),
    createdAt: textOf(first('createdAt', 'created_at', 'date') ?? new Date().toISOString()),
    amount: amountOf(firstPresent(record, ['amountRub', 'amount_rub', 'amount', 'value'])),
    currency: known ? currency : record.method === 'app_store' ? null : 'RUB',
    status: PAYMENT_STATUSES.get(textOf(record.status).toLowerCase()) ?? 'failed',
    period: words('period', 'tariff_id', 'code'),
    tariffLabel: words('tariffLabel', 'tariff_label', 'label', 'code'),
    method: words('method', 'payment_method_type', 'payment_method'),
  };
}

/**
 * Takes a bare amount or an object that holds it in `value`. Negative and unreadable amounts give
 * null, while a real 0 is kept.
 */
function amountOf(value: unknown): number | null {
  const raw = asRecord(value) ? asRecord(value)?.value : value;
  // Must come before the conversion: `Number('')` is 0, which would show a payment of nothing
  // instead of an unknown amount.
  if (raw === undefined || raw === null || raw === '') return null;
  const amount = finite(raw);
  return amount !== undefined && amount >= 0 ? amount : null;
}

/** A number as JavaScript converts it; undefined for what is missing or no finite number. */
function finite(value: unknown): number | undefined {
  // `Number(null)` is 0, so missing values have to leave before the conversion.
  if (value === undefined || value === null) return undefined;
  const number = Number(value);
  return Number.isFinite(number) ? number : undefined;
}

/**
 * For fields where missing and zero may mean the same; use `finite` where the difference matters.
 */
function numberOf(value: unknown): number {
  return finite(value) ?? 0;
}

/** A field as the service names it, or as this application does. */
function either(record: JsonRecord | null, name: string): unknown {
  // Each underscore and the character after it become a capital: `every_n_opens` is also looked up
  // as `everyNOpens`. Pass the underscore form, since a camel-case name is not converted back.
  return firstPresent(record, [name, name.replace(/_(\w)/g, (_, letter: string) => letter.toUpperCase())]);
}
