import { changeIdLists, readIdList } from '@/core/idLists';
import { storedLocation } from '@/core/locationRecord';
import type { Location, VlessUriMap } from '@/core/records';
import { APP_STORAGE_KEYS } from '@/core/storageKeys';
import { parseHostPortFromVlessUri } from '@/servers/subscriptionLink';
import { parseList } from '@/tools/jsonRecord';
import { uriOf } from './catalogueEntries';
import type { CatalogueServices, CatalogueWork } from './services';
import { isSameJson } from './storedSubscription';

/** What the user has marked or chosen is stored by ids, which change with anything in a server's line. */
const LISTS = [APP_STORAGE_KEYS.favoriteLocationIds, APP_STORAGE_KEYS.recentLocationIds];
const GONE_KEY = APP_STORAGE_KEYS.goneLocations;

type Storage = CatalogueServices['storage'];

/** A list of locations with the servers behind it. */
interface ServerList {
  locations: readonly Location[];
  uriById: VlessUriMap;
}

/** A marked place that the list lacks, with what tells which of the listed ones it has become. */
interface GonePlace extends Location {
  /** Host and port. */
  address?: string;
  /** Others had its name too, which tells nothing then. */
  hasNamesakes?: boolean;
}

/**
 * Keeps what is known of marked places that a new list lacks: they may come back under another id, even much later.
 * Never fails: the list is worth more.
 */
export async function rememberGone(
  before: ServerList,
  now: readonly Location[],
  { storage }: CatalogueServices,
  { write }: CatalogueWork,
): Promise<void> {
  try {
    const gone = await findGone(before, now, storage);
    if (isSameJson(await readGone(storage), gone)) return;
    await write(() => storage.setString(GONE_KEY, JSON.stringify(gone)));
  } catch {
    // What is gone then stays marked, and is found again only under its old id.
  }
}

/** Puts the present ids in the place of the former ones. */
export function followServers(
  before: ServerList,
  now: ServerList,
  { storage }: CatalogueServices,
  { isCurrent }: CatalogueWork,
): Promise<void> {
  return changeIdLists(async () => {
    const gone = await findGone(before, now.locations, storage);
    if (gone.length === 0) return;
    const byName = onlyOnes(now.locations, nameOf);
    const byServer = onlyOnes(now.locations, (each) => `${addressOf(each, now.uriById)} ${nameOf(each)}`);
    const presentIds = new Map<string, string>();
    for (const place of gone) {
      const name = nameOf(place);
      const same = place.address && byServer.get(`${place.address} ${name}`);
      const present = same || (place.hasNamesakes ? null : byName.get(name));
      if (present) presentIds.set(place.id, present.id);
    }
    for (const key of LISTS) {
      const ids = await readIdList(key);
      const present = [...new Set(ids.map((id) => presentIds.get(id) ?? id))];
      if (isCurrent() && !isSameJson(ids, present)) await storage.setString(key, JSON.stringify(present));
    }
  });
}

async function findGone(
  { locations, uriById }: ServerList,
  now: readonly Location[],
  storage: Storage,
): Promise<GonePlace[]> {
  const ids = (await Promise.all(LISTS.map(readIdList))).flat();
  const listed = new Set(now.map(({ id }) => id));
  const missing = new Set(ids.filter((id) => !listed.has(id)));
  if (missing.size === 0) return [];
  const known = (await readGone(storage)).filter(({ id }) => missing.delete(id));
  const byName = onlyOnes(locations, nameOf);
  const leaving = locations.filter(({ id }) => missing.delete(id));
  return [
    ...known,
    ...leaving.map((location) => ({
      ...location,
      address: addressOf(location, uriById),
      hasNamesakes: byName.get(nameOf(location)) === null,
    })),
  ];
}

async function readGone(storage: Storage): Promise<GonePlace[]> {
  return parseList(await storage.getString(GONE_KEY)).flatMap((each) => storedLocation(each) ?? []);
}

/** The one location of each key; null where several have it. */
function onlyOnes(locations: readonly Location[], keyOf: (location: Location) => string) {
  const found = new Map<string, Location | null>();
  for (const location of locations) {
    const key = keyOf(location);
    found.set(key, found.has(key) ? null : location);
  }
  return found;
}

/** Cellular servers and those of other countries may have the same name. */
const nameOf = ({ name, countryCode, isLte }: Location) => `${countryCode} ${isLte} ${name}`;

function addressOf({ id }: Location, uriById: VlessUriMap): string | undefined {
  const server = parseHostPortFromVlessUri(uriOf(uriById, id) ?? '');
  return server ? `${server.host}:${server.port}` : undefined;
}
