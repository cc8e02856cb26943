import { isSameCountry } from '@/servers/pings';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import type { Location } from '@/core/records';
import { storage } from '@/core/storage';
import { untilAborted } from './steps';

/** Where a connect goes: to the requested location, unless there is none or the catalogue no longer has it. */
export async function chooseLocation(
  requested: Location | null,
  signal: AbortSignal,
): Promise<Location | null> {
  try {
    const known = subscriptionCache.getLocationsCachedSync();
    if (requested && (known.length === 0 || known.some(({ id }) => id === requested.id))) return requested;
    const best = await untilAborted(subscriptionCache.bestLocation({ forcePing: false }), signal);
    return best ?? requested;
  } catch {
    return requested;
  }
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
    const id = Object.keys(uriById).find((key) => uriById[key] === uri);
    if (id === undefined) return null;
    await subscriptionCache.primeDiskCache();
    return subscriptionCache.getLocationsCachedSync().find((location) => location.id === id) ?? null;
  } catch {
    return null;
  }
}
