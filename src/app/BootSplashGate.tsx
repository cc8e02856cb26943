import { useEffect } from 'react';
import { afterInteractions } from '@/core/afterInteractions';
import { bootSplash } from '@/platform/bootSplash';
import { startupMark } from './startupMark';

const LATEST_MS = 450;

let isHidden = false;

/** Takes the system's start picture away as soon as something is drawn beneath it. */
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
  if (isHidden) return;
  isHidden = true;
  startupMark('bootsplash_hide');
  // Without the splash there is nothing to hide.
  bootSplash.hide({ fade: true }).catch(() => undefined);
}
