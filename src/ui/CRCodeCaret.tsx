/*
 * Draws a thin bar that blinks in a loop, or stands still and visible under reduced motion.
 */
import { useEffect } from 'react';
import { Animated, StyleSheet } from 'react-native';
import { fade, useAnimatedValue } from './animation';
import { useReducedMotion } from './useReducedMotion';

export function CRCodeCaret({ color }: { color: string }) {
  const reduced = useReducedMotion();
  const shown = useAnimatedValue(1);
  useEffect(() => {
    // A stopped blink can leave the bar half faded or gone, so it is made visible before anything
    // else.
    shown.setValue(1);
    if (reduced) return;
    // One round takes 420 + 140 + 320 + 140 = 1020 ms and ends at full opacity, where the next
    // begins.
    const blink = Animated.loop(
      Animated.sequence([Animated.delay(420), fade(shown, 0, 140), Animated.delay(320), fade(shown, 1, 140)]),
    );
    blink.start();
    return () => blink.stop();
  }, [reduced, shown]);
  return <Animated.View style={[styles.caret, { backgroundColor: color, opacity: shown }]} />;
}

const styles = StyleSheet.create({
  caret: { width: 2, height: 24, borderRadius: 1 },
});
