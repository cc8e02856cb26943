/*
 * Shows the app's version, its web and support links and a few technical facts. Addresses come
 * from the configuration and labels from the translations; a tapped row hands its address to open,
 * which deals with failures itself. The screen keeps no state of its own.
 */
import { useNavigation } from '@react-navigation/native';
import { StyleSheet, View } from 'react-native';
import { APP_CONFIG, BUILD_ENV, CONTACT_EMAIL, getAppVersion, SUPPORT_TELEGRAM_URL } from '@/core/config';
import { openExternal } from '@/core/openExternal';
import { useTranslation } from '@/i18n/useTranslation';
import { links } from '@/platform/links';
import { BrandAppIcon } from '@/ui/BrandAppIcon';
import { CRGroup } from '@/ui/CRGroup';
import { CRRow } from '@/ui/CRRow';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { CRTopBar } from '@/ui/CRTopBar';

export function AboutScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  // The space belongs to the suffix, so a build without a number leaves none behind: 34 gives "
  // (34)", no number gives nothing.
  const build = BUILD_ENV.BUILD_NUMBER ? ` (${BUILD_ENV.BUILD_NUMBER})` : '';
  return (
    <CRScreen bottomInset={28}>
      <CRTopBar title={t('about.title')} onBack={() => navigation.goBack()} />
      <View style={styles.brand}>
        <BrandAppIcon size={72} />
        <CRTitle size="sm" style={styles.name}>
          Corvath VPN
        </CRTitle>
        <CRText>{t('about.version', { version: getAppVersion() }) + build}</CRText>
      </View>
      <CRGroup title={t('about.sectionApp')}>
        <CRRow
          icon="globe"
          label={t('about.website')}
          value={APP_CONFIG.websiteUrl.replace(/^https?:\/\//, '')}
          onPress={() => void open(APP_CONFIG.websiteUrl)}
        />
        <CRRow
          icon="file-text"
          label={t('about.privacyPolicy')}
          onPress={() => void open(APP_CONFIG.privacyUrl)}
        />
        <CRRow last icon="shield" label={t('about.terms')} onPress={() => void open(APP_CONFIG.termsUrl)} />
      </CRGroup>
      <CRGroup title={t('about.sectionSupport')}>
        <CRRow
          icon="mail"
          label={t('about.email')}
          value={CONTACT_EMAIL}
          onPress={() => void open(`mailto:${CONTACT_EMAIL}`)}
        />
        <CRRow
          last
          icon="telegram"
          label={t('about.telegram')}
          value={`@${APP_CONFIG.supportTelegram}`}
          onPress={() => void open(SUPPORT_TELEGRAM_URL)}
        />
      </CRGroup>
      <CRGroup title={t('about.sectionTech')}>
        <CRRow icon="smartphone" label={t('about.platform')} value="Android" />
        <CRRow last icon="shield" label={t('about.protocol')} value="VLESS / XTLS" />
      </CRGroup>
      <CRText tone="tertiary" style={styles.footer}>
        {withYear(t('about.footer'), new Date().getFullYear())}
      </CRText>
    </CRScreen>
  );
}

/** The texts say 2025; shown is the present year. */
export function withYear(text: string, year: number): string {
  // With 2027, "© 2025" becomes "© 2027", and the captured part keeps the spacing as it was. A
  // device clock set to 2025 or earlier changes nothing, nor does a text without that mark. The
  // replacement then reads $12027, which means group 1 followed by 2027 only while the pattern has
  // fewer than twelve groups.
  return year > 2025 ? text.replace(/(©\s+)2025/, `$1${year}`) : text;
}

/** Does nothing where no application opens such an address. */
async function open(address: string): Promise<void> {
  // The rows do not wait for this promise, so an error has to end here or it would become an
  // unhandled rejection. The inner await is needed for the same reason: without it, a failure of
  // openExternal would slip past the catch.
  try {
    if (await links.canOpenURL(address)) await openExternal(address);
  } catch {
    // The screen shows the address, for the user to copy.
  }
}

const styles = StyleSheet.create({
  brand: { alignItems: 'center', paddingVertical: 8 },
  name: { marginTop: 14, marginBottom: 2 },
  footer: { textAlign: 'center', fontSize: 12, lineHeight: 17 },
});
