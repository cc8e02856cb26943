/**
 * Puts the simulated device in the place of the native libraries, so that tests run the very files that
 * run on a phone.
 */
jest.mock('@react-native-async-storage/async-storage', () => ({
  __esModule: true,
  default: require('./testing').simulated.keyValue.api,
}));

jest.mock('react-native-keychain', () => {
  const { api } = require('./testing').simulated.keychain;
  return {
    ACCESSIBLE: { AFTER_FIRST_UNLOCK_THIS_DEVICE_ONLY: 'AccessibleAfterFirstUnlockThisDeviceOnly' },
    setGenericPassword: (...args: unknown[]) => api.setGenericPassword(...args),
    getGenericPassword: (...args: unknown[]) => api.getGenericPassword(...args),
    resetGenericPassword: (...args: unknown[]) => api.resetGenericPassword(...args),
  };
});

jest.mock('@react-native-community/netinfo', () => {
  const { world } = require('./simulated/world');
  const state = () => {
    const { cellularGeneration, isConnectionExpensive, isConnected, ...rest } = world.network.get();
    const details = { cellularGeneration, isConnectionExpensive };
    // Before the system has answered, the library says that there is no connection.
    return { ...rest, isConnected: rest.type === 'unknown' ? false : isConnected, details };
  };
  return {
    __esModule: true,
    default: {
      fetch: async () => state(),
      addEventListener(listener: (value: unknown) => void) {
        listener(state());
        return world.network.subscribe(() => listener(state()));
      },
    },
  };
});

jest.mock('expo-crypto', () => ({ randomUUID: () => require('node:crypto').randomUUID() }));

jest.mock('react-native-webview', () => ({ WebView: 'WebView' }));

/** The library gives up waiting for a text after a second, which a busy machine may need to draw it. */
jest.mock('@testing-library/react-native', () => {
  const library = jest.requireActual('@testing-library/react-native');
  library.configure({ asyncUtilTimeout: 10_000 });
  return library;
});

/** Fails as it does in a build without Google's settings. */
jest.mock('@react-native-firebase/crashlytics', () => ({
  getCrashlytics() {
    throw new Error('No Firebase App has been created');
  },
}));

jest.mock('@react-native-firebase/messaging', () => {
  const { messaging } = require('./testing').simulated.push;
  const wrap = ({ sent_time, ...data }: Record<string, unknown>) => ({ data, sentTime: Number(sent_time) });
  const wrapped = (listener: (message: object) => unknown) => (data: Record<string, unknown>) =>
    listener(wrap(data));
  return {
    getMessaging: () => 'service',
    setBackgroundMessageHandler: (_: string, handler: (message: object) => unknown) =>
      messaging.setBackgroundHandler(wrapped(handler)),
    getInitialNotification: async () => {
      const data = await messaging.getLaunchMessage();
      return data && wrap(data);
    },
    onNotificationOpenedApp: (_: string, listener: () => void) => messaging.onOpened(wrapped(listener)),
    onMessage: (_: string, listener: () => void) => messaging.onMessage(wrapped(listener)),
    onTokenRefresh: (_: string, listener: () => void) => messaging.onTokenRefresh(listener),
    setAutoInitEnabled: () => messaging.enableAutoInit(),
    getToken: () => messaging.getToken(),
    deleteToken: () => messaging.deleteToken(),
  };
});

jest.mock('expo-application', () => ({
  getInstallReferrerAsync: () => require('./testing').simulated.telemetry.installReferrer.read(),
}));

jest.mock('expo-clipboard', () => ({
  setStringAsync: async (text: string) => {
    require('./simulated/world').world.copied = text;
  },
}));

jest.mock('expo-haptics', () => ({
  AndroidHaptics: {},
  performAndroidHapticsAsync: async () => undefined,
}));

// The service's own addresses lead nowhere here. A machine may take long to say so, and tests would fail by chance.
const dns = require('node:dns');
const { isIP } = require('node:net');
const lookUp = dns.lookup;
// Also under a test's own timers: a request that waits for ever would end long after its test.
const { nextTick } = process;
dns.lookup = (host: string, ...rest: unknown[]) => {
  if (!host || host === 'localhost' || isIP(host)) return lookUp(host, ...rest);
  const answer = rest.at(-1) as (error: Error) => void;
  nextTick(answer, Object.assign(new Error(`No such host: ${host}`), { code: 'ENOTFOUND' }));
};
