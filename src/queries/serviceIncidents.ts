import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { useSyncExternalStore } from 'react';
import { apiService } from '@/api/apiService';
import type { IncidentContext, ServiceIncident } from '@/api/endpoints/telemetry';
import { createSerialChain } from '@/tools/serialChain';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { networkState } from '@/platform/network';
import type { NetworkState } from '@/platform/network/types';
import { parseList } from '@/tools/jsonRecord';
import { useForegroundRefetch } from './useForegroundRefetch';

/** Invalidating it refreshes the incidents of every context. */
export const SERVICE_INCIDENTS_QUERY_KEY = ['service-incidents'] as const;

const FRESH_MS = 30_000;
const REFRESH_MS = 120_000;
const DAY_MS = 86_400_000;
const MAX_SEEN = 80;

/** The service's troubles, as far as they concern the device's network and the given location. */
export function useServiceIncidentsQuery(
  { locationKind, locationId, country }: Omit<IncidentContext, 'networkType' | 'carrier'> = {},
  enabled = true,
) {
  const networkType = useNetworkType();
  const query = useQuery({
    queryKey: [
      ...SERVICE_INCIDENTS_QUERY_KEY,
      networkType,
      locationKind ?? '',
      locationId ?? '',
      country ?? '',
    ],
    queryFn: () => fetchIncidents({ networkType, locationKind, locationId, country }),
    enabled,
    staleTime: FRESH_MS,
    refetchInterval: REFRESH_MS,
    retry: 1,
    gcTime: DAY_MS,
    // Another location or network asks anew; until the answer comes, a shown incident stays where it is.
    placeholderData: keepPreviousData,
  });
  const { refetch } = query;
  useForegroundRefetch(() => refetch({ cancelRefetch: false }), enabled);
  return query;
}

async function fetchIncidents(context: IncidentContext): Promise<ServiceIncident[]> {
  const answer = await apiService.getServiceIncidents(context);
  if (!answer.success) throw new Error(answer.error || 'service incidents unavailable');
  return filterResolvedForThisDevice(answer.data);
}

/** One after another: two contexts fetched together would otherwise lose each other's additions to the list. */
const inOrder = createSerialChain();

/** Good news is only for those who saw the bad: an incident first met as resolved is left out. */
export function filterResolvedForThisDevice(incidents: ServiceIncident[]): Promise<ServiceIncident[]> {
  return inOrder(async () => {
    const seen = await readSeen();
    const open = incidents.filter(({ status }) => status !== 'resolved').map(({ id }) => id);
    const kept = [...new Set([...seen, ...open])].slice(-MAX_SEEN);
    // Unsaved, the next fetch adds them again.
    await storage
      .setString(APP_STORAGE_KEYS.seenServiceIncidentIds, JSON.stringify(kept))
      .catch(() => undefined);
    return incidents.filter(({ id, status }) => status !== 'resolved' || seen.includes(id));
  });
}

async function readSeen(): Promise<string[]> {
  const text = await storage.getString(APP_STORAGE_KEYS.seenServiceIncidentIds).catch(() => null);
  return parseList(text).map(String);
}

/** The last reading outlives the screens, so that the next one starts with it. */
let networkType = 'unknown';

function useNetworkType(): string {
  return useSyncExternalStore(followNetwork, readNetworkType, readNetworkType);
}

function followNetwork(changed: () => void): () => void {
  return networkState.subscribe((state) => {
    networkType = typeOf(state);
    changed();
  });
}

function readNetworkType(): string {
  return networkType;
}

/** Under a tunnel the system may name only the tunnel: the type of the network is then unknown. */
function typeOf({ isConnected, type }: NetworkState): string {
  if (isConnected === false || type === 'none') return 'none';
  return ['wifi', 'cellular', 'ethernet'].includes(type) ? type : 'unknown';
}
