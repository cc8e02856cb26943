import type { ExpoConfig } from 'expo/config';

jest.mock('tsx/cjs', () => ({}));

test.each([
  ['google-services.json', true],
  ['', false],
])('the crash service is built in exactly with Google’s settings: “%s”', (file, isBuiltIn) => {
  process.env.GOOGLE_SERVICES_FILE = file;
  let config!: ExpoConfig;
  jest.isolateModules(() => {
    config = require('../app.config').default;
  });
  for (const part of ['@react-native-firebase/app', '@react-native-firebase/crashlytics']) {
    expect(config.plugins!.includes(part)).toBe(isBuiltIn);
  }
});
