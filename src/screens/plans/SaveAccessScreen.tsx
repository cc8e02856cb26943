/*
 * Shows a subscription offer to an account on free traffic or on a trial, and leads to the
 * checkout, to the list of plans or back. The upsell state tells whether the access is gone (hard)
 * or running out, and that decides the texts, the last button and whether the screen can be left
 * freely. offerAccess reduces the tariffs to one plan with its prices; the state here is just the
 * chosen term. Dismissing, putting off and ordering run through the function from useWayOut, which
 * lifts the block on leaving for that one step. Two more hooks report the view and close the
 * screen after a payment.
 */
import { StackActions, useFocusEffect, useNavigation } from '@react-navigation/native';
import { useCallback, useEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { trackPaywallViewedPushEvent } from '@/api/pushEvents';
import { planOrderLabel } from '@/commerce/planLabels';
import type { SubscriptionAccess } from '@/core/records';
import { writeFlag } from '@/core/flags';
import { paidUntil } from '@/core/subscription';
import { formatBytes, formatDayAndMonth, planPrice } from '@/i18n/formatting';
import { useTranslation } from '@/i18n/useTranslation';
import { useTariffsQuery } from '@/queries/account';
import { useStorePaymentPolicy } from '@/queries/useStorePaymentPolicy';
import { TrafficBar } from '@/screens/shared/TrafficBar';
import { useUpsellState } from '@/session/upsell';
import { useAuth } from '@/session/useAuth';
import { analyticsService } from '@/telemetry/analyticsService';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { CRTopBar } from '@/ui/CRTopBar';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon, type IconName } from '@/ui/SvgIcon';
import { Waiting } from '@/ui/Waiting';
import { OfferPicture } from './OfferPicture';
import { PriceChoice, Savings } from './PriceChoice';
import { milestoneOf, monthlyPrice, nextTrafficReset, offerAccess, remindLater } from './saveAccess';

const SOURCE = 'save_access';

/** Asks whoever is about to lose the access, or has lost it, to subscribe. */
export function SaveAccessScreen() {
  const { t, language } = useTranslation();
  const navigation = useNavigation();
  const trafficResetAt = useAuth().subscription?.trafficResetAt;
  const { access, trialDaysLeft, canSnoozeSaveAccess, urgency } = useUpsellState();
  const { isFreeTier } = access;
  const isHard = urgency === 'hard';
  const context = contextOf(isFreeTier, isHard);

  const { canUseYooKassa } = useStorePaymentPolicy();
  const { data: plans = [], isLoading } = useTariffsQuery(canUseYooKassa);
  // Where this way of paying is not allowed, the list is emptied even if tariffs are at hand. Then
  // there is no plan and no chosen period, and the main button leads to Plans instead of the
  // checkout.
  const { plan, prices } = offerAccess(canUseYooKassa ? plans : []);
  const [termId, setTermId] = useState('year');
  // The wished term may not be on sale: with a month as the only price, 'year' falls back to that
  // first entry. Without prices this is undefined, and the code below must allow for that.
  const chosen = (prices.find(({ period }) => period.id === termId) ?? prices[0])?.period;

  // The storage key of the reminder that brought up this stage, or null. The same key is marked as
  // seen by useWayOut and handed to remindLater, so both must get the same value.
  const milestone = milestoneOf(access, trafficResetAt);
  const leave = useWayOut(isHard, milestone);
  useViewReport(context, access, isHard);
  useEndWithPayment();

  const toPlans = { context, source: SOURCE };
  const dismiss = () =>
    leave(() => {
      analyticsService.trackNow(
        `${eventStem(isFreeTier)}_dismissed`,
        { context, trial_days_left: trialDaysLeft },
        { status: 'dismissed' },
      );
      navigation.goBack();
    });
  // The screen closes after the pause has been stored or has failed to be. A second press in the
  // meantime is ignored by leave.
  const putOff = () =>
    leave(async () => {
      // If the pause can't be stored, the reminder comes too early: better than a screen that can't be left.
      if (milestone) await remindLater(milestone, access).catch(() => undefined);
      navigation.goBack();
    });
  const goOn = () => {
    if (!plan || !chosen) {
      // If the access is gone and nothing can be bought here, Plans takes the place of this
      // screen. Otherwise, for instance while the tariffs are still loading, Plans opens on top;
      // that removes nothing, so it needs no leave().
      if (isHard && !canUseYooKassa) {
        leave(() => navigation.dispatch(StackActions.replace('Plans', toPlans)));
      } else navigation.navigate('Plans', toPlans);
      return;
    }
    leave(() => {
      // In an order planId is the id of the period, such as 'month', while the plan itself is
      // named by rateId. The amount is that of the whole period, not the monthly figure shown in
      // the list.
      const { id: planId, amountRub } = chosen;
      const { devices, rateId, title } = plan;
      analyticsService.trackNow(`${eventStem(isFreeTier)}_cta_tapped`, {
        amount_rub: amountRub,
        rate_id: rateId,
      });
      const label = planOrderLabel(t, language, { title, devices, period: planId });
      const order = { planId, amountRub, devices, rateId, label, ...toPlans };
      // Once the access is gone, the checkout replaces this screen: the way back must not end here again.
      if (isHard) navigation.dispatch(StackActions.replace('Checkout', order));
      else navigation.navigate('Checkout', order);
    });
  };

  // The year is priced in full and other periods by the month, while the main button names the
  // whole amount to pay. A choice is selected by object identity, which holds because chosen is
  // taken from the same prices array in the same render. If the reminder can be put off, that
  // button wins over the one for staying on the free plan.
  return (
    <CRScreen
      dock={
        <CRButton
          title={
            chosen ? t('checkout.payAmount', { amount: planPrice(chosen.amountRub) }) : t('common.choosePlan')
          }
          onPress={goOn}
        />
      }
    >
      <CRTopBar title={t('saveAccess.subscriptionTitle')} onBack={dismiss} />
      <View>
        <OfferPicture name="shield-check" />
        <CRTitle heading style={styles.centred}>
          {t('saveAccess.unlimitedHeadline')}
        </CRTitle>
      </View>
      <View style={styles.benefits}>
        <Benefit icon="globe" text={t('saveAccess.benefitLocations')} />
        <Benefit
          icon="devices"
          text={
            plan?.devices && chosen
              ? t('saveAccess.benefitDeviceCount', { count: plan.devices })
              : t('saveAccess.benefitDevices')
          }
        />
      </View>
      {isFreeTier ? (
        <TrafficLeft access={access} isHard={isHard} resetAt={nextTrafficReset(trafficResetAt)} />
      ) : null}
      {plan && chosen ? (
        <View role="radiogroup" aria-label={t('plans.periodSection')} style={styles.options}>
          {prices.map(({ period, saving }) => (
            <PriceChoice
              key={period.id}
              title={planOrderLabel(t, language, { ...plan, period: period.id }) ?? plan.title}
              price={
                period.id === 'year'
                  ? `${planPrice(period.amountRub)} ₽`
                  : planPrice(monthlyPrice(period)) + t('plans.perMonthSuffix')
              }
              note={saving > 0 ? <Savings percent={saving} /> : null}
              isSelected={period === chosen}
              onPress={() => setTermId(period.id)}
            />
          ))}
        </View>
      ) : isLoading ? (
        <Waiting text={t('plans.loading')} />
      ) : null}
      <View style={styles.others}>
        {chosen ? (
          <CRButton
            kind="soft"
            size="md"
            title={t('saveAccess.otherPlans')}
            onPress={() => navigation.navigate('Plans', toPlans)}
          />
        ) : null}
        {canSnoozeSaveAccess ? (
          <CRButton kind="ghost" size="md" title={t('saveAccess.remindLater')} onPress={putOff} />
        ) : isHard ? (
          <CRButton kind="ghost" size="md" title={t('growth.stayFree')} onPress={dismiss} />
        ) : null}
      </View>
    </CRScreen>
  );
}

/**
 * These names go to the analytics and, as a route parameter, to Plans and Checkout. Used-up free
 * traffic gives 'traffic_limit', a trial with two days left 'trial_ending'.
 */
function contextOf(isFreeTier: boolean, isHard: boolean): string {
  if (isFreeTier) return isHard ? 'traffic_limit' : 'traffic_milestone';
  return isHard ? 'trial_expired' : 'trial_ending';
}

/**
 * Depends on the tier alone, so a trial that is still running reports under the same stem as one
 * that has ended; the context sent with a dismissal tells them apart.
 */
const eventStem = (isFreeTier: boolean) => (isFreeTier ? 'traffic_paywall' : 'trial_expired_paywall');

/** While the access is gone, only the screen's own buttons lead out: each runs its step through the result, once. */
function useWayOut(isHard: boolean, milestone: string | null): (step: () => unknown) => void {
  const navigation = useNavigation();
  // A ref, not state: the beforeRemove listener must see the new value within the same call that
  // navigates, before any new render.
  const isLeaving = useRef(false);
  useFocusEffect(
    useCallback(() => {
      // The screen stays mounted beneath a checkout opened on top of it. Without this reset on
      // return, the buttons that use leave would do nothing and the block would stay lifted.
      isLeaving.current = false;
    }, []),
  );
  useFocusEffect(
    useCallback(() => {
      // Who has seen the screen isn't reminded of the same again.
      if (milestone) writeFlag(milestone, true).catch(() => undefined);
    }, [milestone]),
  );
  useFocusEffect(
    useCallback(() => {
      // The listener lives while the screen has the focus and the access is gone; returning its
      // unsubscribe function removes it on blur or as soon as the access is back.
      if (!isHard) return;
      return navigation.addListener('beforeRemove', (event) => {
        if (!isLeaving.current) event.preventDefault();
      });
    }, [isHard, navigation]),
  );
  // Turns off the swipe back along with the block, and on again once the access returns.
  useEffect(() => navigation.setOptions({ gestureEnabled: !isHard }), [isHard, navigation]);

  return (step) => {
    if (isLeaving.current) return;
    // Set before the step runs, because going back or replacing the screen fires beforeRemove at
    // once and would be refused otherwise. The step isn't awaited, so an asynchronous one must
    // handle its own failure.
    isLeaving.current = true;
    void step();
  };
}

/** Whoever has paid from here doesn't meet the screen again on the way back. */
function useEndWithPayment(): void {
  const navigation = useNavigation();
  const { subscription, initialSubscriptionSyncPending: isSyncing } = useAuth();
  const hasPaid = paidUntil(subscription) > 0;
  // Becomes true once a fully read account has been seen without a paid plan. Only a change from
  // there to paid counts as a payment; an account that turns out to be paid at its first reading
  // leaves the screen open.
  const wasUnpaid = useRef(false);
  useFocusEffect(
    useCallback(() => {
      // As a focus effect this waits while Plans or Checkout lies on top: a payment made there
      // closes this screen when the user comes back to it, not under the page in use.
      if (hasPaid && wasUnpaid.current) navigation.goBack();
      // Until the account is read, an old plan or a placeholder may stand there.
      else if (!isSyncing) wasUnpaid.current = !hasPaid;
    }, [hasPaid, isSyncing, navigation]),
  );
}

function useViewReport(context: string, access: SubscriptionAccess, hard: boolean): void {
  // The effect depends on these single values, not on the access object, so a new object with
  // equal contents sends nothing. A changed value, such as the traffic used, reports the view
  // again; returning from another screen alone doesn't.
  const { daysLeft, trafficUsedRatio, trafficRemainingBytes } = access;
  useEffect(() => {
    analyticsService.trackNow('save_access_viewed', {
      context,
      trial_days_left: daysLeft,
      traffic_used_ratio: trafficUsedRatio,
      traffic_remaining_bytes: trafficRemainingBytes,
      hard,
    });
    void trackPaywallViewedPushEvent(context);
  }, [context, daysLeft, trafficUsedRatio, trafficRemainingBytes, hard]);
}

function Benefit({ icon, text }: { icon: IconName; text: string }) {
  const { accentInk } = useRedesignTokens();
  return (
    <View style={styles.benefit}>
      <SvgIcon name={icon} size={18} color={accentInk} />
      <CRText tone="primary" style={styles.benefitText}>
        {text}
      </CRText>
    </View>
  );
}

function TrafficLeft({
  access,
  isHard,
  resetAt,
}: {
  access: SubscriptionAccess;
  isHard: boolean;
  resetAt: Date;
}) {
  const { t } = useTranslation();
  const { accent, danger } = useRedesignTokens();
  // Both texts below are given this date, so it is formatted whether or not the traffic is used
  // up.
  const date = formatDayAndMonth(resetAt);
  return (
    <CRCard padding={14} style={styles.traffic}>
      <View style={styles.trafficHead}>
        <CRText tone="primary" strong>
          {t('home.freeTrafficTitle')}
        </CRText>
        <CRText tone={isHard ? 'danger' : 'primary'} strong>
          {formatBytes(access.trafficRemainingBytes, 1)}
        </CRText>
      </View>
      <TrafficBar usedRatio={access.trafficUsedRatio} color={isHard ? danger : accent} />
      <CRText style={styles.small}>
        {t(isHard ? 'saveAccess.freeExpiredBody' : 'saveAccess.quotaReset', { date })}
      </CRText>
    </CRCard>
  );
}

/**
 * React Native doesn't shrink flex items by default; flexShrink on benefitText lets a long line
 * wrap beside its icon instead of running out of the row.
 */
const styles = StyleSheet.create({
  centred: { textAlign: 'center' },
  benefits: { alignSelf: 'center', maxWidth: '100%', gap: 8 },
  benefit: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  benefitText: { flexShrink: 1 },
  options: { gap: 8 },
  others: { gap: 8 },
  traffic: { gap: 10 },
  trafficHead: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', gap: 8 },
  small: { fontSize: 13, lineHeight: 18 },
});
