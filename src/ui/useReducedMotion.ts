import { useEffect, useState } from 'react';
import { appearance } from '@/platform/appearance';

/** The system's last answer. Components that are opened later begin with it. */
let lastAnswer = true;

/** Whether the user asked for less motion; true until the system has answered for the first time. */
export function useReducedMotion(): boolean {
  const [reduced, setReduced] = useState(lastAnswer);
  useEffect(() => {
    let mounted = true;
    const take = (on: boolean) => {
      lastAnswer = on;
      if (mounted) setReduced(on);
    };
    appearance.reduceMotion().then(take, () => undefined);
    const unsubscribe = appearance.subscribeReduceMotion(take);
    return () => {
      mounted = false;
      unsubscribe();
    };
  }, []);
  return reduced;
}
