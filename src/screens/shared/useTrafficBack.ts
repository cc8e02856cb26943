import { useSyncExternalStore } from 'react';
import type { Subscription } from '@/core/records';
import { isTrafficBack } from '@/core/subscription';
import { onReturn } from '@/platform/appState/onReturn';

/** The month may end while the application is out of sight, and the service be silent on the return. */
export function useTrafficBack(subscription: Subscription | null): boolean {
  return useSyncExternalStore(onReturn, () => isTrafficBack(subscription));
}
