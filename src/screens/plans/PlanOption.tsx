import { StyleSheet, View } from 'react-native';
import { formatNumber } from '@/i18n/formatting';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/platform/text';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { FONT_SCALE, Fonts, radius } from '@/ui/tokens';
import type { PlanRow } from './planChoice';

interface PlanOptionProps {
  row: PlanRow;
  title: string;
  isSelected: boolean;
  onPress: () => void;
}

/** One plan with its price for the chosen term. */
export function PlanOption({ row, title, isSelected, onPress }: PlanOptionProps) {
  const { t } = useTranslation();
  const { accent, accentInk, accentWash, card, good, ink, inkDim, lineStrong } = useRedesignTokens();
  const { plan, amount, offer, savings } = row;
  return (
    <Pressable
      role="radio"
      aria-checked={isSelected}
      aria-disabled={!row.quote}
      disabled={!row.quote}
      onPress={onPress}
      style={({ pressed }) => [
        styles.option,
        { backgroundColor: isSelected ? accentWash : card, borderColor: isSelected ? accent : lineStrong },
        !row.quote && styles.unavailable,
        pressed && styles.pressed,
      ]}
    >
      <SvgIcon
        name={isSelected ? 'check-circle' : 'circle'}
        size={22}
        color={isSelected ? accentInk : inkDim}
      />
      <View style={styles.texts}>
        <CRText tone="primary" strong style={styles.title}>
          {title}
        </CRText>
        <CRText style={styles.detail}>{t('plans.devicesFull', { count: plan.devices })}</CRText>
        {row.quote ? null : <CRText style={styles.detail}>{t('plans.periodUnavailable')}</CRText>}
      </View>
      {amount === undefined ? null : (
        <View style={styles.price}>
          <Text maxFontSizeMultiplier={FONT_SCALE.control} style={[styles.amount, { color: ink }]}>
            {`${formatNumber(amount)} ₽`}
          </Text>
          {offer ? (
            <CRText style={styles.detail}>
              {t('plans.firstMonthThen', { full: formatNumber(offer.oldAmountRub) })}
            </CRText>
          ) : savings > 0 ? (
            <Text
              aria-label={t('plans.savingsAccessibility', { percent: savings })}
              style={[styles.savings, { color: good }]}
            >
              {`−${savings}%`}
            </Text>
          ) : null}
        </View>
      )}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  option: {
    minHeight: 64,
    flexDirection: 'row',
    // With large text the price goes below the name rather than break it.
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: 12,
    rowGap: 4,
    paddingVertical: 10,
    paddingHorizontal: 14,
    borderRadius: radius.md,
    borderWidth: 1.5,
  },
  unavailable: { opacity: 0.55 },
  pressed: { opacity: 0.8 },
  texts: { flexGrow: 1, flexShrink: 1, flexBasis: 80 },
  title: { fontSize: 16, lineHeight: 21 },
  detail: { fontSize: 13, lineHeight: 18 },
  price: { alignItems: 'flex-end', marginStart: 'auto' },
  amount: { fontSize: 21, lineHeight: 26, fontWeight: '700', fontFamily: Fonts.displayBold },
  savings: { fontSize: 13, lineHeight: 18, fontWeight: '700', fontFamily: Fonts.bodySemibold },
});
