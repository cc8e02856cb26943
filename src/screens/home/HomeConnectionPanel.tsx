import type { ComponentProps, ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useWindowMetrics } from '@/platform/appearance';
import { Text } from '@/platform/text';
import { useStore } from '@/tools/store';
import { CRBigToggle } from '@/ui/CRBigToggle';
import { LiveRegion } from '@/ui/LiveRegion';
import { useRedesignTokens } from '@/ui/redesign';
import { useTextWidth } from '@/ui/textScaling';
import { FONT_SCALE, Fonts } from '@/ui/tokens';
import { topRoom } from '@/ui/topRoom';
import { useHomeConnectionLayout } from './useHomeConnectionLayout';
import { useNewsRoom } from './useNewsRoom';

interface HomeConnectionPanelProps {
  status: string;
  statusColor?: string;
  dotColor: string;
  subtitle: string;
  hint: string;
  toggle: ComponentProps<typeof CRBigToggle>;
  /** False until there is something for the toggle to show. It is there at once, instead of sliding into place. */
  isKnown?: boolean;
  /** How long the connection has been up. */
  clock?: ReactNode;
  /** The panel stands beside the cards and fills the height it is given. */
  wide?: boolean;
  children?: ReactNode;
}

/** The connection's state above the toggle, and what a tap will do below it. */
export function HomeConnectionPanel(props: HomeConnectionPanelProps) {
  const { ink, inkSoft, inkDim } = useRedesignTokens();
  const scale = useTextWidth(1);
  const news = useNewsRoom(props.children, props.toggle.busy === true);
  const room = useRoomAround();
  const { isLow } = useHomeConnectionLayout();
  const isSplit = props.wide && !isLow;
  const taken = HINT_HEIGHT * scale + (news.height > 0 ? GAP + news.height : 0);
  return (
    <View style={[styles.panel, props.wide ? [styles.wide, isLow && styles.low] : { marginTop: room.above }]}>
      {isSplit ? <View style={styles.half} /> : null}
      <View style={[styles.status, { minHeight: STATUS_HEIGHT * scale }]}>
        <LiveRegion>
          <Text textBreakStrategy="balanced" style={[styles.statusText, { color: props.statusColor ?? ink }]}>
            <View style={styles.dotPlace}>
              <View style={{ width: DOT, height: DOT / 2 + 6 * scale }}>
                <View style={[styles.dot, { backgroundColor: props.dotColor }]} />
              </View>
            </View>
            {props.status}
          </Text>
        </LiveRegion>
        <Text numberOfLines={2} textBreakStrategy="balanced" style={[styles.subtitle, { color: inkSoft }]}>
          {props.subtitle}
        </Text>
        {props.clock}
      </View>
      <CRBigToggle key={String(props.isKnown)} {...props.toggle} />
      <View style={[styles.below, isSplit && styles.half, { minHeight: props.wide ? taken : room.below }]}>
        <Text
          numberOfLines={2}
          textBreakStrategy="balanced"
          maxFontSizeMultiplier={FONT_SCALE.dense}
          style={[styles.hint, { color: inkDim }]}
        >
          {props.hint}
        </Text>
        {news.view}
      </View>
    </View>
  );
}

/** Higher windows give the panel room, so that the page doesn't huddle at their top edge. */
function useRoomAround(): { above: number; below: number } {
  const { height, fontScale } = useWindowMetrics();
  const taken = useStore(topRoom);
  const spare = (height - 600 * fontScale) * 0.3;
  return {
    // A note that appears above the page leaves the toggle where it is, as far as there is room.
    above: Math.max(12, clamp(spare - 20, 12, 140) - taken),
    // What stands below the toggle takes the free room there, and moves the cards only by what it needs more.
    below: (HINT_HEIGHT + clamp(spare, 28, 140)) * Math.min(fontScale, FONT_SCALE.dense),
  };
}

function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value));
}

/** Holds a status with subtitle and clock, or two lines of status, so that the toggle never moves under a finger. */
const STATUS_HEIGHT = 69;

const HINT_HEIGHT = 18;
const GAP = 16;
const DOT = 8;

const styles = StyleSheet.create({
  panel: { alignItems: 'center', gap: GAP },
  wide: { flexGrow: 1, gap: 18 },
  low: { gap: 8, paddingTop: 8 },
  below: { alignSelf: 'stretch', gap: GAP },
  // The free height above and below the toggle. The hint and an error take their room from the lower half.
  half: { alignSelf: 'stretch', flexGrow: 1, flexBasis: 0 },
  status: { alignItems: 'center', gap: 4 },
  statusText: {
    fontSize: 17,
    lineHeight: 23,
    fontWeight: '600',
    fontFamily: Fonts.bodySemibold,
    textAlign: 'center',
  },
  // The dot is part of the text, so that it stays with the first word when the status needs two lines.
  // "flex-start" is the side on which that text begins.
  dotPlace: { width: 2 * DOT, alignItems: 'flex-start' },
  // The box around the dot stands on the line of text and reaches up to the middle of the letters.
  dot: { position: 'absolute', width: DOT, height: DOT, borderRadius: DOT / 2 },
  subtitle: { minHeight: 19, fontSize: 13.5, lineHeight: 19, fontFamily: Fonts.body, textAlign: 'center' },
  hint: { minHeight: HINT_HEIGHT, fontSize: 13, lineHeight: 18, fontFamily: Fonts.body, textAlign: 'center' },
});
