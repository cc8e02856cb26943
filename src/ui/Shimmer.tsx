/*
 * Draws a box in the theme's secondary background with a `Gleam` inside it, whose edge colour
 * equals the box. The caller's `style` comes last and so wins over the size, radius and colour set
 * here.
 */
import { StyleSheet, View, type DimensionValue, type StyleProp, type ViewStyle } from 'react-native';
import { Gleam } from './Gleam';
import { useTheme } from './theme';

interface ShimmerProps {
  width?: DimensionValue;
  height?: DimensionValue;
  borderRadius?: number;
  style?: StyleProp<ViewStyle>;
}

/** The placeholder of something that is loading. */
export function Shimmer({ width = '100%', height = 20, borderRadius = 8, style }: ShimmerProps) {
  const { backgroundSecondary, backgroundTertiary } = useTheme().theme;
  return (
    <View style={[styles.box, { width, height, borderRadius, backgroundColor: backgroundSecondary }, style]}>
      <Gleam edge={backgroundSecondary} middle={backgroundTertiary} />
    </View>
  );
}

/**
 * Clips the gleam to the box and its round corners.
 */
const styles = StyleSheet.create({ box: { overflow: 'hidden' } });
