import { onReturn } from '@/platform/appState/onReturn';
import { apkUpdater } from './apkUpdater';

const FIRST_CHECK_MS = 4000;

/** Looks for a newer version once the start is over and at each return, until the result is called. */
export function followUpdates(): (() => void) | undefined {
  if (!apkUpdater.isSupported) return;
  const check = () => void apkUpdater.check();
  const first = setTimeout(check, FIRST_CHECK_MS);
  const unsubscribe = onReturn(check);
  return () => {
    clearTimeout(first);
    unsubscribe();
  };
}
