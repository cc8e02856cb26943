/*
 * Takes the application's state from the simulated world; listeners get the value read anew at
 * each notice.
 */
import { world } from '../simulated/world';
import type { AppStateMonitor } from './types';

export const appState: AppStateMonitor = {
  current: () => world.appState.get(),
  subscribe: (listener) => world.appState.subscribe(() => listener(world.appState.get())),
};
