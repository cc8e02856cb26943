/*
 * Lays out the ways to sign in, first for returning subscribers and then for new users, with
 * recovery actions and legal links below. It holds no state: the address, the running request and
 * the actions all come from the welcome object its parent passes in. The invite code is the
 * exception, being a screen of its own that is reached by navigation. Each button reads busy for
 * its own spinner and isBlocked for whether it may be pressed.
 */
import { useNavigation } from '@react-navigation/native';
import { StyleSheet, View } from 'react-native';
import { BrandAppIcon } from '@/ui/BrandAppIcon';
import { RecoveryActions } from '@/screens/shared/RecoveryActions';
import { APP_CONFIG } from '@/core/config';
import type { TextKey } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import { Text } from '@/platform/text';
import { CRButton } from '@/ui/CRButton';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { FONT_SCALE, Fonts } from '@/ui/tokens';
import { AltBtn } from './AltBtn';
import { AppleButton } from './AppleButton';
import { EmailForm } from './EmailForm';
import { OrLine } from './OrLine';
import { TelegramLogo } from './TelegramLogo';
import { SessionEnd } from './SessionEnd';
import type { Welcome } from './useWelcome';

/** The welcome screen's first step: every way in, for those who have access and for those who are new. */
export function WelcomeMethods({ welcome }: { welcome: Welcome }) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { accent } = useRedesignTokens();
  // E-mail, Apple and free access pass their own name to isBlocked, while Telegram and the invite
  // code ask without one. A new way to sign in needs both its busy value and a fitting isBlocked
  // call, or it would ignore the requests of the others.
  const { busy, isBlocked } = welcome;
  // While Telegram is awaited, its button shows the spinner and its second line tells the user to
  // tap Start in the bot. The e-mail form stays usable meanwhile, so this state must not be
  // treated as a lock on the whole screen.
  const isInTelegram = busy === 'telegram';
  return (
    <View>
      <Brand />
      <SessionEnd />
      <CRTitle size="lg">{t('auth.headline')}</CRTitle>
      <CRText style={styles.subline}>{t('auth.subline')}</CRText>

      <CREyebrow style={styles.returning}>{t('auth.returningSubscriber')}</CREyebrow>
      <AltBtn
        icon={<TelegramLogo />}
        label={t('auth.telegramSignIn')}
        sub={t(isInTelegram ? 'auth.openTelegramStart' : 'auth.telegramSub')}
        loading={isInTelegram}
        // Not disabled while Telegram is awaited: a user who closed the bot has to open it again.
        disabled={isBlocked()}
        onPress={() => void welcome.signInWithTelegram()}
      />
      <OrLine label={t('auth.orEmail')} />
      <EmailForm
        email={welcome.email}
        onChangeEmail={welcome.setEmail}
        busy={busy === 'email'}
        disabled={isBlocked('email')}
        onSubmit={welcome.sendCode}
      />
      <View style={styles.others}>
        <AppleButton
          loading={busy === 'apple'}
          disabled={isBlocked('apple')}
          onPress={() => void welcome.signInWithApple()}
        />
        <AltBtn
          icon={<SvgIcon name="devices" size={21} color={accent} />}
          label={t('auth.enterInviteCode')}
          sub={t('auth.inviteCodeSub')}
          disabled={isBlocked()}
          onPress={() => navigation.navigate('InviteCode')}
        />
      </View>

      <OrLine label={t('auth.newUserDivider')} />
      <CRButton
        kind="soft"
        size="md"
        title={t('auth.continueFree')}
        loading={busy === 'guest'}
        disabled={isBlocked('guest')}
        onPress={() => void welcome.continueFree()}
      />
      <CRText tone="tertiary" style={styles.hint}>
        {t('auth.freeAccessHint')}
      </CRText>

      <View style={styles.help}>
        <RecoveryActions />
      </View>
      <Terms onOpen={(address) => void welcome.openPage(address)} />
    </View>
  );
}

/**
 * The name is written out rather than translated, so it reads the same in every language. Its font
 * scale is capped, which keeps large system text from pushing it out of the row beside the icon.
 */
function Brand() {
  const { ink } = useRedesignTokens();
  return (
    <View style={styles.brand}>
      <BrandAppIcon size={44} />
      <Text maxFontSizeMultiplier={FONT_SCALE.display} style={[styles.wordmark, { color: ink }]}>
        Corvath
      </Text>
    </View>
  );
}

/**
 * One sentence put together from translated pieces with two links inside it. The pieces stand next
 * to each other without added spaces, because JSX drops the line breaks between them, so any space
 * around a link has to come from the texts themselves.
 */
function Terms({ onOpen }: { onOpen: (address: string) => void }) {
  const { t } = useTranslation();
  const { accentInk } = useRedesignTokens();
  // A plain function that returns an element, not a component. Text nested in text flows and wraps
  // with the sentence, where a separate button would break the line.
  const link = (key: TextKey, address: string) => (
    <Text role="link" style={[styles.link, { color: accentInk }]} onPress={() => onOpen(address)}>
      {t(key)}
    </Text>
  );
  return (
    <CRText tone="tertiary" style={styles.terms}>
      {t('auth.termsPrefix')}
      {link('auth.termsOfUse', APP_CONFIG.termsUrl)}
      {t('auth.termsAnd')}
      {link('auth.privacyPolicy', APP_CONFIG.privacyUrl)}
    </CRText>
  );
}

const styles = StyleSheet.create({
  brand: { flexDirection: 'row', alignItems: 'center', gap: 12, marginTop: 8, marginBottom: 28 },
  wordmark: { fontSize: 22, lineHeight: 28, fontWeight: '700', fontFamily: Fonts.displayBold },
  subline: { marginTop: 10, fontSize: 15, lineHeight: 22 },
  returning: { marginTop: 28, marginBottom: 12 },
  others: { gap: 12, marginTop: 20 },
  hint: { marginTop: 10, textAlign: 'center', fontSize: 12.5, lineHeight: 17 },
  help: { marginTop: 20 },
  terms: { marginTop: 12, textAlign: 'center', fontSize: 12.5, lineHeight: 19 },
  link: { fontWeight: '600', fontFamily: Fonts.bodySemibold },
});
