import { isFirstTime } from '@/core/flags';
import { APP_STORAGE_KEYS } from '@/core/storageKeys';
import { keyValueStore } from '@/platform/keyValueStore';
import { getDeviceId } from '@/core/identity';
import { isWithinNext } from '@/tools/dates';
import { createSerialChain } from '@/tools/serialChain';
import { storage } from '@/core/storage';
import { parseList } from '@/tools/jsonRecord';
import { apiService } from './apiService';
import { isRefusedForGood } from './result';

type Payload = Record<string, unknown>;

/** A moment that the backend may answer with a push message. */
export interface QueuedPushEvent {
  id: string;
  type: string;
  payload: Payload;
  occurredAt: string;
  deviceId?: string;
  /** Failed deliveries so far. */
  attempts: number;
}

const QUEUE_KEY = APP_STORAGE_KEYS.pushEventQueue;
const OPENED_ONCE_KEY = APP_STORAGE_KEYS.pushEventAppOpenedOnce;
const MAX_EVENTS = 200;
const LONGEST_PAUSE_MS = 300_000;
/** Moments that happen once in a user's life go last when the queue is full. */
const PROTECTED = /^(?:app_opened_first_time|trial_|purchase_|first_)/;

const changeInOrder = createSerialChain();
let flushing = false;
let nextAttemptAt = 0;
let counter = 0;

export async function trackAppOpenedPushEvent(): Promise<void> {
  if (await isFirstTime(OPENED_ONCE_KEY)) await emitMobilePushEvent('app_opened_first_time');
  await emitMobilePushEvent('app_opened');
}

export async function trackVpnConnectedPushEvent(): Promise<void> {
  await emitMobilePushEvent('vpn_connected');
}

export async function trackPaywallViewedPushEvent(source?: string, extra?: Payload): Promise<void> {
  await emitMobilePushEvent('paywall_viewed', { ...extra, ...(source && { source }) });
}

export async function trackCheckoutAbandonedPushEvent(
  planId?: string,
  sessionId?: string,
  extra?: Payload,
): Promise<void> {
  await emitMobilePushEvent('checkout_abandoned', {
    ...extra,
    ...(planId && { plan_id: planId, planId }),
    ...(sessionId && { session_id: sessionId, sessionId }),
  });
}

export async function trackTrafficMilestonePushEvent(exhausted: boolean, payload?: Payload): Promise<void> {
  await emitMobilePushEvent(exhausted ? 'traffic_exhausted' : 'traffic_milestone_80', payload);
}

/** True when something was delivered; the caller tries again until then. */
export function trackNetworkSwitchedToLtePushEvent(payload?: Payload): Promise<boolean> {
  return emitMobilePushEvent('network_switched_to_lte', payload);
}

/** Queues the event and flushes; true when that delivered at least one event. Never fails. */
export async function emitMobilePushEvent(type: string, payload?: Payload): Promise<boolean> {
  const isSameSession = storage.sameSession();
  try {
    const deviceId = await getDeviceId().catch(() => undefined);
    if (!isSameSession()) return false;
    await enqueueEvent(type, payload, deviceId);
    return (await flushPushEvents()) > 0;
  } catch {
    return false;
  }
}

/** Delivers what is queued while somebody is signed in; resolves to the number delivered and never fails. */
export async function flushPushEvents(): Promise<number> {
  const isSameSession = storage.sameSession();
  try {
    if (!(await storage.getAuthToken())) return 0;
    // What one account's events tell must not be told under the next one's token.
    return await flushEvents(async (event) => isSameSession() && deliverToBackend(event));
  } catch {
    return 0;
  }
}

export async function enqueueEvent(
  type: string,
  payload: Payload = {},
  deviceId?: string,
  time = Date.now(),
): Promise<QueuedPushEvent> {
  const event: QueuedPushEvent = {
    id: `${Date.now().toString(36)}-${(++counter).toString(36)}`,
    type,
    payload,
    occurredAt: new Date(time).toISOString(),
    ...(deviceId && { deviceId }),
    attempts: 0,
  };
  await changeQueue((queue) => trim([...queue, event]));
  return event;
}

/** Oldest first, up to the first failure; after one, nothing is tried until the back-off has passed. */
export async function flushEvents(
  deliver: (event: QueuedPushEvent) => Promise<boolean>,
  now = Date.now(),
): Promise<number> {
  if (flushing || isWithinNext(LONGEST_PAUSE_MS, nextAttemptAt, now)) return 0;
  flushing = true;
  try {
    const delivered = new Set<string>();
    let failed: QueuedPushEvent | undefined;
    for (const event of await changeInOrder(readQueue)) {
      if (!(await deliver(event).catch(() => false))) {
        failed = { ...event, attempts: event.attempts + 1 };
        break;
      }
      delivered.add(event.id);
    }
    if (delivered.size > 0 || failed) {
      // Applied to the queue as it is now: others may have been added meanwhile.
      await changeQueue((queue) =>
        queue
          .filter((event) => !delivered.has(event.id))
          .map((event) => (event.id === failed?.id ? failed : event)),
      );
    }
    nextAttemptAt = failed ? now + backOff(failed.attempts) : 0;
    return delivered.size;
  } finally {
    flushing = false;
  }
}

async function deliverToBackend({ type, payload, deviceId, occurredAt }: QueuedPushEvent): Promise<boolean> {
  const result = await apiService.ingestUserEvent(type, payload, deviceId, occurredAt);
  // An event that the service will never take must not hold up those behind it.
  return result.success || isRefusedForGood(result);
}

function backOff(attempts: number): number {
  return Math.min(5000 * 2 ** (Math.min(attempts, 10) - 1), LONGEST_PAUSE_MS);
}

function trim(queue: QueuedPushEvent[]): QueuedPushEvent[] {
  const kept = [...queue];
  while (kept.length > MAX_EVENTS) {
    const oldest = kept.findIndex(({ type }) => !PROTECTED.test(type));
    kept.splice(Math.max(oldest, 0), 1);
  }
  return kept;
}

function changeQueue(change: (queue: QueuedPushEvent[]) => QueuedPushEvent[]): Promise<void> {
  const isSameSession = storage.sameSession();
  return changeInOrder(async () => {
    const next = change(await readQueue());
    // A change of account has emptied the queue meanwhile, or will.
    if (!isSameSession()) return;
    // An event that can't be kept is lost: it isn't worth an error to whoever caused it.
    await keyValueStore.setItem(QUEUE_KEY, JSON.stringify(next)).catch(() => undefined);
  });
}

async function readQueue(): Promise<QueuedPushEvent[]> {
  const text = await keyValueStore.getItem(QUEUE_KEY).catch(() => null);
  return parseList<QueuedPushEvent>(text).filter((event) => typeof event?.type === 'string');
}
