import { storage } from '@/core/storage';

const MAX_RECENT = 5;

/** Ids kept under a plain key; whatever isn't a list of texts counts as none. */
export async function readIdList(key: string): Promise<string[]> {
  const text = await storage.getString(key);
  if (!text) return [];
  try {
    const stored: unknown = JSON.parse(text);
    return Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : [];
  } catch {
    return [];
  }
}

/** Newest first. */
export function withRecentId(ids: readonly string[], id: string): string[] {
  return [id, ...ids.filter((other) => other !== id)].slice(0, MAX_RECENT);
}

export function withToggledId(ids: readonly string[], id: string): string[] {
  return ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id];
}
