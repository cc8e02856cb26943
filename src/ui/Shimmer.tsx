import {
  Animated,
  Easing,
  StyleSheet,
  View,
  type DimensionValue,
  type StyleProp,
  type ViewStyle,
} from 'react-native';
import { LinearGradient } from '@/platform/linearGradient';
import { useSweep } from './animation';
import { useTheme } from './theme';

interface ShimmerProps {
  width?: DimensionValue;
  height?: DimensionValue;
  borderRadius?: number;
  style?: StyleProp<ViewStyle>;
}

/** The placeholder of something that is loading. */
export function Shimmer({ width = '100%', height = 20, borderRadius = 8, style }: ShimmerProps) {
  const { theme } = useTheme();
  const sweep = useSweep(1500, Easing.linear);
  const translateX = sweep.interpolate({ inputRange: [0, 1], outputRange: [-200, 200] });
  return (
    <View
      style={[styles.box, { width, height, borderRadius, backgroundColor: theme.backgroundSecondary }, style]}
    >
      <Animated.View style={[StyleSheet.absoluteFill, { transform: [{ translateX }] }]}>
        <LinearGradient
          colors={[theme.backgroundSecondary, theme.backgroundTertiary, theme.backgroundSecondary]}
          start={{ x: 0, y: 0.5 }}
          end={{ x: 1, y: 0.5 }}
          style={StyleSheet.absoluteFill}
        />
      </Animated.View>
    </View>
  );
}

const styles = StyleSheet.create({ box: { overflow: 'hidden' } });
