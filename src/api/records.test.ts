/*
 * Checks how answers of the backend become the app's own records: session roles, stored tokens,
 * the account aggregate, devices and locations. The token tests run against simulated storage and
 * make single writes slow or failing, to see which account the device speaks for afterwards and
 * whether the note of an unfinished sign-in remains. The feature test talks to a local server
 * through the real transport. The others pass plain objects to the normalizers and compare the
 * result, often checking that an unknown field is absent and not merely undefined.
 */
import { keychain } from '@/platform/keychain';
import { simulated } from '@/platform/testing';
import { storage } from '@/core/storage';

import {
  accessOperationSupported,
  accountIdentitiesSupported,
  normalizeMobileMe,
  persistMobileSessionTokens,
  resolveSessionRole,
} from './accountRecords';
import { dedupeDevices, normalizeDevice } from './deviceRecords';
import { normalizeLocation } from './locationRecords';
import { startTestServer } from './testServer';
import { api } from './transport';

/**
 * 64 lower-case hexadecimal characters, a form in which a device keeps its revision.
 */
const REVISION = 'a1'.repeat(32);
const DAY_MS = 86_400_000;
/**
 * One second short of full days, so the time a test takes can't tip the count. inDays(3) is read
 * as 3 days left, which shows that a started day counts.
 */
const inDays = (days: number) => new Date(Date.now() + days * DAY_MS - 1000).toISOString();

const ownerSession = { version: 2, kind: 'identity', canManageAccount: true };

// A guest whose session may manage the account becomes an owner, but only with version 2; a child
// stays a child. The text "true" is not the boolean, and a session wrapped in an array doesn't
// count, so those rows end as unknown.
test.each([
  ['owner', undefined, 'unknown'],
  ['child', ownerSession, 'child'],
  ['guest', ownerSession, 'owner'],
  ['guest', { ...ownerSession, version: 1 }, 'guest'],
  ['owner', { ...ownerSession, canManageAccount: 'true' }, 'unknown'],
  ['admin', [ownerSession], 'unknown'],
])('role %s with %p is %s', (role, session, expected) => {
  expect(resolveSessionRole(role, session)).toBe(expected);
});

test('stores the tokens that a sign-in answer has, and only those', async () => {
  await storage.setRefreshToken('kept');
  // The token is trimmed before it is stored. As the answer has no refresh token, the earlier one
  // must survive.
  expect(await persistMobileSessionTokens({ token: ' t ' })).toBe('t');
  expect([await storage.getAuthToken(), await storage.getRefreshToken()]).toEqual(['t', 'kept']);
  // A present but empty access token means that there is none.
  expect(await persistMobileSessionTokens({ accessToken: '', access_token: 'other' })).toBeUndefined();
  // The answer with an empty access token has not replaced or erased the stored one.
  expect(simulated.secret('com.corvath.vpn.auth_token')).toBe('t');
});

test('the next start learns of an unfinished sign-in before there is a token', async () => {
  // The first write to the key-value store is the note of the unfinished sign-in. It is slowed to
  // 30 ms, and after 10 the keychain must still be empty: if the token came first, a crash in
  // between would leave no trace.
  simulated.keyValue.controls.delayNext('setItem', 30);
  const storing = persistMobileSessionTokens({ accessToken: 'a' });
  await new Promise((resolve) => setTimeout(resolve, 10));
  expect(simulated.secret('com.corvath.vpn.auth_token')).toBeNull();
  await storing;
  expect(simulated.secret('com.corvath.vpn.auth_token')).toBe('a');
});

// With the refresh token refused, the new access token stands and the note stays. With the access
// token refused, the old one stands and the note is cleared. In neither case may the tokens of two
// accounts mix.
test.each([
  ['only the refresh token is refused', 'corvath_refresh', 'new', 'true'],
  ['the access token is refused', 'corvath_jwt', 'old', ''],
])('when %s, the device speaks for one account', async (_what, refused, token, unfinished) => {
  await storage.setAuthToken('old');
  // The real function is taken before the spy replaces it, so that writes for other entries still
  // go through.
  const { setGenericPassword } = keychain;
  const writing = jest.spyOn(keychain, 'setGenericPassword').mockImplementation(async (account, ...rest) => {
    if (account === refused) throw new Error('busy');
    return setGenericPassword(account, ...rest);
  });
  const answer = { accessToken: 'new', refreshToken: 'r' };
  // A sign-in that fails as a whole rejects and is mapped to "old", so one comparison covers both
  // rows.
  expect(await persistMobileSessionTokens(answer).catch(() => 'old')).toBe(token);
  writing.mockRestore();
  expect(await storage.getAuthToken()).toBe(token);
  expect(await storage.getString('@corvath:unfinished_sign_in')).toBe(unfinished);
});

test('a device without room for the note keeps the tokens that it has', async () => {
  await storage.setAuthToken('old');
  // The failing write is that of the note, so the sign-in rejects before it has touched a token.
  simulated.keyValue.controls.failNext('setItem');
  await expect(persistMobileSessionTokens({ accessToken: 'new' })).rejects.toThrow();
  expect(await storage.getAuthToken()).toBe('old');
});

// The second sign-in can't write its note, so what is found afterwards goes back to the first:
// "tokens" while that is unfinished, or nothing once the session has ended meanwhile.
test.each([
  ['still to be finished', false, 'tokens'],
  ['finished meanwhile', true, ''],
])('a failed sign-in leaves the note of the one before it: %s', async (_state, isFinished, unfinished) => {
  simulated.keyValue.controls.failNext('getItem');
  await persistMobileSessionTokens({ accessToken: 'first', refreshToken: 'r' });
  simulated.keyValue.controls.reset();
  simulated.keyValue.controls.failNext('setItem');
  // The expectation is attached before anything is awaited, so the rejection is handled from the
  // start and the session can be ended while the sign-in is under way.
  const failing = expect(persistMobileSessionTokens({ accessToken: 'second' })).rejects.toThrow();
  if (isFinished) storage.invalidateSession();
  await failing;
  expect(await storage.getString('@corvath:unfinished_sign_in')).toBe(unfinished);
});

test('sign-ins that fail beside each other leave nothing to be finished', async () => {
  const writing = jest.spyOn(keychain, 'setGenericPassword').mockRejectedValue(new Error('busy'));
  // Both are started before either is awaited, so they overlap. The failure of one must not bring
  // back the note of the other.
  const signIns = ['first', 'second'].map((accessToken) => persistMobileSessionTokens({ accessToken }));
  expect(await Promise.allSettled(signIns)).toMatchObject([{ status: 'rejected' }, { status: 'rejected' }]);
  writing.mockRestore();
  expect(await storage.getString('@corvath:unfinished_sign_in')).toBe('');
});

test('a logout while the tokens are stored leaves none behind', async () => {
  const storing = persistMobileSessionTokens({ accessToken: 'a', refreshToken: 'r' });
  // Comes after the sign-in has begun but before it is awaited. Tokens still being written must
  // not reappear once the logout has cleared them.
  storage.invalidateSession();
  await storage.clearAuth();
  await storing;
  expect([await storage.getAuthToken(), await storage.getRefreshToken()]).toEqual([null, null]);
});

test('a protected operation is offered only when the backend says exactly so', async () => {
  // One flag is the boolean true, the other the text "true", which must not switch its operation
  // on.
  const feature_flags = { mobile_safe_access_replacement_v1: true, mobile_account_identities_v1: 'true' };
  // The first two requests get the flags and the third a 404. The last check thus shows that an
  // earlier yes is not kept when the backend stops giving one.
  const server = await startTestServer((_request, count) =>
    count <= 2 ? { body: { success: true, data: { feature_flags } } } : { status: 404 },
  );
  // A copy, because the next line changes the shared object in place and the end of the test must
  // put the old values back.
  const { ...origins } = api.origins;
  // The fallback points to the test server too, so a second try can't leave the machine.
  Object.assign(api.origins, { primary: server.origin, fallback: server.origin });
  expect(await accessOperationSupported()).toBe(true);
  expect(await accountIdentitiesSupported()).toBe(false);
  expect(await accessOperationSupported()).toBe(false);
  expect(server.urls()[0]).toBe('GET /app-config/?platform=android');
  Object.assign(api.origins, origins);
  await server.stop();
});

describe('the account aggregate', () => {
  test('needs a user, a subscription or entitlements', () => {
    expect(normalizeMobileMe({ account: { status: 'paid' } })).toBeNull();
    expect(normalizeMobileMe(null)).toBeNull();
  });

  // The id 7 becomes the text "7", the expiry gives 3 days left, and one device is allowed when
  // nothing states a limit.
  test('builds the subscription from the account when none was sent', () => {
    const user = { id: 7, name: 'Ann' };
    const me = normalizeMobileMe({ user, account: { status: 'paid', expires_at: inDays(3) } });
    expect(me).toMatchObject({
      user,
      role: 'unknown',
      subscription: { id: '7', isActive: true, status: 'paid', maxDevices: 1, daysLeft: 3, canConnect: true },
    });
    // An owner who wasn't sent must not show up as a key.
    expect(me).not.toHaveProperty('owner');
  });

  test('takes what may be used from the entitlements alone', () => {
    // The traffic and connection fields here contradict the expected result on purpose: without
    // entitlements they are ignored, giving false and true, while the device limit of 3 is taken
    // over.
    const subscription = { id: 1, isActive: true, trafficExhausted: true, canConnect: false, maxDevices: 3 };
    const account = { status: 'expired' };
    expect(normalizeMobileMe({ subscription, account })!.subscription).toMatchObject({
      isActive: true,
      status: 'expired',
      trafficExhausted: false,
      canConnect: true,
      trafficLimitBytes: null,
      maxDevices: 3,
      devicesLimit: 3,
    });
    // Entitlements win where they speak: the limit becomes 4 in place of 3, and the text "2" is
    // read as the number 2.
    const entitlements = { can_connect: false, devices_used: '2', devices_limit: 4, traffic_limit_bytes: 10 };
    const user = { id: 1, name: 2024, telegramId: 55 };
    // An exact comparison, unlike the partial ones around it: name and telegramId become texts
    // while the user's id stays a number.
    expect(normalizeMobileMe({ user, subscription })!.user).toEqual({
      id: 1,
      name: '2024',
      telegramId: '55',
    });
    expect(normalizeMobileMe({ subscription, entitlements })!.subscription).toMatchObject({
      canConnect: false,
      deviceCount: 2,
      maxDevices: 4,
      trafficLimitBytes: 10,
    });
  });
});

describe('devices', () => {
  // In the first row is_active 1 counts as active but is_online "true" doesn't count as online.
  // The second finds its model and form in the configuration name. The third finds the tablet in a
  // text, and its upper-case revision must not appear in the result.
  test.each<[string, object, object]>([
    [
      'one that says everything',
      {
        id: 7,
        device_id: 'c1',
        os: 'Windows 11',
        is_active: 1,
        is_online: 'true',
        replacementRevision: REVISION,
      },
      {
        id: '7',
        clientDeviceId: 'c1',
        kind: 'app',
        type: 'windows',
        platform: 'windows',
        formFactor: 'desktop',
        isActive: true,
        isOnline: false,
        replacementRevision: REVISION,
      },
    ],
    [
      'one known by its configuration',
      { id: 1, type: 'НЕИЗВЕСТНО', configs: [{ name: 'Nova Phone 5' }] },
      {
        type: 'other',
        formFactor: 'phone',
        modelName: 'Nova Phone 5',
        name: 'Устройство',
        kind: 'subscription',
        clientDeviceId: null,
      },
    ],
    [
      'a link device with hints in a text',
      { id: 2, kind: 'link', config: 'my ipad', replacementRevision: REVISION.toUpperCase() },
      { type: 'ipados', platform: 'ipados', formFactor: 'tablet', kind: 'subscription' },
    ],
    ['nothing', {}, { id: '', name: 'Устройство', type: 'other', isActive: false, createdAt: '' }],
  ])('%s', (_case, input, expected) => {
    const device = normalizeDevice(input);
    expect(device).toMatchObject(expected);
    // Merging lays records over each other: an undefined field would wipe a known one.
    expect(Object.values(device)).not.toContain(undefined);
    // The partial comparison above would overlook an extra revision, so its absence is checked for
    // rows that don't expect one.
    if (!('replacementRevision' in expected)) expect(device).not.toHaveProperty('replacementRevision');
  });

  // The name holds the id and the date, so a merged record shows which of its sources was laid on
  // top.
  const seen = (id: string, clientDeviceId: string | null, lastSeenAt: string, more: object = {}) =>
    normalizeDevice({ id, clientDeviceId, lastSeenAt, name: `${id}@${lastSeenAt}`, ...more });

  // The four records of "5" join the one whose id is "c1", their client id. That one is newest and
  // gives the name, while osVersion "14" survives from an older record because no newer one states
  // it. The unreadable date "yesterday" doesn't win, and the empty device is dropped.
  test('duplicates become one, the newer fields over the older', () => {
    const merged = dedupeDevices([
      seen('5', 'c1', '2026-01-02', { osVersion: '14' }),
      seen('6', null, '2026-01-01'),
      seen('5', 'c1', '2026-01-03'),
      seen('5', 'c1', 'yesterday'),
      seen('5', 'c1', '2026-01-01'),
      seen('c1', null, '2026-01-04'),
      normalizeDevice({}),
    ]);
    expect(merged.map(({ name, osVersion }) => [name, osVersion])).toEqual([
      ['c1@2026-01-04', '14'],
      ['6@2026-01-01', undefined],
    ]);
  });
});

// In the first row the code alone fills id, name and country, and its two letters give the country
// code. In the second "usa" gives "US" and the word LTE marks a mobile network. In the third the
// stated "nl" goes before the two-character id "n1", and "Lteville" is no mobile mark.
test.each<[object, object]>([
  [
    { code: 'de' },
    {
      id: 'de',
      name: 'de',
      country: 'de',
      countryCode: 'DE',
      emoji: '🇩🇪',
      city: '',
      isAvailable: true,
      isLte: false,
    },
  ],
  [
    { id: 'usa', name: 'New York LTE', ping: '42', is_available: false },
    { countryCode: 'US', isLte: true, ping: 42, isAvailable: false },
  ],
  [
    { id: 'n1', name: 'Lteville', country_code: 'nl' },
    { countryCode: 'NL', isLte: false },
  ],
])('location %p', (input, expected) => {
  expect(normalizeLocation(input)).toMatchObject(expected);
});

test('a location that says little has no made-up fields', () => {
  // The id is neither two letters nor "usa" and names no country, so the code is "XX", for which
  // there is no flag. A blank ping is not read as 0.
  const location = normalizeLocation({ id: 'zzz-1', ping: ' ' });
  expect(location.countryCode).toBe('XX');
  expect(location).not.toHaveProperty('emoji');
  expect(location).not.toHaveProperty('ping');
});
