/*
 * Lays out a page's title with an optional eyebrow above, a subtitle below and an element beside
 * it. The row may wrap: when the title's minimum width and the element don't fit next to each
 * other, the element drops to a line of its own.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View, type StyleProp, type ViewStyle } from 'react-native';
import { Text } from '@/platform/text';
import { CREyebrow } from './CREyebrow';
import { CRText } from './CRText';
import { useRedesignTokens } from './redesign';
import { useTextWidth } from './textScaling';
import { Fonts } from './tokens';

interface CRPageHeaderProps {
  eyebrow?: string;
  title: string;
  subtitle?: string;
  right?: ReactNode;
  style?: StyleProp<ViewStyle>;
}

/**
 * Used both as the cap on the title's scaling and for the width kept free for it, so that the two
 * grow to the same limit.
 */
const TITLE_SCALE = 1.7;
/** The title keeps room for a word of this width; what stands beside it moves below instead. */
const LONG_WORD = 160;

export function CRPageHeader({ eyebrow, title, subtitle, right, style }: CRPageHeaderProps) {
  const { ink } = useRedesignTokens();
  const wordWidth = useTextWidth(LONG_WORD, TITLE_SCALE);
  // The copy column has flex 1 and would shrink rather than wrap, so the minimum width is what
  // forces the break. Without an element beside it there is nothing to move, and no minimum is
  // set.
  return (
    <View style={[styles.row, style]}>
      <View style={[styles.copy, right ? { minWidth: wordWidth } : null]}>
        {eyebrow ? <CREyebrow style={styles.eyebrow}>{eyebrow}</CREyebrow> : null}
        <Text role="heading" maxFontSizeMultiplier={TITLE_SCALE} style={[styles.title, { color: ink }]}>
          {title}
        </Text>
        {subtitle ? <CRText style={styles.subtitle}>{subtitle}</CRText> : null}
      </View>
      {right ? <View style={styles.right}>{right}</View> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'flex-start',
    columnGap: 12,
    rowGap: 8,
    marginBottom: 14,
  },
  copy: { flex: 1 },
  eyebrow: { marginBottom: 4 },
  title: { fontSize: 26, lineHeight: 31, fontWeight: '700', fontFamily: Fonts.displayBold },
  subtitle: { marginTop: 6 },
  right: { marginTop: 2 },
});
