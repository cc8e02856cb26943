import { networkState } from '@/platform/network';
import type { NetworkState } from '@/platform/network/types';

type NetworkType = 'wifi' | 'cellular' | 'ethernet' | 'none' | 'unknown' | 'other';

const NAMED: readonly string[] = ['wifi', 'cellular', 'ethernet', 'none', 'unknown'] satisfies NetworkType[];

let current: NetworkType = 'unknown';
let stopTracking: (() => void) | null = null;

/** The kind of network that the device used last, as far as it was followed. */
export function getNetworkType(): NetworkType {
  return current;
}

/** Follows the network until the result is called; calls made meanwhile share that result. */
export function startNetworkTypeTracking(): () => void {
  if (stopTracking) return stopTracking;
  const take = (state: NetworkState) => {
    if (stopTracking === stop) current = networkTypeOf(state);
  };
  const stop = () => {
    if (stopTracking !== stop) return;
    stopTracking = null;
    unsubscribe();
  };
  stopTracking = stop;
  const unsubscribe = networkState.subscribe(take);
  networkState.fetch().then(take, () => undefined);
  return stop;
}

function networkTypeOf({ isConnected, type }: NetworkState): NetworkType {
  if (isConnected === false) return 'none';
  if (!type) return 'unknown';
  return NAMED.includes(type) ? (type as NetworkType) : 'other';
}
