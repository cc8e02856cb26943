/*
 * Builds the style of one row in a long list so that the rows of a section look like a single
 * card. The caller tells the row's place, and the colours come from the theme's tokens.
 */
import { StyleSheet, type ViewStyle } from 'react-native';
import { useRedesignTokens } from './redesign';
import { radius } from './tokens';

interface Place {
  first: boolean;
  last: boolean;
  isHighlighted?: boolean;
  isDimmed?: boolean;
}

/** For long lists: the rows of a section join into one card. */
export function useRowStyle({ first, last, isHighlighted, isDimmed }: Place): ViewStyle {
  const { card, accentWash, line } = useRedesignTokens();
  // Only the first row draws a top border. Every row draws its bottom one, which doubles as the
  // divider to the next row, so no line is doubled.
  return {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: 72,
    backgroundColor: isHighlighted ? accentWash : card,
    borderColor: line,
    borderTopWidth: first ? StyleSheet.hairlineWidth : 0,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderStartWidth: StyleSheet.hairlineWidth,
    borderEndWidth: StyleSheet.hairlineWidth,
    borderTopStartRadius: first ? radius.lg : 0,
    borderTopEndRadius: first ? radius.lg : 0,
    borderBottomStartRadius: last ? radius.lg : 0,
    borderBottomEndRadius: last ? radius.lg : 0,
    opacity: isDimmed ? 0.64 : 1,
  };
}
