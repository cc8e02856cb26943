/*
 * Draws the bottom tabs as a floating bar with an icon, a label and a badge dot for each tab. The
 * bar turns the navigator's state and options into plain props, and the item below it knows
 * nothing of navigation. Each item owns three animated values: one follows the focus, one the
 * badge, and one the finger. With reduced motion the same end states are reached without movement.
 */
import type { BottomTabBarProps } from '@react-navigation/bottom-tabs';
import { Animated, StyleSheet, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { useSafeAreaInsets } from '@/platform/safeArea';
import { Text } from '@/platform/text';
import { fade, useAnimatedValue, useFollowingValue } from '@/ui/animation';
import { triggerHaptic } from '@/ui/haptics';
import { SvgIcon, type IconName } from '@/ui/SvgIcon';
import { useTheme } from '@/ui/theme';
import { elevation, Fonts, radius } from '@/ui/tokens';
import { useReducedMotion } from '@/ui/useReducedMotion';

/**
 * Keyed by route name. The lookup asks for own keys only, so a name such as 'constructor' does not
 * find an inherited member; a name that is not listed gets the circle.
 */
const ICONS: Readonly<Record<string, IconName>> = {
  Home: 'shield',
  Profile: 'user',
  Devices: 'smartphone',
  Settings: 'settings',
};

/** Floats over the screens, which leave room for it below their own content. */
export function CustomTabBarV2({ state, descriptors, navigation }: BottomTabBarProps) {
  const { theme, isDark } = useTheme();
  const { bottom } = useSafeAreaInsets();
  const reduceMotion = useReducedMotion();
  // The outer area lets touches beside the bar through to the screen below. It keeps a distance of
  // at least 8 from the edge: an inset of 0 gives 8, one of 34 gives 34.
  return (
    <View style={[styles.area, { bottom: Math.max(bottom, 8) }]}>
      <View
        role="tablist"
        style={[
          styles.bar,
          elevation.md(isDark),
          { backgroundColor: theme.cardBase, borderColor: theme.borderLight },
        ]}
      >
        {state.routes.map((route, index) => {
          // The navigator supplies a descriptor for each route in its state, which is what the
          // assertion relies on.
          const { options } = descriptors[route.key]!;
          const isFocused = state.index === index;
          const onPress = () => {
            // Sent before the check for focus, so listeners also hear of a press on the open tab,
            // for example to scroll back to the top. A listener that prevents the default stops
            // both the feedback and the change of tab.
            const event = navigation.emit({ type: 'tabPress', target: route.key, canPreventDefault: true });
            if (isFocused || event.defaultPrevented) return;
            triggerHaptic('selection');
            navigation.navigate(route.name, route.params);
          };
          // React Navigation also allows a function as the label; this bar can show only text, so
          // the route name takes its place.
          const label = typeof options.tabBarLabel === 'string' ? options.tabBarLabel : route.name;
          return (
            <TabBarItem
              key={route.key}
              label={label}
              accessibilityLabel={options.tabBarAccessibilityLabel}
              icon={Object.hasOwn(ICONS, route.name) ? ICONS[route.name]! : 'circle'}
              focused={isFocused}
              badge={options.tabBarBadge !== undefined}
              badgeTone={route.name === 'Settings' ? 'danger' : 'warning'}
              reduceMotion={reduceMotion}
              onPress={onPress}
              onLongPress={() => navigation.emit({ type: 'tabLongPress', target: route.key })}
            />
          );
        })}
      </View>
    </View>
  );
}

interface TabBarItemProps {
  label: string;
  /**
   * Read out in place of the visible label, so it has to carry the whole meaning, such as a count
   * that the dot does not show.
   */
  accessibilityLabel?: string;
  icon: IconName;
  focused: boolean;
  /**
   * True for any badge value that is defined, even 0; the value itself is not drawn.
   */
  badge: boolean;
  badgeTone: 'warning' | 'danger';
  reduceMotion: boolean;
  onPress: () => void;
  onLongPress: () => void;
}

export function TabBarItem(props: TabBarItemProps) {
  const { label, focused, badge, reduceMotion } = props;
  const { theme } = useTheme();
  // Coming into focus takes longer than losing it, 180 against 130, and the badge behaves in a
  // similar way.
  const focus = useSwitchedValue(focused, reduceMotion, { on: 180, off: 130 });
  const dot = useSwitchedValue(badge, reduceMotion, { on: 180, off: 120 });
  const scale = useAnimatedValue(1);
  // Setting the scale to 1 also clears a shrunken size left over if reduced motion is switched on
  // in the middle of a press.
  const press = (size: number, duration: number) => {
    if (reduceMotion) scale.setValue(1);
    else fade(scale, size, duration).start();
  };
  // The colour changes at once with the focus, while the halo and the icon size move there.
  const color = focused ? theme.primary : theme.textSecondary;
  // Maps the way from 0 to 1 onto a range. Halfway into focus the halo is at 0.7 + 0.5 × 0.3 =
  // 0.85 of its size and the icon at 1.03.
  const along = (value: Animated.Value, from: number, to: number) =>
    value.interpolate({ inputRange: [0, 1], outputRange: [from, to] });

  // The halo and the dot are mounted at all times and hidden by opacity alone; taking them out of
  // the tree would cut off their fading out.
  return (
    <Pressable
      role="tab"
      aria-selected={focused}
      aria-label={props.accessibilityLabel ?? label}
      onPress={props.onPress}
      onLongPress={props.onLongPress}
      onPressIn={() => press(0.96, 80)}
      onPressOut={() => press(1, 140)}
      style={styles.item}
    >
      <Animated.View style={[styles.content, { transform: [{ scale }] }]}>
        <View style={styles.icon}>
          <Animated.View
            style={[
              styles.halo,
              {
                backgroundColor: theme.primarySubtle,
                opacity: focus,
                transform: [{ scale: along(focus, 0.7, 1) }],
              },
            ]}
          />
          <Animated.View style={{ transform: [{ scale: along(focus, 1, 1.06) }] }}>
            <SvgIcon name={props.icon} size={22} color={color} />
          </Animated.View>
          <Animated.View
            style={[
              styles.badge,
              {
                backgroundColor: props.badgeTone === 'danger' ? theme.error : theme.warning,
                borderColor: theme.cardBase,
                opacity: dot,
                transform: [{ scale: along(dot, 0.4, 1) }],
              },
            ]}
          />
        </View>
        <Text
          numberOfLines={1}
          adjustsFontSizeToFit
          minimumFontScale={0.8}
          maxFontSizeMultiplier={1.25}
          style={[styles.label, { color }, focused && styles.focusedLabel]}
        >
          {label}
        </Text>
      </Animated.View>
    </Pressable>
  );
}

/** Moves to 1 and back; at once when motion is reduced. */
function useSwitchedValue(isOn: boolean, reduced: boolean, duration: { on: number; off: number }) {
  // Target and duration both come from isOn: a tab that loses focus fades to 0 in 130, a badge
  // that appears fades to 1 in 180.
  return useFollowingValue(isOn ? 1 : 0, reduced, (value, target) =>
    fade(value, target, isOn ? duration.on : duration.off),
  );
}

/**
 * The bar fills the width between margins of 16 and stops at 520: a window of 390 gives 358, one
 * of 820 gives 520, centred. The items share it equally. The halo's radius is half the icon's
 * height of 28, which makes its ends round. The badge is placed by its end edge, so it changes
 * sides in a right-to-left layout.
 */
const styles = StyleSheet.create({
  area: { position: 'absolute', left: 16, right: 16, alignItems: 'center', pointerEvents: 'box-none' },
  bar: {
    width: '100%',
    maxWidth: 520,
    height: 64,
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: 6,
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: radius.xl,
  },
  item: { flex: 1, minHeight: 48, justifyContent: 'center' },
  content: { alignItems: 'center', gap: 3 },
  icon: { width: 44, height: 28, alignItems: 'center', justifyContent: 'center' },
  halo: { ...StyleSheet.absoluteFill, borderRadius: 14 },
  badge: {
    position: 'absolute',
    top: 0,
    end: 6,
    width: 10,
    height: 10,
    borderRadius: 5,
    borderWidth: 1.5,
    pointerEvents: 'none',
  },
  label: { maxWidth: '100%', fontSize: 11, lineHeight: 14, fontFamily: Fonts.body },
  focusedLabel: { fontWeight: '600', fontFamily: Fonts.bodySemibold },
});
