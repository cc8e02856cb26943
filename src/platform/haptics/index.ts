import { AndroidHaptics, performAndroidHapticsAsync } from 'expo-haptics';
import type { HapticKind, Haptics } from './types';

/** The system's own effects: unlike plain vibrations they stay off where the user switched touch feedback off. */
const EFFECTS: Record<HapticKind, AndroidHaptics> = {
  selection: AndroidHaptics.Clock_Tick,
  light: AndroidHaptics.Keyboard_Tap,
  medium: AndroidHaptics.Context_Click,
  heavy: AndroidHaptics.Long_Press,
  success: AndroidHaptics.Confirm,
  warning: AndroidHaptics.Long_Press,
  error: AndroidHaptics.Reject,
};

export const haptics: Haptics = {
  // Android 10 and older lack two of the effects.
  perform: (kind) =>
    performAndroidHapticsAsync(EFFECTS[kind]).catch(() =>
      performAndroidHapticsAsync(AndroidHaptics.Long_Press),
    ),
};
