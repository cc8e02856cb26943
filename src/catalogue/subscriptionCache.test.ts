/*
 * Runs the location cache over the simulated device, with a scripted backend and a clock that
 * moves only when a test moves it. Each test builds its own world, sets what the backend answers,
 * refreshes, and lets the background work finish before it looks at the plain store, the keychain
 * or what the native module has received. The store and the simulated device are shared objects,
 * so a test can also prepare the disk before the cache reads it. Several tests count calls or
 * promise turns, and there the order of waiting, clearing the record and acting is part of what is
 * checked.
 */
import type { ApiResult } from '@/api/result';
import type { Location, VlessUriMap } from '@/core/records';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { i18n } from '@/i18n/i18n';
import { appState } from '@/platform/appState';
import { networkState } from '@/platform/network';
import { simulated } from '@/platform/testing';
import { createSerialChain } from '@/tools/serialChain';
import { delay } from '@/tools/withTimeout';
import type { CatalogueServices, SubscriptionSource } from './services';
import { SubscriptionCache } from './subscriptionCache';
import { parseLocationsFromSubscription } from '@/servers/subscriptionLink';
import { fetchSubscriptionUrlBodySafe } from './subscriptionSource';

/**
 * Both keys are spelled out, so a key renamed in the cache makes these tests fail instead of
 * passing along with it.
 */
const LOCATIONS_KEY = '@corvath:locations_cache';
const REFRESHED_AT_KEY = '@corvath:locations_cache_ts';
const HOUR = 3_600_000;

/**
 * "Germany - Berlin" becomes the host germany-berlin.example with the label Germany%20-%20Berlin.
 * Labels with different words thus get different hosts, and so different servers.
 */
const line = (label: string) =>
  `vless://user@${label.toLowerCase().replace(/\W+/g, '-')}.example:443?type=tcp#${encodeURIComponent(label)}`;
/**
 * The id comes from the real parser, so no test depends on how ids are formed, only on equal lines
 * giving equal ids.
 */
const idOf = (label: string) => parseLocationsFromSubscription(line(label)).locations[0]!.id;
const base64 = (...lines: string[]) => Buffer.from(lines.join('\n')).toString('base64');
const names = (locations: readonly Location[]) => locations.map(({ name }) => name);

/**
 * The country code is "XX" unless a test names one, which leaves the country to be recognised from
 * the other fields.
 */
const backendLocation = (id: string, fields: Partial<Location> = {}): Location => ({
  id,
  name: id,
  country: id,
  countryCode: 'XX',
  city: '',
  isAvailable: true,
  isLte: false,
  ...fields,
});

/** The catalogue over the simulated device, with a backend that answers what the test says. */
function setUp() {
  // The services read these fields at the moment of a call, so a test may change them after the
  // cache has been built. A null source stands for a backend that refuses.
  const world = {
    now: Date.UTC(2026, 0, 1),
    online: true,
    source: { subscription_url: '', subscription_base64: '' } as SubscriptionSource | null,
    backendLocations: [] as Location[],
    links: new Map<string, string>(),
    pings: new Map<string, number>(),
  };
  const services: CatalogueServices = {
    storage,
    api: {
      getVlessSubscription: jest.fn(async (): Promise<ApiResult<SubscriptionSource>> =>
        world.source ? { success: true, data: world.source } : { success: false, error: 'no' },
      ),
      getLocations: async () => ({ success: true, data: world.backendLocations }),
      pingLocations: jest.fn(async (locations: Location[]) => ({
        success: true as const,
        data: locations.map((location) => ({ ...location, ping: world.pings.get(location.name) })),
      })),
    },
    fetchIsOnline: jest.fn(async () => world.online),
    fetchSubscriptionUrlBody: jest.fn(async (url) => world.links.get(url) ?? null),
    network: networkState,
    appState,
    vpnModule: simulated.vpn.module,
    routing: {
      // No routing profile by default, so a refresh stores none. The tests of the profile put
      // their own functions here.
      overlayFromHappLink: () => null,
      serializeRoutingOverlay: JSON.stringify,
      syncRoutingRulesToNative: async () => undefined,
    },
    now: () => world.now,
  };
  const cache = new SubscriptionCache(services);
  // This object is itself the context of the snapshot: a location set on it counts as the
  // connected one from the next look on. Each map of servers handed to the machine is collected in
  // order.
  const machine = { location: null as Location | null, maps: [] as VlessUriMap[] };
  cache.setVpnMachine({
    getSnapshot: () => ({ context: machine }),
    applySubscriptionUriMapUpdated: (map) => machine.maps.push(map),
  });
  const provide = (...lines: string[]) => {
    world.source = { subscription_url: '', subscription_base64: base64(...lines) };
  };
  return { cache, services, world, machine, provide };
}

/** Lets everything run that waits for nothing but the simulated device. */
function settle(): Promise<void> {
  // A zero timer fires only after all promise callbacks that are ready have run, including those
  // they queue in turn. Under fake timers it would not fire by itself, so such tests advance the
  // clock instead.
  return new Promise((resolve) => setTimeout(resolve, 0));
}

beforeEach(async () => {
  // The order of the list depends on the language, and one of the tests below leaves Russian
  // switched on.
  await i18n.changeLanguage('en');
});

test('turns the subscription into the catalogue and everything that follows from it', async () => {
  const { cache, world, machine, provide } = setUp();
  provide('#profile-update-interval: 2', line('Sweden'), line('Germany - Berlin'), line('Germany - Bonn'));
  // Two ids are names that every plain object inherits, so a careless lookup in the map would find
  // a function. The expected map gives "constructor" the server of its city and "toString" the
  // other German one; the cellular Swedish place gets none, as the only Swedish server isn't
  // cellular.
  world.backendLocations = [
    backendLocation('constructor', { countryCode: 'DE', city: 'berlin' }),
    backendLocation('toString', { countryCode: 'DE' }),
    backendLocation('lte', { countryCode: 'SE', isLte: true }),
  ];
  // The code is in lower case, and the pool expected below still holds the German servers.
  machine.location = backendLocation('x', { countryCode: 'de' });
  const heard: Location[][] = [];
  // The listener that throws is registered first, so the second one hears the list only if the
  // error is contained.
  cache.subscribeLocations(() => {
    throw new Error('a broken screen');
  });
  cache.subscribeLocations((locations) => heard.push(locations));

  const locations = await cache.refresh();
  // The refresh is over before the configuration of each server has been stored; the checks of the
  // keychain need that work done.
  await settle();

  expect(names(locations)).toEqual(['Germany - Berlin', 'Germany - Bonn', 'Sweden']);
  expect(heard).toEqual([locations]);
  // The same array, not an equal copy: the synchronous read gives out the very list that the
  // refresh returned.
  expect(cache.getLocationsCachedSync()).toBe(locations);
  expect(JSON.parse((await storage.getString(LOCATIONS_KEY))!)).toEqual(
    JSON.parse(JSON.stringify(locations)),
  );
  expect(await storage.getString(REFRESHED_AT_KEY)).toBe(String(world.now));
  const uris = await storage.getVlessUriById();
  expect(uris).toEqual({
    [idOf('Sweden')]: line('Sweden'),
    [idOf('Germany - Berlin')]: line('Germany - Berlin'),
    [idOf('Germany - Bonn')]: line('Germany - Bonn'),
    constructor: line('Germany - Berlin'),
    toString: line('Germany - Bonn'),
  });
  // One refresh hands the machine one map, and it is the stored one.
  expect(machine.maps).toEqual([uris]);
  // Only servers of the connected country, each once, although two ids in the map lead to each of
  // them.
  expect(simulated.vpn.received().failoverPool).toEqual([line('Germany - Berlin'), line('Germany - Bonn')]);
  expect(await storage.getVlessConfigs()).toEqual(Object.values(uris));
  expect(await storage.getVlessConfigForLocation(idOf('Sweden'))).toBe(line('Sweden'));
  expect(await storage.getSubscriptionParsedMeta()).toEqual({
    parsedAt: world.now,
    profileUpdateIntervalH: 2,
  });
});

test('an unchanged catalogue is not written to the keychain again', async () => {
  const { cache, provide } = setUp();
  provide(...Array.from({ length: 100 }, (_, index) => line(`Germany - ${index}`)));
  await cache.refresh();
  await settle();
  const { calls } = simulated.keychain.controls;
  // The third argument of a keychain write holds its options, and the service named there tells
  // which entry was written.
  const written = () =>
    calls.flatMap(({ operation, args }) =>
      operation === 'setGenericPassword' ? [(args[2] as { service: string }).service] : [],
    );
  // At least one write for each of the hundred servers. Without this check an empty record after
  // the second refresh would prove nothing.
  expect(written().length).toBeGreaterThanOrEqual(100);
  // Emptied in place, because this is the array that the simulated keychain goes on filling.
  calls.length = 0;
  await cache.refresh();
  await settle();
  // The second refresh still reads the entries to compare them; it is the writes that must be
  // missing.
  expect(calls.length).toBeGreaterThan(100);
  // Only the time of the refresh is news.
  expect(written()).toEqual([expect.stringMatching(/subscription\.meta$/)]);
});

test('a connect right after a refresh does not wait for every server to be stored', async () => {
  const { cache, provide } = setUp();
  provide(...Array.from({ length: 100 }, (_, index) => line(`Germany - ${index}`)));
  const [first] = await cache.refresh();
  const stored = () =>
    [...simulated.keychain.entries.keys()].filter((service) => service.includes('location.')).length;
  // This call has to get in between the writes of single servers. If all hundred had been queued
  // at once, it would come behind them and the count below would be 100.
  await cache.syncNativeFailoverPool(first!);
  expect(stored()).toBeLessThan(50);
  await settle();
  expect(stored()).toBe(100);
});

test('servers that are gone leave the keychain, once nothing returns to them', async () => {
  const { cache, machine, provide } = setUp();
  // An entry's name ends in ".location." and the id, so the second half of the split is the id.
  // Other entries have no second half and drop out.
  const stored = () =>
    [...simulated.keychain.entries.keys()].flatMap((service) => service.split('.location.')[1] ?? []).sort();
  const idsOf = (...labels: string[]) => labels.map(idOf).sort();
  provide(line('Sweden'), line('Germany'), line('Finland'), line('Norway'));
  // The list is sorted by country name: Finland, Germany, Norway, Sweden. The first two are taken.
  const [finland, germany] = await cache.refresh();
  await settle();
  // Neither place is in the next subscription, but Germany is connected and Finland is the stored
  // choice, so both configurations are still needed.
  machine.location = germany!;
  await storage.setSelectedLocation(finland!);
  provide(line('Poland'));
  // The first removal fails. Of Sweden and Norway one therefore stays, which makes four entries
  // with Poland, Finland and Germany.
  simulated.keychain.controls.failNext('resetGenericPassword');
  await cache.refresh();
  await settle();
  // The keychain has kept one of the two others, and only emptied it.
  expect(stored()).toHaveLength(4);

  // With the connection gone nothing needs Germany any more, and the removal that failed gets
  // another try. Finland stays for as long as it is the stored choice.
  machine.location = null;
  await cache.refresh();
  await settle();
  expect(stored()).toEqual(idsOf('Poland', 'Finland'));
});

test('favourite and recent places follow their server, also when it was away for a while', async () => {
  const { cache, provide } = setUp();
  // Another port makes another id, while name and country stay the same: the server as it looks
  // after a move.
  const moved = (label: string) => line(label).replace(':443', ':8443');
  const movedId = (label: string) => parseLocationsFromSubscription(moved(label)).locations[0]!.id;
  const { favoriteLocationIds, recentLocationIds } = APP_STORAGE_KEYS;
  const stored = async (key: string) => JSON.parse((await storage.getString(key))!);
  provide(line('Sweden'), line('Finland'), line('Norway'));
  await cache.refresh();
  await storage.setString(favoriteLocationIds, JSON.stringify(['Finland', 'Sweden', 'Norway'].map(idOf)));
  await storage.setString(recentLocationIds, JSON.stringify([idOf('Sweden')]));

  // Sweden can be followed by its name. Norway now exists twice at one new address, so neither
  // name nor address singles one out, and its star keeps the former id. Finland is missing
  // altogether.
  provide(moved('Sweden'), moved('Norway'), moved('Norway').replace('user', 'other'));
  await cache.refresh();
  await settle();
  // Which of two is the former one can't be told.
  expect(await stored(favoriteLocationIds)).toEqual([idOf('Finland'), movedId('Sweden'), idOf('Norway')]);
  expect(await stored(recentLocationIds)).toEqual([movedId('Sweden')]);

  // Finland was absent from the list before this one, so only the stored record of gone places can
  // link its old id to the new one.
  provide(moved('Sweden'), moved('Finland'), moved('Norway'));
  await cache.refresh();
  await settle();
  expect(await stored(favoriteLocationIds)).toEqual(['Finland', 'Sweden', 'Norway'].map(movedId));
  // Once a star points to a listed server again, the place is no longer kept among the gone ones.
  expect(await stored(APP_STORAGE_KEYS.goneLocations)).not.toContainEqual(
    expect.objectContaining({ name: 'Sweden' }),
  );
});

test('stars on servers of one name stay with their host and port when the keys are renewed', async () => {
  const { cache, provide } = setUp();
  // Replaces user and host but keeps port and label, which gives several servers of one name on
  // hosts that a test can tell apart.
  const on = (host: string, user: string, label = 'Germany') =>
    line(label).replace(/user@[^:]+/, `${user}@${host}`);
  const idsOn = (...lines: string[]) =>
    lines.map((each) => parseLocationsFromSubscription(each).locations[0]!.id);
  const key = APP_STORAGE_KEYS.favoriteLocationIds;
  const stars = async () => JSON.parse((await storage.getString(key))!);
  const refresh = async (...lines: string[]) => {
    provide(...lines);
    await cache.refresh();
    await settle();
  };
  // The two marked servers share host b and its port and differ only in name; the two German ones
  // share the name and differ only in host. Neither mark can be followed by one of the two alone.
  await refresh(on('a', 'old'), on('b', 'old'), on('b', 'old', 'Norway'));
  await storage.setString(key, JSON.stringify(idsOn(on('b', 'old'), on('b', 'old', 'Norway'))));

  // The map of servers is replaced, and then the refresh fails.
  simulated.vpn.controls.failNext('saveLteConfigs');
  await refresh(on('a', 'new'), on('b', 'new'), on('b', 'new', 'Norway'));
  // By now the stored map may already hold the new servers, yet the stars still carry the old ids.
  // They must be carried over all the same.
  await refresh(on('a', 'new'), on('b', 'new'), on('b', 'new', 'Norway'));
  expect(await stars()).toEqual(idsOn(on('b', 'new'), on('b', 'new', 'Norway')));

  // While a server is away, the star doesn't pass to the other one of its name.
  await refresh(on('a', 'newer'));
  // Server b is back with a third key, and its address shows which of the two German ones it is.
  // Norway hasn't returned, so its star keeps the last id it had.
  await refresh(on('a', 'newest'), on('b', 'newest'));
  expect(await stars()).toEqual(idsOn(on('b', 'newest'), on('b', 'new', 'Norway')));
});

describe('where the subscription comes from', () => {
  const URL_A = 'https://sub.example/a';

  test('the backend’s own copy makes an earlier link obsolete', async () => {
    const { cache, provide, services } = setUp();
    // A link left from an earlier refresh. With servers in the backend's own text it must be
    // neither asked nor kept.
    await storage.setVlessSubscriptionUrl(URL_A);
    provide(line('Sweden'));
    expect(names(await cache.refresh())).toEqual(['Sweden']);
    expect(await storage.getVlessSubscriptionUrl()).toBeNull();
    expect(services.fetchSubscriptionUrlBody).not.toHaveBeenCalled();
  });

  test('else its link, which is remembered', async () => {
    const { cache, world } = setUp();
    // The backend's own text holds no vless server, so the link beside it is used.
    world.source = { subscription_url: URL_A, subscription_base64: base64('hy2://a@b#c') };
    // The body behind the link may be plain text with blank lines around it; further down the same
    // link answers in base64.
    world.links.set(URL_A, `\n${line('Finland')}\n`);
    expect(names(await cache.refresh())).toEqual(['Finland']);
    // The backend names no link now, so Poland can only come through the remembered one.
    world.source = { subscription_url: '', subscription_base64: '' };
    world.links.set(URL_A, base64(line('Poland')));
    expect(names(await cache.refresh())).toEqual(['Poland']);
  });

  test('a dead link leaves the catalogue as it is', async () => {
    const { cache, world, provide, services } = setUp();
    provide(line('Sweden'));
    await cache.refresh();
    await settle();
    world.source = { subscription_url: URL_A, subscription_base64: '' };
    // A copy, since the simulated store goes on changing its own map. Comparing everything also
    // shows that the failed refresh has not stored a new refresh time.
    const before = new Map(simulated.keyValue.entries);
    expect(names(await cache.refresh())).toEqual(['Sweden']);
    // The first refresh had no need of the link, so both requests belong to the second: a link
    // that gives nothing is asked twice.
    expect(services.fetchSubscriptionUrlBody).toHaveBeenCalledTimes(2);
    expect(simulated.keyValue.entries).toEqual(before);
    // A refusal by the backend ends the same way as a dead link: the earlier list stays.
    world.source = null;
    expect(names(await cache.refresh())).toEqual(['Sweden']);
  });

  test('a text that only mentions a server makes the backend’s list the catalogue', async () => {
    const { cache, world, provide } = setUp();
    // The text contains the scheme but no server that can be parsed, so the list must come from
    // the backend.
    provide('see vless://nothing');
    world.backendLocations = [backendLocation('Riga', { emoji: '' }), backendLocation('4G Oslo')];
    // What the backend left out is filled in from the names: "4G" marks a cellular place although
    // the field said otherwise, and Riga gets the code and flag of its country.
    expect(await cache.refresh()).toMatchObject([
      { id: '4G Oslo', isLte: true },
      { id: 'Riga', countryCode: 'LV', emoji: '🇱🇻' },
    ]);
    expect(await storage.getVlessUriById()).toEqual({});
  });

  test('a silent server is given up, a refusal is no text', async () => {
    jest.useFakeTimers();
    // This request ignores the abort signal, so the null after thirty seconds can't come from the
    // request itself.
    const answer = jest.spyOn(globalThis, 'fetch').mockReturnValue(new Promise(() => undefined));
    const body = fetchSubscriptionUrlBodySafe(URL_A);
    await jest.advanceTimersByTimeAsync(30_000);
    expect(await body).toBeNull();
    expect(answer.mock.calls[0]![1]!.signal!.aborted).toBe(true);
    // The refused answer carries a usable server line, which shows that the status is looked at
    // and not just the text.
    answer.mockResolvedValue({ ok: false, text: async () => line('Sweden') } as Response);
    expect(await fetchSubscriptionUrlBodySafe(URL_A)).toBeNull();
    answer.mockRejectedValue(new Error('no network'));
    expect(await fetchSubscriptionUrlBodySafe(URL_A)).toBeNull();
    answer.mockRestore();
    jest.useRealTimers();
  });
});

describe('the routing profile', () => {
  const LINK = 'happ://routing/onadd/AAAA';

  test('is stored and handed over; a failure there keeps the servers', async () => {
    const { cache, services, provide } = setUp();
    const syncRoutingRulesToNative = jest.fn().mockRejectedValue(new Error('no engine'));
    const overlayFromHappLink = jest.fn().mockReturnValue({ version: 1 });
    // Changes the object that the cache was built with, so the new functions take effect without
    // another cache.
    Object.assign(services.routing, { overlayFromHappLink, syncRoutingRulesToNative });
    provide(LINK, line('Sweden'));
    expect(names(await cache.refresh())).toEqual(['Sweden']);
    expect(overlayFromHappLink).toHaveBeenCalledWith(LINK);
    // The profile is stored although handing it to the engine failed, so storing has to come
    // first.
    expect(await storage.getSubscriptionRoutingOverlay()).toBe('{"version":1}');
    expect(syncRoutingRulesToNative).toHaveBeenCalledTimes(1);

    // A text without a profile leaves the stored one as it is.
    provide(line('Finland'));
    expect(names(await cache.refresh())).toEqual(['Finland']);
    expect(await storage.getSubscriptionRoutingOverlay()).toBe('{"version":1}');
    // Even a profile that can't be read must not cost the servers that came with it.
    overlayFromHappLink.mockImplementation(() => {
      throw new Error('broken profile');
    });
    provide(LINK, line('Poland'));
    expect(names(await cache.refresh())).toEqual(['Poland']);
  });
});

describe('when a refresh is due', () => {
  // Without a stated interval an hour applies. 200 hours are cut to a week, which is 168.
  test.each([
    ['no interval named', null, HOUR],
    ['two hours', 2, 2 * HOUR],
    ['longer than a week', 200, 168 * HOUR],
  ])('%s', async (_name, hours, interval) => {
    const { cache, world } = setUp();
    // With a profile stored the interval decides. Without one the ten-minute rule of the next test
    // would apply and the longer intervals would never show.
    await storage.setSubscriptionRoutingOverlay('{}');
    await storage.setString(REFRESHED_AT_KEY, String(world.now));
    if (hours) await storage.setSubscriptionParsedMeta({ parsedAt: 0, profileUpdateIntervalH: hours });
    // The limit itself counts as due: with two hours the answer is no at 7,199,999 ms and yes at
    // 7,200,000.
    world.now += interval - 1;
    expect(await cache.isRefreshDue()).toBe(false);
    world.now += 1;
    expect(await cache.isRefreshDue()).toBe(true);
  });

  test('without a routing profile ten minutes after the last one started', async () => {
    const { cache, world, provide } = setUp();
    provide(line('Sweden'));
    expect(await cache.isRefreshDue()).toBe(true);
    // An offline refresh doesn't count as a start, so the next one stays due at once.
    world.online = false;
    await cache.refresh();
    expect(await cache.isRefreshDue()).toBe(true);
    world.online = true;
    await cache.refresh();
    expect(await cache.isRefreshDue()).toBe(false);
    // Ten minutes are far short of the usual hour; it is the lack of a profile that makes the
    // refresh due.
    world.now += 600_000;
    expect(await cache.isRefreshDue()).toBe(true);
  });

  test('when the stored time is missing, unreadable or lies ahead', async () => {
    const { cache, world } = setUp();
    await storage.setSubscriptionRoutingOverlay('{}');
    // The null round has to come first: it relies on nothing being stored yet, and the later
    // rounds write to the key.
    for (const stored of [null, 'soon', String(world.now + HOUR)]) {
      if (stored) await storage.setString(REFRESHED_AT_KEY, stored);
      expect(await cache.isRefreshDue()).toBe(true);
    }
  });

  test('is asked in front, at every return there, and no longer after a stop', async () => {
    jest.useFakeTimers();
    const { cache, services, provide, world } = setUp();
    provide(line('Sweden'));
    const started = () => (services.api.getVlessSubscription as jest.Mock).mock.calls.length;
    cache.startAutoRefresh();
    // A second start must not add a second timer, or the count after fifteen minutes would be two.
    cache.startAutoRefresh();
    // One millisecond short of fifteen minutes.
    await jest.advanceTimersByTimeAsync(899_999);
    expect(started()).toBe(0);
    await jest.advanceTimersByTimeAsync(1);
    expect(started()).toBe(1);
    simulated.world.appState.set('background');
    // There are two clocks here: this one decides whether a refresh is due, the fake timers decide
    // when the question is asked. Both have to move.
    world.now += HOUR;
    await jest.advanceTimersByTimeAsync(HOUR);
    expect(started()).toBe(1);
    // An hour in the background started nothing, though a refresh was due. The return to the front
    // asks at once, without waiting for the next timer.
    simulated.world.appState.set('active');
    await jest.advanceTimersByTimeAsync(0);
    expect(started()).toBe(2);
    cache.stopAutoRefresh();
    world.now += HOUR;
    await jest.advanceTimersByTimeAsync(HOUR);
    // After the stop a return to the front must be as quiet as the timer.
    simulated.world.appState.set('background');
    simulated.world.appState.set('active');
    await jest.advanceTimersByTimeAsync(0);
    expect(started()).toBe(2);
    jest.useRealTimers();
  });
});

describe('reading the catalogue', () => {
  test('answers from disk and refreshes behind it', async () => {
    const { cache, provide, services, world } = setUp();
    await storage.setString(LOCATIONS_KEY, JSON.stringify([{ ...backendLocation('Riga'), emoji: '🇱🇻' }]));
    provide(line('Sweden'));
    // The stored record has "XX" for its country, and the list read from disk already carries the
    // recognised code. Sweden appears only once the refresh behind it is through.
    expect(await cache.getLocations()).toMatchObject([{ id: 'Riga', countryCode: 'LV' }]);
    await settle();
    expect(names(cache.getLocationsCachedSync())).toEqual(['Sweden']);
    await cache.getLocations();
    // The read just before this found a fresh list and started no second refresh.
    expect(services.api.getVlessSubscription).toHaveBeenCalledTimes(1);
    provide(line('Finland'));
    world.online = false;
    // Even a forced read answers with the list at hand while the device is offline.
    expect(names(await cache.getLocations(true))).toEqual(['Sweden']);
    world.online = true;
    // Two callers at the same moment share one refresh and get the same array. The backend has
    // been asked twice in all, so the offline attempt never reached it.
    const [a, b] = await Promise.all([cache.getLocations(true), cache.syncFromRemote()]);
    expect(names(a)).toEqual(['Finland']);
    expect(b).toBe(a);
    expect(services.api.getVlessSubscription).toHaveBeenCalledTimes(2);
  });

  test.each(['not json', '[null]', '{}', ''])('takes the stored text %j for an empty list', async (text) => {
    const { cache, world } = setUp();
    // Offline, so that the stored text is the only possible source of a list.
    world.online = false;
    await storage.setString(LOCATIONS_KEY, text);
    expect(await cache.getLocations()).toEqual([]);
  });

  test('does not wait for minutes on a request that the network has swallowed', async () => {
    const { cache, services, world, provide } = setUp();
    // Only the first request hangs; the next one is answered as usual.
    jest.mocked(services.api.getVlessSubscription).mockReturnValueOnce(new Promise(() => undefined));
    provide(line('Sweden'));
    // Not awaited, because this read waits on the request that never ends.
    void cache.getLocations();
    await settle();
    // After twenty seconds a new read no longer joins the stuck refresh but starts its own. With
    // the old one shared, the next line would never finish.
    world.now += 20_000;
    expect(names(await cache.getLocations())).toEqual(['Sweden']);
  });

  test('follows the order of the names into another language', async () => {
    const { cache, provide } = setUp();
    provide(line('Finland'), line('Germany'), line('United States'));
    expect(names(await cache.refresh())).toEqual(['Finland', 'Germany', 'United States']);
    await i18n.changeLanguage('ru');
    // The order follows the Russian names of the countries, in which Finland comes last. The names
    // themselves stay as the operator wrote them.
    expect(names(await cache.getLocations())).toEqual(['Germany', 'United States', 'Finland']);
  });

  test('keeps pings that arrive while a refresh stores its list', async () => {
    const { cache, provide } = setUp();
    provide(line('Sweden'));
    await cache.refresh();
    await settle();
    provide(line('Finland'));
    // Slows the next write to the plain store, so the refresh is caught with the new list in
    // memory and the old one still on disk.
    simulated.keyValue.controls.delayNext('setItem', 20);
    const refreshed = cache.refresh();
    await settle();
    expect(names(cache.getLocationsCachedSync())).toEqual(['Finland']);
    // A screen reads the disk, which still holds the old list, and measures.
    await cache.primeDiskCache();
    // The ping is merged before the refresh has ended. The text stored last must hold the new list
    // with this ping, not the list as it was when the write began.
    cache.mergePingResults([{ ...cache.getLocationsCachedSync()[0]!, ping: 40 }]);
    await refreshed;
    await settle();
    expect(JSON.parse((await storage.getString(LOCATIONS_KEY))!)).toMatchObject([
      { name: 'Finland', ping: 40 },
    ]);
  });

  test('keeps the measured pings of servers that a refresh brings again', async () => {
    const { cache, services, provide } = setUp();
    provide(line('Sweden'), line('Germany'));
    const [germany] = await cache.refresh();
    cache.mergePingResults([{ ...germany!, ping: 40 }]);
    // The ping has to be on disk before the end of this test, where a second cache can learn it
    // from nowhere else.
    await settle();
    provide(line('Finland'), line('Germany'));
    const pings = (locations: Location[]) => locations.map(({ name, ping }) => [name, ping]);
    const expected = [
      ['Finland', undefined],
      ['Germany', 40],
    ];
    expect(pings(await cache.refresh())).toEqual(expected);
    // After a restart the first refresh may come before anybody has read the disk.
    expect(pings(await new SubscriptionCache(services).refresh())).toEqual(expected);
  });

  test('stores pings only when they changed, and tells nobody', async () => {
    const { cache, provide } = setUp();
    provide(line('Sweden'), line('Finland'));
    const [finland] = await cache.refresh();
    await settle();
    const listener = jest.fn();
    cache.subscribeLocations(listener);
    cache.mergePingResults([{ ...finland!, ping: 9 }]);
    await settle();
    // Cleared after the first ping has been stored, so whatever is recorded from here on comes
    // from the two merges below.
    simulated.keyValue.controls.calls.length = 0;
    // The ping for Finland is the one it already has, and the other place isn't in the catalogue.
    // Neither is a reason to touch the store, and the stranger isn't added to the list.
    cache.mergePingResults([{ ...finland!, ping: 9 }, backendLocation('other', { ping: 3 })]);
    cache.mergePingResults([]);
    await settle();
    expect(simulated.keyValue.controls.calls).toEqual([]);
    expect(cache.getLocationsCachedSync().map(({ ping }) => ping)).toEqual([9, undefined]);
    expect(listener).not.toHaveBeenCalled();
  });
});

describe('sign-out', () => {
  const SECRETS = /subscription\.|location\./;

  // The list and the time are overwritten with "[]" and "0" rather than removed, while the
  // keychain must hold no entry for a subscription or a server.
  async function expectNothingLeft(cache: SubscriptionCache): Promise<void> {
    expect(cache.getLocationsCachedSync()).toEqual([]);
    expect(await storage.getString(LOCATIONS_KEY)).toBe('[]');
    expect(await storage.getString(REFRESHED_AT_KEY)).toBe('0');
    expect([...simulated.keychain.entries.keys()].filter((service) => SECRETS.test(service))).toEqual([]);
  }

  // One try at each point where a refresh waits for the disk, the keychain or the backend.
  test('leaves nothing behind wherever a refresh was', async () => {
    let finished = false;
    // Each round signs out one promise turn later than the round before, until the refresh is over
    // before the sign-out begins. That last round covers a refresh that has already ended.
    for (let turns = 0; !finished; turns++) {
      // Each round needs an untouched device, or leftovers of one would decide the next.
      simulated.reset();
      const { cache, provide } = setUp();
      provide(line('Sweden'), line('Germany'), line('Finland'));
      const lists: Location[][] = [];
      cache.subscribeLocations((locations) => lists.push(locations));
      let result: Location[] | null = null;
      const refresh = cache.refresh().then((locations) => (result = locations));
      // Each pass lets the callbacks that are ready run once, which moves the refresh on by about
      // one step.
      for (let turn = 0; turn < turns; turn++) await Promise.resolve();
      finished = result !== null;
      // What the refresh had announced by now is also what it must return: an empty list when the
      // sign-out came first, the full one when it came too late.
      const expected = lists[0] ?? [];
      storage.invalidateSession();
      // The gap between the end of the session and the clearing varies as well, from no turns to
      // six. Round 9, for example, waits two.
      for (let turn = 0; turn < turns % 7; turn++) await Promise.resolve();
      await cache.clearCache();
      await refresh;
      await settle();
      expect(result).toEqual(expected);
      expect(lists.at(-1)).toEqual([]);
      await expectNothingLeft(cache);
    }
  });

  test('removes hundreds of configurations from a keychain that takes its time for each', async () => {
    const ids = Array.from({ length: 900 }, (_, index) => `loc_${index}`);
    // Stored before the keychain is slowed down, so that only the removal takes time.
    await Promise.all(ids.map((id) => storage.setVlessConfigForLocation(id, `vless://${id}`)));
    jest.useFakeTimers();
    // As on a phone: one call after another, whoever waits.
    const keychain = simulated.keychain.api;
    const inOrder = createSerialChain();
    // The original functions are taken before the spies replace them; otherwise each replacement
    // would call itself without end.
    const { resetGenericPassword, setGenericPassword } = keychain;
    jest
      .spyOn(keychain, 'resetGenericPassword')
      .mockImplementation((options) => inOrder(() => delay(25).then(() => resetGenericPassword(options))));
    jest
      .spyOn(keychain, 'setGenericPassword')
      .mockImplementation((...entry) => inOrder(() => delay(25).then(() => setGenericPassword(...entry))));
    const { cache } = setUp();
    const cleared = cache.clearCache();
    // 900 removals of 25 ms in a row take 22.5 seconds, which fits. Two calls for each server
    // would take 45 and not fit.
    await jest.advanceTimersByTimeAsync(30_000);
    await cleared;
    jest.restoreAllMocks();
    jest.useRealTimers();
    await expectNothingLeft(cache);
  });

  test('the next session neither shares the old refresh nor meets the old subscription', async () => {
    const { cache, services, world } = setUp();
    await storage.setVlessSubscriptionUrl('https://sub.example/old');
    world.links.set('https://sub.example/old', line('Sweden'));
    // Holds the place until the promise below puts its own resolve here, so the test can answer
    // the first request whenever it likes.
    let answer = (_value: unknown) => {};
    (services.api.getVlessSubscription as jest.Mock).mockReturnValueOnce(
      new Promise((resolve) => {
        answer = resolve;
      }),
    );
    const old = cache.refresh();
    await settle();
    storage.invalidateSession();
    const cleared = cache.clearCache();
    // Started while the clearing is still under way. It must be a refresh of its own and must not
    // come upon the link of the former session.
    const next = cache.refresh();
    expect(next).not.toBe(old);
    expect(await next).toEqual([]);
    expect(services.fetchSubscriptionUrlBody).not.toHaveBeenCalled();
    const newer = cache.refresh();
    // The answer for the old session arrives late, while a newer refresh is running. The old one
    // must end empty and leave Poland out of the new session.
    answer({ success: true, data: { subscription_url: '', subscription_base64: base64(line('Poland')) } });
    expect(await old).toEqual([]);
    // The end of the old refresh must not make the cache forget the newer one, which later callers
    // still join.
    expect(cache.refresh()).toBe(newer);
    await newer;
    await cleared;
    await expectNothingLeft(cache);
  });

  test('takes the servers from the engine also when the store fails', async () => {
    const { cache, provide } = setUp();
    provide(line('Sweden'));
    const [sweden] = await cache.refresh();
    await cache.syncNativeFailoverPool(sweden!);
    await settle();
    // The store fails during the clearing. The error reaches the caller, yet the engine must have
    // lost its servers by then.
    simulated.keyValue.controls.failNext('setItem');
    await expect(cache.clearCache()).rejects.toThrow();
    expect(simulated.vpn.received().failoverPool).toEqual([]);
  });

  test('is not held up by an engine that never answers', async () => {
    jest.useFakeTimers();
    const { cache, provide } = setUp();
    provide(line('Sweden'));
    const save = jest
      .spyOn(simulated.vpn.module, 'saveLteConfigs')
      .mockReturnValue(new Promise(() => undefined));
    const refresh = cache.refresh();
    // Enough for the refresh to reach the engine, where it then hangs. The next line makes sure of
    // that before the sign-out begins.
    await jest.advanceTimersByTimeAsync(100);
    expect(save).toHaveBeenCalled();
    const cleared = cache.clearCache();
    await jest.advanceTimersByTimeAsync(10_000);
    await cleared;
    // The refresh that hung on the engine also comes to an end, and with nothing, because its
    // session is over.
    expect(await refresh).toEqual([]);
    save.mockRestore();
    jest.useRealTimers();
  });
});

describe('the best location', () => {
  async function withCatalogue() {
    const context = setUp();
    // The catalogue has two ordinary servers, a cellular one that is the fastest of all, and a
    // tuic one that the engine can't use and that never gets a ping.
    context.provide(line('Sweden'), line('Finland'), line('Poland LTE'), 'tuic://a@b#Riga');
    context.world.pings = new Map([
      ['Sweden', 50],
      ['Finland', 30],
      ['Poland LTE', 10],
    ]);
    const locations = await context.cache.refresh();
    return { ...context, locations };
  }

  test('is the fastest that the network allows', async () => {
    const { cache } = await withCatalogue();
    // Off the cellular network Poland's 10 ms don't count, so Finland's 30 win over Sweden's 50.
    expect((await cache.bestLocation({ forcePing: true }))?.name).toBe('Finland');
    simulated.setNetwork('cellular');
    expect((await cache.bestLocation({ forcePing: true }))?.name).toBe('Poland LTE');
  });

  test('is remembered for half a minute', async () => {
    const { cache, world } = await withCatalogue();
    await cache.bestLocation();
    world.pings.set('Sweden', 1);
    // One millisecond before the half minute is up the remembered place still holds, although
    // Sweden would now measure 1.
    world.now += 29_999;
    expect((await cache.bestLocation())?.name).toBe('Finland');
    world.now += 1;
    expect((await cache.bestLocation())?.name).toBe('Sweden');
    world.pings.set('Sweden', 90);
    // A remembered time that lies ahead of the clock counts as expired. The new measurement finds
    // Sweden at 90 and Finland at 30.
    world.now -= HOUR;
    expect((await cache.bestLocation())?.name).toBe('Finland');
  });

  // The number says how many of the places handed over answer, counted from the end of the list:
  // with 1 only the last gets a ping of 60, with 0 none does.
  test.each([
    ['none answers a measurement', 0],
    ['the network comes back during a measurement', 1],
  ])('stays the last one where %s, also with the clock set back', async (_case, answering) => {
    const { cache, world, services } = await withCatalogue();
    simulated.setNetwork('cellular');
    expect((await cache.bestLocation())?.name).toBe('Poland LTE');
    // So far back that the earlier measurement lies in the future. The last result must serve all
    // the same when the new measurement is no good.
    world.now -= 10_000 * HOUR;
    (services.api.pingLocations as jest.Mock).mockImplementation(async (locations: Location[]) => ({
      success: true,
      data: locations.map((location, index) => ({
        ...location,
        ping: index >= locations.length - answering ? 60 : undefined,
      })),
    }));
    expect((await cache.bestLocation())?.name).toBe('Poland LTE');
  });

  test('is the user’s own choice where that can be used', async () => {
    const { cache, locations, services } = await withCatalogue();
    const select = async (name: string) =>
      storage.setSelectedLocation(locations.find((l) => l.name === name)!);
    await select('Sweden');
    // The choice wins over the faster Finland.
    expect((await cache.bestLocation())?.name).toBe('Sweden');
    await settle();
    // The chosen place is returned without waiting, but a measurement has still run behind it.
    expect(services.api.pingLocations).toHaveBeenCalledTimes(1);
    // A forced measurement passes over the stored choice.
    expect((await cache.bestLocation({ forcePing: true }))?.name).toBe('Finland');
    // The network isn't cellular, so this choice can't be used and the fastest ordinary server
    // takes its place.
    await select('Poland LTE');
    expect((await cache.bestLocation())?.name).toBe('Finland');
  });

  test('is the fastest in automatic mode, whatever the last connection left as selected', async () => {
    const { cache, locations } = await withCatalogue();
    await storage.setSelectedLocation(locations.find((l) => l.name === 'Sweden')!);
    await storage.setString(APP_STORAGE_KEYS.smartLocationMode, 'true');
    expect((await cache.bestLocation())?.name).toBe('Finland');
  });

  test('falls back to earlier pings, and is none for another session', async () => {
    const { cache, services, locations } = await withCatalogue();
    cache.mergePingResults(locations.map((l) => ({ ...l, ping: l.name === 'Sweden' ? 5 : 8 })));
    await settle();
    // Only this one measurement is refused, so the pings merged above are all there is to go by: 5
    // for Sweden, 8 for the others.
    (services.api.pingLocations as jest.Mock).mockResolvedValueOnce({ success: false, error: 'no' });
    expect((await cache.bestLocation({ forcePing: true }))?.name).toBe('Sweden');
    // A refused measurement leaves no time behind that would make its result look freshly
    // measured.
    expect(await storage.getString('@corvath:best_location_ping_ts')).toBeNull();
    // Started before the sign-out and awaited after it, so a place of the old session must not
    // come out.
    const best = cache.bestLocation();
    await cache.clearCache();
    expect(await best).toBeNull();
  });
});

test('an unreadable stored choice does not stop the catalogue', async () => {
  const { cache, provide } = setUp();
  provide(line('Sweden'));
  // Both the refresh and the search for the best place have to cope with this error.
  const read = jest.spyOn(storage, 'getSelectedLocation').mockRejectedValue(new SyntaxError('damaged'));
  expect(names(await cache.refresh())).toEqual(['Sweden']);
  expect((await cache.bestLocation())?.name).toBe('Sweden');
  // The store is shared with the other tests, which would otherwise go on meeting the damaged
  // choice.
  read.mockRestore();
});

test('an unknown country gets an empty failover pool; a refusal reaches the connect', async () => {
  const { cache, provide } = setUp();
  provide(line('Sweden'), line('Sweden 2'));
  const [sweden] = await cache.refresh();
  await cache.syncNativeFailoverPool(sweden!);
  expect(simulated.vpn.received().failoverPool).toHaveLength(2);
  // The code is "XX" and the name tells nothing, so the pool is emptied rather than left with the
  // Swedish servers.
  await cache.syncNativeFailoverPool(backendLocation('x'));
  expect(simulated.vpn.received().failoverPool).toEqual([]);
  // A refresh survives such a refusal, as the test of the stars shows, but a direct call passes
  // the error on to whoever is connecting.
  simulated.vpn.controls.failNext('saveLteConfigs', new Error('refused'));
  await expect(cache.syncNativeFailoverPool(null)).rejects.toThrow('refused');
});

test('servers found in the stored text join the map without driving out other ids', async () => {
  const { cache } = setUp();
  // The stored text decides whose servers may be added: the second call below names another text
  // and changes nothing.
  await storage.setVlessSubscriptionDecoded('text');
  await storage.setVlessUriById({ de: 'vless://a', loc_1: 'vless://old' });
  // The id found in the text gets its new URI, and "de", which isn't among the additions, stays in
  // the map.
  await cache.addUris('text', { loc_1: 'vless://new' });
  await cache.addUris('of another account', { loc_2: 'vless://other' });
  expect(await storage.getVlessUriById()).toEqual({ de: 'vless://a', loc_1: 'vless://new' });
});
