import { areOthersLocked, defaultPlaceOf, isAtPlace } from '@/catalogue/defaultPlace';
import { loadOfflineSession } from '@/core/offlineSession';
import { resolveSubscriptionAccess } from '@/core/subscription';
import { networkState } from '@/platform/network';
import { isSameCountry, lowestPing, preferRegular } from '@/servers/pings';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import type { Location } from '@/core/records';
import { storage } from '@/core/storage';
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
    const known = subscriptionCache.getLocationsCachedSync();
    const isListed = known.length === 0 || known.some(({ id }) => id === requested?.id);
    const wanted =
      requested && isListed
        ? requested
        : ((await untilAborted(subscriptionCache.bestLocation({ forcePing: false }), signal)) ?? requested);
    const open = await untilAborted(withinAccount(wanted, known), signal);
    return await untilAborted(withinNetwork(open, known), signal);
  } catch {
    return requested;
  }
}

/** A free account has its own place, as the list of locations shows it. */
async function withinAccount(wanted: Location | null, known: Location[]): Promise<Location | null> {
  const subscription = (await loadOfflineSession())?.subscription ?? null;
  const place = defaultPlaceOf(subscription);
  if (!wanted || !areOthersLocked(resolveSubscriptionAccess(subscription)) || isAtPlace(wanted, place)) {
    return wanted;
  }
  const open = known.filter((location) => location.isAvailable !== false && isAtPlace(location, place));
  return lowestPing(preferRegular(open)) ?? wanted;
}

/** Servers for cellular networks answer there only: elsewhere a regular one of their country stands in. */
async function withinNetwork(wanted: Location | null, known: Location[]): Promise<Location | null> {
  if (!wanted?.isLte) return wanted;
  const network = await networkState.fetch().catch(() => null);
  if (network?.type !== 'wifi' && network?.type !== 'ethernet') return wanted;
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
    await subscriptionCache.primeDiskCache();
    // Several ids may have the address, and only one of them be listed.
    const isThere = ({ id }: Location) => Object.hasOwn(uriById, id) && uriById[id] === uri;
    return subscriptionCache.getLocationsCachedSync().find(isThere) ?? null;
  } catch {
    return null;
  }
}
