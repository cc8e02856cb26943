import { NavigationContext } from '@react-navigation/native';
import { use, useEffect, useEffectEvent, useSyncExternalStore } from 'react';

/**
 * Whether the screen that a window belongs to is in front, and `onLeave` when another one comes over it: a link or a
 * message may open one at any time. What belongs to no screen is always in front.
 */
export function useInFront(onLeave?: () => void): boolean {
  const screen = use(NavigationContext);
  const leave = useEffectEvent(() => onLeave?.());
  useEffect(() => screen?.addListener('blur', () => leave()), [screen]);
  return useSyncExternalStore(
    (changed) => {
      const stops = [screen?.addListener('focus', changed), screen?.addListener('blur', changed)];
      return () => stops.forEach((stop) => stop?.());
    },
    () => screen?.isFocused() ?? true,
  );
}
