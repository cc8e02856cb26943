/*
 * Picks the events of one name out of the simulated world's stream, and passes on their payload
 * alone.
 */
import { world } from '../simulated/world';

export const nativeEvents = {
  subscribe<T>(name: string, listener: (payload: T) => void): () => void {
    return world.nativeEvents.subscribe((event) => {
      if (event.name === name) listener(event.payload as T);
    });
  },
};
