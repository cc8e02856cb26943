import { useState, type ComponentProps, type ReactNode } from 'react';
import { StyleSheet, View, type LayoutChangeEvent, type ViewStyle } from 'react-native';
import { useWindowMetrics } from '@/platform/appearance';
import { Text } from '@/platform/text';
import { useStore } from '@/tools/store';
import { CRBigToggle } from '@/ui/CRBigToggle';
import { useRedesignTokens } from '@/ui/redesign';
import { useTextWidth } from '@/ui/textScaling';
import { FONT_SCALE, Fonts } from '@/ui/tokens';
import { topRoom } from '@/ui/topRoom';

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
  /** What the window has for that row. Longer cards beside the panel must not push the toggle out of sight. */
  freeHeight?: number;
  children?: ReactNode;
}

/** The connection's state above the toggle, and what a tap will do below it. */
export function HomeConnectionPanel(props: HomeConnectionPanelProps) {
  const { ink, inkSoft, inkDim } = useRedesignTokens();
  const scale = useTextWidth(1);
  const news = useNewsRoom(props.children, props.toggle.busy === true);
  const room = useRoomAround(news.view !== null);
  const inWindow = props.freeHeight
    ? { alignSelf: 'flex-start' as const, minHeight: props.freeHeight }
    : null;
  return (
    <View style={[styles.panel, props.wide ? [styles.wide, inWindow] : room]}>
      {props.wide ? <View style={styles.half} /> : null}
      <View style={[styles.status, { minHeight: STATUS_HEIGHT * scale }]}>
        <View aria-live="polite">
          <Text textBreakStrategy="balanced" style={[styles.statusText, { color: props.statusColor ?? ink }]}>
            <View style={styles.dotPlace}>
              <View style={{ width: DOT, height: DOT / 2 + 6 * scale }}>
                <View style={[styles.dot, { backgroundColor: props.dotColor }]} />
              </View>
            </View>
            {props.status}
          </Text>
        </View>
        <Text numberOfLines={2} textBreakStrategy="balanced" style={[styles.subtitle, { color: inkSoft }]}>
          {props.subtitle}
        </Text>
        {props.clock}
      </View>
      <CRBigToggle {...props.toggle} />
      <Text
        numberOfLines={1}
        maxFontSizeMultiplier={FONT_SCALE.dense}
        style={[styles.hint, { color: inkDim }]}
      >
        {props.hint}
      </Text>
      {props.wide ? <View style={[styles.half, { minHeight: news.height }]}>{news.view}</View> : news.view}
    </View>
  );
}

/** News come and go with every attempt to connect: their room stays until it is clear how that ends. */
function useNewsRoom(children: ReactNode, isBusy: boolean): { view: ReactNode; height: number } {
  const [height, setHeight] = useState(0);
  if (!children && !isBusy && height > 0) setHeight(0);
  const measure = ({ nativeEvent }: LayoutChangeEvent) => setHeight(nativeEvent.layout.height);
  if (children) {
    const view = (
      <View onLayout={measure} style={styles.news}>
        {children}
      </View>
    );
    return { view, height };
  }
  return { view: isBusy && height > 0 ? <View style={{ height }} /> : null, height };
}

/** Higher windows give the panel room, so that the page doesn't huddle at their top edge. */
function useRoomAround(hasNews: boolean): ViewStyle {
  const { height, fontScale } = useWindowMetrics();
  const taken = useStore(topRoom);
  const spare = (height - 600 * fontScale) * 0.3;
  return {
    // A note that appears above the page leaves the toggle where it is, as far as there is room.
    marginTop: Math.max(12, clamp(spare - 20, 12, 140) - taken),
    // News below the hint takes the room there first, and moves the cards only by what it needs more.
    marginBottom: hasNews ? 20 : clamp(spare, 20, 140),
  };
}

function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value));
}

/** Status, subtitle and clock, or two lines of status: the toggle never moves under a finger. */
const STATUS_HEIGHT = 69;

const DOT = 8;

const styles = StyleSheet.create({
  panel: { alignItems: 'center', justifyContent: 'center', gap: 16 },
  wide: { flex: 1, alignSelf: 'stretch', gap: 18 },
  // What is free above and below the toggle: news take their room from the lower half.
  half: { alignSelf: 'stretch', flexGrow: 1, flexBasis: 0 },
  status: { alignItems: 'center', gap: 4 },
  statusText: {
    fontSize: 17,
    lineHeight: 23,
    fontWeight: '600',
    fontFamily: Fonts.bodySemibold,
    textAlign: 'center',
  },
  // Within the text, so that the dot stays with the first word when the status needs two lines.
  // Its own direction is that of the text, which the flexible layout follows.
  dotPlace: { width: 2 * DOT, alignItems: 'flex-start' },
  // The box around it stands on the line and reaches up to the middle of the letters.
  dot: { position: 'absolute', width: DOT, height: DOT, borderRadius: DOT / 2 },
  subtitle: { minHeight: 19, fontSize: 13.5, lineHeight: 19, fontFamily: Fonts.body, textAlign: 'center' },
  hint: { minHeight: 18, fontSize: 13, lineHeight: 18, fontFamily: Fonts.body, textAlign: 'center' },
  news: { alignSelf: 'stretch' },
});
