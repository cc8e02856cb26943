import type { Location } from '@/core/records';

type Placed = { countryCode?: string | null };

export function isSameCountry(a?: Placed | null, b?: Placed | null): boolean {
  const code = (a?.countryCode ?? '').trim().toUpperCase();
  return code !== '' && code !== 'XX' && code === (b?.countryCode ?? '').trim().toUpperCase();
}

/** The location to show before the user has chosen one; `preferred` is a location id or a country code. */
export function selectInitialLocation(
  locations: readonly Location[],
  saved?: Location | null,
  preferred?: string | null,
): Location | null {
  const available = locations.filter(({ isAvailable }) => isAvailable !== false);
  const withId = (id: string) => available.find((location) => sameText(location.id, id));
  const own = saved?.id ? (withId(saved.id) ?? successorOf(saved, available)) : null;
  if (own) return own;
  if (preferred) {
    const inCountry = available.filter(({ countryCode }) => sameText(countryCode, preferred));
    const wanted = withId(preferred) ?? lowestPing(preferRegular(inCountry));
    if (wanted) return wanted;
  }
  return lowestPing(preferRegular(available));
}

/** The server that a listed one has become: ids change with anything in a server's line, names hardly ever do. */
function namesakeOf(gone: Location, locations: readonly Location[]): Location | null {
  const [one, another] = locations.filter(
    ({ name, countryCode, isLte }) =>
      name === gone.name && countryCode === gone.countryCode && !isLte === !gone.isLte,
  );
  return one && !another ? one : null;
}

/** A place that was chosen or measured earlier, as the list has it now. */
export function findListed(location: Location | null, locations: readonly Location[]): Location | null {
  if (!location) return null;
  return locations.find(({ id }) => id === location.id) ?? namesakeOf(location, locations);
}

/** Stands in for a chosen server that is gone: its namesake, else the fastest of the same country and kind. */
export function successorOf(gone: Location, locations: readonly Location[]): Location | null {
  const available = locations.filter(({ isAvailable }) => isAvailable !== false);
  const namesake = namesakeOf(gone, available);
  if (namesake) return namesake;
  const inCountry = available.filter((each) => isSameCountry(each, gone));
  return lowestPing(inCountry.filter(({ isLte }) => !isLte === !gone.isLte)) ?? lowestPing(inCountry);
}

/** Cellular servers only where there is nothing else. */
export function preferRegular(locations: readonly Location[]): readonly Location[] {
  const regular = locations.filter(({ isLte }) => !isLte);
  return regular.length > 0 ? regular : locations;
}

/** Unmeasured locations come last, and the earlier of equals first. */
export function lowestPing(locations: readonly Location[]): Location | null {
  const pingOf = (location: Location) => location.ping ?? Infinity;
  return locations.reduce<Location | null>(
    (best, location) => (best && pingOf(best) <= pingOf(location) ? best : location),
    null,
  );
}

function sameText(a: string | null | undefined, b: string): boolean {
  return (a ?? '').trim().toLowerCase() === b.trim().toLowerCase();
}
