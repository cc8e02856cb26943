/*
 * Checks the session's pure rules and the small stored reminders without starting a session.
 * Tables feed tokens, sign-in errors and subscriptions to the decision functions, and the last
 * test walks one reminder key through the storage as it is seen, put off and due again.
 */
import { storage } from '@/core/storage';
import { resolveLocalSessionDecision } from './coldStart';
import { classifyEmailLoginError } from './signInErrors';
import { jwt, subscription } from './testSession';
import { getTokenExpirationTime, isTokenExpired, parseJWT } from './tokenExpiry';
import {
  isSaveAccessSnoozed,
  resolveUpsellState,
  saveAccessMilestoneStorageKey,
  saveAccessSnoozeStorageKey,
  saveAccessTrafficMilestoneStorageKey,
  setSaveAccessSnooze,
  shouldShowSaveAccessModal,
} from './upsell';

const DAY_MS = 86_400_000;

test('token expiry is read from the payload', () => {
  // Builds an unsigned token of three parts whose middle one is base64url JSON, which is the part
  // these functions read.
  const payload = (value: unknown) => `a.${Buffer.from(JSON.stringify(value)).toString('base64url')}.b`;
  expect(isTokenExpired(jwt(60))).toBe(false);
  expect(isTokenExpired(jwt(-60))).toBe(true);
  // A token without a time, or one that can't be parsed, counts as expired.
  expect(isTokenExpired(payload({ name: 'no time' }))).toBe(true);
  expect(isTokenExpired('two.parts')).toBe(true);
  expect(parseJWT(payload({ name: 'Аня 🌍' }))).toEqual({ name: 'Аня 🌍' });
  // The payload holds seconds and the result is milliseconds: 5 becomes 5000.
  expect(getTokenExpirationTime(payload({ exp: 5 }))).toBe(5000);
});

// An expired access token is still restored when a refresh token stands beside it; without one it
// is cleared.
test.each([
  [null, 'refresh', false, 'show_signin'],
  ['token', null, true, 'clear_expired'],
  ['token', 'refresh', true, 'restore_cached'],
  ['token', null, false, 'restore_cached'],
] as const)('stored tokens %s, %s, expired %s: %s', (access, refresh, expired, decision) => {
  expect(resolveLocalSessionDecision(access, refresh, expired)).toBe(decision);
});

// The order of the rules matters: a known code beats the text, so EMAIL_CONFLICT wins over 429,
// while the text "Code expired" refines the vaguer invalid_code. The number must stand alone: 4290
// is not 429.
test.each([
  [{ errorCode: 'EMAIL_CONFLICT', error: 'status code 429' }, 'email_conflict'],
  [{ errorCode: 'odd', error: 'Request failed with status code 429 (/auth/)' }, 'rate_limited'],
  [{ error: 'Слишком много попыток' }, 'rate_limited'],
  [{ errorCode: 'invalid_code', error: 'Code expired' }, 'code_expired'],
  [{ error: 'Код истёк' }, 'code_expired'],
  [{ errorCode: 'email_code_invalid' }, 'code_invalid'],
  [{ error: 'timeout of 25000ms exceeded', unanswered: true }, 'network'],
  [{ error: 'status code 4290' }, 'unknown'],
  [undefined, 'unknown'],
] as const)('e-mail sign-in error %j is %s', (failure, kind) => {
  expect(classifyEmailLoginError(failure && { success: false, ...failure })).toBe(kind);
});

/**
 * The end lies one second short of the full number of days, so trial(3) is still within its third
 * day and trial(0) ended a second ago.
 */
const trial = (daysLeft: number) =>
  subscription({
    isActive: false,
    isTrial: true,
    status: 'trial',
    expiresAt: new Date(Date.now() + daysLeft * DAY_MS - 1000).toISOString(),
  });
const free = (trafficUsedRatio: number, trafficExhausted = false) =>
  subscription({ isActive: false, status: 'free', trafficUsedRatio, trafficExhausted });

// Urgency doesn't simply rise as a trial runs down: five days give 'medium', three give 'soft',
// one gives 'medium' again. For the free quota the steps are at 0.5 and 0.8; a declared exhaustion
// outranks the ratio, so 0.2 can still be 'hard'.
test.each([
  ['no subscription', null, 'medium', false],
  ['a paid subscription', subscription(), 'none', false],
  ['5 days of trial', trial(5), 'medium', true],
  ['3 days of trial', trial(3), 'soft', true],
  ['1 day of trial', trial(1), 'medium', true],
  ['an ended trial', trial(0), 'hard', false],
  ['a free quota hardly used', free(0.49), 'none', true],
  ['a free quota half used', free(0.5), 'soft', true],
  ['a free quota nearly used', free(0.8), 'medium', true],
  ['a free quota fully used', free(1), 'medium', false],
  ['a free quota declared exhausted', free(0.2, true), 'hard', false],
])('%s: urgency', (_name, given, urgency, canSnoozeSaveAccess) => {
  expect(resolveUpsellState(given, null)).toMatchObject({
    urgency,
    showUpsellBanner: urgency !== 'none',
    canSnoozeSaveAccess,
  });
  // What stands there during the first reading of the account may be a placeholder.
  expect(resolveUpsellState(given, null, true)).toMatchObject({ urgency: 'none', needsUpsell: false });
});

test('a reminder is due until it was seen or put off, and again when that has run out', async () => {
  // Days that are no milestone, a fraction and NaN have no key; -2 falls into the milestone 0 of
  // an ended trial.
  expect([4, 2, 0.5, -2, NaN].map(saveAccessMilestoneStorageKey)).toEqual([
    null,
    '@corvath:save_access_milestone_2',
    null,
    '@corvath:save_access_milestone_0',
    null,
  ]);
  // The ratio falls back to the step it has reached: 0.85 gives 80. Without a period the key ends
  // in 'current'.
  expect([0.3, 0.85, 1].map((ratio) => saveAccessTrafficMilestoneStorageKey(ratio, undefined))).toEqual([
    null,
    '@corvath:save_access_traffic:80:current',
    '@corvath:save_access_traffic:100:current',
  ]);

  const key = saveAccessMilestoneStorageKey(2)!;
  expect(await shouldShowSaveAccessModal(2)).toBe(true);
  await storage.setString(key, 'true');
  expect(await shouldShowSaveAccessModal(2)).toBe(false);
  await storage.remove(key);
  await setSaveAccessSnooze(key, 1);
  expect(await shouldShowSaveAccessModal(2)).toBe(false);
  // A negative number of hours makes a delay that has already run out.
  await setSaveAccessSnooze(key, -1);
  expect(await shouldShowSaveAccessModal(2)).toBe(true);
  // The clock was set back by a day since.
  await setSaveAccessSnooze(key, 24 + 12);
  // The delay ends 36 hours ahead, too far to be believed, so the reminder is due.
  expect(await shouldShowSaveAccessModal(2)).toBe(true);

  // An unreadable time counts as no delay, and asking about it also removes the entry.
  await storage.setString(saveAccessSnoozeStorageKey(key), 'no time');
  expect(await isSaveAccessSnoozed(key)).toBe(false);
  expect(await storage.getString(saveAccessSnoozeStorageKey(key))).toBeNull();
});
