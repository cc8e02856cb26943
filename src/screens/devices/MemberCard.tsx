/*
 * Explains to a user who can't add devices what the account allows, and offers the next step. The
 * role decides first: guests can enter an invite code, children see whose subscription they share,
 * and the rest are sent to the plans. Within the guest and general cases, access to a subscription
 * changes the wording and the buttons. The checks run in order and each returns, so a later case
 * can rely on the earlier ones not applying.
 */
import { useNavigation } from '@react-navigation/native';
import { StyleSheet, View } from 'react-native';
import { resolveSubscriptionAccess } from '@/core/subscription';
import { useTranslation } from '@/i18n/useTranslation';
import { leaveGuestAccount } from '@/navigation/leaveGuestAccount';
import { useAuth } from '@/session/useAuth';
import { analyticsService } from '@/telemetry/analyticsService';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRText } from '@/ui/CRText';
import { triggerHaptic } from '@/ui/haptics';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';

/** For whoever can't add devices: why not, and what there is to do instead. */
export function MemberCard({ isOnline }: { isOnline: boolean }) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { accentInk, accentWash } = useRedesignTokens();
  const { subscription, subscriptionOwner, isGuestMode, userRole, initialSubscriptionSyncPending } =
    useAuth();
  const { hasAccess, isTrial } = resolveSubscriptionAccess(subscription);
  const choosePlan = () => navigation.navigate('Plans');

  // Either sign is enough, so guest mode wins over whatever role is stored, including child.
  if (isGuestMode || userRole === 'guest') {
    // Navigation is passed as a callback and not called directly, which leaves its timing to
    // leaveGuestAccount.
    const enterCode = () => {
      triggerHaptic('selection');
      analyticsService.trackNow('invite_code_tapped', { source: 'devices' });
      void leaveGuestAccount(() => navigation.navigate('InviteCode'));
    };
    // A trial gives access but isn't a payment: with hasAccess and isTrial both true this is
    // false. The guest then sees a solid code button and the offer of an own subscription. After a
    // payment, the card for saving the account comes first, the code button turns soft and the
    // offer goes away.
    const hasPaid = hasAccess && !isTrial;
    return (
      <>
        {hasPaid ? <SaveAccountCard /> : null}
        <CRCard style={styles.card}>
          <View style={styles.head}>
            <View style={[styles.icon, { backgroundColor: accentWash }]}>
              <SvgIcon name="key" size={20} color={accentInk} />
            </View>
            <Words title={t('devices.joinSubscription')} text={t('devices.joinSubscriptionSub')} />
          </View>
          <CRButton
            size="md"
            kind={hasPaid ? 'soft' : 'solid'}
            title={t('auth.enterInviteCode')}
            disabled={!isOnline}
            onPress={enterCode}
          />
          {hasPaid ? null : (
            <CRButton
              size="md"
              kind="ghost"
              title={t('devices.createOwnSubscription')}
              onPress={choosePlan}
            />
          )}
        </CRCard>
      </>
    );
  }

  if (userRole === 'child') {
    // Only an explicit false names the owner. If the owner is absent or is_self isn't set, the
    // line is left out, so the user isn't shown as their own host by mistake.
    const owner = subscriptionOwner?.is_self === false ? subscriptionOwner.display_name : null;
    return (
      <CRCard style={styles.card}>
        <Words title={t('devices.sharedSubscription')} text={t('devices.sharedSubscriptionSub')}>
          {owner ? t('devices.sharedSubscriptionOwner', { owner }) : null}
        </Words>
        <CRText>{t('devices.sharedSubscriptionReadOnly')}</CRText>
      </CRCard>
    );
  }

  // Until the account has been read, nothing says that its access has ended.
  if (initialSubscriptionSyncPending) return null;
  // Reached only after the first sync, by users who are neither guests nor children. With access
  // the card says that inviting is unavailable, without it that there is no subscription; both
  // lead to the plans.
  return (
    <CRCard style={styles.card}>
      <Words
        title={t(hasAccess ? 'devices.inviteUnavailable' : 'devices.noSubscription')}
        text={t(hasAccess ? 'devices.inviteUnavailableSub' : 'devices.noSubscriptionSub')}
      />
      <CRButton size="md" title={t('common.choosePlan')} onPress={choosePlan} />
    </CRCard>
  );
}

/** A guest has paid for places that only a saved account can fill. */
function SaveAccountCard() {
  // The intent tells the target screen that the user came to save the account.
  const { t } = useTranslation();
  const navigation = useNavigation();
  return (
    <CRCard style={styles.card}>
      <Words title={t('accountAccess.profileTitle')} text={t('accountAccess.saveBody')} />
      <CRButton
        size="md"
        title={t('accountAccess.saveAccount')}
        onPress={() => navigation.navigate('AccountAccess', { intent: 'save' })}
      />
    </CRCard>
  );
}

interface WordsProps {
  title: string;
  text: string;
  /** Stands between the title and the text. */
  children?: string | null;
}

/**
 * The texts may shrink, so that long ones wrap beside an icon instead of pushing past the card. An
 * empty or null child adds no line.
 */
function Words({ title, text, children }: WordsProps) {
  return (
    <View style={styles.words}>
      <CRText tone="primary" strong style={styles.title}>
        {title}
      </CRText>
      {children ? <CRText tone="primary">{children}</CRText> : null}
      <CRText>{text}</CRText>
    </View>
  );
}

/**
 * A radius of 20 on a square of 40 makes the icon's background a circle.
 */
const styles = StyleSheet.create({
  card: { gap: 12 },
  head: { flexDirection: 'row', gap: 12 },
  icon: { width: 40, height: 40, borderRadius: 20, alignItems: 'center', justifyContent: 'center' },
  words: { flexShrink: 1, gap: 4 },
  title: { fontSize: 16, lineHeight: 22 },
});
