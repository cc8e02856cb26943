import type { Location } from '@/core/records';
import { getI18nLanguage, getI18nLocaleTag, i18n } from '@/i18n/i18n';
import { localeTagForLanguage, resolveAppLanguage } from '@/i18n/languages';
import { regionName } from '@/i18n/regionNames';
import { COUNTRY_ALIASES, COUNTRY_NAMES_EN, COUNTRY_NAMES_RU } from './countryTables';

export { COUNTRY_ALIASES, COUNTRY_NAMES_EN, COUNTRY_NAMES_RU } from './countryTables';

/** Lower-case words of letters, numbers and "#", with single spaces between them. */
export function normalizeLookupText(text: string): string {
  const lower = text.toLowerCase();
  return lower.replace(ONLY_ASCII.test(lower) ? ASCII_GAPS : GAPS, ' ').trim();
}

const GAPS = /[^\p{L}\p{N}#]+/gu;
// The same for plain text, several times faster: catalogues are long.
const ONLY_ASCII = /^[\0-\x7f]*$/;
const ASCII_GAPS = /[^a-z0-9#]+/g;

/** The code of the first country of the alias table that the text names. */
export function detectCountryCodeFromText(text?: string | null): string | undefined {
  const normalized = normalizeLookupText(text ?? '');
  if (!normalized) return undefined;
  let best = COUNTRY_ALIASES.length;
  for (const word of normalized.split(' ')) best = Math.min(best, RANK_BY_WORD.get(word) ?? best);
  for (const { alias, rank } of LONG_ALIASES) {
    if (rank >= best) break;
    if (normalized.includes(alias)) best = rank;
  }
  return COUNTRY_ALIASES[best]?.code;
}

const RANKED_ALIASES = COUNTRY_ALIASES.flatMap(({ aliases }, rank) =>
  aliases.map((alias) => ({ alias: normalizeLookupText(alias), rank })),
);
const LONG_ALIASES = RANKED_ALIASES.filter(({ alias }) => alias.length > 3);
const RANK_BY_WORD = new Map(
  RANKED_ALIASES.filter(({ alias }) => alias.length <= 3).map(({ alias, rank }) => [alias, rank]),
);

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
  const suffix = (location.displayIndex ?? 0) > 1 ? ` #${location.displayIndex}` : '';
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
