import { storage } from '@/core/storage';
import { createSerialChain } from '@/tools/serialChain';
import { parseList } from '@/tools/jsonRecord';

const MAX_RECENT = 5;

/** Ids kept under a plain key; whatever isn't a list of texts counts as none. */
export async function readIdList(key: string): Promise<string[]> {
  return parseList(await storage.getString(key)).filter((id) => typeof id === 'string');
}

/** Newest first. */
export function withRecentId(ids: readonly string[], id: string): string[] {
  return [id, ...ids.filter((other) => other !== id)].slice(0, MAX_RECENT);
}

export function withToggledId(ids: readonly string[], id: string): string[] {
  return ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id];
}

/** Several may change the lists at once: whoever reads one to write it does both in here. */
export const changeIdLists = createSerialChain();

/** Puts the id at the end of the stored list, or takes it out. What the screen couldn't read stays there. */
export function storeId(key: string, id: string, isIn: boolean): Promise<void> {
  return changeIdLists(async () => {
    const others = (await readIdList(key)).filter((other) => other !== id);
    await storage.setString(key, JSON.stringify(isIn ? [...others, id] : others));
  });
}
