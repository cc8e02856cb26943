import type { Location } from '@/core/records';
import { isWithinLast } from '@/tools/dates';

const AVOIDED_FOR_MS = 3_600_000;

/** When a location's server has failed, by the location's id. */
const failedAt = new Map<string, number>();

export function markFailed({ id }: Location): void {
  failedAt.set(id, Date.now());
}

export function forgetFailure({ id }: Location): void {
  failedAt.delete(id);
}

/** The servers that haven't failed of late. When all have, each gets another turn. */
export function preferWorking(locations: Location[]): Location[] {
  const working = locations.filter(({ id }) => !isWithinLast(AVOIDED_FOR_MS, failedAt.get(id) ?? 0));
  if (working.length > 0) return working;
  locations.forEach(forgetFailure);
  return locations;
}
