import { useState } from 'react';
import { useAuth } from './useAuth';

/** What a screen holds for one account: made anew when another one signs in under the screen. */
export function useForAccount<T>(create: () => T): T {
  const accountId = useAuth().user?.id;
  const [held, hold] = useState(() => ({ accountId, value: create() }));
  if (held.accountId !== accountId) hold({ accountId, value: create() });
  return held.value;
}
