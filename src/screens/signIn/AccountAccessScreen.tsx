/*
 * Draws the screen on which a user signs in or links another way to sign in, and leaves the work
 * to useAccountAccess. The route's intent and the user's role decide between signing in and
 * binding, and that choice goes to the hook and picks the texts. When binding, a way that is
 * already linked is hidden. Once a code has been sent, sentTo is no longer null, and the Telegram
 * button with its separator gives way to the code step.
 */
import { useNavigation, useRoute, type RouteProp } from '@react-navigation/native';
import { StyleSheet, View } from 'react-native';
import type { RouteParams } from '@/navigation/routes';
import type { TextKey } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import { CRButton } from '@/ui/CRButton';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { CRTopBar } from '@/ui/CRTopBar';
import { layout } from '@/ui/tokens';
import { useAuth } from '@/session/useAuth';
import { AccountEmailCard } from './AccountEmailCard';
import { AppleButton } from './AppleButton';
import { ErrorLine } from './ErrorLine';
import { OrLine } from './OrLine';
import { useAccountAccess } from './useAccountAccess';

/** Signs in to an existing account, or adds a way to sign in to the present one. */
export function AccountAccessScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { user, userRole } = useAuth();
  // The screen may be opened without parameters and then saves the account.
  const { intent = 'save', reason } = useRoute<RouteProp<RouteParams, 'AccountAccess'>>().params ?? {};
  // A device that joined somebody's subscription has no account of its own to add to.
  const isBinding = intent === 'save' && userRole !== 'child';
  // An address that isn't verified yet doesn't count as linked, so its form stays.
  const showsEmail = !isBinding || !user?.emailVerified;
  const showsTelegram = !isBinding || !user?.telegramId;
  const access = useAccountAccess(isBinding);
  const { email, telegram, apple, sentTo } = access;
  // Null until a code is sent; while it is set, the email card shows the code step.
  const isChoosing = sentTo === null;
  // Can be true only when binding, since a sign-in shows both ways whatever is linked.
  const isAllLinked = !showsEmail && !showsTelegram;
  // The renewal text is for guests alone; for other roles the reason is ignored and the text
  // follows from the intent and the ways shown.
  const bodyKey =
    reason === 'renewal' && userRole === 'guest'
      ? 'accountAccess.renewalBody'
      : bodyOf(intent, showsEmail, showsTelegram);

  return (
    <CRScreen keyboardAware contentStyle={styles.column}>
      <CRTopBar title={t('accountAccess.topBar')} onBack={() => navigation.goBack()} />
      <View style={styles.head}>
        <CRTitle>{t(titleOf(intent, isAllLinked))}</CRTitle>
        <CRText style={styles.body}>{t(bodyKey)}</CRText>
      </View>
      {showsEmail ? <AccountEmailCard access={access} isLogin={intent === 'login'} /> : null}
      {showsEmail && showsTelegram && isChoosing ? (
        <OrLine label={t('accountAccess.or')} style={styles.or} />
      ) : null}
      {showsTelegram && isChoosing ? (
        <CRButton
          kind="soft"
          icon="telegram"
          title={t(isBinding ? 'accountAccess.linkTelegram' : 'accountAccess.continueTelegram')}
          // Not disabled while Telegram is awaited: a user who closed the bot has to open it again.
          disabled={email.busy}
          onPress={access.continueWithTelegram}
        />
      ) : null}
      {showsTelegram && telegram.busy && isChoosing ? (
        <CRText style={styles.waiting}>{t('auth.openTelegramStart')}</CRText>
      ) : null}
      <ErrorLine errorKey={telegram.errorKey} />
      {isAllLinked ? null : (
        <AppleButton loading={apple.busy} disabled={email.busy} onPress={access.continueWithApple} />
      )}
      <ErrorLine errorKey={apple.errorKey} />
    </CRScreen>
  );
}

type Intent = 'login' | 'save';

/**
 * A sign-in keeps its title even for a user who has everything linked.
 */
function titleOf(intent: Intent, isAllLinked: boolean): TextKey {
  if (intent === 'login') return 'accountAccess.loginTitle';
  return isAllLinked ? 'accountAccess.linkedTitle' : 'accountAccess.saveTitle';
}

/**
 * The order matters: both ways are tested before either alone. With a verified email and no
 * Telegram, showsEmail is false and showsTelegram true, which gives telegramOnlyBody.
 */
function bodyOf(intent: Intent, showsEmail: boolean, showsTelegram: boolean): TextKey {
  if (intent === 'login') return 'accountAccess.loginBody';
  if (showsEmail && showsTelegram) return 'accountAccess.saveBody';
  if (showsEmail) return 'accountAccess.emailOnlyBody';
  return showsTelegram ? 'accountAccess.telegramOnlyBody' : 'accountAccess.linkedBody';
}

const styles = StyleSheet.create({
  column: { width: '100%', maxWidth: layout.maxContentWidth, alignSelf: 'center' },
  head: { gap: 8, marginTop: 12, marginBottom: 4 },
  body: { fontSize: 15, lineHeight: 22 },
  or: { marginVertical: 4 },
  waiting: { textAlign: 'center' },
});
