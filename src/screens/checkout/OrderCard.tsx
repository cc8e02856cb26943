/*
 * Draws the order's name beside its price and copes with a price that is loading, missing or
 * known. Large text changes the layout: the icon goes and the price moves below the name.
 */
import { StyleSheet, View } from 'react-native';
import { orderPrice } from '@/i18n/formatting';
import { useTranslation } from '@/i18n/useTranslation';
import { Text } from '@/platform/text';
import { CRCard } from '@/ui/CRCard';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { Shimmer } from '@/ui/Shimmer';
import { SvgIcon } from '@/ui/SvgIcon';
import { useLargeText, useTextWidth } from '@/ui/textScaling';
import { FONT_SCALE, Fonts } from '@/ui/tokens';

interface OrderCardProps {
  label?: string;
  /** Absent while the price isn't known. */
  amountRub?: number;
  /**
   * The price that follows the first payment, crossed out above the current one; nothing is drawn
   * for zero or when absent.
   */
  nextAmountRub?: number;
  /** The price is on its way. */
  isLoading?: boolean;
}

/** What is being bought, and for how much. */
export function OrderCard({ label, amountRub, nextAmountRub, isLoading }: OrderCardProps) {
  const { t } = useTranslation();
  const { accentInk, accentWash, ink, inkSoft } = useRedesignTokens();
  const large = useLargeText();
  // Together with the icon's room this is the least width of the name. When the price doesn't fit
  // beside it, the row wraps instead of squeezing the words.
  const textWidth = useTextWidth(120);
  // A known amount is shown even during loading. Without one, loading shows a shimmer that carries
  // a label for screen readers, and a finished load shows a dash.
  return (
    <CRCard padding={14}>
      <View style={[styles.row, large && styles.stacked]}>
        <View style={[styles.head, !large && { flex: 1, minWidth: textWidth + ICON_ROOM }]}>
          {large ? null : (
            <View style={[styles.icon, { backgroundColor: accentWash }]}>
              <SvgIcon name="shield" size={20} color={accentInk} />
            </View>
          )}
          <View style={styles.texts}>
            <CRText tone="primary" strong style={styles.label}>
              {label}
            </CRText>
            <CRText style={styles.detail}>{t('checkout.chargeImmediate')}</CRText>
          </View>
        </View>
        <View style={large ? undefined : styles.price}>
          {nextAmountRub ? (
            <Text maxFontSizeMultiplier={FONT_SCALE.dense} style={[styles.old, { color: inkSoft }]}>
              {`${orderPrice(nextAmountRub)} ₽`}
            </Text>
          ) : null}
          {amountRub === undefined && isLoading ? (
            <View accessible aria-label={t('plans.loading')} aria-busy>
              <Shimmer width={96} height={34} />
            </View>
          ) : (
            <Text maxFontSizeMultiplier={FONT_SCALE.dense} style={[styles.amount, { color: ink }]}>
              {amountRub === undefined ? '—' : `${orderPrice(amountRub)} ₽`}
            </Text>
          )}
        </View>
      </View>
    </CRCard>
  );
}

/**
 * The icon's width of 36 plus the gap of 10 in the head; it has to follow when either changes.
 * Standing below the component is fine, as it is read only on render.
 */
const ICON_ROOM = 46;

/**
 * The automatic start margin on the price keeps it at the far edge, also when it has wrapped onto
 * a line of its own.
 */
const styles = StyleSheet.create({
  // The price goes below the texts rather than press them together.
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 10, rowGap: 4 },
  stacked: { flexDirection: 'column', flexWrap: 'nowrap', alignItems: 'stretch' },
  head: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  icon: { width: 36, height: 36, borderRadius: 12, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1 },
  label: { fontSize: 16, lineHeight: 21 },
  detail: { fontSize: 13, lineHeight: 18 },
  price: { alignItems: 'flex-end', marginStart: 'auto' },
  old: { fontSize: 14, lineHeight: 18, fontFamily: Fonts.body, textDecorationLine: 'line-through' },
  amount: { fontSize: 28, lineHeight: 34, fontWeight: '700', fontFamily: Fonts.displayBold },
});
