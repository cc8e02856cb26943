/*
 * Shows a single growth offer and leads from it to the checkout, to the list of plans or back. The
 * offer is looked up by the id in the route among the queried offers, and its end drives a
 * countdown that takes the offer away when it reaches zero. An offer that turns out to be missing
 * sends the user on to the plans, while one that has ended stays as a card with a button to them.
 * Leaving may be held back for some seconds, so the ways forward first call allowLeaving and then
 * replace this screen.
 */
import { StackActions, useNavigation, useRoute } from '@react-navigation/native';
import type { RouteProp } from '@react-navigation/native';
import { useEffect, useEffectEvent, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import type { GrowthOfferItem } from '@/api/commerceRecords';
import { trackPaywallViewedPushEvent } from '@/api/pushEvents';
import { orderPrice } from '@/i18n/formatting';
import type { TextKey } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import type { RouteParams } from '@/navigation/routes';
import { useGrowthOffersQuery } from '@/queries/account';
import { purchaseOrigin } from '@/screens/shared/purchaseOrigin';
import { formatOfferCountdown } from '@/screens/shared/useFirstMonthOffer';
import { useUpsellState } from '@/session/upsell';
import { termOf } from '@/commerce/planLabels';
import { analyticsService } from '@/telemetry/analyticsService';
import { parseValidDate } from '@/tools/dates';
import { useTimeLeft } from '@/tools/useTimeLeft';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRChip } from '@/ui/CRChip';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { CRTopBar } from '@/ui/CRTopBar';
import { triggerHaptic } from '@/ui/haptics';
import { SecureBadge } from '@/ui/SecureBadge';
import { Shimmer } from '@/ui/Shimmer';
import { GrowthOfferCard } from './GrowthOfferCard';
import { offerCopy } from './offerCopy';
import { OfferPicture } from './OfferPicture';
import { useOfferExit } from './useOfferExit';

/** One offer, chosen by why the user came. */
export function GrowthOfferScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { params } = useRoute<RouteProp<RouteParams, 'GrowthOffer'>>();
  // An empty id falls back to the annual offer just as a missing one does, which ?? would not do.
  const offerId = params?.offerId || 'annual';
  const { context, source } = purchaseOrigin(params, 'growth_offer');
  // A missing or unreadable delay becomes NaN, and that becomes 0: no waiting. The text "5" gives
  // 5.
  const closeDelay = Number(params?.closeDelaySeconds) || 0;
  const { canClose, allowLeaving } = useOfferExit(closeDelay);
  const { isFreeTier } = useUpsellState().access;

  const { data, isFetching } = useGrowthOffersQuery();
  const offer = data?.offers.find(({ id }) => id === offerId);
  // Looked up apart from the chosen offer, because an add-on is shown together with the annual
  // offer as the alternative.
  const annual = data?.offers.find(({ id }) => id === 'annual');
  // An offer whose end can't be read doesn't end.
  const end = parseValidDate(offer?.expiresAt)?.getTime() ?? null;
  const remainingMs = useTimeLeft(end);
  // The check for null keeps an offer without an end alive, whatever time the hook gives for it.
  const hasEnded = end !== null && remainingMs === 0;
  // The stored offers may be outdated: only a fresh answer tells that this one is missing or has ended.
  const isLoading = isFetching && (!offer || hasEnded);
  // False until the offer is found, so the picture may change when an add-on arrives. The words
  // depend on the id and the context alone and stand from the start.
  const isAddon = offer?.kind === 'traffic_addon';
  const copy = offerCopy(offerId, context);

  // The permission has to come before the navigation, which could otherwise be held back by the
  // closing delay. Replacing takes the offer off the stack, so going back from the plans doesn't
  // return to it.
  const choosePlan = () => {
    allowLeaving();
    navigation.dispatch(StackActions.replace('Plans', { context, source }));
  };
  useOfferViewed(offer, { context, source, isDelayed: closeDelay > 0 });
  // Due only when nothing is being fetched and the offer is still not there, which includes a
  // request that failed without stored offers. An offer that was found but has ended doesn't
  // count.
  useFallback(!offer && !isLoading, () => {
    analyticsService.trackNow('growth_offer_fallback_plans', { offer_id: offerId, context });
    choosePlan();
  });

  // A ref and not a state: a second press can arrive before the next render, and it would still
  // see the old state. It is never reset, since this screen is replaced right after.
  const isUsed = useRef(false);
  // Takes the offer as an argument because the annual one can be bought from the add-on's screen
  // too. The id it reports is then "annual", not the id the screen was opened with.
  const openCheckout = (chosen: GrowthOfferItem) => {
    if (isUsed.current) return;
    isUsed.current = true;
    const { id, periodId, amountRub, devices, rateId } = chosen;
    triggerHaptic('selection');
    analyticsService.trackNow('growth_offer_cta_tapped', { offer_id: id, context, amount_rub: amountRub });
    allowLeaving();
    // Without a key the label stays undefined. For a year with five devices it becomes "Annual
    // Premium · 5 devices".
    const label = labelOf(chosen);
    navigation.dispatch(
      StackActions.replace('Checkout', {
        planId: periodId,
        amountRub,
        devices,
        rateId,
        offerId: id,
        label: label && t(label, { n: devices }),
        context,
        source,
      }),
    );
  };
  // Needs no permission to leave: the top bar and the lower button offer it only once canClose is
  // true.
  const closeOffer = () => {
    const about = { offer_id: offerId, context, source };
    analyticsService.trackNow('growth_offer_dismissed', about, { status: 'dismissed' });
    navigation.goBack();
  };

  // Loading is asked before the end. While a stored offer that has ended is being refreshed, the
  // user sees the placeholder and no countdown, instead of an "expired" that the fresh answer
  // might take back.
  return (
    <CRScreen contentStyle={styles.page}>
      <CRTopBar onBack={canClose ? closeOffer : undefined} />
      <View style={styles.hero}>
        <OfferPicture name={isAddon ? 'activity' : 'zap'} />
        <CREyebrow style={styles.centred}>{t(copy.eyebrow)}</CREyebrow>
        <CRTitle heading style={styles.centred}>
          {t(copy.title)}
        </CRTitle>
        <CRText style={styles.centred}>{t(copy.body)}</CRText>
        {end === null || isLoading ? null : (
          <CRChip tone={hasEnded ? 'danger' : 'warn'} style={styles.countdown}>
            {hasEnded
              ? t('growth.expired')
              : t('growth.expiresIn', { time: formatOfferCountdown(remainingMs) })}
          </CRChip>
        )}
      </View>
      {isLoading ? (
        <LoadingOffer />
      ) : offer && !hasEnded ? (
        <GrowthOfferCard offer={offer} onPress={() => openCheckout(offer)} />
      ) : (
        <CRCard style={styles.card}>
          <CRText>{t('growth.offerUnavailable')}</CRText>
          <CRButton size="md" title={t('common.choosePlan')} onPress={choosePlan} />
        </CRCard>
      )}
      {isAddon && annual ? (
        <CRCard padding={14} style={styles.card}>
          <CRText tone="primary" strong>
            {t('growth.orUnlimited')}
          </CRText>
          <CRText>
            {t('growth.unlimitedPrice', {
              amount: orderPrice(annual.perMonthRub ?? Math.round(annual.amountRub / 12)),
            })}
          </CRText>
          <CRButton
            kind="ghost"
            size="md"
            title={t('growth.chooseUnlimited')}
            onPress={() => openCheckout(annual)}
          />
        </CRCard>
      ) : null}
      {offer && !hasEnded ? (
        <View style={styles.badge}>
          <SecureBadge />
        </View>
      ) : null}
      {canClose ? (
        <CRButton
          kind="ghost"
          size="md"
          title={t(isFreeTier ? 'growth.stayFree' : 'common.close')}
          onPress={closeOffer}
        />
      ) : (
        <CRText style={styles.centred}>{t('growth.closeSoon')}</CRText>
      )}
    </CRScreen>
  );
}

/** The key of the order's name; undefined where the checkout finds one by itself. */
function labelOf({ kind, periodId }: GrowthOfferItem): TextKey | undefined {
  // The kind goes before the term, so an add-on can't get the name of a yearly plan, whatever
  // period it carries.
  if (kind === 'traffic_addon') return 'growth.addonTitle';
  return termOf(periodId) === 'year' ? 'growth.yearForDevices' : undefined;
}

/**
 * One accessible element with a label, so a screen reader announces the loading rather than
 * nothing but grey blocks.
 */
function LoadingOffer() {
  const { t } = useTranslation();
  return (
    <View accessible aria-label={t('common.loading')}>
      <CRCard style={styles.card}>
        <Shimmer width="55%" height={18} />
        <Shimmer width="40%" height={40} />
        <Shimmer height={56} borderRadius={16} />
      </CRCard>
    </View>
  );
}

/**
 * Reports that an offer was seen, once it is there, and again only if another offer or another
 * price takes its place.
 */
function useOfferViewed(
  offer: GrowthOfferItem | undefined,
  { context, source, isDelayed }: { context: string; source: string; isDelayed: boolean },
): void {
  // An effect event reads the latest context, source and delay without making them reasons to
  // report again.
  const report = useEffectEvent(() => {
    if (!offer) return;
    analyticsService.trackNow('growth_offer_viewed', {
      offer_id: offer.id,
      context,
      source,
      amount_rub: offer.amountRub,
      discount_percent: offer.discountPercent,
      ...(isDelayed && { experiment_variant: 'treatment' }),
    });
    void trackPaywallViewedPushEvent(context, { offer_id: offer.id });
  });
  // The id and the price are compared, not the object: a refetch that brings an equal offer in a
  // new object adds no second view, while a price that falls from 1188 to 990 does.
  useEffect(() => report(), [offer?.id, offer?.amountRub]);
}

/** Leads on when there is no offer to show, once for each opening of the screen. */
function useFallback(isDue: boolean, fallBack: () => void): void {
  // A refetch can make isDue false and then true again, and without this ref the fallback would
  // run a second time.
  const isTaken = useRef(false);
  // The caller passes a new function with each render. As an effect event the latest one is
  // called, and the effect still depends on isDue alone.
  const take = useEffectEvent(fallBack);
  useEffect(() => {
    if (!isDue || isTaken.current) return;
    isTaken.current = true;
    take();
  }, [isDue]);
}

const styles = StyleSheet.create({
  page: { gap: 12 },
  hero: { gap: 4, marginBottom: 4 },
  centred: { textAlign: 'center' },
  countdown: { alignSelf: 'center', marginTop: 6 },
  card: { gap: 10 },
  badge: { alignItems: 'center' },
});
