/*
 * Renders text whose colour comes from the theme by way of a tone and whose size depends on the
 * device. The caller's style is applied last, so it wins over size, colour and weight, and it also
 * decides the line breaking strategy.
 */
import type { ReactNode } from 'react';
import { StyleSheet, type StyleProp, type TextStyle } from 'react-native';
import { deviceInfo } from '@/platform/deviceInfo';
import { Text } from '@/platform/text';
import { lineBreaksFor } from './lineBreaks';
import { useRedesignTokens } from './redesign';
import { Fonts } from './tokens';

/**
 * Holds names of tokens instead of colours, so that each render looks the colour up in the current
 * theme. `as const` keeps the names literal, which lets the compiler check them as keys of the
 * tokens.
 */
const TONES = {
  primary: 'ink',
  secondary: 'inkSoft',
  tertiary: 'inkDim',
  accent: 'accentInk',
  success: 'good',
  danger: 'danger',
} as const;

interface CRTextProps {
  children?: ReactNode;
  tone?: keyof typeof TONES;
  /** For the words that count in a text, and for names. */
  strong?: boolean;
  style?: StyleProp<TextStyle>;
  numberOfLines?: number;
}

/** Body text. */
export function CRText({ children, tone = 'secondary', strong, style, numberOfLines }: CRTextProps) {
  const tokens = useRedesignTokens();
  return (
    <Text
      numberOfLines={numberOfLines}
      textBreakStrategy={lineBreaksFor(style)}
      style={[styles.text, { color: tokens[TONES[tone]] }, strong && styles.strong, style]}
    >
      {children}
    </Text>
  );
}

/**
 * The choice between the two sizes is made once, when the module loads.
 */
const styles = StyleSheet.create({
  text: {
    // A TV is read from the other side of the room.
    ...(deviceInfo.isTV ? { fontSize: 18, lineHeight: 26 } : { fontSize: 14, lineHeight: 20 }),
    fontFamily: Fonts.body,
  },
  strong: { fontWeight: '600', fontFamily: Fonts.bodySemibold },
});
