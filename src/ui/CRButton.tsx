/*
 * Draws a button that shrinks slightly under the finger and can swap its title for a spinner. The
 * kind picks one set of colours for the box, the title, the icon and the spinner. Two hooks keep
 * state beside it: one scales the outer container on press, the other remembers where the title
 * needed several lines, so that the icon is left out there. Disabled and loading both make it
 * inert, which stops presses and the press movement alike.
 */
import { useEffect, useState } from 'react';
import {
  ActivityIndicator,
  Animated,
  StyleSheet,
  View,
  type LayoutChangeEvent,
  type StyleProp,
  type ViewStyle,
} from 'react-native';
import { Pressable } from '@/platform/pressable';
import { NATIVE_DRIVER } from '@/platform/animation';
import { useWindowMetrics } from '@/platform/appearance';
import { deviceInfo } from '@/platform/deviceInfo';
import { Text } from '@/platform/text';
import { fade, useAnimatedValue } from './animation';
import { useRedesignTokens } from './redesign';
import { SvgIcon, type IconName } from './SvgIcon';
import { FONT_SCALE, Fonts, radius, sizes } from './tokens';
import { useReducedMotion } from './useReducedMotion';

export interface CRButtonProps {
  title: string;
  onPress?: () => void;
  /** "danger" leads to what can't be taken back, "destructive" does it. */
  kind?: 'solid' | 'ink' | 'ghost' | 'soft' | 'danger' | 'destructive';
  size?: 'lg' | 'md';
  icon?: IconName;
  disabled?: boolean;
  /** A spinner in place of the title; the button keeps its size. */
  loading?: boolean;
  /** For the outer container, which carries the press movement. */
  style?: StyleProp<ViewStyle>;
  maxFontSizeMultiplier?: number;
  /** On a TV it has the focus as soon as it appears. */
  preferredFocus?: boolean;
}

/**
 * Disabled and loading differ only in looks and in what is announced: disabled dims the button to
 * 0.48, while loading keeps the full colour and reports busy.
 */
export function CRButton(props: CRButtonProps) {
  const {
    title,
    onPress,
    kind = 'solid',
    size = 'lg',
    icon,
    disabled = false,
    loading = false,
    style,
  } = props;
  const colors = useKindColors()[kind];
  const inert = disabled || loading;
  const press = usePressScale(inert);
  const iconPlace = useIconPlace(title);
  // While loading, the title is made transparent and not removed, because its layout is what holds
  // the button's size; the spinner lies over it. The name stays on the Pressable, so hiding the
  // content doesn't leave the button nameless. The title is measured only when there is an icon to
  // place.
  return (
    <Animated.View style={[style, { transform: [{ scale: press.scale }] }]}>
      <Pressable
        role="button"
        aria-label={title}
        aria-disabled={inert}
        aria-busy={loading}
        disabled={inert}
        preferredFocus={props.preferredFocus}
        onPress={onPress}
        onPressIn={press.onPressIn}
        onPressOut={press.onPressOut}
        style={({ pressed }) => [
          styles.button,
          {
            minHeight: size === 'lg' ? sizes.buttonHeight : sizes.buttonHeightMedium,
            backgroundColor: colors.fill,
            borderColor: colors.border,
            opacity: disabled ? 0.48 : pressed ? 0.9 : 1,
          },
        ]}
      >
        <View aria-hidden={loading} style={[styles.content, loading && styles.hidden]}>
          {icon && iconPlace.hasRoom ? <SvgIcon name={icon} size={18} color={colors.text} /> : null}
          <Text
            textBreakStrategy="balanced"
            onLayout={icon ? iconPlace.onTitleLayout : undefined}
            maxFontSizeMultiplier={props.maxFontSizeMultiplier ?? FONT_SCALE.control}
            style={[
              styles.title,
              { color: colors.text, fontSize: deviceInfo.isTV ? 18 : size === 'lg' ? 16 : 15 },
            ]}
          >
            {title}
          </Text>
        </View>
        {loading ? (
          <View style={styles.spinner}>
            <ActivityIndicator size="small" color={colors.text} />
          </View>
        ) : null}
      </Pressable>
    </Animated.View>
  );
}

/**
 * Kinds without a visible border get a transparent one, so the box measures the same for all of
 * them.
 */
function useKindColors() {
  const tokens = useRedesignTokens();
  const none = 'transparent';
  return {
    solid: { fill: tokens.accent, text: tokens.onAccent, border: none },
    ink: { fill: tokens.ink, text: tokens.paper, border: none },
    ghost: { fill: none, text: tokens.ink, border: tokens.lineStrong },
    soft: { fill: tokens.accentWash, text: tokens.accentInk, border: none },
    danger: { fill: none, text: tokens.danger, border: tokens.danger },
    destructive: { fill: tokens.danger, text: tokens.onAccent, border: none },
  };
}

/** Hides the icon beside a title of several lines: it would stand far away from the words. */
function useIconPlace(title: string) {
  const { width, fontScale } = useWindowMetrics();
  // Names the conditions under which a title was measured. When the title, the window width or the
  // font scale changes, the key no longer matches, so the icon returns and the title is measured
  // again.
  const place = `${title} ${width} ${fontScale}`;
  const [crowded, setCrowded] = useState('');
  return {
    hasRoom: crowded !== place,
    onTitleLayout({ nativeEvent }: LayoutChangeEvent) {
      // The limit lies between one line and two: at a scale of 1 it is 1.6 * 22 = 35.2, so a line
      // of 22 passes and two lines of 44 don't. The finding is kept even if the title fits on one
      // line once the icon is gone; otherwise the icon would come and go without end.
      if (nativeEvent.layout.height > 1.6 * LINE_HEIGHT * Math.min(fontScale, FONT_SCALE.control)) {
        setCrowded(place);
      }
    },
  };
}

function usePressScale(inert: boolean) {
  const scale = useAnimatedValue(1);
  const reduced = useReducedMotion();
  // Both reasons rule out the shrinking, but only reduced motion rules out the spring on release.
  const still = inert || reduced;
  useEffect(() => {
    // A button may turn inert while it is held down, for example when its press starts the
    // loading. It goes back to full size at once and doesn't stay shrunk.
    if (still) scale.setValue(1);
    return () => scale.stopAnimation();
  }, [still, scale]);
  return {
    scale,
    onPressIn: () => {
      if (!still) fade(scale, 0.96, 120).start();
    },
    // Asks for reduced and not for still, so a button that turned inert during the press is
    // brought back to 1 too.
    onPressOut: () => {
      if (reduced) scale.setValue(1);
      else {
        Animated.spring(scale, {
          toValue: 1,
          speed: 36,
          bounciness: 0,
          useNativeDriver: NATIVE_DRIVER,
          isInteraction: false,
        }).start();
      }
    },
  };
}

/**
 * Shared by the title's style and the line count in useIconPlace, which would misjudge the lines
 * if the two differed.
 */
const LINE_HEIGHT = 22;

const styles = StyleSheet.create({
  button: {
    flexGrow: 1, // as high as its neighbour in a row
    minWidth: 44,
    paddingVertical: 12,
    paddingHorizontal: 18,
    borderRadius: radius.md,
    borderWidth: StyleSheet.hairlineWidth,
    alignItems: 'center',
    justifyContent: 'center',
  },
  content: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 9, maxWidth: '100%' },
  hidden: { opacity: 0 },
  title: {
    flexShrink: 1,
    textAlign: 'center',
    lineHeight: LINE_HEIGHT,
    fontWeight: '700',
    fontFamily: Fonts.bodySemibold,
  },
  spinner: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
});
