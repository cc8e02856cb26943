/*
 * Stacks the home tab's cards and decides which of them apply to the current account. Account data
 * comes from useAuth and the derived access rights from useUpsellState; HomeCards passes some of
 * it on, while SubscriptionArea and useTrafficMilestones read the same sources themselves. Free
 * accounts get a traffic card, others a trial banner, a subscription card or a placeholder.
 * Reaching a traffic limit is also reported from here, as an effect beside the rendering.
 */
import { useNavigation } from '@react-navigation/native';
import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import type { Location, Subscription, SubscriptionAccess } from '@/core/records';
import { useTranslation } from '@/i18n/useTranslation';
import { leaveGuestAccount } from '@/navigation/leaveGuestAccount';
import { useStorePaymentPolicy } from '@/queries/useStorePaymentPolicy';
import { formatOfferCountdown, useFirstMonthOffer } from '@/screens/shared/useFirstMonthOffer';
import { useTrafficBack } from '@/screens/shared/useTrafficBack';
import { useAuth } from '@/session/useAuth';
import { useUpsellState } from '@/session/upsell';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRText } from '@/ui/CRText';
import { Fonts } from '@/ui/tokens';
import { LocationCard } from './LocationCard';
import { SubscriptionCard, SubscriptionSkeleton } from './SubscriptionCard';
import { TrafficCard, TrafficSkeleton } from './TrafficCard';
import { TrafficLimitSheet } from './TrafficLimitSheet';
import { reportTrafficMilestone } from './trafficMilestones';
import { TrialCountdownBanner } from './TrialCountdownBanner';

interface HomeCardsProps {
  location: Location | null;
  isAutomatic: boolean;
  /** The first location is still being looked for. */
  isChoosing: boolean;
}

/** The home tab's cards: the location, the subscription, and what is left of free traffic. */
export function HomeCards({ location, isAutomatic, isChoosing }: HomeCardsProps) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { subscription, userRole } = useAuth();
  const { access, hasVpnAccess, isGuestMode } = useUpsellState();
  // What is stored about a month that is over says nothing about the next one.
  const isOutdated = useTrafficBack(subscription);
  // The stored flag counts only while its month lasts. With trafficExhausted true and isOutdated
  // true this is false, so the location card and the limit sheet treat the traffic as available,
  // while a skeleton stands in for the old numbers.
  const isExhausted = subscription?.trafficExhausted === true && !isOutdated;
  useTrafficMilestones();

  // Both ways lead to the same screen; the intent tells it whether to save the guest account or
  // sign in to another.
  const saveAccount = () => navigation.navigate('AccountAccess', { intent: 'save' });
  const openSignIn = () => navigation.navigate('AccountAccess', { intent: 'login' });
  // Built once and placed in one of two spots: inside the guest card, or on its own for a guest on
  // the free tier outside guest mode. The two conditions exclude each other, so the button can't
  // appear twice. The navigation is handed to leaveGuestAccount as a callback instead of being
  // started here.
  const signIn = (
    <CRButton
      kind="ghost"
      size="md"
      title={t('accountAccess.existingSubscriber')}
      onPress={() => void leaveGuestAccount(openSignIn)}
    />
  );
  return (
    <View style={styles.stack}>
      {isGuestMode ? (
        <CRCard accent padding={16} style={styles.guest}>
          <CRText tone="primary" style={styles.guestTitle}>
            {t('accountAccess.homeTitle')}
          </CRText>
          <CRText>{t('accountAccess.homeBody')}</CRText>
          <CRButton
            size="md"
            icon="mail"
            title={t('accountAccess.saveAccount')}
            onPress={saveAccount}
            style={styles.save}
          />
          {signIn}
        </CRCard>
      ) : null}
      {!isGuestMode && userRole === 'guest' && access.isFreeTier ? signIn : null}
      {subscription && access.isFreeTier && access.trafficLimitBytes > 0 ? (
        isOutdated ? (
          <TrafficSkeleton />
        ) : (
          <FreeTraffic subscription={subscription} access={access} />
        )
      ) : null}
      <LocationCard
        location={location}
        isAutomatic={isAutomatic}
        isChoosing={isChoosing}
        hasVpnAccess={hasVpnAccess}
        isTrafficExhausted={isExhausted}
      />
      <SubscriptionArea />
      <TrafficLimitSheet
        isExhausted={access.isFreeTier && isExhausted}
        resetText={subscription?.trafficResetAt ?? 'current'}
      />
    </View>
  );
}

/** A component of its own, because its countdown redraws it each second. */
function FreeTraffic({ subscription, access }: { subscription: Subscription; access: SubscriptionAccess }) {
  const { canUseYooKassa } = useStorePaymentPolicy();
  // Either flag is enough, so an exhausted account counts as running out even if the 80 percent
  // warning was never set.
  const isRunningOut = subscription.trafficWarning80 === true || subscription.trafficExhausted === true;
  // Hooks must run on each render, so the conditions go in as an argument instead of standing
  // around the call. The offer is asked for only when YooKassa may be used and the traffic is
  // running out.
  const discount = useFirstMonthOffer('home_traffic', canUseYooKassa && isRunningOut);
  return (
    <TrafficCard
      subscription={subscription}
      access={access}
      firstMonthOffer={
        discount
          ? {
              discountPercent: discount.offer.discountPercent,
              remaining: formatOfferCountdown(discount.remainingMs),
            }
          : undefined
      }
    />
  );
}

/**
 * The order of the checks matters. During the first sync an account without access gets the
 * skeleton even if showUpsellBanner is already true, so the banner doesn't flash up on incomplete
 * data. An account that already has access skips this step and sees its banner or card at once.
 */
function SubscriptionArea() {
  const navigation = useNavigation();
  const { initialSubscriptionSyncPending: isSyncing } = useAuth();
  const { access, showUpsellBanner, bannerDaysLeft, isGuestMode } = useUpsellState();
  // A free account has its traffic card instead.
  if (isSyncing && !access.hasAccess) return access.isFreeTier ? null : <SubscriptionSkeleton />;
  // The banner takes precedence over the subscription card, so an account with access that is due
  // for the banner sees only that.
  if (showUpsellBanner && !access.isFreeTier) {
    const choosePlan = () => navigation.navigate('Plans', { context: 'trial_banner' });
    return <TrialCountdownBanner daysLeft={bannerDaysLeft} isGuestMode={isGuestMode} onPress={choosePlan} />;
  }
  // A guest with access and no banner gets nothing here.
  return !isGuestMode && access.hasAccess ? <SubscriptionCard daysLeft={bannerDaysLeft} /> : null;
}

/**
 * Reports that a free account has reached the warning or the end of its traffic. It renders
 * nothing and must be called on each render of HomeCards.
 */
function useTrafficMilestones(): void {
  const { subscription } = useAuth();
  const { isFreeTier, trafficUsedRatio, trafficRemainingBytes } = useUpsellState().access;
  const isExhausted = subscription?.trafficExhausted === true;
  const isReached = isFreeTier && (isExhausted || subscription?.trafficWarning80 === true);
  // Names the period that the report belongs to; without a reset date, "current" stands in for it.
  const resetText = subscription?.trafficResetAt ?? 'current';
  // The usage numbers are dependencies too, so once a milestone is reached, each change in them
  // calls reportTrafficMilestone again, with the same resetText as long as the period is the same.
  useEffect(() => {
    if (!isReached) return;
    // Not awaited: the cards don't depend on the outcome of the report.
    void reportTrafficMilestone({
      isExhausted,
      resetText,
      usedRatio: trafficUsedRatio,
      remainingBytes: trafficRemainingBytes,
    });
  }, [isReached, isExhausted, resetText, trafficUsedRatio, trafficRemainingBytes]);
}

const styles = StyleSheet.create({
  stack: { gap: 8 },
  guest: { gap: 8 },
  guestTitle: { fontSize: 16, lineHeight: 22, fontWeight: '700', fontFamily: Fonts.bodySemibold },
  save: { marginTop: 4 },
});
