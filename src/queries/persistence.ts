import { createAsyncStoragePersister } from '@tanstack/query-async-storage-persister';
import { onlineManager, type Query } from '@tanstack/react-query';
import type { PersistedClient, PersistQueryClientProviderProps } from '@tanstack/react-query-persist-client';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import {
  DEVICES_QUERY_KEY,
  isWiped,
  QUERY_CACHE_STORE_KEY,
  queryClient,
  SUBSCRIPTION_QUERY_KEY,
  SUPPORT_TICKETS_QUERY_KEY,
  USER_QUERY_KEY,
} from './queryClient';
import { canAttemptNetworkRequest } from '@/core/reachability';
import { keyValueStore } from '@/platform/keyValueStore';
import { networkState } from '@/platform/network';

const DAY_MS = 86_400_000;
const WRITE_PERIOD_MS = 1000;

/** Keeps the last known server data in the plain store, so that a start shows it before any answer. */
export const queryCachePersister = createAsyncStoragePersister({
  storage: keyValueStore,
  key: QUERY_CACHE_STORE_KEY,
  throttleTime: WRITE_PERIOD_MS,
  serialize: (client) => JSON.stringify(client, withoutSecrets),
  deserialize: (text) => {
    const client: PersistedClient = JSON.parse(text);
    for (const { state } of client.clientState.queries) {
      // Read before the clock was set back: it is shown, but nobody knows its age. 0 would mean that there is no data.
      if (state.dataUpdatedAt > Date.now()) state.dataUpdatedAt = 1;
    }
    return client;
  },
});

export const queryCachePersistence: PersistQueryClientProviderProps['persistOptions'] = {
  persister: queryCachePersister,
  maxAge: DAY_MS,
  dehydrateOptions: {
    shouldDehydrateQuery: (query: Query) =>
      query.state.status === 'success' && query.meta?.persist !== false && !isWiped(query),
    shouldDehydrateMutation: () => false,
  },
};

/** A device record may hold its server's address with the user's key, which belongs in the keychain. */
function withoutSecrets(name: string, value: unknown): unknown {
  return name === 'vlessConfig' ? undefined : value;
}

/** Queries wait while the device has no network; what matters most is read again when it is back. */
export function registerQueryNetworkSync(): () => void {
  let wasOnline = true;
  // The device's network state takes the place of the browser's own events.
  onlineManager.setEventListener(() => undefined);
  return networkState.subscribe((state) => {
    const isOnline = canAttemptNetworkRequest(state);
    onlineManager.setOnline(isOnline);
    if (isOnline && !wasOnline) refreshAfterReturn();
    wasOnline = isOnline;
  });
}

function refreshAfterReturn(): void {
  for (const queryKey of [
    USER_QUERY_KEY,
    SUBSCRIPTION_QUERY_KEY,
    DEVICES_QUERY_KEY,
    SUPPORT_TICKETS_QUERY_KEY,
  ]) {
    queryClient.invalidateQueries({ queryKey }).catch(() => undefined);
  }
  void subscriptionCache.refresh();
}
