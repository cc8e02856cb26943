import { fetchIsOnline } from '@/core/reachability';
import type { Location } from '@/core/records';
import { isWithinLast } from '@/tools/dates';

const AVOIDED_FOR_MS = 3_600_000;

/** When a connect to a location has failed, by the location's id. */
const failedAt = new Map<string, number>();

/** Without a network, a failure says nothing about the server. */
export async function noteConnect({ id }: Location, hasWorked: boolean): Promise<void> {
  if (hasWorked) failedAt.delete(id);
  else if (await fetchIsOnline()) failedAt.set(id, Date.now());
}

export function hasFailed({ id }: Location): boolean {
  return isWithinLast(AVOIDED_FOR_MS, failedAt.get(id) ?? 0);
}

/**
 * For a choice that is left to the application: a server that lets no traffic through may still answer pings the
 * fastest. When all have failed, each gets another turn.
 */
export function preferWorking(locations: Location[]): Location[] {
  const working = locations.filter((location) => !hasFailed(location));
  if (working.length > 0) return working;
  for (const { id } of locations) failedAt.delete(id);
  return locations;
}
