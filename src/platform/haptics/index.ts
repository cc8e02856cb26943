import * as Library from 'expo-haptics';
import { Vibration } from 'react-native';
import type { HapticKind, Haptics } from './types';

const IMPACT = {
  light: Library.ImpactFeedbackStyle.Light,
  medium: Library.ImpactFeedbackStyle.Medium,
  heavy: Library.ImpactFeedbackStyle.Heavy,
};
const NOTIFICATION = {
  success: Library.NotificationFeedbackType.Success,
  warning: Library.NotificationFeedbackType.Warning,
  error: Library.NotificationFeedbackType.Error,
};

export const haptics: Haptics = {
  async perform(kind: HapticKind) {
    if (kind === 'selection') await Library.selectionAsync();
    else if (kind in IMPACT) await Library.impactAsync(IMPACT[kind as keyof typeof IMPACT]);
    else await Library.notificationAsync(NOTIFICATION[kind as keyof typeof NOTIFICATION]);
  },
  vibrate: (ms) => Vibration.vibrate(ms),
};
