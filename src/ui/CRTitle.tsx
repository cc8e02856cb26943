/*
 * Renders a title in one of four sizes, in the ink colour of the theme. The size's style follows
 * the common one and the caller's style comes last, so each can override what stands before it.
 */
import type { ReactNode } from 'react';
import { StyleSheet, type StyleProp, type TextStyle } from 'react-native';
import { Text } from '@/platform/text';
import { lineBreaksFor } from './lineBreaks';
import { useRedesignTokens } from './redesign';
import { FONT_SCALE, Fonts } from './tokens';

interface CRTitleProps {
  children?: ReactNode;
  size?: 'sm' | 'md' | 'lg' | 'xl';
  style?: StyleProp<TextStyle>;
  numberOfLines?: number;
  /** Lets a screen reader jump to it. */
  heading?: boolean;
}

/**
 * The two large sizes have a limit on how far the system's text setting enlarges them; the smaller
 * two pass `undefined` and set none here.
 */
export function CRTitle({ children, size = 'md', style, numberOfLines, heading }: CRTitleProps) {
  const { ink } = useRedesignTokens();
  return (
    <Text
      role={heading ? 'heading' : undefined}
      numberOfLines={numberOfLines}
      textBreakStrategy={lineBreaksFor(style)}
      maxFontSizeMultiplier={size === 'lg' || size === 'xl' ? FONT_SCALE.display : undefined}
      style={[styles.title, styles[size], { color: ink }, style]}
    >
      {children}
    </Text>
  );
}

/**
 * Padding of 3 and margin of -3 cancel out, so the extra room for the letters doesn't move the
 * neighbours. `sm` replaces the display font with the body font but keeps the weight.
 */
const styles = StyleSheet.create({
  title: {
    fontWeight: '700',
    letterSpacing: 0,
    fontFamily: Fonts.displayBold,
    // Hindi and Arabic letters reach over the line, where a phone would cut them.
    paddingVertical: 3,
    marginVertical: -3,
  },
  sm: { fontSize: 20, lineHeight: 25, fontFamily: Fonts.body },
  md: { fontSize: 26, lineHeight: 31 },
  lg: { fontSize: 34, lineHeight: 39 },
  xl: { fontSize: 56, lineHeight: 58 },
});
