/*
 * Builds the titled groups of rows on the account tab: access, linked contacts and security, on
 * top of a shared Section frame. Each group turns the account's flags into rows. A row whose
 * condition fails becomes false in the list, and a row without an onPress is there to be read.
 * State such as the renewal or the Telegram linking is passed in, so the presses here act on
 * objects the screen also uses elsewhere.
 */
import { useNavigation } from '@react-navigation/native';
import type { ReactNode } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { DEFAULT_MAX_DEVICES } from '@/core/config';
import { useTranslation } from '@/i18n/useTranslation';
import type { useTelegramWay } from '@/screens/shared/useTelegramWay';
import { useAuth } from '@/session/useAuth';
import { useStore } from '@/tools/store';
import { CRCard } from '@/ui/CRCard';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRRows } from '@/ui/CRRows';
import { useRedesignTokens } from '@/ui/redesign';
import { AccessSummary } from './AccessSummary';
import { describeAccess, paymentMethodText, renewalNote } from './profileTexts';
import type { Renewal } from './renewal';
import { renewalPress } from './RenewalDialog';
import type { ShownAccount } from './useShownAccount';

/**
 * Text keys by user role. The const assertion keeps them as literal types, and a new role needs an
 * entry here to have a text.
 */
const ROLES = {
  owner: 'profile.roleOwner',
  child: 'profile.roleMember',
  guest: 'profile.roleGuest',
  unknown: 'profile.roleUnknown',
} as const;

/**
 * Both the renewal and the callback end up in renewalPress, which picks between them for an owner.
 */
interface AccessSectionProps {
  account: ShownAccount;
  /**
   * Undefined means not known yet and shows as "...", unlike 0, which shows as a count.
   */
  deviceCount: number | undefined;
  /**
   * Must be the object the renewal dialog reads too, or a toggle from the row wouldn't show there.
   */
  renewal: Renewal;
  /**
   * Also runs from the renewal row, when the renewal is off and there is no saved method to switch
   * it on with.
   */
  onPaymentMethod: () => void;
}

/** What the account may use, and for how long. */
export function AccessSection(props: AccessSectionProps) {
  const { account, deviceCount, renewal, onPaymentMethod } = props;
  const { subscription, userRole, isMember, isFreeTier } = account;
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { initialSubscriptionSyncPending } = useAuth();
  // Turns the row's spinner on while a change of the renewal is being saved.
  const { saving: isRenewalChanging } = useStore(renewal);

  const access = describeAccess(subscription, t);
  // During the first sync, ended access may just mean that nothing has been read yet, so the
  // summary gets null. Other kinds of access are shown even while the sync is pending.
  const isUnknown = initialSubscriptionSyncPending && access.kind === 'ended';
  // Only null and undefined fall through, so a limit of 0 stands. With no maxDevices, a
  // devicesLimit of 5 and 2 devices, the row reads "2/5".
  const maxDevices = subscription?.maxDevices ?? subscription?.devicesLimit ?? DEFAULT_MAX_DEVICES;
  // Undefined for a member, which takes the action from the summary and removes the plan row
  // below.
  const choosePlan = isMember ? undefined : () => navigation.navigate('Plans');
  // The reason travels with the intent, so the target screen can tell this from an ordinary save.
  const saveForRenewal = () => navigation.navigate('AccountAccess', { intent: 'save', reason: 'renewal' });
  // Called during render to get the handler, not on the press. It returns undefined where a press
  // should do nothing: without a subscription, for a member or unknown role, and for a guest whose
  // renewal is off.
  const pressRenewal = () => {
    if (!subscription) return undefined;
    if (userRole === 'owner') return renewalPress(subscription, renewal, onPaymentMethod);
    // Only an owner can switch the renewal off, so a guest who has it on is led to becoming one.
    return userRole === 'guest' && subscription.autoRenew ? saveForRenewal : undefined;
  };
  // The free tier has neither a renewal row nor a plan row. An active Apple subscription names the
  // store in place of on or off, whatever autoRenew says.
  return (
    <Section
      title={t('profile.accessSection')}
      head={
        <AccessSummary
          summary={isUnknown ? null : access}
          cta={t(isMember ? 'profile.ownerManagesSubscription' : 'common.choosePlan')}
          onChoosePlan={choosePlan}
        />
      }
    >
      <CRRows
        rows={[
          {
            icon: 'devices',
            label: t('profile.devices'),
            value: deviceCount === undefined ? '...' : `${deviceCount}/${maxDevices}`,
            // Devices sits inside Main, so it is reached by naming the parent and the screen
            // within it.
            onPress: () => navigation.navigate('Main', { screen: 'Devices' }),
          },
          !isFreeTier &&
            subscription !== null && {
              icon: 'calendar',
              label: t('profile.autoRenew'),
              value: subscription.appleSubscriptionActive
                ? t('storekit.title')
                : t(subscription.autoRenew ? 'profile.autoRenewOn' : 'profile.autoRenewOff'),
              sub: renewalNote(account, t),
              onPress: pressRenewal(),
              right: isRenewalChanging ? <Spinner /> : undefined,
            },
          !isFreeTier &&
            choosePlan !== undefined && {
              icon: 'calendar',
              label: t('profile.plan'),
              value: t(access.kind === 'ended' ? 'common.choosePlan' : 'profile.managePlan'),
              onPress: choosePlan,
            },
          // The role comes last: on a small phone the rows that change then stand above the tab bar.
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
  );
}

/**
 * The whole account comes in because the rows depend on the user, the subscription and the role
 * flags together.
 */
interface BindingsSectionProps {
  account: ShownAccount;
  /**
   * Derived from the hook, so the type follows it. The caller runs the hook and also shows its
   * error.
   */
  telegram: ReturnType<typeof useTelegramWay>;
  /**
   * Runs from the email row, when no email is linked and the account isn't a member's.
   */
  onSaveAccount: () => void;
  onPaymentMethod: () => void;
}

/** What is linked to the account. */
export function BindingsSection(props: BindingsSectionProps) {
  const { telegram, onSaveAccount, onPaymentMethod } = props;
  const { user, subscription, isOwner, isMember, isFreeTier } = props.account;
  const { t } = useTranslation();
  // The || also counts an empty email or Telegram id as not linked. A linked one can't be pressed,
  // and neither can a member's; the payment method row is for owners outside the free tier.
  return (
    <Section title={t('profile.bindingsSection')}>
      <CRRows
        rows={[
          {
            icon: 'mail',
            label: t('profile.email'),
            value: user?.email || t('profile.notLinked'),
            onPress: user?.email || isMember ? undefined : onSaveAccount,
          },
          {
            icon: 'telegram',
            label: t('profile.telegram'),
            value: user?.telegramId || t('profile.notLinked'),
            onPress: user?.telegramId || isMember ? undefined : telegram.start,
            right: telegram.busy ? <Spinner /> : undefined,
          },
          isOwner &&
            !isFreeTier && {
              icon: 'credit-card',
              label: t('profile.paymentMethod'),
              value: paymentMethodText(subscription, t),
              onPress: onPaymentMethod,
            },
        ]}
      />
    </Section>
  );
}

interface SecuritySectionProps {
  /**
   * Hides the sign-in method and the payment history, leaving a member with the privacy row.
   */
  isMember: boolean;
  onSaveAccount: () => void;
}

/**
 * Changing the sign-in method uses the same callback as saving the account, so both end on the
 * same screen.
 */
export function SecuritySection({ isMember, onSaveAccount }: SecuritySectionProps) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  return (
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
            onPress: onSaveAccount,
          },
          !isMember && {
            icon: 'clock',
            label: t('profile.payHistory'),
            onPress: () => navigation.navigate('PayHistory'),
          },
        ]}
      />
    </Section>
  );
}

/**
 * Also used by the screen itself for its service group.
 */
interface SectionProps {
  title: string;
  /** Takes the whole width above the rows. */
  head?: ReactNode;
  children: ReactNode;
}

/**
 * The card has no padding so that head can reach its edges; the view around the children brings
 * the side padding of 14 back for the rows.
 */
export function Section({ title, head, children }: SectionProps) {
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

/**
 * Takes the right end of a row while its action is under way.
 */
function Spinner() {
  const { inkSoft } = useRedesignTokens();
  return <ActivityIndicator size="small" color={inkSoft} />;
}

const styles = StyleSheet.create({
  section: { gap: 8, marginTop: 4 },
  rows: { paddingHorizontal: 14 },
});
