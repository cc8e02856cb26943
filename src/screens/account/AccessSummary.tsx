/*
 * Shows the state of the subscription in one of three forms: a placeholder while there is no
 * summary, a separate card once the access has ended, and otherwise a panel with title, body and
 * chip. For a limited access the panel can also carry a strip with the next step. Whether the user
 * can act depends on onChoosePlan alone, and both the card and the panel follow it.
 */
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { CRChip } from '@/ui/CRChip';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { Shimmer } from '@/ui/Shimmer';
import { Fonts } from '@/ui/tokens';
import { AccessStrip } from './AccessStrip';
import { ExpiredAccessCard } from './ExpiredAccessCard';
import type { AccessDescription } from './profileTexts';

interface AccessSummaryProps {
  /** Null while the account is being read for the first time. */
  summary: AccessDescription | null;
  /** What to do about a limited or ended access, or who can do something. */
  cta?: string;
  /**
   * Left out for a user who can't choose a plan; cta then tells who can.
   */
  onChoosePlan?: () => void;
}

/** What access the subscription gives now. */
export function AccessSummary({ summary, cta, onChoosePlan }: AccessSummaryProps) {
  // Both hooks stand before the early returns, because React needs the same hooks in the same
  // order at each render.
  const { line } = useRedesignTokens();
  const { t } = useTranslation();
  if (!summary) {
    return (
      <View accessible aria-label={t('common.loading')} style={[styles.panel, { borderColor: line }]}>
        <Shimmer width="62%" height={16} />
        <Shimmer width="80%" height={12} style={styles.line} />
      </View>
    );
  }
  const { kind, title, body, chip } = summary;
  if (kind === 'ended') {
    // The body asks to choose a plan, so it is left out for those who can't.
    return <ExpiredAccessCard title={title} body={onChoosePlan && body} cta={cta} onPress={onChoosePlan} />;
  }
  // A handler that is passed for any other kind is ignored, so a panel with nothing to fix doesn't
  // react to touch.
  const press = kind === 'limited' ? onChoosePlan : undefined;
  // Without a handler the same element stays but is disabled and has no button role, so it isn't
  // announced as something to press. The strip loses its chevron by the same condition.
  return (
    <Pressable
      role={press ? 'button' : undefined}
      disabled={!press}
      onPress={press}
      style={({ pressed }) => [styles.panel, { borderColor: line }, pressed && styles.pressed]}
    >
      <View style={styles.head}>
        <View style={styles.texts}>
          <CRText tone="primary" style={styles.title}>
            {title}
          </CRText>
          <CRText style={styles.body}>{body}</CRText>
        </View>
        <CRChip tone={chip.tone}>{chip.text}</CRChip>
      </View>
      {kind === 'limited' && cta ? <AccessStrip text={cta} isWay={Boolean(press)} /> : null}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  panel: {
    minHeight: 66,
    padding: 14,
    borderBottomWidth: StyleSheet.hairlineWidth,
    justifyContent: 'center',
  },
  pressed: { opacity: 0.85 },
  line: { marginTop: 8 },
  head: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  texts: { flex: 1 },
  title: { fontSize: 16, lineHeight: 21, fontWeight: '700', fontFamily: Fonts.bodySemibold },
  body: { fontSize: 13, lineHeight: 18 },
});
