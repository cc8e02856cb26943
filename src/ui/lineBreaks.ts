import { StyleSheet, type StyleProp, type TextStyle } from 'react-native';

/** Centred text gets lines of even length: a last line of one word looks like a mistake. */
export function lineBreaksFor(style: StyleProp<TextStyle>): 'balanced' | undefined {
  return StyleSheet.flatten(style)?.textAlign === 'center' ? 'balanced' : undefined;
}

/** An address that needs two lines breaks before its host, not before its last letter. */
export const addressLines = (address: string) => address.replace('@', '\u200b@');
