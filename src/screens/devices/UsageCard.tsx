/*
 * Draws a card with the number of slots in use, the limit beside it and a bar that shows the share
 * taken. Both numbers can be unknown, and each part copes by itself: a dash stands for a missing
 * count, the caption goes without a limit, and the bar needs a limit above nothing. Whatever is
 * passed as children comes last.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { LeftToRight } from '@/platform/layoutDirection';
import { Text } from '@/platform/text';
import { CRCard } from '@/ui/CRCard';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { FONT_SCALE, Fonts } from '@/ui/tokens';

interface UsageCardProps {
  /** Undefined while nobody knows it. */
  used: number | undefined;
  /** Null while nobody knows it. */
  limit: number | null;
  /** The way to one more slot. */
  children?: ReactNode;
}

/** How many of the subscription's device slots are taken. */
export function UsageCard({ used, limit, children }: UsageCardProps) {
  const { t } = useTranslation();
  const { ink, accent, sunken } = useRedesignTokens();
  // The caption is dropped only for a null limit, while the bar also goes at 0, where the division
  // would give no usable width. With 3 of 5 the fill is 60% wide, 7 of 5 is held at 100%, and an
  // unknown count leaves it empty.
  return (
    <CRCard style={styles.card}>
      <View style={styles.line}>
        <CRText tone="primary" strong style={styles.label}>
          {t('devices.slotsUsed')}
        </CRText>
        <LeftToRight style={styles.count}>
          <Text maxFontSizeMultiplier={FONT_SCALE.display} style={[styles.used, { color: ink }]}>
            {used ?? '—'}
          </Text>
          {limit === null ? null : <CRText>{t('devices.slotLimit', { limit })}</CRText>}
        </LeftToRight>
      </View>
      {limit ? (
        <View aria-hidden style={[styles.bar, { backgroundColor: sunken }]}>
          <View
            style={[
              styles.fill,
              { backgroundColor: accent, width: `${Math.min(100, ((used ?? 0) / limit) * 100)}%` },
            ]}
          />
        </View>
      ) : null}
      {children}
    </CRCard>
  );
}

const styles = StyleSheet.create({
  card: { gap: 12 },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline', columnGap: 12 },
  label: { flexGrow: 1, fontSize: 15 },
  count: { flexDirection: 'row', alignItems: 'baseline', gap: 6 },
  used: {
    fontSize: 24,
    lineHeight: 30,
    fontWeight: '700',
    fontFamily: Fonts.displayBold,
    fontVariant: ['tabular-nums'],
  },
  bar: { height: 8, borderRadius: 4, overflow: 'hidden' },
  fill: { height: '100%', borderRadius: 4 },
});
