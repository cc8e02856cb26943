/*
 * Checks the Expo configuration in two ways: as a module loaded under a changed environment, and
 * as the Expo command line reports it once the config plugins have had their turn.
 */
import { execFileSync } from 'node:child_process';
import type { ExpoConfig } from 'expo/config';

jest.mock('tsx/cjs', () => ({}));

test.each([
  ['google-services.json', true],
  ['', false],
])('the crash service is built in exactly with Google’s settings: “%s”', (file, isBuiltIn) => {
  process.env.GOOGLE_SERVICES_FILE = file;
  let config!: ExpoConfig;
  // The configuration needs the variable set before it loads, and a module registry of its own
  // keeps the second row from getting the first row's result.
  jest.isolateModules(() => {
    config = require('../app.config').default;
  });
  for (const part of ['@react-native-firebase/app', '@react-native-firebase/crashlytics']) {
    expect(config.plugins!.includes(part)).toBe(isBuiltIn);
  }
});

test('a remote control that comes and goes doesn’t start the application’s screens anew', () => {
  const cli = require.resolve('expo/bin/cli');
  const text = execFileSync(process.execPath, [cli, 'config', '--type', 'introspect', '--json'], {
    encoding: 'utf8',
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const [application] = JSON.parse(text)._internal.modResults.android.manifest.manifest.application;
  const changes: string = application.activity[0].$['android:configChanges'];
  // Split at the bars, "keyboard" has to be an entry of its own; as plain text, "keyboardHidden"
  // would contain it too.
  expect(changes.split('|')).toEqual(expect.arrayContaining(['keyboard', 'keyboardHidden', 'navigation']));
});
