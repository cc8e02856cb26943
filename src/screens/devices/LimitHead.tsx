/*
 * Draws the head of the device limit screen: title, explanation, a chip with the usage and, when
 * needed, a notice about a bought slot. It is pure output from its props; the caller supplies the
 * numbers and moves the notice between its states.
 */
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { CRChip } from '@/ui/CRChip';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { IconDisc } from '@/ui/IconDisc';
import { LiveRegion } from '@/ui/LiveRegion';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { radius } from '@/ui/tokens';

interface LimitHeadProps {
  /**
   * Limit, used and count go into the texts as given. Nothing here derives count from the other
   * two, so the caller must keep them consistent.
   */
  limit: number;
  used: number;
  /** How many devices have to go. */
  count: number;
  /** Whether a slot that was just bought has come. */
  notice: 'idle' | 'checking' | 'pending';
}

/** What blocks this phone, and how much is missing. */
export function LimitHead({ limit, used, count, notice }: LimitHeadProps) {
  const { t } = useTranslation();
  const { good, goodWash } = useRedesignTokens();
  // An idle notice draws nothing. Checking shows a spinner and pending a clock, each with its own
  // text, inside a live region so that a switch from one to the other is announced.
  return (
    <View style={styles.head}>
      <IconDisc warn name="smartphone" style={styles.disc} />
      <CRTitle heading style={styles.centred}>
        {t('deviceLimit.gateTitle')}
      </CRTitle>
      <CRText style={styles.subtitle}>{t('deviceLimit.gateSubtitle', { count, used, limit })}</CRText>
      <CRChip tone="warn">{t('deviceLimit.gateUsed', { used, limit })}</CRChip>
      {notice === 'idle' ? null : (
        <LiveRegion style={[styles.notice, { backgroundColor: goodWash }]}>
          {notice === 'checking' ? (
            <ActivityIndicator size="small" color={good} />
          ) : (
            <SvgIcon name="clock" size={20} color={good} />
          )}
          <CRText tone="primary" style={styles.noticeText}>
            {t(notice === 'checking' ? 'deviceLimit.paidChecking' : 'deviceLimit.paidPending')}
          </CRText>
        </LiveRegion>
      )}
    </View>
  );
}

/**
 * The head centres its children, so the notice needs alignSelf to span the full width, and its
 * text needs flex to wrap beside the icon.
 */
const styles = StyleSheet.create({
  head: { alignItems: 'center', gap: 10, paddingTop: 20 },
  disc: { marginBottom: 0 },
  centred: { textAlign: 'center' },
  subtitle: { textAlign: 'center', fontSize: 15, lineHeight: 21 },
  notice: {
    alignSelf: 'stretch',
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    padding: 14,
    borderRadius: radius.md,
  },
  noticeText: { flex: 1 },
});
