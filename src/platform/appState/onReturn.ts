import { appState } from '@/platform/appState';

/** Calls each time the application comes to the front. */
export function onReturn(listener: () => void): () => void {
  return appState.subscribe((state) => {
    if (state === 'active') listener();
  });
}
