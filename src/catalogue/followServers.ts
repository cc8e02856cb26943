import { changeIdLists, readIdList } from '@/core/idLists';
import { storedLocation } from '@/core/locationRecord';
import type { Location } from '@/core/records';
import { APP_STORAGE_KEYS } from '@/core/storageKeys';
import { namesakeOf } from '@/servers/pickLocation';
import { parseList } from '@/tools/jsonRecord';
import type { CatalogueServices, CatalogueWork } from './services';
import { isSameJson } from './storedSubscription';

/** What the user has marked or chosen is stored by ids, which change with anything in a server's line. */
const LISTS = [APP_STORAGE_KEYS.favoriteLocationIds, APP_STORAGE_KEYS.recentLocationIds];
const GONE_KEY = APP_STORAGE_KEYS.goneLocations;

type Storage = CatalogueServices['storage'];

/**
 * Keeps the names of stored places that a new list lacks: they may come back under another id, even much later.
 * Never fails: the list is worth more.
 */
export async function rememberGone(
  before: readonly Location[],
  now: readonly Location[],
  { storage }: CatalogueServices,
  { write }: CatalogueWork,
): Promise<void> {
  try {
    const ids = (await Promise.all(LISTS.map(readIdList))).flat();
    const stored = await readGone(storage);
    const missing = new Set(ids.filter((id) => !now.some((location) => location.id === id)));
    const gone = [...stored, ...before].filter(({ id }) => missing.delete(id));
    if (!isSameJson(stored, gone)) await write(() => storage.setString(GONE_KEY, JSON.stringify(gone)));
  } catch {
    // What is gone then stays marked, and is found again only under its old id.
  }
}

/** Puts the present ids in the place of the former ones. */
export function followServers(
  before: readonly Location[],
  now: readonly Location[],
  { storage }: CatalogueServices,
  { isCurrent }: CatalogueWork,
): Promise<void> {
  return changeIdLists(async () => {
    const known = [...(await readGone(storage)), ...before];
    const presentId = (id: string) => {
      const gone = now.some((location) => location.id === id) ? null : known.find((each) => each.id === id);
      return (gone && namesakeOf(gone, now)?.id) ?? id;
    };
    for (const key of LISTS) {
      const ids = await readIdList(key);
      const present = [...new Set(ids.map(presentId))];
      if (isCurrent() && !isSameJson(ids, present)) await storage.setString(key, JSON.stringify(present));
    }
  });
}

async function readGone(storage: Storage): Promise<Location[]> {
  return parseList(await storage.getString(GONE_KEY)).flatMap((each) => storedLocation(each) ?? []);
}
