import 'tsx/cjs'; // lets this file read the application's own constants
import type { ExpoConfig } from 'expo/config';
import { withAndroidManifest, type ConfigPlugin } from 'expo/config-plugins';
import { version } from './package.json';
import { withOwnActivity } from './plugins/mainActivity';
import { withoutTransfer } from './plugins/noTransfer';
import { withNotificationIcon } from './plugins/notificationIcon';
import { withoutResending } from './plugins/sendOnce';
import { withTvLauncher } from './plugins/tvLauncher';
import { ALLOWED_PAYMENT_APP_SCHEMES } from './src/commerce/bankSchemes';
import { APPLICATION_ID, URL_SCHEME } from './src/core/constants';

/** Google's settings of the push and crash services. A build without them has neither. */
const googleServicesFile = process.env.GOOGLE_SERVICES_FILE;

const config: ExpoConfig = {
  name: 'Corvath VPN',
  slug: 'corvath-vpn',
  version,
  scheme: URL_SCHEME,
  orientation: 'default',
  icon: './src/assets/brand/corvath-icon.png',
  platforms: ['android', 'web'],
  android: {
    package: APPLICATION_ID,
    ...(googleServicesFile && { googleServicesFile }),
    versionCode: Number(process.env.ANDROID_VERSION_CODE) || 1,
    // A restored phone would be taken for the one that was backed up, with its account.
    allowBackup: false,
    permissions: [
      'INTERNET',
      'ACCESS_NETWORK_STATE',
      'ACCESS_WIFI_STATE',
      'FOREGROUND_SERVICE',
      // Android 14 and later end an application that starts a VPN's service without it.
      'FOREGROUND_SERVICE_SYSTEM_EXEMPTED',
      'POST_NOTIFICATIONS',
      'RECEIVE_BOOT_COMPLETED',
      'VIBRATE',
      'REQUEST_IGNORE_BATTERY_OPTIMIZATIONS',
      // The store updates applications itself, and refuses those that ask to install packages.
      ...(process.env.PLAY_BUILD ? [] : ['REQUEST_INSTALL_PACKAGES']),
    ],
    blockedPermissions: [
      // A library's manifest asks for it; nothing here may read the advertising id.
      'com.google.android.gms.permission.AD_ID',
      // Expo's template asks to draw over other applications, which only a developer's build does, to show errors.
      'android.permission.SYSTEM_ALERT_WINDOW',
    ],
    adaptiveIcon: { foregroundImage: './src/assets/brand/corvath-icon.png', backgroundColor: '#101418' },
  },
  web: { bundler: 'metro', output: 'single' },
  experiments: { reactCompiler: true },
  plugins: [
    // With Google's settings but without its plugin, the crash service's library ends the application at every start.
    ...(googleServicesFile ? ['@react-native-firebase/app', '@react-native-firebase/crashlytics'] : []),
    // Built in, since a face loaded at run time has one weight: bold texts would be drawn in another face.
    [
      'expo-font',
      {
        android: {
          fonts: [
            monoFont('JetBrainsMono-Regular', '400Regular', 400),
            monoFont('JetBrainsMono-Bold', '700Bold', 700),
          ],
        },
      },
    ],
    // Without this setting the picker's plugin adds the microphone to the permissions.
    ['expo-image-picker', { microphonePermission: false }],
    ['expo-splash-screen', { image: './src/assets/brand/corvath-icon.png', backgroundColor: '#101418' }],
  ],
};

/** From Android 11 on, an application sees only those other applications that its manifest names. */
const withQueries: ConfigPlugin = (given) =>
  withAndroidManifest(given, (change) => {
    const opening = ['mailto', ...ALLOWED_PAYMENT_APP_SCHEMES].map((scheme) => ({
      action: [{ $: { 'android:name': 'android.intent.action.VIEW' } }],
      data: [{ $: { 'android:scheme': scheme } }],
    }));
    // Every application that a user can start, for the list of those that go without the VPN.
    const startable = ['LAUNCHER', 'LEANBACK_LAUNCHER'].map((kind) => ({
      action: [{ $: { 'android:name': 'android.intent.action.MAIN' } }],
      category: [{ $: { 'android:name': `android.intent.category.${kind}` } }],
    }));
    const { manifest } = change.modResults;
    manifest.queries = [...(manifest.queries ?? []), { intent: [...opening, ...startable] }];
    return change;
  });

export default withoutTransfer(
  withoutResending(withNotificationIcon(withTvLauncher(withOwnActivity(withQueries(config))))),
);

function monoFont(fontFamily: string, file: string, weight: number) {
  const path = `@expo-google-fonts/jetbrains-mono/${file}/JetBrainsMono_${file}.ttf`;
  return { fontFamily, fontDefinitions: [{ path, weight }] };
}
