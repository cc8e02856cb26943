/*
 * Lets the user pick a term and a plan and hands the result to the checkout. State holds only the
 * wishes, a term and a rate id; choosePlan turns them, together with the plans, the current plan
 * and the discount, into the rows, the selection and a possible renewal at each render. The list
 * and the summary both draw from that one choice, so they agree, and the checkout receives the
 * same amount. The summary stands in the dock or, where it would take too much room, below the
 * plans.
 */
import { useNavigation, useNavigationState, useRoute } from '@react-navigation/native';
import type { RouteProp } from '@react-navigation/native';
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { trackPaywallViewedPushEvent } from '@/api/pushEvents';
import type { CurrentPaidPlan } from '@/api/commerceRecords';
import { localizedPlanTitle, planOrderLabel, planPeriodName } from '@/commerce/planLabels';
import type { TextKey } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import type { RouteParams } from '@/navigation/routes';
import { useWindowMetrics } from '@/platform/appearance';
import { Pressable } from '@/platform/pressable';
import { useCurrentPaidPlan, useTariffsQuery } from '@/queries/account';
import { newCheckoutSessionId, purchaseOrigin } from '@/screens/shared/purchaseOrigin';
import { formatOfferCountdown, useFirstMonthOffer } from '@/screens/shared/useFirstMonthOffer';
import { analyticsService } from '@/telemetry/analyticsService';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTopBar } from '@/ui/CRTopBar';
import { triggerHaptic } from '@/ui/haptics';
import { LoadFailure } from '@/ui/LoadFailure';
import { SegmentedControl } from '@/ui/SegmentedControl';
import { useLargeText } from '@/ui/textScaling';
import { Waiting } from '@/ui/Waiting';
import { choosePlan, termFrom, type PlanChoice, type PlanRow, type Term, type Wish } from './planChoice';
import { PlanOption } from './PlanOption';
import { PlanSummary } from './PlanSummary';

/**
 * The Record type makes the compiler ask for a name here when Term gains a value.
 */
const SHORT_NAMES: Record<Term, TextKey> = {
  month: 'plans.periodMonthShort',
  '3m': 'plans.period3m',
  year: 'plans.periodYearShort',
};

/** Where a user chooses a term and a number of devices, and sees what is due. */
export function PlansScreen() {
  const { t, language } = useTranslation();
  const navigation = useNavigation();
  const { params } = useRoute<RouteProp<RouteParams, 'Plans'>>();
  const { context, source } = purchaseOrigin(params);
  // The defaults stand in until the answers come. Without a choice the page shows the waiting text
  // or the failure instead of the plans.
  const { data: plans = [], isFetching, refetch } = useTariffsQuery();
  const { data: current = null } = useCurrentPaidPlan();
  const discount = useFirstMonthOffer('plans');
  // The route's period counts only at the opening. After that the term belongs to the user.
  const [term, setTerm] = useState(() => termFrom(params?.period));
  // Undefined until a plan is pressed or a renewal accepted; until then choosePlan makes the
  // selection by itself.
  const [rateId, setRateId] = useState<number>();
  const summaryPlace = useSummaryPlace();
  const large = useLargeText();

  // Worked out anew instead of being stored, so a fresh price list or the end of the discount
  // reaches the screen without any state to keep in step.
  const wish: Wish = { plans, minDevices: params?.minDevices, current, discount, term, rateId };
  const choice = choosePlan(wish);
  // Falls back to the plan's own title where there is no localized one.
  const titleOf = ({ plan }: PlanRow) => localizedPlanTitle(t, language, plan) ?? plan.title;
  usePlansViewed({ context, source }, choice, choice ? titleOf(choice.selected) : '');

  const chooseTerm = (next: Term) => {
    // The new term reaches the state only with the next render, so the choice is worked out ahead
    // here to report the price that belongs to it.
    const selected = choosePlan({ ...wish, term: next })?.selected;
    analyticsService.trackNow('plan_period_selected', {
      context,
      source,
      period: next,
      amount_rub: selected?.quote.amountRub,
      devices: selected?.plan.devices,
    });
    triggerHaptic('selection');
    setTerm(next);
  };
  // Keeps the rate id and not the row, so the selection can be found again in a new list or under
  // another term.
  const chooseRow = (row: PlanRow) => {
    const { devices, rateId: rate_id } = row.plan;
    analyticsService.trackNow('plan_devices_selected', { devices, rate_id, plan_title: titleOf(row) });
    triggerHaptic('selection');
    setRateId(rate_id);
  };
  const goOn = ({ selected, term: planId, renewal }: PlanChoice) => {
    // With a renewal on offer the press changes the selection and stays here. Someone with Family
    // for a month who picks Solo is taken back to Family, and the next press goes on to the
    // checkout.
    if (renewal) {
      setRateId(renewal.rateId);
      setTerm(renewal.term);
      return;
    }
    const { plan, amount, offer } = selected;
    const title = titleOf(selected);
    // Made once per press and given to both the event and the checkout, so that the two can be
    // matched.
    const checkoutSessionId = newCheckoutSessionId();
    // The row tells whether the discount applies to it, the discount gives the id. A yearly row
    // therefore gets no id even while the first-month offer is running.
    const offerId = offer && discount?.offer.offerId;
    analyticsService.trackNow(
      'plan_selected',
      {
        context,
        source,
        checkout_session_id: checkoutSessionId,
        plan_id: planId,
        devices: plan.devices,
        amount_rub: amount,
        rate_id: plan.rateId,
        plan_title: title,
        offer_id: offerId,
      },
      { status: 'success' },
    );
    // The amount is the one shown in the summary. With a discount on Family it is 200, and
    // nextAmountRub carries the 399 that follows; without one the spread adds neither key.
    navigation.navigate('Checkout', {
      planId,
      devices: plan.devices,
      amountRub: amount,
      rateId: plan.rateId,
      label: planOrderLabel(t, language, { title, devices: plan.devices, period: planId }),
      context,
      source,
      checkoutSessionId,
      ...(offerId && { offerId, nextAmountRub: offer.oldAmountRub }),
    });
  };

  // Built in one place and drawn in one of two, so the dock and the inline form can't differ.
  const summary = choice ? (
    <PlanSummary
      title={`${titleOf(choice.selected)} · ${planPeriodName(t, choice.term)}`}
      amount={choice.selected.amount}
      laterAmount={choice.selected.offer?.oldAmountRub}
      action={t(choice.renewal ? 'plans.renewCurrent' : 'common.continue')}
      onPress={() => goOn(choice)}
    />
  ) : null;

  // A plan is marked as selected by identity, so choosePlan has to return one of its own rows as
  // the selection; an equal copy would leave every radio unchecked.
  return (
    <CRScreen dock={summaryPlace.isInline ? null : summary} onDockLayout={summaryPlace.onDockLayout}>
      <CRTopBar title={t('plans.comparisonTitle')} onBack={() => navigation.goBack()} />
      {current ? <CurrentPlan plan={current} /> : null}
      {choice ? (
        <>
          <View style={styles.section}>
            <CREyebrow>{t('plans.periodSection')}</CREyebrow>
            <SegmentedControl
              size="lg"
              label={t('plans.periodSection')}
              options={choice.terms.map((value) => ({
                value,
                label: t(large && value === '3m' ? 'plans.period3mShort' : SHORT_NAMES[value]),
                name: planPeriodName(t, value),
              }))}
              value={choice.term}
              onChange={chooseTerm}
            />
          </View>
          <View style={styles.section}>
            <CREyebrow>{t('plans.devicesSection')}</CREyebrow>
            <View role="radiogroup" aria-label={t('plans.devicesSection')} style={styles.options}>
              {choice.rows.map((row) => (
                <PlanOption
                  key={row.plan.rateId}
                  row={row}
                  title={titleOf(row)}
                  isSelected={row === choice.selected}
                  onPress={() => chooseRow(row)}
                />
              ))}
            </View>
          </View>
          <View style={styles.notes}>
            {discount && choice.rows.some(({ offer }) => offer) ? (
              <CRText tone="accent" strong style={styles.timer}>
                {t('plans.firstMonthTimer', { time: formatOfferCountdown(discount.remainingMs) })}
              </CRText>
            ) : null}
            {choice.rows.some(({ savings }) => savings > 0) ? (
              <CRText style={styles.note}>{t('plans.savingsBasis')}</CRText>
            ) : null}
            <CRText style={styles.note}>{t('plans.extraSlotsLater')}</CRText>
            <TrustLink />
          </View>
          {summaryPlace.isInline ? summary : null}
        </>
      ) : (
        <NoPlans isLoading={isFetching} onRetry={() => void refetch()} />
      )}
    </CRScreen>
  );
}

function CurrentPlan({ plan }: { plan: CurrentPaidPlan }) {
  const { t, language } = useTranslation();
  const name = localizedPlanTitle(t, language, plan) ?? plan.title;
  // A term without a name gives "Current plan · Family · ", which is then cut to "Current plan ·
  // Family".
  const text = t('plans.currentPlan', { name, period: planPeriodName(t, plan.period) ?? '' });
  // Where the term has no name, the text would end in a separator.
  return <CRText style={styles.current}>{text.replace(/[\s·]+$/, '')}</CRText>;
}

function TrustLink() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  // While this device has no slot, its stack of screens lacks that page.
  const isThere = useNavigationState((state) => state.routeNames.includes('Trust'));
  // Stands after the hooks, which have to run in the same order at each render.
  if (!isThere) return null;
  return (
    <Pressable
      role="link"
      hitSlop={8}
      onPress={() => navigation.navigate('Trust')}
      style={({ pressed }) => [styles.link, pressed && styles.pressed]}
    >
      <CRText tone="accent" strong>
        {t('plans.securityPrivacyLink')}
      </CRText>
    </Pressable>
  );
}

function NoPlans({ isLoading, onRetry }: { isLoading: boolean; onRetry: () => void }) {
  const { t } = useTranslation();
  // Fetching again after a failure counts as loading too, so Retry brings the waiting text back.
  if (isLoading) return <Waiting text={t('plans.loading')} />;
  return <LoadFailure text={t('plans.unavailableBody')} onRetry={onRetry} />;
}

/**
 * In a window 800 high the dock may take up to 320; anything taller moves the summary into the
 * page.
 */
const DOCK_SHARE = 0.4;

/** With large text the summary would cover the plans: then it stands at their end, until the window changes. */
function useSummaryPlace() {
  const { height, fontScale } = useWindowMetrics();
  // Height and font scale joined into one text, so that a change of either makes a different
  // window.
  const window = `${height} ${fontScale}`;
  const [tooSmall, setTooSmall] = useState('');
  // The window that proved too small is remembered, not a plain yes or no. Once inline, the dock
  // has no height left to measure, and a decision based on the current height would swing back and
  // forth. After a turn of the device the texts differ, and the dock is tried and measured again.
  return {
    isInline: tooSmall === window,
    onDockLayout: (dockHeight: number) => {
      if (dockHeight > height * DOCK_SHARE) setTooSmall(window);
    },
  };
}

function usePlansViewed(
  { context, source }: { context: string; source: string },
  choice: PlanChoice | null,
  planTitle: string,
): void {
  // Plain values are taken out of the choice because it is worked out at each render. With the
  // object as a dependency, each tick of the discount's countdown could count as another view.
  const period = choice?.term;
  // The regular price, not the discounted one, so a discount that arrives or runs out while the
  // user is here doesn't report a second view.
  const amount = choice?.selected.quote.amountRub;
  const { devices, rateId } = choice?.selected.plan ?? {};
  useEffect(() => {
    // Without a choice there is no plan to report. The effect runs again as soon as one appears.
    if (rateId === undefined) return;
    analyticsService.trackNow('plans_viewed', {
      context,
      source,
      devices,
      period,
      amount_rub: amount,
      rate_id: rateId,
      plan_title: planTitle,
    });
  }, [context, source, devices, period, amount, rateId, planTitle]);
  // Kept apart from the effect above, so that choosing another plan doesn't send this event again.
  // It doesn't wait for the plans to load.
  useEffect(() => {
    void trackPaywallViewedPushEvent(source);
  }, [source]);
}

/**
 * Digits of equal width keep the countdown from shifting with each second.
 */
const styles = StyleSheet.create({
  section: { gap: 8 },
  current: { textAlign: 'center' },
  options: { gap: 8 },
  notes: { gap: 6 },
  timer: { fontVariant: ['tabular-nums'] },
  note: { fontSize: 13, lineHeight: 18 },
  link: { alignSelf: 'flex-start', minHeight: 32, justifyContent: 'center' },
  pressed: { opacity: 0.7 },
});
