import { StyleSheet, type StyleProp, type TextStyle } from 'react-native';
import { createStore } from '@/tools/store';

/** The highest multiplier that the user's font size may apply to a text without a cap of its own. */
export const defaultFontScaleCap = createStore<number | undefined>(undefined);

/** The measures of a text that grow with the user's font size. */
export function scaledMeasures(style: StyleProp<TextStyle>, scale: number): TextStyle {
  const { fontSize, lineHeight, letterSpacing } = StyleSheet.flatten(style) ?? {};
  return {
    ...(fontSize !== undefined && { fontSize: fontSize * scale }),
    ...(lineHeight !== undefined && { lineHeight: lineHeight * scale }),
    ...(letterSpacing !== undefined && { letterSpacing: letterSpacing * scale }),
  };
}
