import type { ReactNode } from 'react';
import { StyleSheet, type StyleProp, type TextStyle } from 'react-native';
import { Text } from '@/platform/text';
import { LiveRegion } from '@/ui/LiveRegion';
import { Fonts, useTheme } from '@/ui/tokens';

const TONES = {
  primary: 'textPrimary',
  secondary: 'textSecondary',
  success: 'successLight',
  error: 'errorLight',
} as const;

interface TvTextProps {
  children?: ReactNode;
  kind?: 'title' | 'heading' | 'body' | 'label';
  tone?: keyof typeof TONES;
  /** A screen reader says it when it changes. */
  live?: boolean;
  style?: StyleProp<TextStyle>;
}

/** Text to be read from the other side of a living room. */
export function TvText({ children, kind = 'body', tone = 'primary', live, style }: TvTextProps) {
  const { theme } = useTheme();
  const isHeading = kind === 'title' || kind === 'heading';
  const text = (
    <Text
      role={isHeading ? 'heading' : undefined}
      // A last line of one word looks like a mistake, the more so in large letters.
      textBreakStrategy="balanced"
      style={[styles[kind], { color: theme[TONES[tone]] }, style]}
    >
      {children}
    </Text>
  );
  return live ? <LiveRegion>{text}</LiveRegion> : text;
}

const styles = StyleSheet.create({
  title: { fontSize: 34, lineHeight: 41, fontWeight: '700', fontFamily: Fonts.displayBold },
  heading: { fontSize: 26, lineHeight: 32, fontWeight: '700', fontFamily: Fonts.displayBold },
  body: { fontSize: 18, lineHeight: 26, fontFamily: Fonts.body },
  label: { fontSize: 16, lineHeight: 22, fontFamily: Fonts.body },
});
