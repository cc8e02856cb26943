import { getLocationTitle } from '@/servers/countries';
import { flushPushEvents, trackNetworkSwitchedToLtePushEvent } from '@/api/pushEvents';
import { fetchIsOnline } from '@/core/reachability';
import type { Location } from '@/core/records';
import { storage } from '@/core/storage';
import { pause } from '@/platform/appState/inTime';

interface Move {
  isReachable: boolean;
  reason: string;
  direction: 'to_cellular' | 'to_wifi';
}

/** The network has just changed, so the first deliveries may fail. */
const WAITS_MS = [1500, 5000, 15_000];

/** Lets the backend tell the user that the tunnel has moved. Goes on in the background. */
export function announceMove(from: Location, to: Location, { isReachable, reason, direction }: Move): void {
  void deliver({
    old_location_id: from.id,
    old_server: getLocationTitle(from),
    new_location_id: to.id,
    new_server: getLocationTitle(to),
    current_reachable: isReachable,
    switch_reason: reason,
    direction,
  });
}

/** The event is queued once, or one move would be told several times; and never as the next account's. */
async function deliver(payload: Record<string, unknown>): Promise<void> {
  const isSameSession = storage.sameSession();
  let isQueued = false;
  for (const ms of WAITS_MS) {
    await pause(ms);
    const isOnline = await fetchIsOnline();
    if (!isSameSession()) return;
    if (!isOnline) continue;
    const isDelivered = isQueued
      ? (await flushPushEvents()) > 0
      : await trackNetworkSwitchedToLtePushEvent(payload);
    if (isDelivered) return;
    isQueued = true;
  }
}
