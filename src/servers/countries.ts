import type { Location } from '@/core/records';
import { inOwnDirection } from '@/i18n/formatting';
import { getI18nLanguage, getI18nLocaleTag, i18n } from '@/i18n/i18n';
import { localeTagForLanguage, resolveAppLanguage } from '@/i18n/languages';
import { regionName } from '@/i18n/regionNames';
import { searchText } from '@/tools/searchText';
import { COUNTRY_ALIASES, COUNTRY_NAMES_EN, COUNTRY_NAMES_RU } from './countryTables';

/** Lower-case words of letters, numbers and "#", with single spaces between them. */
export function normalizeLookupText(text: string): string {
  const lower = text.toLowerCase();
  return NEEDS_WORK.test(lower) ? lower.replace(GAPS, ' ').trim() : lower;
}

const GAPS = /[^\p{L}\p{N}#]+/gu;
/** Most names are plain Latin or Cyrillic words already, and catalogues are long. */
const NEEDS_WORK = /[^a-z0-9#Ѐ-ҁҊ-ԯ ]| {2}|^ | $/;

/** The code of the first country of the alias table that the text names. */
export function detectCountryCodeFromText(text?: string | null): string | undefined {
  const words = normalizeLookupText(text ?? '');
  let best = COUNTRY_ALIASES.length;
  let letter = words.charCodeAt(0);
  for (let start = 0; start < words.length - 1; start++) {
    const next = words.charCodeAt(start + 1);
    const candidates = ALIASES_BY_START[startKey(letter, next)];
    letter = next;
    if (!candidates) continue;
    for (const { alias, rank } of candidates) {
      if (rank < best && words.startsWith(alias, start) && standsFree(words, start, alias)) best = rank;
    }
  }
  return COUNTRY_ALIASES[best]?.code;
}

interface RankedAlias {
  alias: string;
  /** The place of its country in the table. */
  rank: number;
}

/** The aliases by their first two letters: few texts get past those, which keeps long catalogues quick. */
const ALIASES_BY_START: (RankedAlias[] | undefined)[] = new Array(64 * 64).fill(undefined);
COUNTRY_ALIASES.forEach(({ names, cities }, rank) => {
  for (const alias of [...names, ...cities]) {
    (ALIASES_BY_START[startKey(alias.charCodeAt(0), alias.charCodeAt(1))] ??= []).push({ alias, rank });
  }
});

/** Different letters may share a key: it only narrows the search. */
function startKey(first: number, second: number): number {
  return (first & 63) * 64 + (second & 63);
}

/** Short aliases count as whole words only. */
function standsFree(words: string, start: number, alias: string): boolean {
  if (alias.length > 3) return true;
  const end = start + alias.length;
  return (start === 0 || words[start - 1] === ' ') && (end === words.length || words[end] === ' ');
}

/** "" when there is no country to name. */
export function getLocalizedCountryName(code?: string | null, localeTag = getAppLocaleTag()): string {
  const country = normalizeCode(code);
  if (!country || country === 'XX') return '';
  const russian = getAppLanguageCode() === 'ru' || localeTag.toLowerCase().startsWith('ru');
  if (russian && Object.hasOwn(COUNTRY_NAMES_RU, country)) return COUNTRY_NAMES_RU[country]!;
  const name = regionName(localeTag, country);
  if (name && name.toUpperCase() !== country) return name;
  if (!russian && Object.hasOwn(COUNTRY_NAMES_EN, country)) return COUNTRY_NAMES_EN[country]!;
  return country;
}

/** The name under which every screen shows a location. */
export function getLocationTitle(location: Location, localeTag = getAppLocaleTag()): string {
  const code = effectiveCode(location);
  const suffix = (location.displayIndex ?? 0) > 1 ? ` ${inOwnDirection(`#${location.displayIndex}`)}` : '';
  const name = getLocalizedCountryName(code, localeTag).trim();
  if (name && name.toUpperCase() !== code) return name + suffix;
  const country = (location.country ?? '').trim();
  if (country && country.toUpperCase() !== code) return country + suffix;
  return ((location.name ?? '').trim() || country || i18n.t('locations.defaultServerName')) + suffix;
}

function effectiveCode(location: Location): string {
  const own = normalizeCode(location.countryCode);
  if (own && own !== 'XX') return own;
  const text = [location.country, location.name, location.city].map((part) => part ?? '').join(' ');
  return detectCountryCodeFromText(text) ?? own;
}

function normalizeCode(code?: string | null): string {
  return (code ?? '').trim().toUpperCase();
}

export function getLocationSubtitle(location: Location): string | undefined {
  return location.isLte ? 'LTE' : undefined;
}

/** What the search field of the locations screen looks through. */
export function getLocationSearchText(location: Location, localeTag = getAppLocaleTag()): string {
  return [
    getLocationTitle(location, localeTag),
    getLocationSubtitle(location),
    getLocalizedCountryName(location.countryCode, localeTag),
    location.country,
    location.city,
    location.name,
    location.countryCode,
  ]
    .filter(Boolean)
    .join(' ')
    .toLowerCase();
}

/** The countries of which a name begins so, in whatever language: the interface shows one of several only. */
export function countryCodesLike(query: string): ReadonlySet<string> {
  const start = normalizeLookupText(query);
  if (!start) return new Set();
  const named = [
    ...COUNTRY_ALIASES.flatMap(({ code, names }) => names.map((name) => [code, name] as const)),
    ...Object.entries(COUNTRY_NAMES_EN),
    ...Object.entries(COUNTRY_NAMES_RU),
  ];
  const isLike = (name: string) => normalizeLookupText(searchText(name)).startsWith(start);
  return new Set(named.flatMap(([code, name]) => (isLike(name) ? code : [])));
}

/** Numbers further locations of one country, cellular ones apart from the others. */
export function withCountryDisplayIndexes(locations: readonly Location[]): Location[] {
  const seen = new Map<string, number>();
  return locations.map((location) => {
    const place = location.countryCode || location.country || location.name || '';
    const group = `${location.isLte ? 'lte' : 'regular'}:${place}`.toUpperCase();
    const index = (seen.get(group) ?? 0) + 1;
    seen.set(group, index);
    return { ...location, displayIndex: index > 1 ? index : undefined };
  });
}

/** The location a screen is about: the connected one, else the one the caller falls back to. */
export function resolvePresentedLocation<T extends Location>(
  isConnected: boolean,
  connected: T | null | undefined,
  fallback: T | null | undefined,
): T | null {
  return (isConnected ? connected : null) ?? fallback ?? null;
}

export function getAppLocaleTag(): string {
  return (
    attempt(getI18nLocaleTag) ??
    attempt(() => new Intl.DateTimeFormat().resolvedOptions().locale.trim().replaceAll('_', '-')) ??
    localeTagForLanguage(resolveAppLanguage())
  );
}

export function getAppLanguageCode(localeTag?: string): string {
  return attempt(getI18nLanguage) ?? resolveAppLanguage(localeTag ?? getAppLocaleTag());
}

/** Names of places are needed even if the translations can't be reached. */
function attempt(read: () => string): string | undefined {
  try {
    return read() || undefined;
  } catch {
    return undefined;
  }
}
