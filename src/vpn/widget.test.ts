/*
 * Checks which picture of the connection reaches the home-screen widget, and when. The first tests
 * take the choice of locations and language and the order of updates; those under `in step with
 * the connection` drive the real machine over a simulated tunnel and read back what the widget
 * holds. The recurring wait of 300 ms outlasts the 250 ms for which a planned push is held back.
 * The machine and the language outlive a single test, so connections are ended and the language is
 * set back.
 */
import { apiService } from '@/api/apiService';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { saveOfflineSession } from '@/core/offlineSession';
import type { Subscription } from '@/core/records';
import { storage } from '@/core/storage';
import { i18n } from '@/i18n/i18n';
import { simulated } from '@/platform/testing';
import { done, endConnection, NOW, pass, place, prepareConnection, uriOf } from './testConnection';
import { vpnMachine } from './vpnMachine';
import {
  buildWidgetLocations,
  installWidgetSnapshotSync,
  offeredLocations,
  resolveWidgetLanguage,
  syncWidgetSnapshot,
} from './widget';

const { background, vpn } = simulated;
const berlin = place('berlin', 'DE', { ping: 40 });
const paris = place('paris', 'FR', { ping: 30 });

/**
 * Counts calls, not successes: a failed update and its repetition make two.
 */
const updates = () => background.widgetControls.calls.length;

describe('the locations', () => {
  // By ping the order is b 10, d 20, f 30, e 40, a 50, and c, which has none, comes last. Only b
  // lacks a country code.
  const [a, b, c, d, e, f] = [50, 10, undefined, 20, 40, 30].map((ping, index) =>
    place('abcdef'[index]!, index === 1 ? '' : 'DE', { ping }),
  );
  const offered = [a!, b!, c!, d!, e!, f!, place('down', 'DE', { ping: 1, isAvailable: false })];
  const ids = (selected: string | null) => buildWidgetLocations(offered, selected).map(({ id }) => id);

  it('are the selected one and the fastest others', () => {
    // The selected c leads in spite of its missing ping, and the limit of five cuts off a, the
    // slowest of the others.
    expect(ids('c')).toEqual(['c', 'b', 'd', 'f', 'e']);
    // An unavailable location is dropped before the selection is looked up, so neither its ping of
    // 1 nor being selected brings it in.
    expect(ids('down')).toEqual(['b', 'd', 'f', 'e', 'a']);
    // The fastest is b, whose empty country code becomes `nl`.
    expect(buildWidgetLocations(offered, null).map(({ countryCode }) => countryCode)).toEqual([
      'nl',
      'de',
      'de',
      'de',
      'de',
    ]);
  });
});

it.each([
  [['kk', 'ru', 'en'], 'ru'],
  [['de', 'en'], 'en'],
  [['ru-RU'], 'ru'],
  [['pt-BR'], 'en'],
])('speaks to %s in %s', (languages, expected) => {
  expect(resolveWidgetLanguage(languages)).toBe(expected);
});

it('repeats a failed update once, and before a later one', async () => {
  background.widgetControls.failNext('updateWidget');
  // Both are asked for at once: 1 fails, 1 is sent again, then 2 goes out, which makes three
  // calls. Were the repetition to come last, the widget would be left with 1.
  await Promise.all([syncWidgetSnapshot({ streakDays: 1 }), syncWidgetSnapshot({ streakDays: 2 })]);
  expect(background.widget()).toEqual({ streakDays: 2, language: 'en' });
  expect(updates()).toBe(3);
});

describe('in step with the connection', () => {
  let stop: () => void;
  beforeEach(async () => {
    await prepareConnection([berlin, paris]);
    // Neither `light` nor `dark`, so the widget is expected to get `system` and the resolved
    // colour scheme.
    await storage.setString('@corvath:theme', 'blue');
    await storage.setString('@corvath:streak', '{"current":4,"state":"active"}');
    stop = installWidgetSnapshotSync();
  });
  afterEach(async () => {
    // The sync ends first, so the disconnect that follows plans no more pushes.
    stop();
    await endConnection();
  });

  it('shows a tunnel that something else started, with its own start time', async () => {
    await storage.setSelectedLocation(paris);
    await pass(300);
    // Nobody knows yet whether a tunnel runs.
    expect(background.widget()).toEqual({});
    await done(vpnMachine.syncWithNativeTunnelState());
    await pass(300);
    expect(background.widget()).toMatchObject({
      isConnected: false,
      locationId: 'paris',
      sessionStartedAt: null,
    });

    // The tunnel starts within a second of `NOW` and is found a minute later; the picture must
    // carry its own start, not the moment it was found. Berlin replaces the selected Paris, and
    // leads the list although its ping of 40 is worse than 30.
    vpn.startFromOutside(uriOf(berlin));
    await pass(60_000);
    await done(vpnMachine.syncWithNativeTunnelState());
    await pass(1300);
    expect(background.widget()).toEqual({
      isConnected: true,
      locationId: 'berlin',
      locationLabel: 'Germany',
      streakDays: 4,
      themePreference: 'system',
      themeResolved: 'light',
      sessionStartedAt: NOW / 1000,
      widgetLocations: [
        { id: 'berlin', label: 'Germany', countryCode: 'de' },
        { id: 'paris', label: 'France', countryCode: 'fr' },
      ],
      language: 'en',
    });
  });

  it('is told once of a connection, and again of another language', async () => {
    await pass(300);
    const before = updates();
    await done(vpnMachine.connect(berlin));
    await pass(300);
    const { calls } = simulated.keyValue.controls;
    // Emptied in place, so that only reads during the ten quiet seconds are counted.
    calls.length = 0;
    await pass(10_000);
    expect(updates()).toBe(before + 1);
    // Nor is anything read for it while nothing has changed.
    expect(calls.filter(({ operation }) => operation === 'getItem')).toEqual([]);

    // Storing the mode plans no push by itself; the change of language does, and that push then
    // reads both.
    await storage.setString('@corvath:smart_location_mode', 'true');
    await i18n.changeLanguage('ru');
    await pass(300);
    expect(updates()).toBe(before + 2);
    expect(background.widget()).toMatchObject({ language: 'ru', locationId: 'auto', locationLabel: 'Авто' });
    await i18n.changeLanguage('en');
  });

  it('offers the servers of a new list, which may have other ids', async () => {
    // Lets a first picture go out. Connection, place and language stay the same afterwards, so the
    // new list gets through only because its arrival clears the remembered key.
    await done(vpnMachine.syncWithNativeTunnelState());
    await pass(300);
    const data = { subscription_url: '', subscription_base64: btoa(`${uriOf(berlin)}#Germany`), configs: [] };
    jest.spyOn(apiService, 'getVlessSubscription').mockResolvedValue({ success: true, data });
    jest.spyOn(apiService, 'getLocations').mockResolvedValue({ success: false });
    const [listed] = await done(subscriptionCache.refresh());
    await pass(300);
    expect(background.widget().widgetLocations).toEqual([
      { id: listed!.id, label: 'Germany', countryCode: 'de' },
    ]);
    // The next test's servers are others.
    await subscriptionCache.clearCache();
  });

  it('shows what becomes of the tunnel also while another application is in front', async () => {
    await done(vpnMachine.connect(berlin));
    await pass(9000);
    simulated.world.appState.set('background');
    simulated.setNetwork('none');
    vpn.drop('unknown');
    // Less than the 250 ms of a planned push: in the background the picture has to go out sooner
    // than that.
    await pass(100);
    expect(background.widget()).toMatchObject({ isConnected: false, sessionStartedAt: null });
    simulated.setNetwork('wifi');
    await pass(100);
    expect(background.widget()).toMatchObject({ isConnected: true });
  });

  it('names the place of the next connect once the tunnel is gone', async () => {
    await done(vpnMachine.connect(berlin));
    await storage.setSelectedLocation(paris);
    await pass(300);
    // While connected, the tunnel's own location wins over the selection, which counts only after
    // the disconnect.
    expect(background.widget()).toMatchObject({ isConnected: true, locationId: 'berlin' });
    await done(vpnMachine.disconnect());
    await pass(300);
    expect(background.widget()).toMatchObject({ isConnected: false, locationId: 'paris' });
  });

  it('shows nothing of an account that was signed out', async () => {
    await done(vpnMachine.connect(berlin));
    await done(vpnMachine.disconnect());
    await pass(300);
    expect(background.widget()).toMatchObject({ locationId: 'berlin', streakDays: 4 });

    await storage.clearAuth();
    await storage.clearAccountEntries();
    await subscriptionCache.clearCache();
    // The machine still remembers Berlin as its last location; the missing token is what keeps it
    // out of the picture. A new sync also starts without a remembered key.
    stop();
    stop = installWidgetSnapshotSync();
    await pass(300);
    expect(background.widget()).toMatchObject({
      locationId: null,
      locationLabel: null,
      streakDays: 0,
      widgetLocations: [],
    });
  });

  it('does not wait for a list of locations to show that the tunnel is gone', async () => {
    await done(vpnMachine.connect(berlin));
    await pass(300);
    await subscriptionCache.clearCache();
    // A list that never arrives. With none stored either, the push sends its picture with an empty
    // list before it starts to wait, and that is the one seen below.
    jest.spyOn(subscriptionCache, 'getLocations').mockReturnValue(new Promise(() => undefined));
    await done(vpnMachine.disconnect());
    await pass(300);
    expect(background.widget()).toMatchObject({ isConnected: false, widgetLocations: [] });
  });

  it('drops a picture that a newer one has overtaken', async () => {
    await pass(300);
    await done(vpnMachine.connect(berlin));
    // With the 10 ms of `done`, this is 240 ms after the connect began. The push of the connected
    // picture falls due within the next 20 ms and gets stuck on the slow read. The disconnect then
    // starts a newer one, and the old one, resuming after five seconds, must find itself overtaken
    // or it would show a tunnel that is gone.
    await pass(230);
    simulated.keyValue.controls.delayNext('getItem', 5000);
    await pass(20);
    await done(vpnMachine.disconnect());
    await pass(10_000);
    expect(background.widget()).toMatchObject({ isConnected: false });
  });
});

it('offers a free account only its own place', async () => {
  await prepareConnection([berlin, paris]);
  // The default is given as a country code, which has to lead to Paris although its id is `paris`.
  const subscription = { id: '1', status: 'free', canConnect: true, defaultLocationId: 'FR' } as Subscription;
  await saveOfflineSession({ subscription });
  expect(await offeredLocations()).toMatchObject([{ id: 'paris' }]);
  // The hooks above belong to their `describe`, so this test ends its connection itself.
  await endConnection();
});
