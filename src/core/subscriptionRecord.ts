import { DEFAULT_MAX_DEVICES } from './config';
import { dateText, parseValidDate } from '@/tools/dates';
import { asRecord, firstPresent, numberFrom, withoutAbsent, type JsonRecord } from '@/tools/jsonRecord';
import type { Subscription } from './records';
import { normalizeRenewalSummary } from './renewal';

const DAY_MS = 86_400_000;

/** Null when the input isn't a subscription. Takes the backend's records and stored copies alike. */
export function normalizeSubscription(input: unknown): Subscription | null {
  const record = asRecord(input);
  if (!record) return null;
  const id = firstPresent(record, ['id', 'pk']);
  if (id === undefined && !record.expiresAt && !record.expires_at) return null;

  const isActive = flag(record, 'isActive', 'is_active');
  const isTrial = flag(record, 'isTrial', 'is_trial');
  const expiresAt = dateText(firstPresent(record, ['expiresAt', 'expires_at']));
  const trialStartedAt = dateText(firstPresent(record, ['trialStartedAt', 'trial_started_at']));
  const trialEndsAt = dateText(firstPresent(record, ['trialEndsAt', 'trial_ends_at']));
  const sentDays = firstPresent(record, ['daysLeft', 'days_left']);
  const daysLeft = isFiniteNumber(sentDays)
    ? Math.max(0, Math.floor(sentDays))
    : computeDaysLeftFromExpiresAt(expiresAt);

  return withoutAbsent<Subscription>({
    id: id === undefined ? '' : String(id),
    telegramId: firstPresent(record, ['telegramId', 'telegram_id']) ?? null,
    isActive,
    is_active: isActive,
    isTrial,
    is_trial: isTrial,
    expiresAt,
    expires_at: expiresAt,
    trialStartedAt,
    trial_started_at: trialStartedAt,
    trialEndsAt,
    trial_ends_at: trialEndsAt,
    status: text(record, 'status'),
    daysLeft,
    days_left: daysLeft,
    renewalSummary: normalizeRenewalSummary(record.renewalSummary),
    autoRenew: firstPresent(record, ['autoRenew', 'auto_renew']) ?? false,
    createdAt: dateText(firstPresent(record, ['createdAt', 'created_at'])) ?? new Date().toISOString(),
    deviceCount: numberFrom(firstPresent(record, ['deviceCount', 'devicesUsed'])) ?? 0,
    maxDevices: numberFrom(firstPresent(record, ['maxDevices', 'devicesLimit'])) ?? DEFAULT_MAX_DEVICES,
    devicesUsed: numberFrom(firstPresent(record, ['devicesUsed'])),
    devicesLimit: numberFrom(firstPresent(record, ['devicesLimit'])),
    cardLast4: record.cardLast4,
    cardNetwork: record.cardNetwork,
    cardExpMonth: record.cardExpMonth,
    cardExpYear: record.cardExpYear,
    paymentMethodType: record.paymentMethodType,
    appleSubscriptionActive: record.appleSubscriptionActive,
    retentionDiscountPercent: firstPresent(record, [
      'retentionDiscountPercent',
      'retention_discount_percent',
    ]),
    retentionDiscountReason: firstPresent(record, ['retentionDiscountReason', 'retention_discount_reason']),
    retentionDiscountAcceptedAt: firstPresent(record, [
      'retentionDiscountAcceptedAt',
      'retention_discount_accepted_at',
    ]),
    canConnect: truth(record, 'canConnect', 'can_connect'),
    fullSpeed: truth(record, 'fullSpeed', 'full_speed'),
    speedLimitMbps: figure(record, 'speedLimitMbps', 'speed_limit_mbps'),
    defaultLocationId: text(record, 'defaultLocationId', 'default_location_id'),
    trafficLimitGb: figure(record, 'trafficLimitGb', 'traffic_limit_gb'),
    trafficLimitBytes: figure(record, 'trafficLimitBytes', 'traffic_limit_bytes'),
    trafficUsedBytes: figure(record, 'trafficUsedBytes', 'traffic_used_bytes'),
    trafficRemainingBytes: figure(record, 'trafficRemainingBytes', 'traffic_remaining_bytes'),
    trafficUsedRatio: figure(record, 'trafficUsedRatio', 'traffic_used_ratio'),
    trafficWarning80: truth(record, 'trafficWarning80', 'traffic_warning_80'),
    trafficExhausted: truth(record, 'trafficExhausted', 'traffic_exhausted'),
    trafficResetAt: dateText(firstPresent(record, ['trafficResetAt', 'traffic_reset_at'])) ?? undefined,
  });
}

/** A day that has begun counts whole. */
export function computeDaysLeftFromExpiresAt(end: unknown): number {
  const date = parseValidDate(end);
  return date ? Math.max(0, Math.ceil((date.getTime() - Date.now()) / DAY_MS)) : 0;
}

/** Only real booleans count: anything else would turn an "isActive" of "false" into access. */
function flag(record: JsonRecord, ...keys: string[]): boolean {
  return keys.map((key) => record[key]).find((value) => typeof value === 'boolean') === true;
}

function truth(record: JsonRecord, ...keys: string[]): boolean | undefined {
  const value = firstPresent(record, keys);
  return value === undefined ? undefined : Boolean(value);
}

function text(record: JsonRecord, ...keys: string[]): string | undefined {
  const value = firstPresent(record, keys);
  return value === undefined ? undefined : String(value);
}

function figure(record: JsonRecord, ...keys: string[]): number | undefined {
  const value = firstPresent(record, keys);
  return isFiniteNumber(value) ? value : undefined;
}

function isFiniteNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value);
}
