import { Animated, Easing, StyleSheet } from 'react-native';
import { LinearGradient } from '@/platform/linearGradient';
import { useSweep } from './animation';

export interface GleamProps {
  /** The colour of the surface, in which the light begins and ends. */
  edge: string;
  middle: string;
}

/** The light that runs over a placeholder. */
export function Gleam({ edge, middle }: GleamProps) {
  const sweep = useSweep(1500, Easing.linear);
  const translateX = sweep.interpolate({ inputRange: [0, 1], outputRange: [-200, 200] });
  return (
    <Animated.View style={[StyleSheet.absoluteFill, { transform: [{ translateX }] }]}>
      <LinearGradient
        colors={[edge, middle, edge]}
        start={{ x: 0, y: 0.5 }}
        end={{ x: 1, y: 0.5 }}
        style={StyleSheet.absoluteFill}
      />
    </Animated.View>
  );
}
