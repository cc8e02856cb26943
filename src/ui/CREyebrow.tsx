/*
 * Draws a dim one-colour caption from a plain string. The string goes both to captionStyle, for
 * the style that suits it, and to capitals, for the text shown, which is why children can't be
 * other elements.
 */
import { StyleSheet, type StyleProp, type TextStyle } from 'react-native';
import { capitals } from '@/i18n/capitals';
import { Text } from '@/platform/text';
import { captionStyle } from './captionStyle';
import { lineBreaksFor } from './lineBreaks';
import { useRedesignTokens } from './redesign';
import { FONT_SCALE, Fonts } from './tokens';

interface CREyebrowProps {
  children: string;
  style?: StyleProp<TextStyle>;
}

/** The small caption above a title or a group. */
export function CREyebrow({ children, style }: CREyebrowProps) {
  const { inkDim } = useRedesignTokens();
  // The caller's style comes last, so it wins over the colour and sizes here, and it also decides
  // the line breaks.
  return (
    <Text
      maxFontSizeMultiplier={FONT_SCALE.control}
      textBreakStrategy={lineBreaksFor(style)}
      style={[styles.text, captionStyle(children, 1.3), { color: inkDim }, style]}
    >
      {capitals(children)}
    </Text>
  );
}

const styles = StyleSheet.create({
  text: {
    fontSize: 11,
    lineHeight: 14,
    fontWeight: '700',
    fontFamily: Fonts.bodySemibold,
  },
});
