/*
 * Shows the chosen plan, the amount due now and the button that leads on, either stacked or in a
 * single row. The caller decides all the content, the button's text included; only the layout is
 * worked out here, from the size of the window and the text. The price stands in a live region, so
 * that a screen reader can announce the new amount when another plan is chosen.
 */
import { StyleSheet, View } from 'react-native';
import { planPrice } from '@/i18n/formatting';
import { useTranslation } from '@/i18n/useTranslation';
import { useWindowMetrics } from '@/platform/appearance';
import { Text } from '@/platform/text';
import { CRButton } from '@/ui/CRButton';
import { LiveRegion } from '@/ui/LiveRegion';
import { useRedesignTokens } from '@/ui/redesign';
import { useLargeText } from '@/ui/textScaling';
import { FONT_SCALE, Fonts } from '@/ui/tokens';

interface PlanSummaryProps {
  title: string;
  /**
   * In rubles, with a discount already taken off: 200 for a first month that later costs 399.
   */
  amount: number;
  /** The monthly price after a discounted first month. */
  laterAmount?: number;
  /**
   * Given by the caller, because the same button either goes on to the checkout or returns to the
   * current plan.
   */
  action: string;
  onPress: () => void;
}

/** What is due now, and the way on. */
export function PlanSummary({ title, amount, laterAmount, action, onPress }: PlanSummaryProps) {
  const { t } = useTranslation();
  const { ink, inkSoft } = useRedesignTokens();
  // Where this is false the style arrays hold a false entry, which React Native ignores.
  const isOneRow = useOneRow();
  return (
    <View style={[styles.summary, isOneRow && styles.oneRow]}>
      <View style={[styles.row, isOneRow && styles.terms]}>
        <View style={styles.texts}>
          <Text maxFontSizeMultiplier={FONT_SCALE.dense} style={[styles.caption, { color: inkSoft }]}>
            {t('plans.payableNow')}
          </Text>
          <Text
            numberOfLines={2}
            maxFontSizeMultiplier={FONT_SCALE.dense}
            style={[styles.title, { color: ink }]}
          >
            {title}
          </Text>
        </View>
        <LiveRegion style={styles.price}>
          <Text maxFontSizeMultiplier={FONT_SCALE.dense} style={[styles.amount, { color: ink }]}>
            {`${planPrice(amount)} ₽`}
          </Text>
          {laterAmount ? (
            <Text maxFontSizeMultiplier={FONT_SCALE.dense} style={[styles.caption, { color: inkSoft }]}>
              {t('plans.firstMonthThen', { full: planPrice(laterAmount) })}
            </Text>
          ) : null}
        </LiveRegion>
      </View>
      <CRButton
        title={action}
        size={isOneRow ? 'md' : 'lg'}
        onPress={onPress}
        style={isOneRow && styles.button}
      />
    </View>
  );
}

/** On a phone on its side the summary is one row, since each further one would hide a plan. */
function useOneRow(): boolean {
  const { width, height } = useWindowMetrics();
  const large = useLargeText();
  // A window of 800 by 360 gets one row, one of 390 by 844 doesn't. Large text keeps the stacked
  // form even in a low window, as the title, the price and the button would crowd each other.
  return width >= 560 && height < 500 && !large;
}

/**
 * In one row the texts take the width that the button leaves. The button keeps at least 150 and is
 * otherwise held to 40% of the row.
 */
const styles = StyleSheet.create({
  summary: { gap: 10 },
  oneRow: { flexDirection: 'row', alignItems: 'center', gap: 20 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  terms: { flex: 1 },
  button: { minWidth: 150, maxWidth: '40%' },
  texts: { flex: 1 },
  caption: { fontSize: 13, lineHeight: 17, fontFamily: Fonts.body },
  title: { fontSize: 15, lineHeight: 20, fontWeight: '600', fontFamily: Fonts.bodySemibold },
  price: { alignItems: 'flex-end' },
  amount: { fontSize: 30, lineHeight: 36, fontWeight: '700', fontFamily: Fonts.displayBold },
});
