/*
 * Draws a card about ended access as one pressable element with a title, an optional body and an
 * optional strip at the bottom. Whether `onPress` is given decides if the card acts as a button or
 * is plain information.
 */
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { Fonts, radius } from '@/ui/tokens';
import { AccessStrip } from './AccessStrip';

interface ExpiredAccessCardProps {
  title: string;
  /**
   * Not drawn when it equals the title, so the same sentence does not stand twice on the card.
   */
  body?: string;
  /** What to do about the ended access, or who can do something. */
  cta?: string;
  /**
   * Without it the card has no button role, is disabled, and its strip is told that it leads
   * nowhere.
   */
  onPress?: () => void;
}

export function ExpiredAccessCard({ title, body, cta, onPress }: ExpiredAccessCardProps) {
  const { accent, accentWash, onAccent, isDark } = useRedesignTokens();
  // `accessible` makes the card one element for a screen reader, which reads the joined label
  // instead of the separate texts. Missing parts are filtered out before joining: title "Ended"
  // and cta "Renew" without a body give "Ended. Renew".
  return (
    <Pressable
      role={onPress ? 'button' : undefined}
      accessible
      aria-label={[title, body, cta].filter(Boolean).join('. ')}
      disabled={!onPress}
      onPress={onPress}
      style={({ pressed }) => [
        styles.card,
        { backgroundColor: accentWash, shadowOpacity: isDark ? 0 : 0.08 },
        pressed && styles.pressed,
      ]}
    >
      <View style={styles.head}>
        <View style={[styles.tile, { backgroundColor: accent }]}>
          <SvgIcon name="shield" size={20} color={onAccent} />
        </View>
        <View style={styles.texts}>
          <CRText tone="primary" style={styles.title}>
            {title}
          </CRText>
          {body && body !== title ? <CRText style={styles.body}>{body}</CRText> : null}
        </View>
      </View>
      {cta ? <AccessStrip text={cta} isWay={Boolean(onPress)} onWash /> : null}
    </Pressable>
  );
}

/**
 * The shadow's opacity is missing here because it depends on the theme: the card sets it to 0 in
 * dark mode and 0.08 otherwise.
 */
const styles = StyleSheet.create({
  card: {
    padding: 14,
    borderRadius: radius.lg,
    shadowColor: '#1C2940',
    shadowOffset: { width: 0, height: 4 },
    shadowRadius: 16,
  },
  pressed: { transform: [{ scale: 0.96 }] },
  head: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  tile: { width: 40, height: 40, borderRadius: 12, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1 },
  title: { fontSize: 16, lineHeight: 21, fontWeight: '700', fontFamily: Fonts.bodySemibold },
  body: { fontSize: 13, lineHeight: 18 },
});
