/*
 * Provides the round button used across the chat, which shrinks slightly while it is held. The
 * size change sits on an outer animated view, and the pressable inside handles presses, label and
 * dimming.
 */
import type { ReactNode } from 'react';
import { Animated, StyleSheet, type StyleProp, type ViewStyle } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { fade, useAnimatedValue } from '@/ui/animation';
import { useReducedMotion } from '@/ui/useReducedMotion';

interface ScaleButtonProps {
  label: string;
  disabled?: boolean;
  leavesFocus?: boolean;
  onPress: () => void;
  /** Of the round surface. */
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** A round button of the chat: its picture says what it does, its label says it aloud. */
export function ScaleButton(props: ScaleButtonProps) {
  const { label, disabled = false, leavesFocus, onPress, style, children } = props;
  const reduced = useReducedMotion();
  const scale = useAnimatedValue(1);
  const move = (size: number, duration: number) => {
    // Reduced motion sets full size directly, which also restores a button caught halfway when the
    // setting changes. Otherwise a new animation on the value replaces the running one, so a quick
    // release turns around from the size reached.
    if (reduced) scale.setValue(1);
    else fade(scale, size, duration).start();
  };
  return (
    <Animated.View style={{ transform: [{ scale }] }}>
      <Pressable
        role="button"
        aria-label={label}
        aria-disabled={disabled}
        disabled={disabled}
        leavesFocus={leavesFocus}
        onPress={onPress}
        onPressIn={() => move(0.96, 90)}
        onPressOut={() => move(1, 140)}
        style={({ pressed }) => [styles.button, style, pressed && styles.pressed]}
      >
        {children}
      </Pressable>
    </Animated.View>
  );
}

/**
 * The caller's style comes between these two: its width of 40 wins over 44, but the pressed
 * opacity wins over the caller's.
 */
const styles = StyleSheet.create({
  button: { width: 44, height: 44, borderRadius: 22, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: 0.86 },
});
