import { useEffect, useState } from 'react';
import { networkState } from '@/platform/network';
import type { NetworkState } from '@/platform/network/types';
import { withTimeout } from '@/tools/withTimeout';

const CHECK_LIMIT_MS = 900;
const OFFLINE_DEBOUNCE_MS = 4000;

type Reported = Pick<NetworkState, 'isConnected' | 'type'>;

/** Optimistic: only a state that says "not connected" keeps a request from being tried. */
export function canAttemptNetworkRequest(state: Partial<Reported> | null | undefined): boolean {
  return state?.isConnected !== false && state?.type !== 'none';
}

/** Never fails; a system that doesn't answer in time counts as online. */
export async function fetchIsOnline(limitMs = CHECK_LIMIT_MS): Promise<boolean> {
  try {
    return canAttemptNetworkRequest(await withTimeout(networkState.fetch(), limitMs, () => null));
  } catch {
    return true;
  }
}

/** Tells `onChange` when the device goes offline for longer than a moment, and at once when it is back. */
export function watchOnline(onChange: (online: boolean) => void): () => void {
  let stopped = false;
  let falling: ReturnType<typeof setTimeout> | null = null;

  function apply(online: boolean): void {
    if (stopped) return;
    if (online) {
      if (falling) clearTimeout(falling);
      falling = null;
      onChange(true);
    } else {
      falling ??= setTimeout(() => onChange(false), OFFLINE_DEBOUNCE_MS);
    }
  }

  const unsubscribe = networkState.subscribe((state) => apply(canAttemptNetworkRequest(state)));
  void fetchIsOnline().then(apply);
  return () => {
    stopped = true;
    if (falling) clearTimeout(falling);
    unsubscribe();
  };
}

export function useNetworkStatus(): boolean {
  const [online, setOnline] = useState(true);
  useEffect(() => watchOnline(setOnline), []);
  return online;
}
