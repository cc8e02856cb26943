/*
 * Runs the platform modules against the simulated device: stores, tunnel, network, links, sharing
 * and alerts. A test arranges the device through `simulated`, calls the public module, and looks
 * at what comes back or what the device recorded. Stores that hang are played with fake timers, so
 * that minutes pass at once; the tests that switch these on go back to real ones at their end.
 */
import { render } from '@testing-library/react-native';
import { createElement } from 'react';
import { Alert } from 'react-native';
import { AlertHost, showAlert } from './alerts';
import { appearance } from './appearance';
import { appState } from './appState';
import { keychain } from './keychain';
import { keyValueStore } from './keyValueStore';
import { links } from './links';
import { networkState } from './network';
import { shareText } from './share';
import { simulated } from './testing';
import { subscribeVpnStatus, VPNNativeModule, type VPNStatusEvent } from './vpnModule';

const URI = 'vless://id@one.example:443?security=reality#One';

// `toEqual` overlooks an undefined property of an object, but not an element more in a list: the
// lengths 2 and 1 differ.
test('tests tell a list from one that has an `undefined` more', () => {
  expect({ list: ['a', undefined] }).not.toEqual({ list: ['a'] });
});

test('the device files reach the simulated stores', async () => {
  await keyValueStore.multiSet([
    ['a', '1'],
    ['b', '2'],
  ]);
  expect(await keyValueStore.multiGet(['b', 'missing'])).toEqual([
    ['b', '2'],
    ['missing', null],
  ]);
  await keychain.setGenericPassword('me', 'secret', { service: 'x' });
  expect(await keychain.getGenericPassword({ service: 'x' })).toEqual({ username: 'me', password: 'secret' });
  // The secret written above must not show up among the keys of the other store.
  expect(await keyValueStore.getAllKeys()).toEqual(['a', 'b']);
  // The failure holds for one call; the removal and the reading after it work again.
  simulated.keychain.controls.failNext('getGenericPassword');
  await expect(keychain.getGenericPassword({ service: 'x' })).rejects.toThrow();
  await keychain.resetGenericPassword({ service: 'x' });
  expect(await keychain.getGenericPassword({ service: 'x' })).toBe(false);
});

test('a secret that is still being written does not outlive its removal', async () => {
  // The write is held for 20 ms and not awaited, so that the removal is asked for while it is
  // still under way.
  simulated.keychain.controls.delayNext('setGenericPassword', 20);
  const written = keychain.setGenericPassword('me', 'secret', { service: 'x' });
  await keychain.resetGenericPassword({ service: 'x' });
  await written;
  expect(await keychain.getGenericPassword({ service: 'x' })).toBe(false);
});

test('stores that give no answer fail in the end, and are there for the next call', async () => {
  jest.useFakeTimers();
  // Never settles, so nothing but the modules' own time limit can end the calls that get it.
  const silence = new Promise<never>(() => undefined);
  jest.spyOn(simulated.keychain.api, 'getGenericPassword').mockReturnValueOnce(silence);
  jest.spyOn(simulated.keyValue.api, 'getItem').mockReturnValueOnce(silence);
  const asked = [keychain.getGenericPassword({ service: 'x' }), keyValueStore.getItem('a')];
  // Asked while the reading before it still hangs. The silence was set for one call, so this one
  // gets a real answer and must be fulfilled.
  const next = keychain.getGenericPassword({ service: 'x' });
  const outcomes = Promise.allSettled([...asked, next]);
  await jest.advanceTimersByTimeAsync(30_000);
  expect((await outcomes).map(({ status }) => status)).toEqual(['rejected', 'rejected', 'fulfilled']);
  jest.useRealTimers();
});

test.each([
  [
    'a removal',
    'resetGenericPassword',
    (service: string) => keychain.resetGenericPassword({ service }),
    null,
  ],
  [
    'a secret',
    'setGenericPassword',
    (service: string) => keychain.setGenericPassword('me', 'late', { service }),
    'of an earlier run',
  ],
] as const)(
  '%s that the keychain makes after it was given up brings nothing back, and undoes nothing newer',
  async (_what, name, make, left) => {
    jest.useFakeTimers();
    const service = `late ${name}`;
    const read = async () => {
      const entry = await keychain.getGenericPassword({ service });
      return entry && entry.password;
    };
    // The earlier entry goes straight into the simulated store, past the keychain, and is then
    // read once through it before anything hangs.
    simulated.keychain.entries.set(
      service,
      JSON.stringify({ username: 'me', password: 'of an earlier run' }),
    );
    await read();
    // First one call hangs and nothing newer is written, so the last column of the table must be
    // left: nothing after a removal, the earlier entry after a late secret. In the other two
    // rounds the newer secret has to survive.
    for (const [hangs, newer] of [[1], [1, 'newer'], [2, 'newest']] as const) {
      for (let times = 0; times < hangs; times++) simulated.keychain.controls.delayNext(name, 60_000);
      // The expectation is attached before the clock moves, or the rejection would arrive with
      // nobody to handle it.
      const failed = expect(make(service)).rejects.toThrow('no answer');
      // The second time, it is putting the entry back that hangs.
      await jest.advanceTimersByTimeAsync(hangs * 60_000 - 40_000);
      // By now 20 s have passed with one hang (60 − 40), or 80 s with two (120 − 40). The first
      // held call needs 60 s, so in the first case it is still under way when the newer secret is
      // written.
      await failed;
      if (newer) await keychain.setGenericPassword('me', newer, { service });
      // Brings the clock to 80 s or 140 s, past the end of what was held, so that late effects
      // would show in the reading.
      await jest.advanceTimersByTimeAsync(60_000);
      // A missing entry reads as false, which `|| null` makes comparable with the null of the
      // table.
      expect((await read()) || null).toBe(newer ?? left);
    }
    jest.useRealTimers();
  },
);

test('a store that hangs is waited for only once', async () => {
  jest.useFakeTimers();
  const silence = new Promise<never>(() => undefined);
  const readings = [
    jest.spyOn(simulated.keychain.api, 'getGenericPassword').mockReturnValue(silence),
    jest.spyOn(simulated.keyValue.api, 'getItem').mockReturnValue(silence),
  ];
  const outcomes: string[] = [];
  // Both stores are asked side by side, three times each, and a call starts when the one before it
  // has failed.
  for (const ask of [() => keychain.getGenericPassword({ service: 'x' }), () => keyValueStore.getItem('x')]) {
    void (async () => {
      for (let times = 0; times < 3; times++) await ask().catch(() => outcomes.push('failed'));
    })();
  }
  await jest.advanceTimersByTimeAsync(17_000);
  // Two stores with three calls each make six failures, all of them within 17 s.
  expect(outcomes).toHaveLength(6);
  // From here on the stores answer again, and the next reading must succeed in spite of the
  // failures before it.
  for (const reading of readings) reading.mockRestore();
  // An answer ends the hurry.
  await Promise.all([keychain.getGenericPassword({ service: 'x' }), keyValueStore.getItem('x')]);
  jest.useRealTimers();
});

test('the simulated tunnel keeps the native contract', async () => {
  const vpn = VPNNativeModule!;
  const events: VPNStatusEvent[] = [];
  const stop = subscribeVpnStatus((event) => events.push(event));
  // Connecting needs the permission first; the refused attempt must leave no event behind.
  await expect(vpn.connect(URI)).rejects.toMatchObject({ code: 'VPN_PERMISSION_REQUIRED' });
  expect(await vpn.prepareVpnPermission!()).toBe(true);
  expect(await vpn.connect(URI)).toBe(true);
  expect(await vpn.getStatus()).toMatchObject({ isConnected: true, activeVlessUri: URI });
  await vpn.switchServer!('vless://id@two.example:443');
  simulated.vpn.drop('serverFailure');
  await vpn.disconnect();
  // The lengths have to match too: disconnecting after the drop must not add a fourth event.
  expect(events).toMatchObject([
    { isConnected: true },
    { serverSwitched: true, newVlessUri: 'vless://id@two.example:443' },
    { isConnected: false, disconnectCause: 'serverFailure' },
  ]);
  stop();
});

test('network, foreground and links reach their listeners until they are removed', async () => {
  const seen: unknown[] = [];
  const stops = [
    networkState.subscribe((state) => seen.push(state.type)),
    appState.subscribe((state) => seen.push(state)),
    links.subscribe((url) => seen.push(url)),
    appearance.subscribeReduceMotion((on) => seen.push(on)),
  ];
  const act = () => {
    simulated.setNetwork('cellular');
    simulated.world.appState.set('background');
    simulated.world.links.emit('zavoruzazu://home');
    simulated.world.appearance.set((settings) => ({ ...settings, reduceMotion: true }));
  };
  act();
  // Four changes make five entries, since a new network listener is told the current state,
  // "wifi", at once.
  expect(seen).toEqual(['wifi', 'cellular', 'background', 'zavoruzazu://home', true]);
  stops.forEach((stop) => stop());
  // Puts the device back, so that the second `act` makes its changes anew and a listener left
  // behind would be heard.
  simulated.reset();
  act();
  expect(seen).toHaveLength(5);
  // Shows that the second `act` did reach the device, although the list stayed at five.
  expect((await networkState.fetch()).cellularGeneration).toBe('4g');
  // As at every start, until the system has answered.
  simulated.setNetwork('unknown');
  expect((await networkState.fetch()).isConnected).toBeNull();
});

test('what leaves for other applications can be looked at, and is refused where there are none', async () => {
  expect(await shareText({ message: 'Join', url: 'https://one.example' })).toBe(true);
  // The text and the address leave as one message, with a line break between them.
  expect(simulated.world.shared).toEqual([{ message: 'Join\nhttps://one.example' }]);
  await links.openURL('market://details');
  // The same link went through a moment ago; this switch alone makes the difference.
  simulated.world.foreignApps = false;
  await expect(links.openURL('market://details')).rejects.toThrow('No application');
});

test('an alert waits for the answer to the one before it, and outlives its window unless it asks something', () => {
  // Nothing is drawn and no button presses itself: an alert stays open until `press` calls the
  // first button of the latest one.
  const shown = jest.spyOn(Alert, 'alert').mockImplementation(() => undefined);
  const titles = () => shown.mock.calls.map(([title]) => title);
  const press = () => shown.mock.lastCall![2]![0]!.onPress!();
  const leave = jest.fn();
  const read = jest.fn();
  const first = render(createElement(AlertHost));
  showAlert('Leave?', undefined, [{ text: 'Leave', onPress: leave }]);
  showAlert('Paid', undefined, undefined, read);
  // "Paid" is waiting already, but must not cover a question without an answer.
  expect(titles()).toEqual(['Leave?']);
  press();
  expect(leave).toHaveBeenCalledTimes(1);
  expect(titles()).toEqual(['Leave?', 'Paid']);

  showAlert('Stay?', undefined, [{ text: 'Stay' }]);
  first.unmount();
  render(createElement(AlertHost));
  // "Paid" was open when its host went, so the next host shows it again. "Stay?" has buttons of
  // its own and goes with the window that asked.
  expect(titles()).toEqual(['Leave?', 'Paid', 'Paid']);
  // Being shown twice doesn't count as read; the press does.
  expect(read).not.toHaveBeenCalled();
  press();
  expect(read).toHaveBeenCalledTimes(1);
  // "Leave?" once and "Paid" twice: "Stay?" never came up, not even after the last press.
  expect(shown).toHaveBeenCalledTimes(3);
});

test('an alert that the system lost while another application was in front is there at the return', () => {
  const shown = jest.spyOn(Alert, 'alert').mockImplementation(() => undefined);
  // A spy left by the test before would be handed out again with its calls, and the count below
  // has to start at zero.
  shown.mockClear();
  const apply = jest.fn();
  const { unmount } = render(createElement(AlertHost));
  simulated.world.appState.set('background');
  showAlert('Apply?', undefined, [{ text: 'Apply', onPress: apply }]);
  simulated.world.appState.set('active');
  // Once when it was asked for in the background, and once more at the return.
  expect(shown).toHaveBeenCalledTimes(2);

  // The first may have been in sight after all, and pressed while it was replaced.
  for (const [, , buttons] of shown.mock.calls) buttons![0]!.onPress!();
  // Both copies were pressed, yet the answer may count only once.
  expect(apply).toHaveBeenCalledTimes(1);
  unmount();
});
