/*
 * Pins down how loosely typed push data becomes a payload, and when a payload counts as expired.
 * The tables pair an input with only the fields that matter, since toMatchObject ignores the
 * others. The cases favour defaults, fallbacks between two keys and values that are nearly right.
 */
import { isExpired, isPaymentSuccessPush, parsePushPayload } from './pushPayload';

test.each([undefined, null, 'text', 5, []])('%j is no message', (data) => {
  expect(parsePushPayload(data)).toBeNull();
});

test('an empty message has its defaults', () => {
  expect(parsePushPayload({})).toMatchObject({
    category: 'operational',
    androidChannelId: 'corvath_operational',
    priority: 'normal',
    expiresAt: null,
    silent: false,
    logId: null,
    inApp: null,
    raw: {},
  });
});

// Categories and priorities must match in exact case. A fallback key is used only when the first
// text is empty: 'abc' as log_id is not empty, so push_log_id '7' is ignored and the number is
// null.
test.each<[object, object]>([
  [{ category: 'Marketing' }, { category: 'operational' }],
  [{ category: 'marketing' }, { androidChannelId: 'corvath_marketing' }],
  [{ category: 'marketing', android_channel_id: 'own' }, { androidChannelId: 'own' }],
  [{ priority: 'HIGH' }, { priority: 'normal' }],
  [{ message_id: '', idempotency_key: 'i' }, { messageId: 'i' }],
  [{ silent: 'true' }, { silent: false }],
  [{ log_id: ' 42abc' }, { logId: 42 }],
  [{ log_id: 'abc', push_log_id: '7' }, { logId: null }],
  [{ log_id: '', push_log_id: '7' }, { logId: 7 }],
  [{ in_app: '[]' }, { inApp: null }],
  [{ in_app: '{"a":1}' }, { inApp: { a: 1 } }],
  [
    { message_key: 5, other: null },
    { messageKey: '5', raw: { message_key: '5', other: '' } },
  ],
])('%j is read as %j', (data, expected) => {
  expect(parsePushPayload(data)).toMatchObject(expected);
});

test('a message expires in the moment that it names', () => {
  const payload = parsePushPayload({ expires_at: '2026-01-01T00:00:00Z' })!;
  expect(isExpired(payload, new Date('2026-01-01T00:00:00Z'))).toBe(true);
  expect(isExpired(payload, new Date('2025-12-31T23:59:59Z'))).toBe(false);
  expect(isPaymentSuccessPush({ message_key: 'payment_success' })).toBe(true);
  // The key matches, but the date has passed, so the payment is no longer news.
  expect(isPaymentSuccessPush({ message_key: 'payment_success', expires_at: '2020-01-01' })).toBe(false);
  expect(isPaymentSuccessPush({ message_key: 'Payment_success' })).toBe(false);
});
