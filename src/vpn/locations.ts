import { preferWorking } from '@/catalogue/failedServers';
import { areOthersLocked, defaultPlaceOf, isAtPlace } from '@/catalogue/defaultPlace';
import { loadOfflineSession } from '@/core/offlineSession';
import { fetchIsOnline } from '@/core/reachability';
import { resolveSubscriptionAccess } from '@/core/subscription';
import { networkState } from '@/platform/network';
import { isSameCountry, lowestPing, successorOf } from '@/servers/pickLocation';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import type { Location } from '@/core/records';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { isWithinLast } from '@/tools/dates';
import { untilAborted } from './steps';

/**
 * Where a connect goes: to the requested location, unless there is none, the catalogue no longer has it, or the
 * account or the network doesn't allow it. Every way to connect passes here: screens, links, the widget.
 */
export async function chooseLocation(
  requested: Location | null,
  signal: AbortSignal,
): Promise<Location | null> {
  try {
    const known = await untilAborted(storedLocations(), signal);
    const isListed = known.length === 0 || known.some(({ id }) => id === requested?.id);
    const chosen = requested && (isListed ? requested : successorOf(requested, known));
    const wanted =
      chosen ??
      (await untilAborted(subscriptionCache.bestLocation({ forcePing: false }), signal)) ??
      requested;
    const open = await untilAborted(withinAccount(wanted), signal);
    return await untilAborted(withinNetwork(open), signal);
  } catch {
    return requested;
  }
}

/**
 * Keeps where a connect has led as the user's choice, unless it isn't one: a server to which the tunnel has only
 * followed the network, which the machine itself has turned to, or which stands in for a cellular one.
 */
export async function keepChoice(
  location: Location,
  { requested, isAskedFor }: { requested: Location | null; isAskedFor: boolean },
): Promise<void> {
  if (requested?.isLte && requested.id !== location.id) return;
  const isSameSession = storage.sameSession();
  const held = isAskedFor
    ? await storage.getString(APP_STORAGE_KEYS.networkSwitchOriginLocationId)
    : await storage.getSelectedLocation();
  if (!held && isSameSession()) await storage.setSelectedLocation(location);
}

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

async function withinAccount(wanted: Location | null): Promise<Location | null> {
  const open = await openToAccount(subscriptionCache.getLocationsCachedSync());
  if (!wanted || open.some(({ id }) => id === wanted.id)) return wanted;
  const eligible = await subscriptionCache.getEligibleLocationsForCurrentNetwork(open);
  return lowestPing(preferWorking(eligible)) ?? wanted;
}

/** Servers for cellular networks answer there only: elsewhere a regular one of their country stands in. */
async function withinNetwork(wanted: Location | null): Promise<Location | null> {
  if (!wanted?.isLte) return wanted;
  const network = await networkState.fetch().catch(() => null);
  if (network?.type !== 'wifi' && network?.type !== 'ethernet') return wanted;
  const known = await openToAccount(subscriptionCache.getLocationsCachedSync());
  const regular = known.filter(
    (location) => !location.isLte && location.isAvailable !== false && isSameCountry(location, wanted),
  );
  return lowestPing(regular) ?? wanted;
}

/** Another available server of the failed one's country; the excluded ids have failed before. */
export function pickSameCountryFallback(
  failed: Location | null,
  excluded: ReadonlySet<string>,
): Location | null {
  if (!failed) return null;
  const isFallback = (location: Location) =>
    location.id !== failed.id &&
    location.isAvailable !== false &&
    !excluded.has(location.id) &&
    isSameCountry(location, failed);
  return subscriptionCache.getLocationsCachedSync().find(isFallback) ?? null;
}

/** The location of a tunnel that something else started. */
export async function resolveLocationForUri(uri: string): Promise<Location | null> {
  try {
    const uriById = await storage.getVlessUriById();
    // Several ids may have the address, and only one of them be listed.
    const isThere = ({ id }: Location) => Object.hasOwn(uriById, id) && uriById[id] === uri;
    return (await storedLocations()).find(isThere) ?? null;
  } catch {
    return null;
  }
}
