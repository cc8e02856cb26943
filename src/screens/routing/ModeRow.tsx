/*
 * Draws one option of a radio group: a ring that fills and gets a white dot when active, beside a
 * label and a line that explains it. The row holds no selection and knows nothing of its
 * neighbours, so the parent has to make sure that one row at a time is active. A press is passed
 * on even when the row is already active.
 */
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/platform/text';
import { useRedesignTokens } from '@/ui/redesign';
import { FONT_SCALE, Fonts } from '@/ui/tokens';
import { rowFrame } from '@/ui/rowFrame';

interface ModeRowProps {
  label: string;
  sub: string;
  active: boolean;
  /**
   * Left out, it counts as false. For the closing row of a group rowFrame.last comes after the
   * border colour in the style array, so it can override what the row set before.
   */
  last?: boolean;
  onPress: () => void;
}

export function ModeRow({ label, sub, active, last = false, onPress }: ModeRowProps) {
  const { ink, inkSoft, line, lineStrong, accent } = useRedesignTokens();
  return (
    <Pressable
      role="radio"
      aria-checked={active}
      onPress={onPress}
      style={({ pressed }) => [
        rowFrame.row,
        { borderBottomColor: line },
        last && rowFrame.last,
        pressed && rowFrame.pressed,
      ]}
    >
      <View
        style={[
          styles.circle,
          { borderColor: active ? accent : lineStrong },
          active && { backgroundColor: accent },
        ]}
      >
        {active ? <View style={styles.dot} /> : null}
      </View>
      <View style={styles.copy}>
        <Text maxFontSizeMultiplier={FONT_SCALE.row} style={[styles.label, { color: ink }]}>
          {label}
        </Text>
        <Text maxFontSizeMultiplier={FONT_SCALE.row} style={[styles.sub, { color: inkSoft }]}>
          {sub}
        </Text>
      </View>
    </Pressable>
  );
}

/**
 * A radius of half the width makes a circle: 11 of 22 for the ring, 4 of 8 for the dot.
 */
const styles = StyleSheet.create({
  circle: {
    width: 22,
    height: 22,
    borderRadius: 11,
    borderWidth: 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
  dot: { width: 8, height: 8, borderRadius: 4, backgroundColor: '#FFFFFF' },
  copy: { flex: 1 },
  label: { fontSize: 15, lineHeight: 20, fontWeight: '600', fontFamily: Fonts.bodyMedium },
  sub: { marginTop: 2, fontSize: 13, lineHeight: 17, fontFamily: Fonts.body },
});
