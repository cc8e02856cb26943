import { canAttemptNetworkRequest, whenOnline } from '@/core/reachability';
import { onReturn } from '@/platform/appState/onReturn';
import { networkState } from '@/platform/network';
import type { NetworkState } from '@/platform/network/types';
import { isWithinLast } from '@/tools/dates';

const TRIES_AT_ONCE = 3;
const FIRST_REST_MS = 1000;
const MAX_REST_MS = 60_000;
/** A try that fails takes the network away for less than that. */
const AWAY_MS = 3000;

/**
 * Says when to connect again while the application isn't in front, where no timer runs. The first tries follow at
 * once, the later ones take a change of the network or the user's return. A try that fails changes the network too,
 * so that each rests for longer than the one before: they must not feed themselves.
 */
export class HiddenTries {
  private count = 0;
  private isFollowing = false;
  private awaySince: number | null = null;

  /** Lets the next tries follow at once again: after a tunnel that held, or when the user or the network is back. */
  forget(): void {
    this.count = 0;
  }

  /** The result calls it off. */
  next(work: () => void): () => void {
    // Also while a try runs: what it meets is often a network that goes away.
    if (!this.isFollowing) networkState.subscribe((state) => this.follow(state));
    this.isFollowing = true;
    this.count += 1;
    if (this.count <= TRIES_AT_ONCE) return whenOnline(work);

    const restMs = Math.min(FIRST_REST_MS * 2 ** (this.count - TRIES_AT_ONCE - 1), MAX_REST_MS);
    const failedAt = Date.now();
    const removers: (() => void)[] = [];
    const callOff = () => removers.forEach((remove) => remove());
    const start = () => {
      callOff();
      work();
    };
    removers.push(
      networkState.subscribe((state) => {
        const hasRested = this.count === 0 || !isWithinLast(restMs, failedAt);
        if (hasRested && canAttemptNetworkRequest(state)) start();
      }),
      onReturn(start),
    );
    return callOff;
  }

  private follow(state: NetworkState): void {
    if (!canAttemptNetworkRequest(state)) {
      this.awaySince ??= Date.now();
      return;
    }
    if (this.awaySince !== null && !isWithinLast(AWAY_MS, this.awaySince)) this.forget();
    this.awaySince = null;
  }
}
