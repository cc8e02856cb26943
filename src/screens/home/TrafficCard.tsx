/*
 * Shows how much free traffic is left, with a bar and one line of action text that leads to a
 * purchase screen. The figures come from the access record, while the exhausted and warning flags
 * and the reset date come from the subscription. A first-month offer takes precedence over the
 * exhausted state in both the action text and the destination. A press is recorded in analytics
 * before navigation. The skeleton reuses the card's styles to hold its place while loading.
 */
import { useNavigation } from '@react-navigation/native';
import { StyleSheet, View } from 'react-native';
import type { GrowthOfferRouteParams, PlansRouteParams } from '@/navigation/routes';
import type { Subscription, SubscriptionAccess } from '@/core/records';
import { formatBytes, formatDayAndMonth } from '@/i18n/formatting';
import { isRTL } from '@/i18n/languages';
import { useTranslation } from '@/i18n/useTranslation';
import { useWindowMetrics } from '@/platform/appearance';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/platform/text';
import { TrafficBar } from '@/screens/shared/TrafficBar';
import { analyticsService } from '@/telemetry/analyticsService';
import { CRCard } from '@/ui/CRCard';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { Shimmer } from '@/ui/Shimmer';
import { SvgIcon } from '@/ui/SvgIcon';
import { useLargeText } from '@/ui/textScaling';
import { Fonts } from '@/ui/tokens';

interface TrafficCardProps {
  subscription: Subscription;
  /**
   * Supplies the used ratio and the byte counts; they are shown as given, without being
   * recalculated from each other.
   */
  access: SubscriptionAccess;
  /** A discount on the first month, with the time for which it still holds. */
  firstMonthOffer?: { discountPercent: number; remaining: string };
}

/** What is left of the free traffic. */
export function TrafficCard({ subscription, access, firstMonthOffer }: TrafficCardProps) {
  const { t, language } = useTranslation();
  const navigation = useNavigation();
  const large = useLargeText();
  // Separate from the large-text switch, which hides the icon: above a scale of 1.1 the detail
  // text may take three lines instead of two.
  const { fontScale } = useWindowMetrics();
  const { accent, accentInk, accentWash, danger, dangerWash, warn } = useRedesignTokens();
  const { trafficUsedRatio, trafficRemainingBytes, trafficLimitBytes } = access;
  // The strict comparison treats a missing flag as not exhausted. When it is true, danger colours
  // win over the warning colour in the bar, even if trafficWarning80 is set as well.
  const isExhausted = subscription.trafficExhausted === true;

  // The arrow is a plain character in the text, so its direction has to be picked by language.
  const onward = isRTL(language) ? '←' : '→';
  // The offer is tested first, as it is in trafficCardTarget; the two must keep the same order, or
  // the text would promise something other than what opens. With 50 percent and '3 h' remaining,
  // the offer text is followed by ' · 3 h' and the arrow.
  const action = firstMonthOffer
    ? `${t('home.firstMonthCta', { percent: firstMonthOffer.discountPercent })} · ${firstMonthOffer.remaining} ${onward}`
    : t(isExhausted ? 'growth.addTrafficCta' : 'growth.unlimitedCta');
  const openOffer = () => {
    analyticsService.trackNow('traffic_card_cta_tapped', {
      exhausted: isExhausted,
      used_ratio: trafficUsedRatio,
      first_month_offer: firstMonthOffer !== undefined,
    });
    // The function returns the route name and its params as one tuple, which is spread into the
    // two arguments.
    navigation.navigate(...trafficCardTarget(isExhausted, firstMonthOffer !== undefined));
  };

  return (
    <CRCard padding={14} style={styles.card}>
      <View style={styles.head}>
        {large ? null : (
          <View style={[styles.icon, { backgroundColor: isExhausted ? dangerWash : accentWash }]}>
            <SvgIcon name="activity" size={18} color={isExhausted ? danger : accentInk} />
          </View>
        )}
        <View style={styles.texts}>
          <CRText tone="primary" style={styles.title}>
            {t('home.freeTrafficTitle')}
          </CRText>
          <CRText numberOfLines={fontScale > 1.1 ? 3 : 2} style={styles.detail}>
            {t('home.freeTrafficRemaining', {
              remaining: formatBytes(trafficRemainingBytes, 1),
              limit: formatBytes(trafficLimitBytes, 0),
              date: formatDayAndMonth(subscription.trafficResetAt),
            })}
          </CRText>
        </View>
      </View>
      <TrafficBar
        usedRatio={trafficUsedRatio}
        color={isExhausted ? danger : subscription.trafficWarning80 ? warn : accent}
      />
      <Pressable
        role="button"
        hitSlop={10}
        onPress={openOffer}
        style={({ pressed }) => pressed && styles.pressed}
      >
        <Text numberOfLines={2} style={[styles.action, { color: isExhausted ? danger : accentInk }]}>
          {action}
        </Text>
      </Pressable>
    </CRCard>
  );
}

/** As high as the card, whose figures are hidden until the service has told those of the new month. */
export function TrafficSkeleton() {
  // The last shimmer is 20 high, like one line of the action text. The head always has an icon
  // here, also with large text.
  const { t } = useTranslation();
  return (
    <View accessible aria-label={t('common.loading')}>
      <CRCard padding={14} style={styles.card}>
        <View style={styles.head}>
          <Shimmer width={36} height={36} borderRadius={12} />
          <View style={[styles.texts, styles.lines]}>
            <Shimmer width="42%" height={13} />
            <Shimmer width="70%" height={11} />
          </View>
        </View>
        <Shimmer height={7} borderRadius={4} />
        <Shimmer width="55%" height={20} />
      </CRCard>
    </View>
  );
}

/**
 * Ties each route name to its own params, so a Plans route with the params of an offer does not
 * compile. Two separate unions would lose that link.
 */
type Target = ['Plans', PlansRouteParams] | ['GrowthOffer', GrowthOfferRouteParams];

function trafficCardTarget(isExhausted: boolean, hasFirstMonthOffer: boolean): Target {
  const source = 'home_traffic_card';
  // Goes before the exhausted check: a user with no traffic left and a running offer is sent to
  // the monthly plans, not to the add-on.
  if (hasFirstMonthOffer) {
    return ['Plans', { period: 'month', context: 'traffic_first_month_offer', source }];
  }
  // The context differs as well as the offer, so the receiving screen can tell a used-up limit
  // from an ordinary press on the card.
  return isExhausted
    ? ['GrowthOffer', { offerId: 'addon_3gb', context: 'traffic_limit', source }]
    : ['GrowthOffer', { offerId: 'annual', context: 'traffic_card', source }];
}

/**
 * The fixed height of lines spreads the two head shimmers over the space of a title and its
 * detail, in place of real line heights.
 */
const styles = StyleSheet.create({
  card: { gap: 12 },
  head: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  icon: { width: 36, height: 36, borderRadius: 12, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1 },
  lines: { height: 38, justifyContent: 'space-evenly' },
  title: { fontSize: 15, fontWeight: '600', fontFamily: Fonts.bodySemibold },
  detail: { fontSize: 13, lineHeight: 18 },
  pressed: { opacity: 0.7 },
  action: { fontSize: 14, lineHeight: 20, fontWeight: '700', fontFamily: Fonts.bodySemibold },
});
