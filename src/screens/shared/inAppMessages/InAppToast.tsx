/*
 * Shows a message above the page, slides it in and lets it go after five seconds in sight. There
 * are three ways out: a tap on the body, the close button where the message allows it, and the
 * timer. The first two go through `useInAppActions`; the timer calls `onFinished` directly and so
 * counts as neither. The entrance runs by itself and has no part in the timing.
 */
import { useEffect, useEffectEvent } from 'react';
import { Animated, StyleSheet, View } from 'react-native';
import type { InAppMessage } from '@/messaging/inAppMessages';
import { useInAppActions } from '@/messaging/useInAppActions';
import { NATIVE_DRIVER } from '@/platform/animation';
import { Pressable } from '@/platform/pressable';
import { useSafeAreaInsets } from '@/platform/safeArea';
import { useAnimatedValue } from '@/ui/animation';
import { CRText } from '@/ui/CRText';
import { LiveRegion } from '@/ui/LiveRegion';
import { useRedesignTokens } from '@/ui/redesign';
import { elevation, layout, radius } from '@/ui/tokens';
import { useInSight } from '@/ui/useInSight';
import { useReducedMotion } from '@/ui/useReducedMotion';
import { CloseButton, MessageIcon } from './messageParts';

interface InAppToastProps {
  message: InAppMessage;
  onFinished: () => void;
}

/**
 * Counted from the moment the toast is in sight, with the entrance included.
 */
const LIFETIME_MS = 5000;

/** Floats over every screen for a moment. A tap anywhere on it does what its button would. */
export function InAppToast({ message, onFinished }: InAppToastProps) {
  const { content } = message;
  const { card, line, isDark } = useRedesignTokens();
  const insets = useSafeAreaInsets();
  const { dismiss, activate } = useInAppActions(message, onFinished);
  const shown = useEntrance();
  // Reaches the latest `onFinished` without being a dependency. The owner may pass a new function
  // on each render; as a dependency, that would restart the timer each time.
  const leave = useEffectEvent(onFinished);
  const isInSight = useInSight();
  useEffect(() => {
    // Out of sight, the timer is cleared, and it begins anew on return: a toast seen for 3
    // seconds, then hidden, gets a full 5 seconds more.
    if (!isInSight) return;
    const timer = setTimeout(() => leave(), LIFETIME_MS);
    return () => clearTimeout(timer);
  }, [isInSight]);

  // Starts 12 above its place and comes down as it fades in: at 0.5 it is still 6 too high.
  const translateY = shown.interpolate({ inputRange: [0, 1], outputRange: [-12, 0] });
  return (
    <Animated.View
      style={[styles.layer, { top: insets.top + 8, opacity: shown, transform: [{ translateY }] }]}
    >
      <LiveRegion style={[styles.toast, elevation.md(isDark), { backgroundColor: card, borderColor: line }]}>
        <Pressable
          role="button"
          aria-label={content.title || content.body}
          onPress={() => activate(content.primary)}
          style={({ pressed }) => [styles.body, pressed && styles.pressed]}
        >
          <MessageIcon text={content.icon} name="bell" size={36} />
          <View style={styles.texts}>
            {content.title ? (
              <CRText strong tone="primary" numberOfLines={1}>
                {content.title}
              </CRText>
            ) : null}
            {content.body ? (
              <CRText numberOfLines={2} style={styles.detail}>
                {content.body}
              </CRText>
            ) : null}
          </View>
        </Pressable>
        {content.dismissible ? <CloseButton onPress={dismiss} /> : null}
      </LiveRegion>
    </Animated.View>
  );
}

/**
 * Gives a value that goes from 0 to 1 once the toast is mounted; it drives both the opacity and
 * the position. With reduced motion it jumps to 1, so the toast simply appears.
 */
function useEntrance(): Animated.Value {
  const shown = useAnimatedValue(0);
  const reduced = useReducedMotion();
  useEffect(() => {
    if (reduced) {
      shown.setValue(1);
      return;
    }
    // Needed if reduced motion is switched off while the toast is up, as the value is then already
    // at 1.
    shown.setValue(0);
    const entrance = Animated.spring(shown, {
      toValue: 1,
      tension: 20,
      friction: 7,
      useNativeDriver: NATIVE_DRIVER,
      isInteraction: false,
    });
    entrance.start();
    // Stops the spring on unmount or before another run, so two never drive the same value.
    return () => entrance.stop();
  }, [reduced, shown]);
  return shown;
}

/**
 * `box-none` lets touches beside the toast reach the page below, which matters on wide screens,
 * where the toast is narrower than its layer.
 */
const styles = StyleSheet.create({
  layer: {
    position: 'absolute',
    start: 12,
    end: 12,
    zIndex: 1000,
    alignItems: 'center',
    pointerEvents: 'box-none',
  },
  toast: {
    width: '100%',
    maxWidth: layout.maxContentWidth,
    flexDirection: 'row',
    alignItems: 'center',
    paddingEnd: 12,
    borderRadius: radius.lg,
    borderWidth: StyleSheet.hairlineWidth,
  },
  body: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    padding: 12,
    borderRadius: radius.lg,
  },
  pressed: { opacity: 0.8 },
  texts: { flex: 1 },
  detail: { fontSize: 13, lineHeight: 18 },
});
