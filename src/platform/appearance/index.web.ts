/*
 * Joins the browser's media queries with the simulated device's settings to answer for colour
 * scheme, motion and window size. Either source can change an answer, so a subscription follows
 * both and works the answer out again at each notice.
 */
import { useWindowDimensions } from 'react-native';
import { useStore } from '@/tools/store';
import { deviceInfo } from '../deviceInfo';
import { world } from '../simulated/world';
import { pictureScale } from '../web/tvPicture';
import type { Appearance, ColorScheme, WindowMetrics } from './types';

const dark = window.matchMedia('(prefers-color-scheme: dark)');
const still = window.matchMedia('(prefers-reduced-motion: reduce)');

function colorScheme(): ColorScheme {
  // The application's own scheme goes before the simulated device's. With both null, a television
  // is dark even if the browser prefers light.
  const { ownScheme, colorScheme } = world.appearance.get();
  return ownScheme ?? colorScheme ?? (deviceInfo.isTV || dark.matches ? 'dark' : 'light');
}
const reduceMotion = () => world.appearance.get().reduceMotion || still.matches;

export const appearance: Appearance = {
  colorScheme,
  setColorScheme: (ownScheme) => world.appearance.set((settings) => ({ ...settings, ownScheme })),
  subscribeColorScheme: (listener) => follow(dark, () => listener(colorScheme())),
  reduceMotion: async () => reduceMotion(),
  subscribeReduceMotion: (listener) => follow(still, () => listener(reduceMotion())),
};

/** A browser always reports a font scale of 1, so the simulated device sets it. */
export function useWindowMetrics(): WindowMetrics {
  const { width, height } = useWindowDimensions();
  const fontScale = useStore(world.appearance, (settings) => settings.fontScale);
  // With a scale of 0.5, a window 960 wide counts as 1920.
  const scale = deviceInfo.isTV ? pictureScale(width) : 1;
  return { width: width / scale, height: height / scale, fontScale };
}

/**
 * The result has to end both subscriptions, or the listener would still be called by the one left.
 */
function follow(query: MediaQueryList, changed: () => void): () => void {
  query.addEventListener('change', changed);
  const stop = world.appearance.subscribe(changed);
  return () => {
    query.removeEventListener('change', changed);
    stop();
  };
}
