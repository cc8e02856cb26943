/*
 * Reads the untyped data of a push into a payload with fixed types and defaults, and answers
 * questions about it. Parsing first turns each value into text, then derives every field from
 * those texts, so odd types don't reach the callers. Expiry and the payment check build on the
 * parsed payload, while the comparison of two messages works on the raw data.
 */
import { parseValidDate } from '@/tools/dates';
import type { PushData } from '@/platform/pushMessaging/types';
import { asRecord, parseRecord, textOf, type JsonRecord } from '@/tools/jsonRecord';

export type { PushData } from '@/platform/pushMessaging/types';

export const NOTIFICATION_CATEGORIES = ['transactional', 'operational', 'behavioral', 'marketing'] as const;

export type NotificationCategory = (typeof NOTIFICATION_CATEGORIES)[number];

export const DEFAULT_CATEGORY: NotificationCategory = 'operational';

/**
 * The Record type demands a channel for each category, so a category added to the list above
 * doesn't compile until it has one here.
 */
export const ANDROID_CHANNEL_BY_CATEGORY: Readonly<Record<NotificationCategory, string>> = {
  transactional: 'corvath_transactional',
  operational: 'corvath_operational',
  behavioral: 'corvath_behavioral',
  marketing: 'corvath_marketing',
};

export interface PushPayload {
  messageId: string;
  messageKey: string;
  category: NotificationCategory;
  androidChannelId: string;
  priority: 'high' | 'normal';
  campaignId: string;
  journeyId: string;
  stepId: string;
  variant: string;
  collapseKey: string;
  /** Null never expires. */
  expiresAt: Date | null;
  silent: boolean;
  logId: number | null;
  surveyId: string;
  inAppKey: string;
  inApp: JsonRecord | null;
  /** Everything, as texts. */
  raw: Record<string, string>;
}

export function parsePushPayload(data: unknown): PushPayload | null {
  const record = asRecord(data);
  if (!record) return null;
  const raw = Object.fromEntries(Object.entries(record).map(([key, value]) => [key, textOf(value)]));
  // A missing key reads as "", the same as an empty value, which lets the || fallbacks below treat
  // both alike.
  const text = (key: string) => (Object.hasOwn(raw, key) ? raw[key]! : '');
  // The match is exact: "Marketing" is not found and becomes operational.
  const category = NOTIFICATION_CATEGORIES.find((one) => one === text('category')) ?? DEFAULT_CATEGORY;
  return {
    messageId: text('message_id') || text('idempotency_key'),
    messageKey: text('message_key'),
    category,
    androidChannelId: text('android_channel_id') || ANDROID_CHANNEL_BY_CATEGORY[category],
    priority: text('priority') === 'high' ? 'high' : 'normal',
    campaignId: text('campaign_id'),
    journeyId: text('journey_id'),
    stepId: text('step_id'),
    variant: text('variant'),
    collapseKey: text('collapse_key'),
    expiresAt: parseValidDate(text('expires_at')),
    silent: text('silent') === '1',
    logId: wholeNumberOf(text('log_id') || text('push_log_id')),
    surveyId: text('survey_id'),
    inAppKey: text('in_app_key'),
    inApp: parseRecord(text('in_app')),
    raw,
  };
}

export function isExpired({ expiresAt }: PushPayload, now = new Date()): boolean {
  // The named moment itself already counts as expired.
  return expiresAt !== null && expiresAt <= now;
}

/** A message that says that a payment went through, while it is still news. */
export function isPaymentSuccessPush(data: unknown): boolean {
  const payload = parsePushPayload(data);
  return payload !== null && payload.messageKey === 'payment_success' && !isExpired(payload);
}

/** What tells one message from another; "" when it carries no name. */
export function pushIdOf(data: PushData): string {
  return (
    ['message_id', 'idempotency_key', 'log_id', 'push_log_id']
      .map((key) => textOf(data[key]))
      .find(Boolean) ?? ''
  );
}

/** Messages without a name are compared as a whole. */
export function isSamePush(one: PushData | null, other: PushData | null): boolean {
  if (!one || !other) return false;
  // Sorting makes the order of keys irrelevant: {a: '1', b: '2'} equals {b: '2', a: '1'}. A
  // missing message equals nothing, not even another missing one.
  const content = (data: PushData) => pushIdOf(data) || JSON.stringify(Object.entries(data).sort());
  return content(one) === content(other);
}

function wholeNumberOf(text: string): number | null {
  // parseInt stops at the first character that doesn't fit: "42abc" gives 42 and "7.9" gives 7,
  // while "" and "abc" give null.
  const number = Number.parseInt(text, 10);
  return Number.isNaN(number) ? null : number;
}
