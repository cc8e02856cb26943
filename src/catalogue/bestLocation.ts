import { APP_STORAGE_KEYS } from '@/core/storageKeys';
import { storedLocation } from '@/core/locationRecord';
import type { Location } from '@/core/records';
import { withTimeout } from '@/tools/withTimeout';
import { findListed, preferRegular } from '@/servers/pickLocation';
import { msSince, type CatalogueServices } from './services';

const LIFETIME_MS = 30_000;
const NETWORK_STATE_LIMIT_MS = 900;
const LOCATION_KEY = APP_STORAGE_KEYS.bestLocation;
const TIME_KEY = APP_STORAGE_KEYS.bestLocationTime;

type Services = Pick<CatalogueServices, 'storage' | 'now'>;

/** Cellular servers are for cellular networks, unless there are no others. */
export async function locationsForNetwork(
  locations: readonly Location[],
  network: CatalogueServices['network'],
): Promise<Location[]> {
  const available = locations.filter(({ isAvailable }) => isAvailable !== false);
  // Without a network, nothing is known about the next one.
  const mayBeCellular = await withTimeout(network.fetch(), NETWORK_STATE_LIMIT_MS, () => null).then(
    (state) => state?.type === 'cellular' || state?.type === 'none',
    () => false,
  );
  return mayBeCellular ? available : [...preferRegular(available)];
}

/** The winner of the last measurement, if it is among the locations and not older than `lifetimeMs`. */
export async function readBestLocation(
  { storage, now }: Services,
  locations: readonly Location[],
  lifetimeMs = LIFETIME_MS,
): Promise<Location | null> {
  try {
    const measuredAt = Number((await storage.getString(TIME_KEY)) || NaN);
    // A device that starts without its clock's battery lives in the past until it has a network.
    if (lifetimeMs !== Infinity && !(msSince(measuredAt, now()) < lifetimeMs)) return null;
    const winner = storedLocation(JSON.parse((await storage.getString(LOCATION_KEY)) || 'null'));
    return findListed(winner, locations);
  } catch {
    return null;
  }
}

export async function storeBestLocation({ storage, now }: Services, best: Location): Promise<void> {
  await storage.setString(LOCATION_KEY, JSON.stringify(best));
  await storage.setString(TIME_KEY, String(now()));
}

export async function forgetBestLocation({ storage }: Services): Promise<void> {
  await storage.remove(TIME_KEY);
  await storage.remove(LOCATION_KEY);
}
