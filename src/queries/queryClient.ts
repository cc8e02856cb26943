import { QueryClient, type Query } from '@tanstack/react-query';
import { APP_STORAGE_KEYS } from '@/core/storageKeys';
import { keyValueStore } from '@/platform/keyValueStore';

export const USER_QUERY_KEY = ['user'] as const;
export const SUBSCRIPTION_QUERY_KEY = ['subscription'] as const;
export const DEVICES_QUERY_KEY = ['devices'] as const;
export const PAYMENT_HISTORY_QUERY_KEY = ['payment-history', 'v2'] as const;
export const TARIFFS_QUERY_KEY = ['tariffs', 'v2'] as const;
export const GROWTH_OFFERS_QUERY_KEY = ['growth-offers'] as const;
export const SUPPORT_TICKETS_QUERY_KEY = ['support', 'tickets'] as const;

/** Where the stored copy of the cache lies in the plain store. */
export const QUERY_CACHE_STORE_KEY = APP_STORAGE_KEYS.queryCache;

const DAY_MS = 86_400_000;

/**
 * The one cache of server data. Entries live as long as the stored copy may, or the copy would lose what
 * no screen happens to show. The backend client repeats failed reads itself, so one retry is enough here.
 */
export const queryClient = new QueryClient({
  defaultOptions: { queries: { gcTime: DAY_MS, retry: 1, refetchOnWindowFocus: false } },
});

let detached: Query[] = [];

/** Whether a wipe has taken the query, or is about to: the rest of a cache that is being emptied isn't stored. */
export function isWiped(query: Query): boolean {
  return detached.includes(query);
}

/**
 * Empties the cache and its stored copy, which would otherwise follow only a second later.
 * Screens that stay mounted keep what they show until `reviveMountedQueries`.
 */
export async function wipeQueryCache(): Promise<void> {
  detached.push(...queryClient.getQueryCache().getAll());
  queryClient.clear();
  await keyValueStore.removeItem(QUERY_CACHE_STORE_KEY).catch(() => undefined);
}

/**
 * Moves the screens that were mounted during a wipe over to the new entries. Not part of the wipe itself:
 * they fetch at once, and must do so with the tokens of the account that comes next.
 */
export function reviveMountedQueries(): void {
  const removed = detached;
  detached = [];
  for (const query of removed) {
    for (const observer of [...query.observers]) observer.setOptions(observer.options);
    query.destroy();
  }
}
