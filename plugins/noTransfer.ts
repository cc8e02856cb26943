/*
 * Adds a rules file to the Android resources and names it in the manifest, so that neither a cloud
 * backup nor a transfer between phones takes the application's data.
 */
import { AndroidConfig, withAndroidManifest, type ConfigPlugin } from 'expo/config-plugins';
import { withResource } from './androidResource';

const DOMAINS = ['root', 'file', 'database', 'sharedpref', 'external'];

/** Since Android 12 `allowBackup` no longer keeps data from being copied to the user's next phone: these rules do. */
export const withoutTransfer: ConfigPlugin = (given) =>
  withResource(
    withAndroidManifest(given, (change) => {
      const application = AndroidConfig.Manifest.getMainApplicationOrThrow(change.modResults);
      // Has to match the path written below: xml/no_transfer.xml is addressed without its
      // extension.
      application.$['android:dataExtractionRules' as keyof typeof application.$] = '@xml/no_transfer';
      return change;
    }),
    'xml/no_transfer.xml',
    RULES,
  );

/**
 * "root" becomes an exclude element with path ".", which means the whole domain.
 */
const excluded = DOMAINS.map((domain) => `<exclude domain="${domain}" path="."/>`).join('');
const RULES = `<?xml version="1.0" encoding="utf-8"?>
<data-extraction-rules>
  <cloud-backup>${excluded}</cloud-backup>
  <device-transfer>${excluded}</device-transfer>
</data-extraction-rules>
`;
