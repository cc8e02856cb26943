/*
 * Draws a bar with a surface of its own at the bottom of a page and keeps its content clear of the
 * system's edge. Background and top line span the full width, while the wide layout's style
 * applies to the inner content alone.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from '@/platform/safeArea';
import { useRedesignTokens } from './redesign';
import { layout } from './tokens';
import { useWideLayout } from './useWideLayout';

interface DockProps {
  children: ReactNode;
  /** The keyboard covers the system's own edge. */
  aboveKeyboard?: boolean;
  /**
   * Gets the whole height, bottom padding included, after the first layout and again when the
   * layout changes.
   */
  onHeight?: (height: number) => void;
}

/** Stays in sight below what scrolls: what the page is there to do. */
export function Dock({ children, aboveKeyboard, onHeight }: DockProps) {
  const { card, line } = useRedesignTokens();
  // An inset of 34 gives a bottom padding of 34; above the keyboard, or with no inset, it is 10.
  const { bottom } = useSafeAreaInsets();
  const { contentStyle } = useWideLayout();
  return (
    <View
      testID="dock"
      onLayout={({ nativeEvent }) => onHeight?.(nativeEvent.layout.height)}
      style={[
        styles.dock,
        {
          paddingBottom: Math.max(aboveKeyboard ? 0 : bottom, 10),
          backgroundColor: card,
          borderTopColor: line,
        },
      ]}
    >
      <View style={[styles.content, contentStyle]}>{children}</View>
    </View>
  );
}

const styles = StyleSheet.create({
  dock: { paddingTop: 12, borderTopWidth: StyleSheet.hairlineWidth },
  content: { paddingHorizontal: layout.screenPaddingH },
});
