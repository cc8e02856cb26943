import { appState } from '@/platform/appState';

/** Calls each time the application comes to the front. */
export function onReturn(listener: () => void): () => void {
  return appState.subscribe((state) => {
    if (state === 'active') listener();
  });
}

export function untilInFront(): Promise<void> {
  return new Promise((resolve) => {
    if (appState.current() === 'active') return resolve();
    const unsubscribe = onReturn(() => {
      unsubscribe();
      resolve();
    });
  });
}
