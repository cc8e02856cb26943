import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { Animated, Easing } from 'react-native';
import { NATIVE_DRIVER } from '@/platform/animation';
import { useReducedMotion } from './useReducedMotion';

/** A number that lives as long as the component and moves without redrawing it. */
export function useAnimatedValue(initial: number): Animated.Value {
  return useState(() => new Animated.Value(initial))[0];
}

/** Work that runs after interactions doesn't wait for it, unless `start` gets a `createInteractionHandle()`. */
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

/**
 * A number that follows the target. One that is there already isn't moved: an animation takes every frame of
 * its duration, also when nothing can be seen of it, and a screen that opens has better use for them.
 * Not for components in `memo`: React 19.2 never gives their effect events a new target.
 */
export function useFollowingValue(
  target: number,
  reduced: boolean,
  move: (value: Animated.Value, target: number) => Animated.CompositeAnimation,
): Animated.Value {
  const value = useAnimatedValue(target);
  const restsAt = useRef<number | null>(target);
  const begin = useEffectEvent(() => move(value, target));
  useEffect(() => {
    if (restsAt.current === target) return;
    if (reduced) {
      value.setValue(target);
      restsAt.current = target;
      return;
    }
    restsAt.current = null;
    const animation = begin();
    animation.start(({ finished }) => {
      if (finished) restsAt.current = target;
    });
    return () => animation.stop();
  }, [target, reduced, value]);
  return value;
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
