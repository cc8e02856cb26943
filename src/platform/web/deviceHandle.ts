import { simulatedBackground } from '../simulated/background';
import { simulatedPush } from '../simulated/push';
import { simulatedUpdater } from '../simulated/updater';
import { simulatedVpn } from '../simulated/vpn';
import { pressBack, setNetwork, world } from '../simulated/world';
import { clientName } from './client';
import { createIndexedStore } from './indexedStore';

/**
 * The hand and the world around the simulated phone: `window.device` in the console. The browser journeys
 * use the same calls.
 */
const device = {
  name: clientName(),

  /** "wifi", "cellular", "ethernet", "none" (airplane mode) or "unknown". */
  network: setNetwork,
  background: () => world.appState.set('background'),
  foreground: () => world.appState.set('active'),
  back: pressBack,
  openLink: (url: string) => world.links.emit(url),
  openedLinks: () => [...world.openedLinks],
  copied: () => world.copied,
  announced: () => [...world.announced],
  fontScale: (fontScale: number) => world.appearance.set((settings) => ({ ...settings, fontScale })),
  colorScheme: (colorScheme: 'light' | 'dark' | null) =>
    world.appearance.set((settings) => ({ ...settings, colorScheme })),
  /** Brings out a keyboard of that height over the lower edge; 0 puts it away. */
  keyboard: bringOutKeyboard,
  /** The user closes the next picker without a choice, or keeps the camera or gallery closed. */
  cancelNextPick: () => void world.pickAnswers.push({ status: 'cancelled' }),
  refuseNextPick: () =>
    void world.pickAnswers.push({ status: 'failed', code: 'permission', message: 'Not allowed' }),
  reduceMotion: (reduceMotion: boolean) =>
    world.appearance.set((settings) => ({ ...settings, reduceMotion })),

  /** The tunnel: `drop("serverFailure")`, `dropAndRestore()`, `refuseNext("ACCESS_NOT_ACTIVE")` … */
  vpn: simulatedVpn,
  widget: simulatedBackground,
  /** `push.arrive({ screen: "Plans" })`, `push.tap(…)`; "?push=" with the same as JSON starts the application. */
  push: simulatedPush,
  /** Updates from outside a store: `refuseNext("install", "INVALID_PACKAGE")`, `handedOver()` … */
  updater: simulatedUpdater,

  /** Faults of the stores: `device.faults.keychain.failNext("setGenericPassword")`. */
  faults: world.controls,
  /** Everything that the device keeps, plain entries and secrets apart. */
  async stored() {
    const read = async (name: 'plain' | 'secrets') => {
      const store = createIndexedStore(name);
      return Object.fromEntries(await store.multiGet(await store.getAllKeys()));
    };
    return { plain: await read('plain'), secrets: await read('secrets') };
  },
};

/** As Android does, it keeps the field that is typed into in sight. */
function bringOutKeyboard(height: number): void {
  world.keyboardHeight.set(height);
  // One frame later the page has made room for the keyboard.
  requestAnimationFrame(() => document.activeElement?.scrollIntoView({ block: 'nearest' }));
}

/** As on a phone. A picture that the user has picked can still be read. */
function failRequestsOffline(): void {
  const isCutOff = () => world.network.get().type === 'none';
  const { fetch } = window;
  window.fetch = async (input, init) => {
    if (isCutOff() && !String(input).startsWith('blob:')) throw new TypeError('Failed to fetch');
    return fetch(input, init);
  };
  const { send } = XMLHttpRequest.prototype;
  XMLHttpRequest.prototype.send = function (body) {
    if (isCutOff()) setTimeout(() => this.dispatchEvent(new ProgressEvent('error')));
    else send.call(this, body);
  };
}

export type DeviceHandle = typeof device;

export function installDeviceHandle(): void {
  const query = new URLSearchParams(window.location.search);
  world.launchLink = query.get('link');
  simulatedPush.launchWith(JSON.parse(query.get('push') ?? 'null'));
  const scale = Number(query.get('scale'));
  if (scale > 0) device.fontScale(scale);
  const theme = query.get('theme');
  if (theme === 'light' || theme === 'dark') device.colorScheme(theme);
  (window as unknown as { device: DeviceHandle }).device = device;
  failRequestsOffline();
  document.addEventListener('visibilitychange', () => {
    world.appState.set(document.hidden ? 'background' : 'active');
  });
  window.addEventListener('online', () => setNetwork('wifi'));
  window.addEventListener('offline', () => setNetwork('none'));
}
