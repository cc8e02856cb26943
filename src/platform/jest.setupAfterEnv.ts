/*
 * Replaces React Native's device modules with ones that read and write the simulated `world`, so
 * that code under test meets a phone whose state a test can set. Events run from `world` to the
 * listeners, while calls such as opening a link, sharing or announcing are recorded there for a
 * test to check. The replacements are installed once for each test file; before each test only the
 * simulated state is reset.
 */
import {
  AccessibilityInfo,
  Appearance,
  AppState,
  BackHandler,
  DeviceEventEmitter,
  Linking,
  NativeModules,
  PermissionsAndroid,
  Share,
  type ShareContent,
} from 'react-native';
import { endOngoing } from '@/tools/ongoing';
import { simulated } from './testing';

const { world } = simulated;

NativeModules.VPNModule = simulated.vpn.module;
NativeModules.BackgroundSyncModule = simulated.background.module;
NativeModules.WidgetBridgeModule = simulated.background.widgetModule;
NativeModules.AppUpdaterModule = simulated.updater.module;
NativeModules.AppMetrica = simulated.telemetry.analyticsSdk;
world.nativeEvents.subscribe(({ name, payload }) => DeviceEventEmitter.emit(name, payload));

// A getter, so that each read gives the present state and not the one at installation.
Object.defineProperty(AppState, 'currentState', { configurable: true, get: () => world.appState.get() });
AppState.addEventListener = ((_type: string, listener: (state: string) => void) => ({
  remove: world.appState.subscribe(() => listener(world.appState.get())),
})) as typeof AppState.addEventListener;

Linking.getInitialURL = async () => world.launchLink;
// Web and mail links can be opened in any case; others, such as `geo:`, only while
// `world.foreignApps` is set.
Linking.canOpenURL = async (url: string) => /^(https?|mailto):/i.test(url) || world.foreignApps;
Linking.openURL = async (url: string) => {
  // Noted before the check, so that a link which then fails to open is recorded too.
  world.openedLinks.push(url);
  if (!(await Linking.canOpenURL(url))) throw new Error(`No application opens ${url}`);
};
Linking.openSettings = async () => {
  world.openedLinks.push('settings:');
};
Linking.addEventListener = ((_type: string, listener: (event: { url: string }) => void) => ({
  remove: world.links.subscribe((url) => listener({ url })),
})) as typeof Linking.addEventListener;

BackHandler.addEventListener = ((_type: string, handler: () => boolean) => {
  world.backHandlers.push(handler);
  return {
    remove() {
      const index = world.backHandlers.lastIndexOf(handler);
      // Without the check, an index of -1 would make `splice` take out the last handler, which
      // belongs to someone else.
      if (index >= 0) world.backHandlers.splice(index, 1);
    },
  };
}) as typeof BackHandler.addEventListener;

Appearance.getColorScheme = () => {
  const { ownScheme, colorScheme } = world.appearance.get();
  // The app's own choice wins over the system's: with `ownScheme` 'dark' and `colorScheme` 'light'
  // the answer is 'dark'.
  return ownScheme ?? colorScheme ?? 'light';
};
Appearance.setColorScheme = (scheme) => {
  // Null lets `getColorScheme` fall through to the system's scheme again, which the text
  // 'unspecified' would not.
  const ownScheme = scheme === 'unspecified' ? null : scheme;
  world.appearance.set((settings) => ({ ...settings, ownScheme }));
};
Appearance.addChangeListener = ((listener: (event: { colorScheme: string }) => void) => ({
  remove: world.appearance.subscribe(() => listener({ colorScheme: Appearance.getColorScheme() as string })),
})) as unknown as typeof Appearance.addChangeListener;

AccessibilityInfo.isReduceMotionEnabled = async () => world.appearance.get().reduceMotion;
AccessibilityInfo.addEventListener = ((event: string, listener: (on: boolean) => void) => ({
  remove:
    event === 'reduceMotionChanged'
      ? world.appearance.subscribe(() => listener(world.appearance.get().reduceMotion))
      : () => undefined,
})) as unknown as typeof AccessibilityInfo.addEventListener;
AccessibilityInfo.announceForAccessibility = (text: string) => {
  world.announced.push(text);
};

Share.share = async (content: ShareContent) => {
  world.shared.push(content as { message: string });
  return { action: Share.sharedAction };
};

PermissionsAndroid.check = () => simulated.push.permission.isGranted();
PermissionsAndroid.request = async () => ((await simulated.push.permission.request()) ? 'granted' : 'denied');

/** Without it `['a', undefined]` equals `['a']`, and a call too many may pass. Jest's types don't know the method. */
const compareLengths = (one: unknown, other: unknown) =>
  Array.isArray(one) && Array.isArray(other) && one.length !== other.length ? false : undefined;
// Only a differing length decides here; on `undefined` Jest goes on with its usual comparison.
(expect as unknown as { addEqualityTesters(testers: unknown[]): void }).addEqualityTesters([compareLengths]);

beforeEach(() => {
  simulated.reset();
  // The application goes on by itself between the steps of a test, as on a phone: that is nothing to warn of.
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: false });
});
afterEach(endOngoing);
