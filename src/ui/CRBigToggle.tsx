/*
 * Draws a sliding switch whose state lives with its owner: a tap or a swipe calls onPress, and the
 * picture changes once new props come back. Two animated values run side by side: the knob's
 * position moves to the end as soon as connecting starts, while the fill waits for on. Taps and
 * swipes meet in useSwipe, which shares one flag between them so that a single gesture reports
 * once.
 */
import { useEffect, useRef, useState } from 'react';
import { ActivityIndicator, Animated, Easing, StyleSheet, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { capitals } from '@/i18n/capitals';
import { useTranslation } from '@/i18n/useTranslation';
import { layoutDirection } from '@/platform/layoutDirection';
import { Text } from '@/platform/text';
import { fade, useAnimatedValue, useFollowingValue } from './animation';
import { captionStyle } from './captionStyle';
import { useRedesignTokens } from './redesign';
import { SvgIcon } from './SvgIcon';
import { Fonts } from './tokens';
import { usePanResponder } from './usePanResponder';
import { useReducedMotion } from './useReducedMotion';

interface CRBigToggleProps {
  on: boolean;
  /**
   * Locks the toggle without a wording of its own: the label still follows the other flags.
   */
  busy?: boolean;
  connecting?: boolean;
  disconnecting?: boolean;
  onPress: () => void;
  /**
   * The knob and its insets take 92 of this, so there is travel only above that.
   */
  width?: number;
  /** Keeps taps alive while a connection is being set up, so that it can be called off. */
  cancellable?: boolean;
}

const KNOB = 76;
const INSET = 8;

/** The switch that connects and disconnects: it reports what the user wants and shows what its owner says. */
export function CRBigToggle(props: CRBigToggleProps) {
  const { on, busy = false, connecting = false, disconnecting = false, onPress, width = 300 } = props;
  const { accent, card, sunken, good, inkSoft, inkDim, lineStrong, onAccent } = useRedesignTokens();
  const { t } = useTranslation();
  const reduced = useReducedMotion();

  // Two degrees of locking: locked stops swipes and is announced as busy, while tappable decides
  // about taps. With connecting and cancellable set, a tap still gets through but a swipe doesn't;
  // disconnecting stops both.
  const locked = busy || connecting || disconnecting;
  const tappable = !locked || (props.cancellable === true && !disconnecting);
  // From the inset at one end to the inset at the other: 300 - 76 - 16 = 208 by default.
  const travel = width - KNOB - 2 * INSET;
  // The knob's start offset is mirrored by the layout, but translateX and dx are physical, so
  // their sign has to be turned by hand.
  const towardsEnd = layoutDirection.isRTL() ? -1 : 1;

  const { position, arrived } = useKnob(on, connecting, reduced);
  const fill = useFill(on, disconnecting, reduced);
  const swipe = useSwipe(
    onPress,
    ({ dx }) => {
      // Positive means towards the "on" end in either direction of writing. The swipe must cover
      // 28% of the travel and at least 28: 58.24 at width 300, but 28 at width 180, where the
      // share is only 24.64. A swipe towards the side the switch is already on does nothing.
      const distance = dx * towardsEnd;
      const threshold = Math.max(28, travel * 0.28);
      return !locked && (on ? distance < -threshold : distance > threshold);
    },
    !locked,
  );

  // The order matters where flags overlap: connecting is named before disconnecting, and both
  // before the resting state.
  const label = connecting
    ? 'home.connecting'
    : disconnecting
      ? 'home.disconnecting'
      : on
        ? 'home.toggleOn'
        : 'home.toggleOff';
  const caption = (text: string, color: string) => (
    <Text style={[styles.labelText, captionStyle(text, 0.3), { color }]}>{capitals(text)}</Text>
  );

  // Both captions stay mounted and fade on different values: "off" goes with the knob, "on" comes
  // with the fill, so neither is fully shown while connecting. They are hidden from screen readers
  // because the Pressable carries the name. With reduced motion the spinner doesn't wait for
  // arrived, which stays false then.
  return (
    <View {...swipe.panHandlers} style={styles.frame}>
      <Pressable
        role="switch"
        aria-label={t(label)}
        aria-checked={on}
        aria-busy={locked}
        aria-disabled={!tappable}
        disabled={!tappable}
        onPress={swipe.onTap}
        style={({ pressed }) => [
          styles.track,
          { width, borderColor: on ? 'transparent' : lineStrong, opacity: pressed ? 0.9 : 1 },
        ]}
      >
        <Animated.View
          style={[
            StyleSheet.absoluteFill,
            styles.fill,
            { backgroundColor: fill.interpolate({ inputRange: [0, 1], outputRange: [sunken, good] }) },
          ]}
        />
        <Animated.View
          aria-hidden
          style={[
            styles.label,
            styles.onLabel,
            { opacity: fill.interpolate({ inputRange: [0, 0.55, 1], outputRange: [0, 0.2, 1] }) },
          ]}
        >
          {caption(t('home.toggleOn'), onAccent)}
        </Animated.View>
        <Animated.View
          aria-hidden
          style={[
            styles.label,
            styles.offLabel,
            { opacity: position.interpolate({ inputRange: [0, 0.45, 1], outputRange: [1, 0.2, 0] }) },
          ]}
        >
          {caption(t('home.toggleOff'), inkDim)}
        </Animated.View>
        <Animated.View
          style={[
            styles.knob,
            {
              backgroundColor: on || connecting ? '#FFFFFF' : card,
              transform: [{ translateX: Animated.multiply(position, travel * towardsEnd) }],
            },
          ]}
        >
          {connecting && !reduced ? <Pulse color={accent} /> : null}
          {connecting && !on && (arrived || reduced) ? (
            <ActivityIndicator size="small" color={accent} />
          ) : (
            <SvgIcon name="power" size={34} color={on ? good : inkSoft} />
          )}
        </Animated.View>
      </Pressable>
    </View>
  );
}

/** Where the knob is, from 0 to 1, and whether it has come to rest at the end while connecting. */
function useKnob(on: boolean, connecting: boolean, reduced: boolean) {
  // Starts from on alone: a toggle mounted while connecting slides over from the start, one
  // mounted as on is already at the end.
  const position = useAnimatedValue(on ? 1 : 0);
  const [arrived, setArrived] = useState(false);
  useEffect(() => {
    // Connecting and on share the end position, so the knob stays put when the connection succeeds
    // and goes back when both are false.
    const target = on || connecting ? 1 : 0;
    if (reduced) {
      position.setValue(target);
      return;
    }
    const settingUp = connecting && !on;
    // Both springs are slightly underdamped, with ratios of about 0.74 and 0.87, so the knob runs
    // a little past its target, more so while setting up.
    const spring = Animated.spring(position, {
      toValue: target,
      ...(settingUp
        ? { stiffness: 260, damping: 22, mass: 0.85 }
        : { stiffness: 210, damping: 24, mass: 0.9 }),
      useNativeDriver: false,
      isInteraction: false,
    });
    // A stopped spring reports finished as false, so a move that was cut short doesn't count as an
    // arrival.
    spring.start(({ finished }) => {
      if (finished && settingUp) setArrived(true);
    });
    // Runs before each new move as well as on unmount, so an arrival doesn't carry over to the
    // next connection.
    return () => {
      spring.stop();
      setArrived(false);
    };
  }, [on, connecting, reduced, position]);
  return { position, arrived };
}

/**
 * Follows on alone and leaves connecting out, so the track takes its colour only once the owner
 * reports the connection. Turning on takes 380 ms; turning off takes 280 ms if disconnecting is
 * still set, otherwise 220 ms.
 */
function useFill(on: boolean, disconnecting: boolean, reduced: boolean) {
  return useFollowingValue(on ? 1 : 0, reduced, (fill, toValue) =>
    Animated.timing(fill, {
      toValue,
      duration: on ? 380 : disconnecting ? 280 : 220,
      useNativeDriver: false,
      isInteraction: false,
    }),
  );
}

/** A swipe that ends over the toggle is followed by a click in browsers: it mustn't count as a tap too. */
function useSwipe(onPress: () => void, switches: (gesture: { dx: number }) => boolean, enabled: boolean) {
  // A ref and not state, because onTap has to see the change at once, without a new render.
  const swiping = useRef(false);
  const endSwipe = () => {
    // The click arrives after the release, so the flag must outlast the current handler; a zero
    // delay clears it in time for the next real tap.
    setTimeout(() => {
      swiping.current = false;
    }, 0);
  };
  const { panHandlers } = usePanResponder({
    // Up to 6 of sideways movement remains a tap. Once claimed, even a swipe too short to switch
    // swallows the click that follows it.
    claimMove: ({ dx }) => enabled && Math.abs(dx) > 6,
    onGrant: () => {
      swiping.current = true;
    },
    onRelease: (gesture) => {
      endSwipe();
      if (switches(gesture)) onPress();
    },
    onTerminate: endSwipe,
  });
  const onTap = () => {
    if (!swiping.current) onPress();
  };
  return { panHandlers, onTap };
}

/**
 * A ring that grows from 0.72 to full size while it fades from 0.6 to nothing; halfway it stands
 * at 0.86 and 0.3. It is invisible when the loop starts over, so it isn't seen shrinking.
 */
function Pulse({ color }: { color: string }) {
  const phase = useAnimatedValue(0);
  useEffect(() => {
    const loop = Animated.loop(fade(phase, 1, 1400, Easing.out(Easing.ease)));
    loop.start();
    return () => loop.stop();
  }, [phase]);
  return (
    <Animated.View
      style={[
        styles.pulse,
        {
          borderColor: color,
          opacity: phase.interpolate({ inputRange: [0, 1], outputRange: [0.6, 0] }),
          transform: [{ scale: phase.interpolate({ inputRange: [0, 1], outputRange: [0.72, 1] }) }],
        },
      ]}
    />
  );
}

/**
 * The sizes hang together: the height of 92 is the knob's 76 plus two insets of 8, 46 is half of
 * it, and the pulse of 68 fits inside the knob. Changing KNOB or INSET means changing these as
 * well.
 */
const styles = StyleSheet.create({
  frame: { alignSelf: 'center' },
  track: {
    height: 92,
    borderRadius: 46,
    borderWidth: StyleSheet.hairlineWidth,
    overflow: 'hidden',
  },
  fill: { borderRadius: 46 },
  label: { position: 'absolute', top: 0, bottom: 0, justifyContent: 'center' },
  onLabel: { start: 30 },
  offLabel: { end: 30 },
  labelText: {
    fontSize: 15,
    lineHeight: 21,
    fontWeight: '700',
    fontFamily: Fonts.bodySemibold,
  },
  knob: {
    position: 'absolute',
    top: INSET,
    start: INSET,
    width: KNOB,
    height: KNOB,
    borderRadius: KNOB / 2,
    alignItems: 'center',
    justifyContent: 'center',
    shadowColor: '#000000',
    shadowOpacity: 0.18,
    shadowRadius: 16,
    shadowOffset: { width: 0, height: 6 },
    elevation: 4,
  },
  pulse: { position: 'absolute', width: 68, height: 68, borderRadius: 34, borderWidth: 2 },
});
