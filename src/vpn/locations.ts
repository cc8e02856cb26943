import { areOthersLocked, defaultPlaceOf, isAtPlace } from '@/catalogue/defaultPlace';
import { loadOfflineSession } from '@/core/offlineSession';
import { fetchIsOnline } from '@/core/reachability';
import { resolveSubscriptionAccess } from '@/core/subscription';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import type { Location } from '@/core/records';
import { vlessEndpointsEqual } from '@/servers/subscriptionLink';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { isWithinLast } from '@/tools/dates';

/** The catalogue without a wait for the network. */
export async function storedLocations(): Promise<Location[]> {
  if (subscriptionCache.getLocationsCachedSync().length === 0) await subscriptionCache.primeDiskCache();
  return subscriptionCache.getLocationsCachedSync();
}

const READ_ANEW_EVERY_MS = 300_000;
let readAnewAt = 0;

/**
 * After a failed connect: the service may have moved its servers since the catalogue was read. May be called as often
 * as one likes, and never fails; nobody should wait for it, since it can take minutes.
 */
export async function readCatalogueAnew(): Promise<void> {
  if (isWithinLast(READ_ANEW_EVERY_MS, readAnewAt) || !(await fetchIsOnline())) return;
  const startedAt = Date.now();
  readAnewAt = startedAt;
  await subscriptionCache.refresh();
  const refreshedAt = await storage.getString(APP_STORAGE_KEYS.locationsCacheTime).catch(() => null);
  // Where no list came, the next failure asks again: by then the network may let the service answer.
  if (Number(refreshedAt) < startedAt) readAnewAt = 0;
}

/** The result tells whether the catalogue holds other servers by now, whose ids differ. */
export function watchServers(): () => boolean {
  const readIds = () => String(subscriptionCache.getLocationsCachedSync().map(({ id }) => id));
  const before = readIds();
  return () => {
    const now = readIds();
    return before !== '' && now !== '' && now !== before;
  };
}

/** What the account may use: a free one has its own place, as the list of locations shows it. */
export async function openToAccount(locations: Location[]): Promise<Location[]> {
  const subscription = (await loadOfflineSession())?.subscription ?? null;
  if (!areOthersLocked(resolveSubscriptionAccess(subscription))) return locations;
  const place = defaultPlaceOf(subscription);
  const open = locations.filter((location) => isAtPlace(location, place));
  return open.length > 0 ? open : locations;
}

/** The location of a tunnel that something else started. */
export async function resolveLocationForUri(uri: string): Promise<Location | null> {
  try {
    const uriById = await storage.getVlessUriById();
    // Several ids may have the address, and only one of them be listed.
    const listed = (await storedLocations()).filter(({ id }) => Object.hasOwn(uriById, id));
    const exact = listed.find(({ id }) => uriById[id] === uri);
    if (exact) return exact;
    // The line may have been renewed since the tunnel took it. Several places may share the endpoint.
    const [only = null, ...others] = listed.filter(({ id }) => vlessEndpointsEqual(uriById[id], uri));
    return others.length === 0 ? only : null;
  } catch {
    return null;
  }
}
