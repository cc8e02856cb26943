/*
 * Shows a message that slides and fades in, stays for `duration` and fades out again. One animated
 * value from 0 to 1 drives both opacity and position. The toast doesn't remove itself: at the end,
 * or on a tap, it calls `onHide`, and the owner has to stop rendering it. Under reduced motion it
 * appears and leaves without animation.
 */
import { useEffect, useEffectEvent } from 'react';
import { Animated, StyleSheet, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { useSafeAreaInsets } from '@/platform/safeArea';
import { Text } from '@/platform/text';
import { fade, useAnimatedValue } from './animation';
import { SvgIcon } from './SvgIcon';
import { useTheme } from './theme';
import { Fonts, layout, radius } from './tokens';
import { useReducedMotion } from './useReducedMotion';

interface ToastProps {
  message: string;
  type?: 'info' | 'success' | 'error';
  duration?: number;
  /** The toast has gone, or was tapped: the owner drops its message. */
  onHide?: () => void;
}

/** A notification at the top of the screen that leaves by itself. */
export function Toast({ message, type = 'info', duration = 3200, onHide }: ToastProps) {
  const { theme } = useTheme();
  const insets = useSafeAreaInsets();
  const reduced = useReducedMotion();
  const shown = useAnimatedValue(0);
  // Calls the `onHide` of the latest render. As it is no dependency of the effect, an owner that
  // passes a new function on each render doesn't restart the timer.
  const hide = useEffectEvent(() => onHide?.());

  // A new message starts over with the fade and the full time. The same text given again changes
  // no dependency, so it doesn't prolong the toast.
  useEffect(() => {
    if (reduced) shown.setValue(1);
    else {
      // A toast that is already visible goes back to the start, so that a new message is seen to
      // arrive.
      shown.setValue(0);
      fade(shown, 1, 180).start();
    }
    // The time counts from the start of the fade in. With the defaults the fade out begins after
    // 3200 ms and `onHide` follows about 140 ms later.
    const timer = setTimeout(() => {
      if (reduced) hide();
      else {
        fade(shown, 0, 140).start(({ finished }) => {
          // An interrupted fade ends with `finished` false. Without this test, a message that
          // arrives during the fade out would be dropped by the end of the one before it.
          if (finished) hide();
        });
      }
    }, duration);
    // Both are needed: the timer may still be waiting, or it has fired and the fade out is
    // running.
    return () => {
      clearTimeout(timer);
      shown.stopAnimation();
    };
  }, [message, duration, reduced, shown]);

  const icon = {
    success: { name: 'check-circle', color: theme.success },
    error: { name: 'error', color: theme.error },
    info: { name: 'info', color: theme.accentInk },
  } as const;
  // A type from outside the union, which can arrive at run time, falls back to the info icon.
  const { name, color } = Object.hasOwn(icon, type) ? icon[type] : icon.info;
  // The toast comes down by 8 while it fades in: at 0.5 it is still 4 above its place.
  const translateY = shown.interpolate({ inputRange: [0, 1], outputRange: [-8, 0] });
  return (
    <Animated.View
      style={[styles.layer, { top: insets.top + 8, opacity: shown, transform: [{ translateY }] }]}
    >
      <Pressable
        role="alert"
        aria-live="polite"
        aria-label={message}
        disabled={!onHide}
        onPress={onHide}
        style={[styles.body, { backgroundColor: theme.cardBase, borderColor: theme.border }]}
      >
        <View style={styles.icon}>
          <SvgIcon name={name} size={20} color={color} />
        </View>
        <Text style={[styles.message, { color: theme.textPrimary }]}>{message}</Text>
      </Pressable>
    </Animated.View>
  );
}

/**
 * The layer spans the screen's width, but `box-none` lets touches beside the body reach the page
 * below. On a wide screen the body stops at `maxContentWidth` and is centred.
 */
const styles = StyleSheet.create({
  layer: {
    position: 'absolute',
    start: layout.screenPaddingH,
    end: layout.screenPaddingH,
    zIndex: 1000,
    alignItems: 'center',
    pointerEvents: 'box-none',
  },
  body: {
    width: '100%',
    maxWidth: layout.maxContentWidth,
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingVertical: 14,
    borderRadius: radius.md,
    borderWidth: StyleSheet.hairlineWidth,
    shadowColor: '#000000',
    shadowOffset: { width: 0, height: 4 },
    shadowOpacity: 0.12,
    shadowRadius: 14,
    elevation: 8,
  },
  icon: { width: 20 },
  message: { flex: 1, fontSize: 14, lineHeight: 20, fontWeight: '500', fontFamily: Fonts.bodyMedium },
});
