/*
 * Shows the receipt of a finished payment and makes the rest of the application notice the
 * purchase. On mount, usePurchaseRefresh marks the payment as seen, refreshes the session and then
 * asks for offers, while the subscription and the prices are marked as outdated. The receipt
 * itself is described from the route's params, so it doesn't wait for any of this. An annual offer
 * appears once it is loaded, and useEntrance fades the parts in.
 */
import { useNavigation, useRoute, type RouteProp } from '@react-navigation/native';
import { useEffect, useEffectEvent } from 'react';
import { Animated, StyleSheet, View } from 'react-native';
import { paymentIsSeen } from '@/commerce/paymentStatus';
import { orderPrice } from '@/i18n/formatting';
import { useTranslation } from '@/i18n/useTranslation';
import type { RouteParams } from '@/navigation/routes';
import { appearance } from '@/platform/appearance';
import { useGrowthOffersQuery } from '@/queries/account';
import { queryClient, SUBSCRIPTION_QUERY_KEY, TARIFFS_QUERY_KEY } from '@/queries/queryClient';
import { useCloseForNextAccount, useStartOver } from '@/screens/shared/startOver';
import { useAuth } from '@/session/useAuth';
import { analyticsService } from '@/telemetry/analyticsService';
import { fade, useAnimatedValue } from '@/ui/animation';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { triggerHaptic } from '@/ui/haptics';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { Fonts } from '@/ui/tokens';
import { describePurchase } from './paidPurchase';

/** What has been bought, and the way back to where the new access can be used. */
export function PaySuccessScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { params } = useRoute<RouteProp<RouteParams, 'PaySuccess'>>();
  const { good, goodWash, line } = useRedesignTokens();
  const purchase = describePurchase(params, t);
  const offers = usePurchaseRefresh(purchase.isMonth);
  const entrance = useEntrance();
  const finish = useStartOver();
  useCloseForNextAccount();

  // The screens that a block of this device leaves are fewer.
  const { routeNames } = navigation.getState()!;
  // Without that route the button would lead nowhere, so no offer is shown. While offers load, or
  // when none has this id, the value is falsy as well and the card is left out.
  const upgrade = routeNames.includes('GrowthOffer') && offers?.find(({ id }) => id === 'upgrade_year');
  // The event names the offer that was just bought, or an empty text if there was none; the new
  // offer's id goes into the route instead.
  const openUpgrade = (offerId: string, amount_rub: number) => {
    analyticsService.trackNow('monthly_upgrade_cta_tapped', {
      source_offer_id: params?.offerId ?? '',
      amount_rub,
    });
    navigation.navigate('GrowthOffer', { offerId, context: 'pay_success_upgrade', source: 'pay_success' });
  };

  // The divider starts with the second row, so the card has no line at its top. The savings come
  // from loose metadata: 1798 is shown as a price, while a missing or unreadable value becomes 0.
  return (
    <CRScreen contentStyle={styles.page} dock={<CRButton title={t('common.done')} onPress={finish} />}>
      <View style={styles.middle}>
        <Animated.View style={[styles.mark, { backgroundColor: goodWash }, entrance.mark]}>
          <SvgIcon name="check" size={44} color={good} />
        </Animated.View>
        <Animated.View style={[styles.details, entrance.details]}>
          <CREyebrow style={[styles.centred, { color: good }]}>
            {t(purchase.isAddon ? 'growth.addonActivated' : 'paySuccess.subscriptionActive')}
          </CREyebrow>
          <CRTitle size="lg" heading style={styles.centred}>
            {t('paySuccess.paymentSuccess')}
          </CRTitle>
          <CRCard padding={0} style={styles.card}>
            {(
              [
                ['paySuccess.plan', purchase.plan],
                ['paySuccess.paid', t('paySuccess.paidLine', purchase)],
                ['paySuccess.method', purchase.method],
              ] as const
            ).map(([key, value], index) => (
              <View key={key} style={[styles.row, index > 0 && styles.divided, { borderTopColor: line }]}>
                <CRText>{t(key)}</CRText>
                <CRText tone="primary" strong numberOfLines={2} style={styles.value}>
                  {value}
                </CRText>
              </View>
            ))}
          </CRCard>
          {upgrade ? (
            <CRCard accent style={styles.upgrade}>
              <CRText tone="primary" style={styles.upgradeTitle}>
                {t('growth.upgradeTitle')}
              </CRText>
              <CRText>
                {t('growth.upgradeSuccessBody', {
                  amount: orderPrice(upgrade.amountRub),
                  savings: orderPrice(Number(upgrade.metadata.savings_rub) || 0),
                })}
              </CRText>
              <CRButton
                kind="ghost"
                size="md"
                title={t('growth.upgradeNow')}
                onPress={() => openUpgrade(upgrade.id, upgrade.amountRub)}
              />
            </CRCard>
          ) : null}
        </Animated.View>
      </View>
    </CRScreen>
  );
}

/** Makes the purchase take effect in the whole application; the result are the offers that follow from it. */
function usePurchaseRefresh(isMonth: boolean) {
  const { refreshSessionAfterPurchase } = useAuth();
  const { data, refetch } = useGrowthOffersQuery(isMonth);
  // An effect event sees the current functions without being a dependency, so the effect below can
  // run once and still not call an outdated refresh. The offers are asked for again only after the
  // session refresh has succeeded, since they follow from the new subscription.
  const start = useEffectEvent(() => {
    triggerHaptic('success');
    void paymentIsSeen();
    // What can't be read now is read when a screen asks for it; the purchase stands.
    refreshSessionAfterPurchase()
      .then(() => refetch())
      .catch(() => undefined);
    // Doesn't wait for the session refresh above. Each key has its own catch, so a failure of one
    // neither stops the other nor surfaces as an unhandled rejection.
    for (const queryKey of [SUBSCRIPTION_QUERY_KEY, TARIFFS_QUERY_KEY]) {
      void queryClient.invalidateQueries({ queryKey }).catch(() => undefined);
    }
  });
  // One run per mount: a session that is read anew redraws the receipt but doesn't repeat the
  // haptic or the refresh.
  useEffect(() => start(), []);
  return data?.offers;
}

/** First the mark, then what was bought; all at once for those who want less motion. */
function useEntrance() {
  const mark = useAnimatedValue(0);
  const details = useAnimatedValue(0);
  useEffect(() => {
    // The motion setting is answered later, when the screen may already be closed; the flag then
    // keeps the animation from starting after the cleanup has stopped it.
    let isOpen = true;
    const animation = Animated.sequence([fade(mark, 1, 320), fade(details, 1, 240)]);
    const begin = (reduced: boolean) => {
      if (!isOpen) return;
      // For less motion both values jump to their end. They start at 0, which is invisible, so
      // leaving this out would hide the whole receipt.
      if (!reduced) return animation.start();
      mark.setValue(1);
      details.setValue(1);
    };
    // A setting that can't be read is treated as a wish for less motion, so the content still
    // appears.
    appearance.reduceMotion().then(begin, () => begin(true));
    return () => {
      isOpen = false;
      animation.stop();
    };
  }, [mark, details]);
  // Maps progress from 0 to 1 onto a range: halfway, the mark is at a scale of 0.91 and the
  // details are 5 points below their place.
  const between = (value: Animated.Value, from: number, to: number) =>
    value.interpolate({ inputRange: [0, 1], outputRange: [from, to] });
  return {
    mark: { opacity: mark, transform: [{ scale: between(mark, 0.82, 1) }] },
    details: { opacity: details, transform: [{ translateY: between(details, 10, 0) }] },
  };
}

/**
 * The rows wrap, so a long value goes below its name instead of being cut short beside it.
 */
const styles = StyleSheet.create({
  page: { flexGrow: 1 },
  middle: { flexGrow: 1, justifyContent: 'center', gap: 20, paddingVertical: 12 },
  mark: {
    width: 84,
    height: 84,
    borderRadius: 42,
    alignSelf: 'center',
    alignItems: 'center',
    justifyContent: 'center',
  },
  details: { gap: 8 },
  centred: { textAlign: 'center' },
  card: { marginTop: 16 },
  row: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'space-between',
    columnGap: 16,
    marginHorizontal: 16,
    paddingVertical: 14,
  },
  divided: { borderTopWidth: StyleSheet.hairlineWidth },
  value: { flexShrink: 1, textAlign: 'right' },
  upgrade: { marginTop: 8, gap: 8 },
  upgradeTitle: { fontSize: 16, lineHeight: 22, fontWeight: '700', fontFamily: Fonts.bodySemibold },
});
