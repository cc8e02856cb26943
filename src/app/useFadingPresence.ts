/*
 * Delays the removal of an element until its fade has ended, by keeping a leaving state beside the
 * caller's visible flag.
 */
import { useEffect, useState } from 'react';
import type { Animated } from 'react-native';
import { fade, useAnimatedValue } from '@/ui/animation';
import { useReducedMotion } from '@/ui/useReducedMotion';

const FADE_MS = 220;

/** Keeps something drawn until it has faded out; with reduced motion it comes and goes at once. */
export function useFadingPresence(visible: boolean): { isPresent: boolean; opacity: Animated.Value } {
  const reduced = useReducedMotion();
  const opacity = useAnimatedValue(0);
  const [isLeaving, setLeaving] = useState(false);
  const [wasVisible, setWasVisible] = useState(visible);
  // Setting state while rendering makes React render again before it commits, so the element isn't
  // dropped for a moment before its fade begins.
  if (wasVisible !== visible) {
    setWasVisible(visible);
    setLeaving(!visible && !reduced);
  }
  const isPresent = visible || (isLeaving && !reduced);
  useEffect(() => {
    if (reduced || !isPresent) {
      opacity.setValue(visible ? 1 : 0);
      return;
    }
    const animation = fade(opacity, visible ? 1 : 0, FADE_MS);
    animation.start(({ finished }) => {
      // A stopped animation reports finished as false. Hiding during the fade in therefore doesn't
      // clear the leaving state that was just set.
      if (finished) setLeaving(false);
    });
    return () => animation.stop();
  }, [visible, isPresent, reduced, opacity]);
  return { isPresent, opacity };
}
