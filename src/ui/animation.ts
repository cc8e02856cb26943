import { useEffect, useState } from 'react';
import { Animated, Easing } from 'react-native';
import { NATIVE_DRIVER } from '@/platform/animation';
import { useReducedMotion } from './useReducedMotion';

/** A number that lives as long as the component and moves without redrawing it. */
export function useAnimatedValue(initial: number): Animated.Value {
  return useState(() => new Animated.Value(initial))[0];
}

/** Never waited for by work that runs after interactions; see `createInteractionHandle` for those that are. */
export function fade(
  value: Animated.Value,
  toValue: number,
  duration: number,
  easing = Easing.inOut(Easing.ease),
): Animated.CompositeAnimation {
  return Animated.timing(value, {
    toValue,
    duration,
    easing,
    useNativeDriver: NATIVE_DRIVER,
    isInteraction: false,
  });
}

/** Runs from 0 to 1 over and over; stands in the middle while motion is reduced. */
export function useSweep(duration: number, easing: (value: number) => number): Animated.Value {
  const reduced = useReducedMotion();
  // Every round begins at the number that the value was made with.
  const sweep = useAnimatedValue(0);
  useEffect(() => {
    if (reduced) {
      sweep.setValue(0.5);
      return;
    }
    const loop = Animated.loop(fade(sweep, 1, duration, easing));
    loop.start();
    return () => loop.stop();
  }, [reduced, sweep, duration, easing]);
  return sweep;
}
