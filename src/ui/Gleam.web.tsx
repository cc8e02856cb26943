import { StyleSheet, View, type ViewStyle } from 'react-native';
import type { GleamProps } from './Gleam';
import { useReducedMotion } from './useReducedMotion';

/** Moved by the browser itself: an animated value would draw each placeholder anew at every frame. */
export function Gleam({ edge, middle }: GleamProps) {
  const reduced = useReducedMotion();
  const light = { backgroundImage: `linear-gradient(90deg, ${edge}, ${middle}, ${edge})` } as ViewStyle;
  return <View style={[StyleSheet.absoluteFill, light, !reduced && styles.moving]} />;
}

const styles = StyleSheet.create({
  moving: {
    animationDuration: '1.5s',
    animationIterationCount: 'infinite',
    animationKeyframes: {
      '0%': { transform: 'translateX(-200px)' },
      '100%': { transform: 'translateX(200px)' },
    },
    animationTimingFunction: 'linear',
  } as ViewStyle,
});
