import { StyleSheet, type StyleProp, type TextStyle } from 'react-native';

/** Centred text gets lines of even length: a last line of one word looks like a mistake. */
export function lineBreaksFor(style: StyleProp<TextStyle>): 'balanced' | undefined {
  return StyleSheet.flatten(style)?.textAlign === 'center' ? 'balanced' : undefined;
}
