import { StyleSheet, View } from 'react-native';
import { formatNumber } from '@/i18n/formatting';
import { useTranslation } from '@/i18n/useTranslation';
import { Text } from '@/platform/text';
import { CRButton } from '@/ui/CRButton';
import { useRedesignTokens } from '@/ui/redesign';
import { FONT_SCALE, Fonts } from '@/ui/tokens';

interface PlanSummaryProps {
  title: string;
  amount: number;
  /** The monthly price after a discounted first month. */
  laterAmount?: number;
  action: string;
  onPress: () => void;
}

/** What is due now, and the way on. */
export function PlanSummary({ title, amount, laterAmount, action, onPress }: PlanSummaryProps) {
  const { t } = useTranslation();
  const { ink, inkSoft } = useRedesignTokens();
  return (
    <View style={styles.summary}>
      <View style={styles.row}>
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
        <View aria-live="polite" style={styles.price}>
          <Text maxFontSizeMultiplier={FONT_SCALE.dense} style={[styles.amount, { color: ink }]}>
            {`${formatNumber(amount)} ₽`}
          </Text>
          {laterAmount ? (
            <Text maxFontSizeMultiplier={FONT_SCALE.dense} style={[styles.caption, { color: inkSoft }]}>
              {t('plans.firstMonthThen', { full: formatNumber(laterAmount) })}
            </Text>
          ) : null}
        </View>
      </View>
      <CRButton title={action} onPress={onPress} />
    </View>
  );
}

const styles = StyleSheet.create({
  summary: { gap: 10 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  texts: { flex: 1 },
  caption: { fontSize: 13, lineHeight: 17, fontFamily: Fonts.body },
  title: { fontSize: 15, lineHeight: 20, fontWeight: '600', fontFamily: Fonts.bodySemibold },
  price: { alignItems: 'flex-end' },
  amount: { fontSize: 30, lineHeight: 36, fontWeight: '700', fontFamily: Fonts.displayBold },
});
