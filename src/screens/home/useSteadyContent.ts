import { useEffect, useRef, useState } from 'react';
import type { LayoutChangeEvent } from 'react-native';

const SETTLE_MS = 500;

/**
 * For a page whose content moves when something comes or goes at its top: a thumb on its way to the toggle would
 * press what has taken its place, so that for a moment nothing can be pressed.
 */
export function useSteadyContent() {
  const [isMoving, setMoving] = useState(false);
  const height = useRef<number>(undefined);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const onTopLayout = ({ nativeEvent }: LayoutChangeEvent) => {
    const before = height.current;
    height.current = nativeEvent.layout.height;
    if (before === undefined || before === height.current) return;
    setMoving(true);
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setMoving(false), SETTLE_MS);
  };
  return { isMoving, onTopLayout };
}
