import { useEffect, useRef, useState } from 'react';
import type { LayoutChangeEvent } from 'react-native';

const SETTLE_MS = 500;

/**
 * For a page whose content moves when something comes or goes at its top: a thumb on its way to the toggle would
 * press what has taken its place, so that for a moment nothing can be pressed.
 */
export function useSteadyContent() {
  const [isMoving, setMoving] = useState(false);
  const height = useRef(0);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const onTopLayout = ({ nativeEvent }: LayoutChangeEvent) => {
    if (nativeEvent.layout.height === height.current) return;
    height.current = nativeEvent.layout.height;
    setMoving(true);
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setMoving(false), SETTLE_MS);
  };
  return { isMoving, onTopLayout };
}
