/*
 * Draws a short text in a rounded box, with the colours of fill, text and border looked up by tone
 * from the current theme. It keeps no state, so a new tone or theme shows on the next render.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View, type StyleProp, type ViewStyle } from 'react-native';
import { Text } from '@/platform/text';
import { useRedesignTokens } from './redesign';
import { FONT_SCALE, Fonts } from './tokens';

interface CRChipProps {
  children?: ReactNode;
  tone?: 'neutral' | 'good' | 'accent' | 'warn' | 'danger';
  style?: StyleProp<ViewStyle>;
}

/** A small status label. */
export function CRChip({ children, tone = 'neutral', style }: CRChipProps) {
  const tokens = useRedesignTokens();
  const none = 'transparent';
  // Only neutral has a visible border; the others use a transparent one, so a chip keeps its size
  // when its tone changes.
  const { fill, text, border } = {
    neutral: { fill: tokens.sunken, text: tokens.inkSoft, border: tokens.line },
    good: { fill: tokens.goodWash, text: tokens.good, border: none },
    accent: { fill: tokens.accentWash, text: tokens.accentInk, border: none },
    warn: { fill: tokens.warnWash, text: tokens.warn, border: none },
    danger: { fill: tokens.dangerWash, text: tokens.danger, border: none },
  }[tone];
  // The caller's style comes last and can override the tone's colours.
  return (
    <View style={[styles.chip, { backgroundColor: fill, borderColor: border }, style]}>
      <Text maxFontSizeMultiplier={FONT_SCALE.dense} style={[styles.text, { color: text }]}>
        {children}
      </Text>
    </View>
  );
}

/**
 * The radius is half the minimum height, which gives round ends at 26. Digits of equal width keep
 * the chip steady while a number in it counts.
 */
const styles = StyleSheet.create({
  chip: {
    minHeight: 26,
    paddingHorizontal: 11,
    borderRadius: 13,
    borderWidth: StyleSheet.hairlineWidth,
    alignItems: 'center',
    justifyContent: 'center',
  },
  text: {
    fontSize: 12,
    lineHeight: 15,
    fontWeight: '700',
    fontFamily: Fonts.bodySemibold,
    fontVariant: ['tabular-nums'],
  },
});
