/*
 * Draws a check mark that fades and grows in when its item is selected and does the reverse when
 * it is deselected. One animated value between 0 and 1 drives both opacity and scale, so the two
 * stay in step.
 */
import { useEffect } from 'react';
import { Animated, StyleSheet } from 'react-native';
import { fade, useAnimatedValue } from './animation';
import { useRedesignTokens } from './redesign';
import { SvgIcon } from './SvgIcon';
import { useReducedMotion } from './useReducedMotion';

/** The mark of the chosen item in a list; the item itself says that it is selected. */
export function CRSelectionMark({ selected }: { selected: boolean }) {
  const { accent } = useRedesignTokens();
  const reduced = useReducedMotion();
  // Begins at the end state, so an item that is already selected on mounting shows its mark
  // without fading in.
  const shown = useAnimatedValue(selected ? 1 : 0);
  useEffect(() => {
    const target = selected ? 1 : 0;
    if (reduced) {
      shown.setValue(target);
      return;
    }
    const animation = fade(shown, target, 180);
    animation.start();
    // Stops a fade that is still running when the selection flips or the mark unmounts, so it
    // can't work against the next one.
    return () => animation.stop();
  }, [selected, reduced, shown]);
  // Halfway through, at 0.5, the mark has a scale of 0.875.
  const scale = shown.interpolate({ inputRange: [0, 1], outputRange: [0.75, 1] });
  return (
    <Animated.View aria-hidden style={[styles.mark, { opacity: shown, transform: [{ scale }] }]}>
      <SvgIcon name="check-circle" size={20} color={accent} />
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  mark: { width: 20, height: 20, pointerEvents: 'none' },
});
