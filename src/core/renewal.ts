/*
 * Turns loosely typed renewal data into records that hold just the known fields, or into null as
 * soon as one check fails. An offer is checked against a summary, so the summary has to be
 * normalised first and passed along; without one that is enabled and has a payment method, no
 * offer gets through.
 */
import { parseValidDate } from '@/tools/dates';
import { asRecord } from '@/tools/jsonRecord';
import { isRevision, isUuid } from './operationRules';
import type { RenewalRetentionOffer, RenewalSummary } from './records';

/** What the next automatic charge will be. A record with one wrong field counts as none: it is about money. */
export function normalizeRenewalSummary(value: unknown): RenewalSummary | null {
  const summary = asRecord(value);
  if (!summary) return null;
  const { enabled, payment_method_available, currency, revision, amount_minor, period_days, next_charge_at } =
    summary;
  // The three nullable fields must still be present: null passes, but a missing one is undefined
  // and rejects the record.
  const valid =
    typeof enabled === 'boolean' &&
    typeof payment_method_available === 'boolean' &&
    currency === 'RUB' &&
    isRevision(revision) &&
    (amount_minor === null || isIntegerWithin(amount_minor, 0, Number.MAX_SAFE_INTEGER)) &&
    (period_days === null || isIntegerWithin(period_days, 1, 366)) &&
    (next_charge_at === null || isDateText(next_charge_at));
  if (!valid) return null;
  return {
    enabled,
    payment_method_available,
    currency,
    revision,
    amount_minor: amount_minor as number | null,
    period_days: period_days as number | null,
    next_charge_at: next_charge_at as string | null,
  };
}

/** A discount on the charge that the summary describes; it holds for no other charge. */
export function normalizeRenewalOffer(
  value: unknown,
  summary: RenewalSummary | null | undefined,
): RenewalRetentionOffer | null {
  const offer = asRecord(value);
  if (!offer || !summary?.enabled || !summary.payment_method_available) return null;
  const { offer_id, percent, amount_minor, currency, period_days, next_charge_at, expires_at } = offer;
  // The price must really drop: against a charge of 30000, an offer may be 1 to 29999. A summary
  // with a null amount or period admits no offer, and the matching revision and charge time tie
  // the offer to this one charge.
  const valid =
    isUuid(offer_id) &&
    isIntegerWithin(percent, 1, 99) &&
    summary.amount_minor !== null &&
    isIntegerWithin(amount_minor, 1, summary.amount_minor - 1) &&
    currency === 'RUB' &&
    isIntegerWithin(period_days, 1, 366) &&
    period_days === summary.period_days &&
    offer.source_revision === summary.revision &&
    isDateText(next_charge_at) &&
    timeOf(next_charge_at) === timeOf(summary.next_charge_at) &&
    isDateText(expires_at);
  if (!valid) return null;
  return {
    offer_id: offer_id.toLowerCase(),
    percent,
    amount_minor,
    currency,
    period_days,
    next_charge_at,
    expires_at,
    source_revision: summary.revision,
  };
}

/**
 * Both bounds are inclusive. Numeric strings, fractions and NaN fail, and so does everything when
 * `most` is below `least`, as for an offer on a charge of 1.
 */
function isIntegerWithin(value: unknown, least: number, most: number): value is number {
  return Number.isSafeInteger(value) && (value as number) >= least && (value as number) <= most;
}

function isDateText(value: unknown): value is string {
  return typeof value === 'string' && parseValidDate(value) !== null;
}

/**
 * Comparing instants lets one moment written in two time zones match.
 */
function timeOf(date: string | null): number | undefined {
  return parseValidDate(date)?.getTime();
}
