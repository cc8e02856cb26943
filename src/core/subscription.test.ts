/*
 * Checks how loosely typed dates, subscriptions and renewal offers become strict records, and how
 * access is decided from them. The clock stands still at one instant, and `at` gives times a few
 * milliseconds around it, so each boundary is exact. Tables of input and expected output cover the
 * pure functions. The access record goes through `storage` on a simulated platform, where both the
 * two stored texts and the call to the native side are compared.
 */
import { simulated } from '@/platform/testing';

import { normalizeRenewalOffer, normalizeRenewalSummary } from './renewal';
import { storage } from './storage';
import { isUnboundGuest, persistVpnSubscriptionAccess, resolveSubscriptionAccess } from './subscription';
import { computeDaysLeftFromExpiresAt, normalizeSubscription } from './subscriptionRecord';
import { parseValidDate } from '@/tools/dates';

const NOW = Date.parse('2026-03-10T12:00:00Z');
/**
 * 1024 cubed: a limit of 10 in `trafficLimitGb` has to come out as 10,737,418,240 bytes.
 */
const GIB = 1_073_741_824;
const at = (offsetMs: number) => new Date(NOW + offsetMs).toISOString();

// The fake timers freeze `Date` too. On a running clock, an end one millisecond ahead could be
// over before it is compared.
beforeEach(() => jest.useFakeTimers({ now: NOW }));
afterEach(() => jest.useRealTimers());

// A bare date means midnight UTC, digits beyond milliseconds are cut, and an offset is applied:
// 12:00 at -05:30 is 17:30 UTC. A day that the calendar lacks gives null and doesn't roll over
// into the next month.
test.each<[unknown, string | null]>([
  ['2026-03-10', '2026-03-10T00:00:00.000Z'],
  ['2026-03-10T12:00:00.123456+03:00', '2026-03-10T09:00:00.123Z'],
  ['2026-03-10 12:00:00Z', '2026-03-10T12:00:00.000Z'],
  ['2026-03-10T12:00-0530', '2026-03-10T17:30:00.000Z'],
  [NOW, '2026-03-10T12:00:00.000Z'],
  ['order 12', null],
  ['2026-02-30', null],
  ['2026-13-01', null],
  ['', null],
  [null, null],
  [NaN, null],
  [true, null],
])('date %p', (value, expected) => {
  // `toISOString` throws on an invalid `Date`, so the null rows pass only when the parser itself
  // returns nothing.
  expect(parseValidDate(value)?.toISOString() ?? null).toBe(expected);
});

test('a date-time without an offset is local', () => {
  // Built from local parts, where month 2 is March, so the test holds in whatever time zone it
  // runs.
  expect(parseValidDate('2026-03-10T12:00:00')).toEqual(new Date(2026, 2, 10, 12));
});

// Text is no flag: 'yes' is passed over for `is_active`, while a real false in `isActive` stands.
// Days given as text are ignored too, and the end date decides: one millisecond past leaves 0, not
// 5.
test.each<[string, unknown, object | null]>([
  ['only an end', { expires_at: at(1) }, { id: '', isActive: false, maxDevices: 5, daysLeft: 1 }],
  ['only a status', { status: 'paid' }, null],
  ['nothing', null, null],
  [
    'a flag as text',
    { id: 1, isActive: 'yes', is_active: true },
    { id: '1', isActive: true, is_active: true },
  ],
  ['the first flag wins', { pk: 1, isActive: false, is_active: true }, { isActive: false }],
  ['days rounded down', { id: 1, days_left: 2.7 }, { daysLeft: 2, days_left: 2 }],
  ['days below zero', { id: 1, daysLeft: -3 }, { daysLeft: 0 }],
  ['an end in milliseconds', { id: 1, expires_at: NOW + 1 }, { expiresAt: at(1), daysLeft: 1 }],
  ['days as text', { id: 1, daysLeft: '5', expiresAt: at(-1) }, { daysLeft: 0 }],
])('subscription from %s', (_case, input, expected) => {
  const subscription = normalizeSubscription(input);
  if (!expected) expect(subscription).toBeNull();
  else expect(subscription).toMatchObject(expected);
  // Normalizing twice must change nothing, since a finished record may be passed in again.
  expect(normalizeSubscription(subscription)).toEqual(subscription);
});

test('a day that has begun counts', () => {
  // Days are rounded up here, unlike a `days_left` that was sent: 86,400,001 ms is one day and a
  // millisecond, which makes 2.
  expect([1, 0, -1, 86_400_001].map((ms) => computeDaysLeftFromExpiresAt(at(ms)))).toEqual([1, 0, 0, 2]);
});

// Exhausted traffic overrules `canConnect` but leaves `hasAccess`, and an active trial hasn't
// ended even if `trialEndsAt` has passed. The used share is 1 - 25 / 100 = 0.75 when it has to be
// computed, and 1.4 is capped at 1.
test.each<[string, object | null, object]>([
  ['none', null, { hasAccess: false, canConnect: false, status: 'none' }],
  ['an active one', { id: 1, isActive: true }, { hasAccess: true, canConnect: true, status: 'paid' }],
  [
    'one out of traffic',
    { id: 1, isActive: true, canConnect: true, trafficExhausted: true },
    { hasAccess: true, canConnect: false },
  ],
  [
    'an ended trial',
    { id: 1, isTrial: true, expiresAt: at(-1) },
    { trialEnded: true, status: 'trial', isTrial: true },
  ],
  ['a running trial', { id: 1, isTrial: true, isActive: true, trialEndsAt: at(-1) }, { trialEnded: false }],
  [
    'a limit in gigabytes',
    { id: 1, trafficLimitGb: 10 },
    { trafficLimitBytes: 10 * GIB, trafficRemainingBytes: 10 * GIB, trafficUsedRatio: 0 },
  ],
  [
    'a computed share',
    { id: 1, trafficLimitBytes: 100, trafficRemainingBytes: 25 },
    { trafficUsedRatio: 0.75 },
  ],
  ['a share above all', { id: 1, trafficUsedRatio: 1.4 }, { trafficUsedRatio: 1 }],
])('access of %s', (_case, subscription, expected) => {
  expect(resolveSubscriptionAccess(subscription)).toMatchObject(expected);
});

test('a guest is unbound without an address and a Telegram account', () => {
  expect(isUnboundGuest(null)).toBe(true);
  expect(isUnboundGuest({ email: '  ' })).toBe(true);
  expect(isUnboundGuest({ telegramId: '12' })).toBe(false);
});

describe('the stored access record', () => {
  // The keys are written out on purpose of the check: if one changed in the table, these reads
  // would find null.
  const stored = async () => [
    await storage.getString('@corvath:vpn_subscription_access'),
    await storage.getString('@corvath:vpn_access_valid_until'),
  ];

  // The last number is added only to the time for the native side, never to the stored one. An end
  // at NOW is stored as NOW and handed over as NOW plus an hour; auto-renewal adds three days.
  test.each<[string, object | null, string, number, string, number?]>([
    ['paid', { id: 1, isActive: true, expiresAt: at(5) }, 'true', NOW + 5, 'allowed'],
    // The device's clock may run ahead, and the native side can't ask.
    ['over by the clock', { id: 1, isActive: true, expiresAt: at(0) }, 'true', NOW, 'allowed', 3_600_000],
    ['ended', { id: 1, isActive: false, expiresAt: at(-5) }, 'false', NOW - 5, 'subscription_expired'],
    ['a no without a date', { id: 1, isActive: false }, 'false', NOW, 'subscription_expired'],
    [
      'with auto-renewal',
      { id: 1, isActive: true, autoRenew: true, expiresAt: at(5) },
      'true',
      NOW + 5,
      'allowed',
      3 * 86_400_000,
    ],
    [
      'free until its traffic returns',
      { id: 1, status: 'free', canConnect: true, expiresAt: at(-5), trafficResetAt: at(9) },
      'true',
      NOW + 9,
      'allowed',
      // The native side can't ask whether the next month has begun.
      3 * 86_400_000,
    ],
    [
      'out of traffic',
      { id: 1, isActive: true, expiresAt: at(5), trafficExhausted: true },
      'false',
      NOW + 5,
      'traffic_limit',
    ],
    ['shut while the account changes', null, 'false', 0, 'subscription_expired'],
  ])('%s', async (_case, subscription, flag, until, reason, moreForNative = 0) => {
    const native = jest.spyOn(simulated.background.module, 'setVpnAccessState');
    await persistVpnSubscriptionAccess(subscription);
    expect(await stored()).toEqual([flag, String(until)]);
    expect(native).toHaveBeenLastCalledWith(reason === 'allowed', reason, until + moreForNative);
    native.mockRestore();
  });

  test('a write of an earlier session does nothing, and a failed one does not stop the next', async () => {
    const paid = { id: 1, isActive: true, expiresAt: at(5) };
    // Not awaited yet: the session has to change while this write is under way. It then resolves
    // without storing anything.
    const late = persistVpnSubscriptionAccess(paid);
    storage.invalidateSession();
    await late;
    expect(await stored()).toEqual([null, null]);

    simulated.keyValue.controls.failNext('setItem', new Error('full'));
    const failed = persistVpnSubscriptionAccess(null);
    // Started before the failed write has settled, so it shows that the error reaches its own
    // caller only.
    const next = persistVpnSubscriptionAccess(paid);
    await expect(failed).rejects.toThrow('full');
    await next;
    expect(await stored()).toEqual(['true', String(NOW + 5)]);
  });
});

describe('renewal', () => {
  const summary = {
    enabled: true,
    payment_method_available: true,
    currency: 'RUB',
    revision: 'ab'.repeat(32),
    amount_minor: 19900,
    period_days: 30,
    next_charge_at: '2026-04-01T00:00:00Z',
  } as const;
  // The charge time is the summary's instant in another offset: 03:00 at +03:00 is 00:00 UTC. An
  // `expires_at` in the past is still accepted, as it only has to be a date here.
  const offer = {
    offer_id: '0A0A0A0A-1111-4222-8333-444444444444',
    percent: 99,
    amount_minor: 19899,
    currency: 'RUB',
    period_days: 30,
    next_charge_at: '2026-04-01T03:00:00+03:00',
    expires_at: '2020-01-01',
    source_revision: summary.revision,
  };

  test('a summary is taken whole or not at all', () => {
    expect(normalizeRenewalSummary({ ...summary, extra: 1 })).toEqual(summary);
    // Null is a valid value for these three fields, whereas an undefined `next_charge_at` below
    // spoils the whole summary.
    const empty = { ...summary, amount_minor: null, period_days: null, next_charge_at: null };
    expect(normalizeRenewalSummary(empty)).toEqual(empty);
    for (const wrong of [
      { revision: summary.revision.toUpperCase() },
      { currency: 'rub' },
      { amount_minor: -1 },
      { period_days: 367 },
      { next_charge_at: undefined },
      { enabled: 1 },
    ]) {
      expect(normalizeRenewalSummary({ ...summary, ...wrong })).toBeNull();
    }
  });

  test('an offer holds only for the charge of its summary', () => {
    expect(normalizeRenewalOffer(offer, summary)).toEqual({
      ...offer,
      offer_id: offer.offer_id.toLowerCase(),
    });
    // Each row breaks one condition. The price must be below the summary's, so 19899 passes and
    // 19900 doesn't; period, charge time and revision must match it, down to the second.
    for (const wrong of [
      { percent: 100 },
      { percent: 12.5 },
      { amount_minor: 19900 },
      { period_days: 31 },
      { next_charge_at: '2026-04-01T00:00:01Z' },
      { source_revision: 'cd'.repeat(32) },
      { expires_at: 'soon' },
    ]) {
      expect(normalizeRenewalOffer({ ...offer, ...wrong }, summary)).toBeNull();
    }
    expect(normalizeRenewalOffer(offer, { ...summary, enabled: false })).toBeNull();
    expect(normalizeRenewalOffer(offer, { ...summary, amount_minor: null })).toBeNull();
    expect(normalizeRenewalOffer(offer, null)).toBeNull();
  });
});
