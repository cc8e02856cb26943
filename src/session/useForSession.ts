import { useState } from 'react';
import { sessionEpoch } from '@/core/storage';
import { useStore } from '@/tools/store';

/** Changes with every sign-in and sign-out, also of the same user. */
export const useSessionEpoch = () => useStore(sessionEpoch);

/** What a screen holds for one session: made anew when somebody signs in or out under the screen. */
export function useForSession<T>(create: () => T): T {
  const epoch = useSessionEpoch();
  const [held, hold] = useState(() => ({ epoch, value: create() }));
  if (held.epoch !== epoch) hold({ epoch, value: create() });
  return held.value;
}
