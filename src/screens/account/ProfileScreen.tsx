import { useNavigation } from '@react-navigation/native';
import { useState, type ReactNode } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { DEFAULT_MAX_DEVICES } from '@/core/config';
import { shouldShowGuestTrialUi } from '@/core/subscription';
import { useTranslation } from '@/i18n/useTranslation';
import { copyText } from '@/platform/clipboard';
import { LogoutButton } from '@/screens/shared/LogoutButton';
import { AccountLogoutDialog } from '@/screens/shared/LogoutConfirmation';
import { useTelegramWay } from '@/screens/signIn/useTelegramWay';
import { isPlaceholderSubscription, isPlaceholderUser } from '@/session/placeholders';
import { useAuth } from '@/session/useAuth';
import { useStore } from '@/tools/store';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRRefreshControl } from '@/ui/CRRefreshControl';
import { CRRow } from '@/ui/CRRow';
import { CRRows } from '@/ui/CRRows';
import { CRTabScreen } from '@/ui/CRTabScreen';
import { CRText } from '@/ui/CRText';
import { triggerHaptic } from '@/ui/haptics';
import { useRedesignTokens } from '@/ui/redesign';
import { Toast } from '@/ui/Toast';
import { Fonts } from '@/ui/tokens';
import { AccountIdentitiesDialog } from './AccountIdentitiesDialog';
import { AccessSummary } from './AccessSummary';
import { IdentityCard } from './IdentityCard';
import { renewalPress, RenewalDialog, useRenewal } from './RenewalDialog';
import { PaymentMethodDialog } from './PaymentMethodDialog';
import { describeAccess, hasSavedMethod, paymentMethodText, renewalNote } from './profileTexts';
import { useProfileRefresh } from './useProfileRefresh';

const ROLES = {
  owner: 'profile.roleOwner',
  child: 'profile.roleMember',
  guest: 'profile.roleGuest',
  unknown: 'profile.roleUnknown',
} as const;

/** The account tab: who is signed in, what access there is, and the ways to everything about the account. */
export function ProfileScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { inkSoft } = useRedesignTokens();
  const { userRole, subscriptionOwner, isGuestMode, initialSubscriptionSyncPending, ...auth } = useAuth();
  // What only fills the state until the account is known says nothing about it.
  const user = auth.user && !isPlaceholderUser(auth.user) ? auth.user : null;
  const subscription =
    auth.subscription && !isPlaceholderSubscription(auth.subscription) ? auth.subscription : null;
  const isOwner = userRole === 'owner';
  const isMember = userRole === 'child';
  const isGuestView = isGuestMode || shouldShowGuestTrialUi(user, subscription);

  const { deviceCount, isRefreshing, pullToRefresh } = useProfileRefresh(user?.id, subscription);
  const telegram = useTelegramWay(true);
  const [notice, setNotice] = useState<{ type: 'success' | 'error'; textKey: string } | null>(null);
  const renewal = useRenewal((type, textKey) => setNotice({ type, textKey }));
  const { saving: isRenewalChanging } = useStore(renewal);
  const [isLeaving, setLeaving] = useState(false);
  const [isShowingIdentities, setShowingIdentities] = useState(false);
  const [isShowingMethod, setShowingMethod] = useState(false);
  const showPaymentMethod = () => setShowingMethod(true);
  const spinner = <ActivityIndicator size="small" color={inkSoft} />;

  const access = describeAccess(subscription, t);
  const isFreeTier = subscription?.status === 'free';
  const isUnknown = initialSubscriptionSyncPending && access.kind === 'ended';
  const choosePlan = isMember ? undefined : () => navigation.navigate('Plans');
  const saveAccount = () => navigation.navigate('AccountAccess', { intent: 'save' });
  const accountId = user?.id ?? user?.telegramId;
  const copyAccountId = async () => {
    await copyText(String(accountId));
    triggerHaptic('selection');
    setNotice({ type: 'success', textKey: 'common.copiedToClipboard' });
  };

  return (
    <CRTabScreen
      eyebrow={t('profile.eyebrow')}
      title={t('profile.title')}
      keyboardAware
      refreshControl={<CRRefreshControl refreshing={isRefreshing} onRefresh={pullToRefresh} />}
      overlay={
        <>
          {isLeaving ? (
            <AccountLogoutDialog
              onClose={() => setLeaving(false)}
              onSaveAccount={isGuestView ? saveAccount : undefined}
            />
          ) : null}
          {isOwner && isShowingIdentities ? (
            <AccountIdentitiesDialog key={accountId} onClose={() => setShowingIdentities(false)} />
          ) : null}
          {isOwner ? <RenewalDialog renewal={renewal} subscription={subscription} /> : null}
          {isOwner && isShowingMethod ? (
            <PaymentMethodDialog
              currentMethod={paymentMethodText(subscription, t)}
              hasSavedMethod={hasSavedMethod(subscription)}
              onClose={() => setShowingMethod(false)}
              onSupport={() => {
                setShowingMethod(false);
                navigation.navigate('Support');
              }}
            />
          ) : null}
          {notice ? (
            <Toast type={notice.type} message={t(notice.textKey)} onHide={() => setNotice(null)} />
          ) : null}
          {telegram.errorKey ? (
            <Toast type="error" message={t(telegram.errorKey)} onHide={() => telegram.setErrorKey(null)} />
          ) : null}
        </>
      }
    >
      {isGuestView ? (
        <CRCard padding={14} style={styles.guest}>
          <CRText tone="primary" style={styles.guestTitle}>
            {t('accountAccess.profileTitle')}
          </CRText>
          <CRText>{t('accountAccess.profileBody')}</CRText>
          <CRButton size="md" icon="mail" title={t('accountAccess.saveAccount')} onPress={saveAccount} />
          <CRButton
            size="md"
            kind="ghost"
            title={t('auth.signIn')}
            onPress={() => navigation.navigate('AccountAccess', { intent: 'login' })}
          />
        </CRCard>
      ) : null}

      <IdentityCard
        key={accountId}
        user={user}
        isGuestView={isGuestView}
        canRename={user !== null && !isMember}
      >
        {isOwner ? (
          <CRButton
            kind="soft"
            size="md"
            title={t('identities.title')}
            onPress={() => setShowingIdentities(true)}
          />
        ) : null}
      </IdentityCard>

      <Section
        title={t('profile.accessSection')}
        head={
          <AccessSummary
            summary={isUnknown ? null : access}
            cta={isMember ? t('profile.ownerManagesSubscription') : choosePlan && t('common.choosePlan')}
            onChoosePlan={choosePlan}
          />
        }
      >
        <CRRows
          rows={[
            {
              icon: 'devices',
              label: t('profile.devices'),
              value:
                deviceCount === undefined
                  ? '...'
                  : `${deviceCount}/${subscription?.maxDevices ?? subscription?.devicesLimit ?? DEFAULT_MAX_DEVICES}`,
              onPress: () => navigation.navigate('Main', { screen: 'Devices' }),
            },
            !isFreeTier &&
              subscription !== null && {
                icon: 'calendar',
                label: t('profile.autoRenew'),
                value: subscription.appleSubscriptionActive
                  ? t('storekit.title')
                  : t(subscription.autoRenew ? 'profile.autoRenewOn' : 'profile.autoRenewOff'),
                sub: renewalNote({ subscription, userRole, subscriptionOwner }, t),
                onPress: isOwner
                  ? renewalPress(subscription, renewal, showPaymentMethod)
                  : // Only an owner can switch it off: a guest who switched it on must be able to become one.
                    userRole === 'guest' && subscription.autoRenew
                    ? saveAccount
                    : undefined,
                right: isRenewalChanging ? spinner : undefined,
              },
            !isFreeTier &&
              choosePlan !== undefined && {
                icon: 'calendar',
                label: t('profile.plan'),
                value: t(access.kind === 'ended' ? 'common.choosePlan' : 'profile.managePlan'),
                onPress: choosePlan,
              },
            // Last, so that a small phone shows what changes above the tab bar.
            { icon: 'user', label: t('profile.role'), value: t(ROLES[userRole]) },
            {
              icon: 'gift',
              label: t('gifts.profileEntry'),
              sub: t('gifts.profileEntrySub'),
              onPress: () => navigation.navigate('GiftCenter'),
            },
          ]}
        />
      </Section>

      <Section title={t('profile.bindingsSection')}>
        <CRRows
          rows={[
            {
              icon: 'mail',
              label: t('profile.email'),
              value: user?.email || t('profile.notLinked'),
              onPress: user?.email || isMember ? undefined : saveAccount,
            },
            {
              icon: 'telegram',
              label: t('profile.telegram'),
              value: user?.telegramId || t('profile.notLinked'),
              onPress: user?.telegramId || isMember ? undefined : telegram.start,
              right: telegram.busy ? spinner : undefined,
            },
            isOwner &&
              !isFreeTier && {
                icon: 'credit-card',
                label: t('profile.paymentMethod'),
                value: paymentMethodText(subscription, t),
                onPress: showPaymentMethod,
              },
          ]}
        />
      </Section>

      <Section title={t('profile.securitySection')}>
        <CRRows
          rows={[
            {
              icon: 'shield',
              label: t('profile.securityPrivacy'),
              sub: t('profile.securityPrivacySub'),
              onPress: () => navigation.navigate('Trust'),
            },
            !isMember && {
              icon: 'arrow-left-right',
              label: t('profile.changeLoginMethod'),
              sub: t('accountAccess.manageBindingsSub'),
              onPress: saveAccount,
            },
            !isMember && {
              icon: 'clock',
              label: t('profile.payHistory'),
              onPress: () => navigation.navigate('PayHistory'),
            },
          ]}
        />
      </Section>

      <Section title={t('profile.serviceSection')}>
        <CRRow
          icon="key"
          label={t('profile.accountId')}
          sub={t('profile.accountIdSub')}
          value={accountId ? String(accountId) : undefined}
          monoValue
          pressIcon="copy"
          onPress={accountId ? copyAccountId : undefined}
          last
        />
      </Section>

      <LogoutButton onPress={() => setLeaving(true)} />
    </CRTabScreen>
  );
}

interface SectionProps {
  title: string;
  /** Takes the whole width above the rows. */
  head?: ReactNode;
  children: ReactNode;
}

function Section({ title, head, children }: SectionProps) {
  return (
    <View style={styles.section}>
      <CREyebrow>{title}</CREyebrow>
      <CRCard padding={0}>
        {head}
        <View style={styles.rows}>{children}</View>
      </CRCard>
    </View>
  );
}

const styles = StyleSheet.create({
  guest: { gap: 10 },
  guestTitle: { fontSize: 16, lineHeight: 22, fontWeight: '700', fontFamily: Fonts.bodySemibold },
  section: { gap: 8, marginTop: 4 },
  rows: { paddingHorizontal: 14 },
});
