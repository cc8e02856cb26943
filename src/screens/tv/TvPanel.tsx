/*
 * Draws a rounded box in the theme's colour; the caller's style comes last, so it wins over the
 * padding, gap and background set here.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View, type StyleProp, type ViewStyle } from 'react-native';
import { useTheme } from '@/ui/tokens';

interface TvPanelProps {
  children: ReactNode;
  style?: StyleProp<ViewStyle>;
}

export function TvPanel({ children, style }: TvPanelProps) {
  const { theme } = useTheme();
  return <View style={[styles.panel, { backgroundColor: theme.backgroundTertiary }, style]}>{children}</View>;
}

const styles = StyleSheet.create({ panel: { borderRadius: 24, padding: 20, gap: 12 } });
