/*
 * Draws one offer as an accent card, from the name of its term through its prices to the button
 * that buys it. It holds no state and starts no purchase: a press goes straight to the caller's
 * onPress, which does the rest. Whether the offer is a traffic add-on or lasts a year decides the
 * heading, and an add-on also drops the feature list and gets another button text.
 */
import { StyleSheet, View } from 'react-native';
import type { GrowthOfferItem } from '@/api/commerceRecords';
import { planPeriodName, termOf } from '@/commerce/planLabels';
import { orderPrice } from '@/i18n/formatting';
import { useTranslation } from '@/i18n/useTranslation';
import { Text } from '@/platform/text';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRChip } from '@/ui/CRChip';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { FONT_SCALE, Fonts } from '@/ui/tokens';

/**
 * Each key serves as translation key and as React key in the list, so no key may appear twice. The
 * const assertion keeps the literal types instead of widening them to string.
 */
const FEATURES = ['growth.featureTraffic', 'growth.featureLocations', 'growth.featureSpeed'] as const;

/** What the offer costs, what it holds, and the way to get it. */
export function GrowthOfferCard({ offer, onPress }: { offer: GrowthOfferItem; onPress: () => void }) {
  const { t } = useTranslation();
  const { accentInk, ink, inkSoft } = useRedesignTokens();
  // The old price and the monthly price may be missing: null, undefined and 0 each leave their
  // line out. A discountPercent of 0 shows no chip, while 50 shows −50%.
  const { kind, periodId, amountRub, oldAmountRub, perMonthRub, discountPercent } = offer;
  const isAddon = kind === 'traffic_addon';
  const isYear = termOf(periodId) === 'year';
  // Formatted once, so that the large price and the "activate for" button can't show different
  // amounts.
  const amount = orderPrice(amountRub);
  return (
    <CRCard accent padding={16} style={styles.card}>
      <CRText tone="primary" strong>
        {isAddon ? t('growth.oneTime') : isYear ? t('growth.yearAccess') : planPeriodName(t, periodId)}
      </CRText>
      <View style={styles.prices}>
        <Text maxFontSizeMultiplier={FONT_SCALE.dense} style={[styles.amount, { color: ink }]}>
          {`${amount} ₽`}
        </Text>
        {oldAmountRub ? (
          <Text maxFontSizeMultiplier={FONT_SCALE.dense} style={[styles.old, { color: inkSoft }]}>
            {`${orderPrice(oldAmountRub)} ₽`}
          </Text>
        ) : null}
        {discountPercent > 0 ? <CRChip tone="good">{`−${discountPercent}%`}</CRChip> : null}
      </View>
      {perMonthRub ? <CRText>{`${orderPrice(perMonthRub)}${t('plans.perMonthSuffix')}`}</CRText> : null}
      {/* A package of traffic opens nothing else. */}
      {isAddon ? null : (
        <View style={styles.features}>
          {FEATURES.map((key) => (
            <View key={key} style={styles.feature}>
              <SvgIcon name="check" size={16} color={accentInk} />
              <CRText tone="primary" style={styles.featureText}>
                {t(key)}
              </CRText>
            </View>
          ))}
        </View>
      )}
      <CRButton title={t(isAddon ? 'growth.buyAddon' : 'growth.activateFor', { amount })} onPress={onPress} />
    </CRCard>
  );
}

/**
 * The price row wraps, so a long amount or enlarged text moves the old price and the chip to
 * another line. A feature's text may shrink, which makes it break beside its icon rather than run
 * out of the card.
 */
const styles = StyleSheet.create({
  card: { gap: 8 },
  prices: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 10 },
  amount: { fontSize: 34, lineHeight: 40, fontWeight: '700', fontFamily: Fonts.displayBold },
  old: { fontSize: 16, lineHeight: 22, fontFamily: Fonts.body, textDecorationLine: 'line-through' },
  features: { gap: 2, marginBottom: 4 },
  feature: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  featureText: { flexShrink: 1 },
});
