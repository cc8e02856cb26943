import { useSyncExternalStore } from 'react';
import { appState } from '@/platform/appState';
import { useInFront } from './useInFront';

/** Whether somebody can see it: the application is in front, and so is the screen that it stands on. */
export function useInSight(): boolean {
  const isOnTop = useInFront();
  const isActive = useSyncExternalStore(appState.subscribe, readActive);
  return isOnTop && isActive;
}

const readActive = () => appState.current() === 'active';
