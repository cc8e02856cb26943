/*
 * Follows the root navigator from outside its tree by handing React a subscription and a snapshot
 * of the current route's name.
 */
import { useSyncExternalStore } from 'react';
import { rootNavigationRef } from '@/navigation/navigate';

/** The screen in front; none while the navigator is still to come. */
export function useCurrentRoute(): string | undefined {
  return useSyncExternalStore(followRoutes, readRoute, readRoute);
}

function followRoutes(changed: () => void): () => void {
  // 'ready' covers the step from no navigator to the first screen, and 'state' the moves after it.
  const removers = [
    rootNavigationRef.addListener('ready', changed),
    rootNavigationRef.addListener('state', changed),
  ];
  return () => removers.forEach((remove) => remove());
}

function readRoute(): string | undefined {
  // A string compares by value, so state changes that keep the same name cause no new render.
  return rootNavigationRef.isReady() ? rootNavigationRef.getCurrentRoute()?.name : undefined;
}
