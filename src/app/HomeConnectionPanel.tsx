import type { ComponentProps, ReactNode } from 'react';
import { StyleSheet, View, type ViewStyle } from 'react-native';
import { useWindowMetrics } from '@/platform/appearance';
import { Text } from '@/platform/text';
import { CRBigToggle } from '@/ui/CRBigToggle';
import { useRedesignTokens } from '@/ui/redesign';
import { FONT_SCALE, Fonts } from '@/ui/tokens';

interface HomeConnectionPanelProps {
  status: string;
  statusColor?: string;
  dotColor: string;
  subtitle: string;
  hint: string;
  toggle: ComponentProps<typeof CRBigToggle>;
  /** How long the connection has been up. */
  clock?: ReactNode;
  /** The panel shares its row with the cards. */
  wide?: boolean;
  children?: ReactNode;
}

/** The connection's state above the toggle, and what a tap will do below it. */
export function HomeConnectionPanel(props: HomeConnectionPanelProps) {
  const { ink, inkSoft, inkDim } = useRedesignTokens();
  const room = useRoomAround(props.wide === true, Boolean(props.children));
  return (
    <View style={[styles.panel, props.wide && styles.wide, room]}>
      <View style={styles.status}>
        <View style={styles.badge} aria-live="polite">
          <View style={[styles.dot, { backgroundColor: props.dotColor }]} />
          <Text style={[styles.statusText, { color: props.statusColor ?? ink }]}>{props.status}</Text>
        </View>
        <Text numberOfLines={2} style={[styles.subtitle, { color: inkSoft }]}>
          {props.subtitle}
        </Text>
        <View style={styles.clock}>{props.clock}</View>
      </View>
      <CRBigToggle {...props.toggle} />
      <Text
        numberOfLines={1}
        maxFontSizeMultiplier={FONT_SCALE.dense}
        style={[styles.hint, { color: inkDim }]}
      >
        {props.hint}
      </Text>
      {props.children}
    </View>
  );
}

/** Higher windows give the panel room, so that the page doesn't huddle at their top edge. */
function useRoomAround(isWide: boolean, hasNews: boolean): ViewStyle {
  const { height, fontScale } = useWindowMetrics();
  const spare = isWide ? (height - 380 * fontScale) * 0.4 : (height - 600 * fontScale) * 0.2;
  const least = isWide ? 8 : 20;
  // News below the hint takes the room there first, and moves the cards only by what it needs more.
  return { marginTop: clamp(spare - 20, 12, 180), marginBottom: hasNews ? least : clamp(spare, least, 180) };
}

function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value));
}

const styles = StyleSheet.create({
  panel: { alignItems: 'center', justifyContent: 'center', gap: 16 },
  wide: { flex: 1, gap: 18 },
  status: { minHeight: 58, alignItems: 'center', justifyContent: 'flex-end', gap: 4 },
  badge: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  dot: { width: 8, height: 8, borderRadius: 4 },
  statusText: {
    flexShrink: 1,
    fontSize: 17,
    lineHeight: 23,
    fontWeight: '600',
    fontFamily: Fonts.bodySemibold,
    textAlign: 'center',
  },
  // Both keep their place while empty, so that the toggle never moves under a finger.
  clock: { minHeight: 18, justifyContent: 'center' },
  subtitle: { minHeight: 19, fontSize: 13.5, lineHeight: 19, fontFamily: Fonts.body, textAlign: 'center' },
  hint: { fontSize: 13, lineHeight: 18, fontFamily: Fonts.body, textAlign: 'center' },
});
