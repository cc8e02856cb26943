/*
 * Draws an on/off switch that keeps no state of its own. A press hands the opposite of `value` to
 * the caller, and track and knob change only once the caller renders the switch with the new
 * value.
 */
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { useRedesignTokens } from './redesign';

interface CRSwitchProps {
  value: boolean;
  /** Without it the switch is disabled. */
  onValueChange?: (value: boolean) => void;
  accessibilityLabel?: string;
}

export function CRSwitch({ value, onValueChange, accessibilityLabel }: CRSwitchProps) {
  const { accent, lineStrong } = useRedesignTokens();
  // The knob is 22 wide in a track of 46: at 3 it has a gap of 3 before it, and at 21 it ends at
  // 43, which leaves the same gap after it. `start` mirrors this where the layout runs from right
  // to left.
  return (
    <Pressable
      role="switch"
      aria-label={accessibilityLabel}
      aria-checked={value}
      aria-disabled={!onValueChange}
      disabled={!onValueChange}
      onPress={() => onValueChange?.(!value)}
      style={({ pressed }) => [styles.touchArea, pressed && styles.pressed]}
    >
      <View style={[styles.track, { backgroundColor: value ? accent : lineStrong }]}>
        <View style={[styles.knob, { start: value ? 21 : 3 }]} />
      </View>
    </Pressable>
  );
}

/**
 * With 8 on each side the 46 by 28 track gets a touch area of 62 by 44.
 */
const TOUCH = 8;

const styles = StyleSheet.create({
  // Reaches beyond the track without taking room in the layout.
  touchArea: { padding: TOUCH, margin: -TOUCH, borderRadius: 14 + TOUCH },
  pressed: { opacity: 0.75 },
  track: { width: 46, height: 28, borderRadius: 14 },
  knob: {
    position: 'absolute',
    top: 3,
    width: 22,
    height: 22,
    borderRadius: 11,
    backgroundColor: '#FFFFFF',
    shadowColor: '#000000',
    shadowOpacity: 0.22,
    shadowRadius: 3,
    shadowOffset: { width: 0, height: 1 },
    elevation: 2,
  },
});
