import type { TextStyle } from 'react-native';

const JOINED_LETTERS = /[\u0600-\u06ff\u0900-\u097f]/;

/** For a text in capitals: they look better apart, but Arabic and Hindi words would be torn. */
export function captionStyle(text: string, letterSpacing: number): TextStyle {
  return {
    letterSpacing: JOINED_LETTERS.test(text) ? 0 : letterSpacing,
    // Vietnamese marks reach over the line, where a phone would cut them.
    paddingTop: 2,
    marginTop: -2,
  };
}
