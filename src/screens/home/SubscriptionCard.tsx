/*
 * Shows that a subscription is active and how many days remain, and offers a shimmer version for
 * the time before that is known. Both use the same card style, so one can take the place of the
 * other without shifting the layout much.
 */
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { CRCard } from '@/ui/CRCard';
import { CRChip } from '@/ui/CRChip';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { Shimmer } from '@/ui/Shimmer';
import { SvgIcon } from '@/ui/SvgIcon';
import { useLargeText } from '@/ui/textScaling';
import { Fonts } from '@/ui/tokens';

export function SubscriptionCard({ daysLeft }: { daysLeft: number }) {
  const { t } = useTranslation();
  const { good, goodWash } = useRedesignTokens();
  // With large text the icon is dropped, which leaves its width to the words.
  const large = useLargeText();
  // A negative count is shown as zero: -2 becomes 0, while 5 stays 5. Detail line and chip both
  // use the clamped number, so they cannot disagree.
  const days = Math.max(daysLeft, 0);
  return (
    <CRCard padding={14} style={styles.card}>
      {large ? null : (
        <View style={[styles.icon, { backgroundColor: goodWash }]}>
          <SvgIcon name="credit-card" size={18} color={good} />
        </View>
      )}
      <View style={styles.texts}>
        <CRText tone="primary" style={styles.title}>
          {t('home.subscriptionActive')}
        </CRText>
        <CRText style={styles.detail}>{t('home.daysRemaining', { n: days })}</CRText>
      </View>
      <CRChip tone="good">{`${days} ${t('common.daysShort')}`}</CRChip>
    </CRCard>
  );
}

/** As high as the card that takes its place. */
export function SubscriptionSkeleton() {
  // The label sits on one accessible wrapper, so a screen reader meets a single loading element
  // instead of separate shimmers.
  const { t } = useTranslation();
  return (
    <View accessible aria-label={t('common.loading')}>
      <CRCard padding={14} style={styles.card}>
        <Shimmer width={36} height={36} borderRadius={12} />
        <View style={[styles.texts, styles.lines]}>
          <Shimmer width="62%" height={13} />
          <Shimmer width="38%" height={11} />
        </View>
        <Shimmer width={52} height={26} borderRadius={13} />
      </CRCard>
    </View>
  );
}

/**
 * A change to card also reaches the skeleton. Its first shimmer repeats the size and radius of
 * icon by hand, so those must be changed in both places.
 */
const styles = StyleSheet.create({
  card: { flexDirection: 'row', alignItems: 'center', gap: 10, minHeight: 70 },
  icon: { width: 36, height: 36, borderRadius: 12, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1 },
  lines: { gap: 8 },
  title: { fontSize: 15, fontWeight: '600', fontFamily: Fonts.bodySemibold },
  detail: { fontSize: 13, lineHeight: 18 },
});
