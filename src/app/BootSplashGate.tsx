import { useEffect, type ReactNode } from 'react';
import { afterInteractions, createInteractionHandle } from '@/tools/afterInteractions';
import { createStore, useStore } from '@/tools/store';
import { bootSplash } from '@/platform/bootSplash';
import { startupMark } from './startupMark';

const LATEST_MS = 450;

/** Whether the system's start picture still covers the window. */
const isCovered = createStore(true);

/** Takes the start picture away as soon as the first screen is drawn beneath it, and in any case soon. */
export function BootSplashGate() {
  useEffect(() => {
    const drawn = afterInteractions(() => {
      requestAnimationFrame(() => requestAnimationFrame(hideOnce));
    });
    const timer = setTimeout(hideOnce, LATEST_MS);
    return () => {
      drawn.cancel();
      clearTimeout(timer);
    };
  }, []);
  return null;
}

function hideOnce(): void {
  if (!isCovered.get()) return;
  isCovered.set(false);
  startupMark('bootsplash_hide');
  // It fails only where there is no start picture.
  bootSplash.hide({ fade: true }).catch(() => undefined);
}

/**
 * Stands where the first screen will be. As long as nobody can see it nothing is drawn, since that would
 * only delay the screen; the start picture waits for it meanwhile.
 */
export function InterimView({ children }: { children: ReactNode }) {
  const covered = useStore(isCovered);
  useEffect(() => (covered ? createInteractionHandle() : undefined), [covered]);
  return covered ? null : children;
}
