import { useEffect, useState } from 'react';
import { appearance } from '@/platform/appearance';

/** Whether the user asked for less motion; true until the system has answered. */
export function useReducedMotion(): boolean {
  const [reduced, setReduced] = useState(true);
  useEffect(() => {
    let mounted = true;
    appearance.reduceMotion().then(
      (on) => {
        if (mounted) setReduced(on);
      },
      () => undefined,
    );
    const unsubscribe = appearance.subscribeReduceMotion(setReduced);
    return () => {
      mounted = false;
      unsubscribe();
    };
  }, []);
  return reduced;
}
