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

/** Calls once there is a network, at once where there is one already. The result calls it off. */
export function whenOnline(work: () => void): () => void {
  let isOver = false;
  let unsubscribe = () => {};
  const end = () => {
    isOver = true;
    unsubscribe();
  };
  const finish = () => {
    if (isOver) return;
    end();
    work();
  };
  void fetchIsOnline().then((online) => {
    if (online) return finish();
    if (isOver) return;
    unsubscribe = networkState.subscribe((state) => {
      if (canAttemptNetworkRequest(state)) finish();
    });
    // The network may have come back with the very first answer.
    if (isOver) unsubscribe();
  });
  return end;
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

  let isTold = false;
  const unsubscribe = networkState.subscribe((state) => {
    isTold = true;
    apply(canAttemptNetworkRequest(state));
  });
  void fetchIsOnline().then((online) => {
    // What the system has reported since is newer.
    if (!isTold) apply(online);
  });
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
