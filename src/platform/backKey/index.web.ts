import { world } from '../simulated/world';

export const backKey = {
  subscribe(handler: () => boolean): () => void {
    world.backHandlers.push(handler);
    return () => {
      const index = world.backHandlers.lastIndexOf(handler);
      if (index >= 0) world.backHandlers.splice(index, 1);
    };
  },
};
