/*
 * Runs the storage module against simulated key-value and keychain stores that outlive a reload of
 * the module, while its own memory does not. A value read after `restart` therefore comes from
 * those stores, and one read without it may come from memory. Failures and delays are queued for
 * the next call of a named method, so the number of `failNext` calls has to fit the retries of the
 * code under test. The tests follow tokens through migration, races and refusals, then cover
 * location configurations, both wipes and malformed leftovers.
 */
import { simulated } from '@/platform/testing';
import { APPLICATION_ID } from './constants';
import type { Location } from './records';

const { entries, controls } = simulated.keyValue;
const keychain = simulated.keychain.controls;
/**
 * Looks into the keychain directly, past the storage module, to show what is really stored under
 * an entry's full name.
 */
const secret = (name: string) => simulated.secret(`${APPLICATION_ID}.${name}`);
const HOUR = 3_600_000;

/** A new process over what the device holds. */
function restart(): typeof import('./storage').storage {
  // Resetting the registry drops the platform modules as well. The factories hand the fresh module
  // the same simulated stores, so the data survives; `doMock` isn't hoisted and so takes effect
  // here, before the module is loaded.
  jest.resetModules();
  jest.doMock('@/platform/keyValueStore', () => ({ keyValueStore: simulated.keyValue.api }));
  jest.doMock('@/platform/keychain', () => ({ keychain: simulated.keychain.api }));
  return jest.requireActual('./storage').storage;
}

let storage = restart();
beforeEach(() => {
  storage = restart();
});
afterEach(() => jest.useRealTimers());

describe('the auth token', () => {
  test('moves from its legacy key into the keychain', async () => {
    entries.set('@corvath:auth_token', 'old');
    expect(await storage.getAuthToken()).toBe('old');
    expect(secret('auth_token')).toBe('old');
    expect(entries.size).toBe(0);
    expect(await restart().getAuthToken()).toBe('old');
  });

  test('stays in its legacy key when the keychain refuses it', async () => {
    entries.set('@corvath:auth_token', 'old');
    // A write is tried twice, so it takes two refusals to fail it. The legacy key is removed after
    // a successful write, which is why the next read still finds the token there.
    keychain.failNext('setGenericPassword');
    keychain.failNext('setGenericPassword');
    await expect(storage.getAuthToken()).rejects.toThrow();
    expect(await storage.getAuthToken()).toBe('old');
  });

  // The functions in the table look up `storage` when they run, so they act on the instance that
  // the test has just restarted.
  test.each([
    ['a sign-in', () => storage.setAuthToken('new'), 'new'],
    ['a wipe', () => storage.clearAuth(), null],
  ])('%s during the first read wins over what was read', async (_name, change, expected) => {
    await storage.setAuthToken('old');
    storage = restart();
    jest.useFakeTimers();
    // The delay lets the change finish while the old token is still on its way. The late answer
    // must not replace the newer state.
    keychain.delayNext('getGenericPassword', 50);
    const read = storage.getAuthToken();
    await change();
    await jest.advanceTimersByTimeAsync(50);
    await read;
    expect(await storage.getAuthToken()).toBe(expected);
  });

  test('survives a keychain that fails for a moment, and isn’t taken for absent when it fails for longer', async () => {
    await storage.setAuthToken('kept');
    storage = restart();
    keychain.failNext('getGenericPassword');
    expect(await storage.getAuthToken()).toBe('kept');

    storage = restart();
    // A read makes three attempts, with pauses of 50 and 250 ms between them. One failure is
    // absorbed; three use up the attempts and reject.
    for (let times = 0; times < 3; times++) keychain.failNext('getGenericPassword');
    await expect(storage.getAuthToken()).rejects.toThrow();
    expect(await storage.getAuthToken()).toBe('kept');
  });

  test('is stored by a keychain that refuses once, and not used on when it could not be stored', async () => {
    keychain.failNext('setGenericPassword');
    await storage.setAuthToken('stored');
    expect(await restart().getAuthToken()).toBe('stored');
    // One refusal is made good by the second write. Two reject the call, and the token stored
    // before stays in force.
    keychain.failNext('setGenericPassword');
    keychain.failNext('setGenericPassword');
    await expect(storage.setAuthToken('lost')).rejects.toThrow();
    expect(await storage.getAuthToken()).toBe('stored');
  });

  test('that was renewed counts from memory, with its refresh token, until the keychain takes them', async () => {
    await storage.setAuthToken('old');
    await storage.setRefreshToken('spent');
    jest.useFakeTimers();
    // Each round writes twice, and the waits are 1000 and then 2000 ms. Four refusals spent on one
    // token therefore put its success at 3000 ms, between the checks at 2000 and 4000.
    for (let times = 0; times < 4; times++) keychain.failNext('setGenericPassword');
    // The first argument names the token being replaced; a renewal of any other token is turned
    // down.
    expect(storage.replaceTokens('another', 'new', 'next')).toBe(false);
    expect(storage.replaceTokens('old', 'new', 'next')).toBe(true);
    await jest.advanceTimersByTimeAsync(2000);
    expect([await storage.getAuthToken(), await storage.getRefreshToken()]).toEqual(['new', 'next']);
    expect(secret('refresh_token')).toBe('spent');
    await jest.advanceTimersByTimeAsync(2000);
    expect([secret('auth_token'), secret('refresh_token')]).toEqual(['new', 'next']);

    for (let times = 0; times < 2; times++) keychain.failNext('setGenericPassword');
    storage.replaceTokens('new', 'newer', 'last');
    // The wipe has to end the pending retries. Waiting 5000 ms would give them time to bring the
    // token back.
    await storage.clearAuth();
    await jest.advanceTimersByTimeAsync(5000);
    expect([await storage.getRefreshToken(), secret('refresh_token')]).toEqual([null, null]);
  });

  test('is no less stored when its legacy key can’t be removed', async () => {
    simulated.keyValue.controls.failNext('removeItem');
    await storage.setAuthToken('stored');
    expect(await storage.getAuthToken()).toBe('stored');
  });

  test('is gone after a wipe even if the keychain can’t remove it', async () => {
    await storage.setAuthToken('secret');
    keychain.failNext('resetGenericPassword');
    await storage.clearAuth();
    // The restart proves that the null comes from the keychain entry, not from memory.
    expect(await restart().getAuthToken()).toBeNull();
  });

  test('takes the refresh token along also when the store fails at its own removal', async () => {
    await storage.setAuthToken('secret');
    await storage.setRefreshToken('lasting');
    simulated.keyValue.controls.failNext('removeItem');
    await storage.clearAuth().catch(() => undefined);
    expect(secret('refresh_token')).toBeNull();
  });
});

describe('configurations of single locations', () => {
  test('are valid for less than 24 hours', async () => {
    jest.useFakeTimers({ now: 1_000_000 });
    // The id is percent-encoded in the entry's name: the slash becomes `%2F` and the space `%20`.
    await storage.setVlessConfigForLocation('de/1 a', 'vless://a');
    expect(secret('location.de%2F1%20a')).toContain('vless://a');
    jest.setSystemTime(1_000_000 + 24 * HOUR - 1);
    expect(await storage.getVlessConfigForLocation('de/1 a')).toBe('vless://a');
    jest.setSystemTime(1_000_000 + 24 * HOUR);
    expect(await storage.getVlessConfigForLocation('de/1 a')).toBeNull();
  });

  test('stored at the same time are all known to the wipe', async () => {
    // All four writes add to one shared list. If their updates overlapped, an id could get lost
    // and its secret would outlast the wipe; the repeated `b` must be listed once.
    const ids = ['a', 'b', 'c', 'b'];
    await Promise.all(ids.map((id) => storage.setVlessConfigForLocation(id, `vless://${id}`)));
    expect(JSON.parse(entries.get('@corvath:vless_cfg_location_ids')!)).toEqual(['a', 'b', 'c']);
    await storage.clearSubscriptionBundle();
    expect(simulated.keychain.entries.size).toBe(0);
  });

  test('are refused for an id that no entry can be named after', async () => {
    // A lone surrogate can't be percent-encoded. The refused id must not trip the wipe afterwards
    // either.
    await expect(storage.setVlessConfigForLocation('\ud800', 'vless://a')).rejects.toThrow();
    await expect(storage.clearSubscriptionBundle()).resolves.toBeUndefined();
  });

  test('are not written when the list can’t be read', async () => {
    await storage.setVlessConfigForLocation('a', 'vless://a');
    // A configuration written without being listed would escape the wipe, so a failed list read
    // has to stop the write. Later writes go on as usual.
    controls.failNext('getItem');
    await expect(storage.setVlessConfigForLocation('b', 'vless://b')).rejects.toThrow();
    expect(secret('location.b')).toBeNull();
    await storage.setVlessConfigForLocation('c', 'vless://c');
    expect(JSON.parse(entries.get('@corvath:vless_cfg_location_ids')!)).toEqual(['a', 'c']);
  });
});

async function fill(): Promise<void> {
  await storage.setAuthToken('token');
  await storage.setRefreshToken('refresh');
  await storage.setVlessSubscriptionUrl('https://sub.example');
  await storage.setVlessUriById({ a: 'vless://a' });
  await storage.setVlessConfigForLocation('a', 'vless://a');
  // Written past the storage module, this key is missing from the list of location ids, so the
  // wipes must find it some other way.
  entries.set('@corvath:vless_cfg_forgotten', 'vless://legacy');
  await storage.setSelectedLocation({ id: 'a' } as Location);
  await storage.setSubscriptionRoutingOverlay('{}');
  await storage.setProtectionBaseline({ ip: '198.51.100.1' });
  await storage.setRoutingPrefs('{}');
  await storage.setUserRole('owner');
  await storage.setCurrentDeviceId('device');
  await storage.setString('@settings:analytics', 'true');
}

test('the bundle wipe takes the subscription and leaves the session', async () => {
  await fill();
  await storage.clearSubscriptionBundle();
  expect(await storage.getVlessUriById()).toEqual({});
  expect(await storage.getVlessConfigForLocation('a')).toBeNull();
  expect(await storage.getVlessSubscriptionUrl()).toBeNull();
  // Comparing the whole key list also catches a key that wrongly survives. Routing preferences,
  // role and device ids stay; the selected location, overlay, baseline and legacy configuration
  // go.
  expect([...entries.keys()].sort()).toEqual([
    '@corvath:active_device_id',
    '@corvath:current_device_id',
    '@corvath:device_id',
    '@corvath:routing_prefs_v1',
    '@corvath:user_role',
    '@settings:analytics',
  ]);
  expect(await storage.getRefreshToken()).toBe('refresh');
});

test('the full wipe leaves no secret and only the keys of others', async () => {
  await fill();
  await storage.clearAll();
  expect(simulated.keychain.entries.size).toBe(0);
  expect([...entries.keys()].sort()).toEqual(['@settings:analytics']);
  // The same instance is asked, so a token left in its memory would show up here.
  expect(await storage.getAuthToken()).toBeNull();
});

test('reads what others left behind', async () => {
  expect(await storage.getOnboardingCompleted()).toBe(false);
  expect(await storage.getVlessConfigs()).toEqual([]);
  // `toString` is inherited by every plain object, so a bare lookup would yield a function instead
  // of null.
  expect(await storage.getVlessUriForLocationId('toString')).toBeNull();
  entries.set('@corvath:user_role', 'admin');
  expect(await storage.getUserRole()).toBe('unknown');
  entries.set('@corvath:device_id', 'id');
  expect(await storage.getActiveDeviceId()).toBe('id');
  // Cut-off JSON, a JSON null and an empty text all count as no selection, without an error.
  for (const text of ['{"id":', 'null', '']) {
    entries.set('@corvath:selected_location', text);
    expect(await storage.getSelectedLocation()).toBeNull();
  }
  // Numbers become text, and the absent country code becomes `XX` although a country is named.
  entries.set('@corvath:selected_location', '{"id":7,"name":2024,"country":"Germany"}');
  expect(await storage.getSelectedLocation()).toMatchObject({ id: '7', name: '2024', countryCode: 'XX' });
  entries.set('@corvath:protection_baseline_v1', '{"ip":" "}');
  expect(await storage.getProtectionBaseline()).toBeNull();
});
