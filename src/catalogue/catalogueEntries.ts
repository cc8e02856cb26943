import type { Location, VlessUriMap } from '@/core/records';
import { detectCountryCodeFromText, getAppLanguageCode, getLocationTitle } from '@/servers/countries';
import { countryCodeToFlagEmoji, flagEmojiToCountryCode, isLteServerName } from '@/servers/labels';
import { isSameCountry } from '@/servers/pickLocation';

/**
 * The subscription's servers are the catalogue; the backend's entries only give their ids to the servers they
 * mean, so that a location chosen by such an id still finds its server. Without servers, the entries are the catalogue.
 */
export function mergeCatalogLocations(
  locations: readonly Location[],
  uriById: VlessUriMap,
  backendLocations: readonly Location[],
): { locations: readonly Location[]; uriById: VlessUriMap } {
  if (locations.length === 0) return { locations: backendLocations, uriById };
  const unmatched = locations.map(comparable);
  const aliases = backendLocations.flatMap((entry) => {
    const wanted = comparable(entry);
    const index = unmatched.findIndex((candidate) => isSamePlace(wanted, candidate));
    const [match] = index < 0 ? [] : unmatched.splice(index, 1);
    const uri = match && uriOf(uriById, match.id);
    return uri ? [[entry.id, uri] as const] : [];
  });
  return { locations, uriById: { ...uriById, ...Object.fromEntries(aliases) } };
}

interface Comparable {
  id: string;
  isLte: boolean;
  code: string;
  city: string;
  text: string;
}

function comparable({ id, isLte, countryCode, name, country, city }: Location): Comparable {
  return {
    id,
    isLte: Boolean(isLte),
    code: plain(countryCode),
    city: plain(city),
    text: plain(`${name ?? ''} ${country ?? ''} ${city ?? ''}`),
  };
}

function plain(text: string | null | undefined): string {
  return (text ?? '').trim().toLowerCase().replace(/\s+/g, ' ');
}

function isSamePlace(a: Comparable, b: Comparable): boolean {
  if (a.isLte !== b.isLte) return false;
  if (a.code && a.code !== 'xx' && a.code === b.code) return !a.city || !b.city || a.city === b.city;
  return a.text !== '' && b.text !== '' && (a.text.includes(b.text) || b.text.includes(a.text));
}

/** Fills in what an entry doesn't say about its country; older stored entries and the backend's lack some. */
export function normalizeLocationMeta(location: Location): Location {
  const { name, country, city } = location;
  const own = (location.countryCode ?? '').toUpperCase();
  const countryCode =
    flagEmojiToCountryCode(location.emoji) ??
    (own && own !== 'XX' ? own : detectCountryCodeFromText(`${name ?? ''} ${country ?? ''} ${city ?? ''}`)) ??
    'XX';
  return {
    ...location,
    countryCode,
    emoji: location.emoji || countryCodeToFlagEmoji(countryCode),
    isLte: location.isLte || isLteServerName(`${name ?? ''} ${country ?? ''}`),
  };
}

export function sortByTitle(locations: readonly Location[]): Location[] {
  const { compare } = new Intl.Collator(getAppLanguageCode());
  return locations
    .map((location) => ({ location, title: getLocationTitle(location) }))
    .sort((a, b) => compare(a.title, b.title))
    .map(({ location }) => location);
}

/** The servers that the engine may fall back to while it is connected to a location. */
export function failoverPool(
  location: Location | null | undefined,
  locations: readonly Location[],
  uriById: VlessUriMap,
): string[] {
  return locations.flatMap((candidate) => {
    if (candidate.isAvailable === false || !isSameCountry(location, candidate)) return [];
    return uriOf(uriById, candidate.id) ?? [];
  });
}

/** The backend's ids are in the map too, and one of them may be the name of an object's own method. */
export function uriOf(uriById: VlessUriMap, id: string): string | undefined {
  return Object.hasOwn(uriById, id) ? uriById[id] || undefined : undefined;
}
