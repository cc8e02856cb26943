import { useState } from 'react';
import { useAuth } from './useAuth';

/** What a screen holds for one account: made anew when another one signs in under the screen. */
export function useForAccount<T>(create: () => T): T {
  // The service writes the same id as a number here and as a text there.
  const accountId = String(useAuth().user?.id);
  const [held, hold] = useState(() => ({ accountId, value: create() }));
  if (held.accountId !== accountId) hold({ accountId, value: create() });
  return held.value;
}
