import { useState } from 'react';
import { useAccountId } from './useAccountId';

/** What a screen holds for one account: made anew when another one signs in under the screen. */
export function useForAccount<T>(create: () => T): T {
  const accountId = useAccountId();
  const [held, hold] = useState(() => ({ accountId, value: create() }));
  if (held.accountId !== accountId) hold({ accountId, value: create() });
  return held.value;
}
