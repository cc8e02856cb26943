/*
 * Serves the simulated network; a new listener hears the current state at once, before any change.
 */
import { world } from '../simulated/world';
import type { NetworkMonitor } from './types';

export const networkState: NetworkMonitor = {
  fetch: async () => world.network.get(),
  subscribe(listener) {
    listener(world.network.get());
    return world.network.subscribe(() => listener(world.network.get()));
  },
};
