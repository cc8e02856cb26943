import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { AndroidConfig, withAndroidManifest, type ConfigPlugin } from 'expo/config-plugins';
import { withResource } from './androidResource';

const BANNER = join(__dirname, '../src/assets/brand/tv-banner.png');

/** What a TV lacks. Its store leaves out every application that needs one of them, or seems to. */
const NOT_NEEDED = ['touchscreen', 'camera', 'camera.autofocus'];

/** Lets TVs show and install the application: their launcher has a category and a picture of its own. */
export const withTvLauncher: ConfigPlugin = (given) =>
  withResource(
    withAndroidManifest(given, (change) => {
      const { manifest } = change.modResults;
      manifest['uses-feature'] = [
        ...(manifest['uses-feature'] ?? []),
        ...NOT_NEEDED.map((name) => feature(`android.hardware.${name}`)),
        // What makes a device a TV isn't needed either: phones install the same package.
        feature('android.software.leanback'),
      ];
      const application = AndroidConfig.Manifest.getMainApplicationOrThrow(change.modResults);
      application.$['android:banner' as keyof typeof application.$] = '@drawable/tv_banner';
      const activity = AndroidConfig.Manifest.getRunnableActivity(change.modResults);
      const start = activity?.['intent-filter']?.find(({ category }) =>
        category?.some(({ $ }) => $['android:name'] === 'android.intent.category.LAUNCHER'),
      );
      if (!activity || !start) throw new Error('The manifest has no activity that the launcher starts.');
      // A remote control that falls asleep or comes back would start all screens anew.
      activity.$['android:configChanges'] += '|navigation';
      start.category!.push({ $: { 'android:name': 'android.intent.category.LEANBACK_LAUNCHER' } });
      return change;
    }),
    'drawable-xhdpi/tv_banner.png',
    readFileSync(BANNER),
  );

const feature = (name: string) => ({ $: { 'android:name': name, 'android:required': 'false' as const } });
