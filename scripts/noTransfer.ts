/*
 * An Expo config plugin in two halves: one makes the manifest point to a rules file, the other
 * writes that file into the Android project. They meet only in the name "no_transfer", so a new
 * name has to go into both.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { AndroidConfig, withAndroidManifest, withDangerousMod, type ConfigPlugin } from 'expo/config-plugins';

const DOMAINS = ['root', 'file', 'database', 'sharedpref', 'external'];

/** Since Android 12 `allowBackup` no longer keeps data from being copied to the user's next phone: these rules do. */
export const withoutTransfer: ConfigPlugin = (given) =>
  withRules(
    withAndroidManifest(given, (change) => {
      const application = AndroidConfig.Manifest.getMainApplicationOrThrow(change.modResults);
      application.$['android:dataExtractionRules' as keyof typeof application.$] = '@xml/no_transfer';
      return change;
    }),
  );

const withRules: ConfigPlugin = (given) =>
  withDangerousMod(given, [
    'android',
    async (change) => {
      const folder = join(change.modRequest.platformProjectRoot, 'app/src/main/res/xml');
      await mkdir(folder, { recursive: true });
      // RULES is declared further down, which works because this runs only after the whole module
      // has loaded.
      await writeFile(join(folder, 'no_transfer.xml'), RULES);
      return change;
    },
  ]);

const excluded = DOMAINS.map((domain) => `<exclude domain="${domain}" path="."/>`).join('');
/**
 * Both sections are needed: Android applies each to its own kind of copy, and one left out would
 * leave that kind unrestricted.
 */
const RULES = `<?xml version="1.0" encoding="utf-8"?>
<data-extraction-rules>
  <cloud-backup>${excluded}</cloud-backup>
  <device-transfer>${excluded}</device-transfer>
</data-extraction-rules>
`;
