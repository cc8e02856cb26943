/*
 * Evaluates the application's Expo configuration and checks what comes out of it. The first test
 * loads the configuration module in this process, once with and once without a Google settings
 * file; the others have Expo's command line work out the Android manifest and look for single
 * entries in it.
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
  // The configuration is loaded anew for each case, after the variable is set; a cached module
  // would give the second case the first one's plugins.
  jest.isolateModules(() => {
    config = require('../app.config').default;
  });
  for (const part of ['@react-native-firebase/app', '@react-native-firebase/crashlytics']) {
    expect(config.plugins!.includes(part)).toBe(isBuiltIn);
  }
});

describe('the manifest', () => {
  let manifest: Record<string, any>;
  beforeAll(() => {
    const cli = require.resolve('expo/bin/cli');
    // Introspection applies the manifest changes in memory and prints the result, so no Android
    // project is needed.
    const text = execFileSync(process.execPath, [cli, 'config', '--type', 'introspect', '--json'], {
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    manifest = JSON.parse(text)._internal.modResults.android.manifest.manifest;
  });

  test('lets a remote control come and go without starting the screens anew', () => {
    const changes: string = manifest.application[0].activity[0].$['android:configChanges'];
    expect(changes.split('|')).toEqual(expect.arrayContaining(['keyboard', 'keyboardHidden', 'navigation']));
  });

  test('lets the VPN’s service start on Android 14 and later', () => {
    const name = 'android.permission.FOREGROUND_SERVICE_SYSTEM_EXEMPTED';
    expect(manifest['uses-permission']).toContainEqual({ $: { 'android:name': name } });
  });

  test('shows the applications that can be left out of the VPN', () => {
    const intents = manifest.queries.flatMap((query: { intent: unknown[] }) => query.intent);
    const category = [{ $: { 'android:name': 'android.intent.category.LAUNCHER' } }];
    expect(intents).toContainEqual(expect.objectContaining({ category }));
  });
});
