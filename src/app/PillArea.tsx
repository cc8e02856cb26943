/*
 * Places notes below the safe area at the top of the window and tells the pages how much room they
 * take. The area measures itself after each layout and writes the result to a shared value, which
 * is set back to 0 when the area goes. The colours, the text and the pill's style are exported
 * separately, so that each note puts its own pill together.
 */
import { useLayoutEffect, type ReactNode } from 'react';
import { StyleSheet, View, type LayoutChangeEvent } from 'react-native';
import { useSafeAreaInsets } from '@/platform/safeArea';
import { Text } from '@/platform/text';
import { Fonts, layout } from '@/ui/tokens';
import { topRoom } from '@/ui/topRoom';

interface PillAreaProps {
  /** Higher ones lie above lower ones. */
  level: number;
  /**
   * When set, touches pass through the notes as well. Otherwise only the empty part of the area
   * lets them through, and buttons inside a note still work.
   */
  inert?: boolean;
  children: ReactNode;
}

/**
 * Used twice: as the gap above the area and as part of the reported room, so an area 30 high
 * reports 36.
 */
const EDGE = 6;

/** Where notes stand over every screen. The pages make room for them, so that they never hide a title or a button. */
export function PillArea({ level, inert, children }: PillAreaProps) {
  const { top } = useSafeAreaInsets();
  const measure = ({ nativeEvent }: LayoutChangeEvent) => topRoom.set(nativeEvent.layout.height + EDGE);
  // No layout event comes on unmounting, so without this cleanup the pages would keep the gap.
  useLayoutEffect(() => () => topRoom.set(0), []);
  return (
    <View
      onLayout={measure}
      style={[styles.area, { top: top + EDGE, zIndex: level, pointerEvents: inert ? 'none' : 'box-none' }]}
    >
      {children}
    </View>
  );
}

export const PILL_COLORS = {
  info: 'rgba(20,20,20,0.85)',
  warning: '#B45309',
  error: '#B91C1C',
  resolved: '#15803D',
} as const;

export function PillText({ text, lines }: { text: string; lines: number }) {
  return (
    <Text numberOfLines={lines} textBreakStrategy="balanced" maxFontSizeMultiplier={1.2} style={styles.text}>
      {text}
    </Text>
  );
}

/**
 * Only the inner style is exported, ready to be combined with a colour in a style array.
 */
export const pillStyle = StyleSheet.create({
  pill: {
    maxWidth: layout.maxContentWidth,
    paddingHorizontal: 12,
    paddingVertical: 7,
    borderRadius: 16,
    // Sets it off from a dark page.
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: 'rgba(255,255,255,0.24)',
  },
}).pill;

const styles = StyleSheet.create({
  area: { position: 'absolute', start: 12, end: 12, alignItems: 'center', gap: 6 },
  text: {
    color: '#FFFFFF',
    fontSize: 12,
    lineHeight: 16,
    fontWeight: '600',
    fontFamily: Fonts.bodySemibold,
    textAlign: 'center',
  },
});
