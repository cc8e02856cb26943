import { AppState } from 'react-native';
import type { AppStateMonitor, AppStateStatus } from './types';

export const appState: AppStateMonitor = {
  current: () => known(AppState.currentState),
  subscribe(listener) {
    const subscription = AppState.addEventListener('change', (state) => listener(known(state)));
    return () => subscription.remove();
  },
};

/** At the very start the system has no answer yet; the application is then coming to the front. */
function known(state: string | null | undefined): AppStateStatus {
  return state === 'background' || state === 'inactive' ? state : 'active';
}
