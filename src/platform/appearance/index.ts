/*
 * Brings the system's colour scheme, motion setting and window size into the application's own
 * terms. The scheme passes through `known` both when it is asked for and when it changes, so that
 * both ways give the same three answers.
 */
import { AccessibilityInfo, Appearance as System, useWindowDimensions } from 'react-native';
import type { Appearance, ColorScheme, WindowMetrics } from './types';

export const appearance: Appearance = {
  colorScheme: () => known(System.getColorScheme()),
  // Null becomes 'unspecified', which hands the choice back to the system.
  setColorScheme: (scheme) => System.setColorScheme(scheme ?? 'unspecified'),
  subscribeColorScheme(listener) {
    const subscription = System.addChangeListener(({ colorScheme }) => listener(known(colorScheme)));
    return () => subscription.remove();
  },
  reduceMotion: () => AccessibilityInfo.isReduceMotionEnabled(),
  subscribeReduceMotion(listener) {
    const subscription = AccessibilityInfo.addEventListener('reduceMotionChanged', listener);
    return () => subscription.remove();
  },
};

export function useWindowMetrics(): WindowMetrics {
  const { width, height, fontScale } = useWindowDimensions();
  return { width, height, fontScale };
}

/**
 * Whatever isn't one of the two schemes, such as 'unspecified' or undefined, becomes null.
 */
function known(scheme: string | null | undefined): ColorScheme | null {
  return scheme === 'light' || scheme === 'dark' ? scheme : null;
}
