import { singleFlight } from '@/tools/singleFlight';
import { storage } from '@/core/storage';

/**
 * Calls made while one is running share it, as long as no sign-in or logout comes in between: the one that runs
 * is for the previous account, and gives up.
 */
export function oncePerAccount<T>(work: () => Promise<T>): () => Promise<T> {
  let shared: { epoch: number; call: () => Promise<T> } | null = null;
  return () => {
    const epoch = storage.getSessionEpoch();
    if (shared?.epoch !== epoch) shared = { epoch, call: singleFlight(work) };
    return shared.call();
  };
}
