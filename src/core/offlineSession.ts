import { APP_STORAGE_KEYS } from './storageKeys';
import { keyValueStore } from '@/platform/keyValueStore';
import type { Device, Subscription, User } from './records';
import { parseValidDate } from '@/tools/dates';
import { asRecord } from '@/tools/jsonRecord';
import { createSerialChain } from '@/tools/serialChain';
import { computeDaysLeftFromExpiresAt, normalizeSubscription } from './subscriptionRecord';
import { normalizeUser } from './userRecord';

/** The last known account state, for a start before the backend has answered. */
export interface OfflineSession {
  user: User | null;
  subscription: Subscription | null;
  /** Without their server configurations, which are secrets. */
  devices: Device[];
  savedAt: number;
}

const KEY = APP_STORAGE_KEYS.offlineSession;
const EMPTY: OfflineSession = { user: null, subscription: null, devices: [], savedAt: 0 };

const inOrder = createSerialChain();
let generation = 0;

export async function loadOfflineSession(): Promise<OfflineSession | null> {
  try {
    const stored: unknown = JSON.parse((await keyValueStore.getItem(KEY)) || 'null');
    if (typeof stored !== 'object' || stored === null) return null;
    const { user, subscription, devices, savedAt } = stored as Partial<OfflineSession>;
    return {
      user: normalizeUser(user),
      subscription: withDaysOfToday(normalizeSubscription(subscription)),
      devices: Array.isArray(devices) ? devices.filter(asRecord) : [],
      savedAt: typeof savedAt === 'number' ? savedAt : 0,
    };
  } catch {
    return null;
  }
}

/** The service counted the days when the snapshot was made, which may be weeks ago. */
function withDaysOfToday(subscription: Subscription | null): Subscription | null {
  if (!subscription || !parseValidDate(subscription.expiresAt)) return subscription;
  const daysLeft = computeDaysLeftFromExpiresAt(subscription.expiresAt);
  return { ...subscription, daysLeft, days_left: daysLeft };
}

/** Lays the given fields over the stored snapshot; null takes a user or subscription out of it. */
export function saveOfflineSession(
  change: Partial<Pick<OfflineSession, 'user' | 'subscription' | 'devices'>>,
): Promise<void> {
  const startedIn = generation;
  const save = async () => {
    if (generation !== startedIn) return;
    const stored = (await loadOfflineSession()) ?? EMPTY;
    const devices = change.devices === undefined ? stored.devices : change.devices;
    const merged: OfflineSession = {
      user: change.user === undefined ? stored.user : change.user,
      subscription: change.subscription === undefined ? stored.subscription : change.subscription,
      devices: devices.map(({ vlessConfig: _secret, ...device }) => device),
      savedAt: Date.now(),
    };
    if (!merged.user && !merged.subscription && merged.devices.length === 0) return;
    if (generation === startedIn) await keyValueStore.setItem(KEY, JSON.stringify(merged));
  };
  // The snapshot is a convenience: a failed save leaves the previous one in place.
  return inOrder(save).catch(() => undefined);
}

/** Also cancels every save that was asked for before. */
export function clearOfflineSession(): Promise<void> {
  generation++;
  return inOrder(() => keyValueStore.removeItem(KEY));
}

export async function loadCachedDevices(): Promise<Device[]> {
  return (await loadOfflineSession())?.devices ?? [];
}

export function saveCachedDevices(devices: Device[]): Promise<void> {
  return saveOfflineSession({ devices });
}
