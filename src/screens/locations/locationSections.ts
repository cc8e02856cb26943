import { cityNamesLike } from '@/servers/cityNames';
import { countryCodesLike, getLocationSearchText, withCountryDisplayIndexes } from '@/servers/countries';
import type { Location } from '@/core/records';
import type { TextPart } from '@/i18n/textKey';
import type { Translate } from '@/i18n/useTranslation';
import { searchText } from '@/tools/searchText';

export interface LocationSection {
  /** Keeps the rows of a section when another one appears above it. */
  key: string;
  title: string;
  kind: 'auto' | 'favorites' | 'recent' | 'main';
  data: Location[];
}

interface FoundPlaces {
  found: readonly Location[];
  countries: Location[];
  lte: Location[];
  isSearch: boolean;
  /** The device can use the LTE locations. */
  lteWorks: boolean;
}

/** What the list offers. Apart from the sections, so that a star doesn't make a new record of every location. */
export function findPlaces(locations: readonly Location[], search: string, isCellular: boolean): FoundPlaces {
  const query = searchText(search.trim());
  const isSearch = query !== '';
  const cityNames = cityNamesLike(query).map(inWords);
  const countryCodes = countryCodesLike(query);
  const matches = (location: Location) => {
    if (countryCodes.has(location.countryCode)) return true;
    const text = searchText(getLocationSearchText(location));
    if (text.includes(query)) return true;
    const words = inWords(text);
    return cityNames.some((name) => words.includes(name));
  };
  const offered = locations.filter(
    (location) => (isCellular || !location.isLte) && (!isSearch || matches(location)),
  );
  const found = [...offered.filter(isUsable), ...offered.filter((location) => !isUsable(location))];
  const lte = withCountryDisplayIndexes(found.filter(isCellularOnly));
  return {
    found,
    countries: withCountryDisplayIndexes(found.filter(isRegular)),
    lte,
    isSearch,
    lteWorks: isCellular && lte.some(({ ping }) => ping !== undefined),
  };
}

/** Other names of a city count as whole words only: Rome is also called Roma, and Romania isn't Rome. */
const inWords = (text: string) => ` ${text.replace(/[^\p{L}]+/gu, ' ').trim()} `;

export function buildSections(
  { found, countries, lte, isSearch, lteWorks }: FoundPlaces,
  favoriteIds: readonly string[],
  recentIds: readonly string[],
  t: Translate,
): LocationSection[] {
  const byIds = (ids: readonly string[]) =>
    ids.flatMap((id) => found.find((location) => location.id === id) ?? []);
  const others = recentIds.filter((id) => !favoriteIds.includes(id));
  const section = (
    key: TextPart<'locations.'>,
    kind: LocationSection['kind'],
    data: Location[],
  ): LocationSection => ({
    key,
    title: t(`locations.${key}`),
    kind,
    data,
  });
  const choices = [
    section('autoSection', 'auto', [automaticLocation(t)]),
    section('favorites', 'favorites', byIds(favoriteIds)),
    section('recent', 'recent', byIds(others)),
  ];
  const places = [section('countries', 'main', countries), section('lteSection', 'main', lte)];
  if (lteWorks) places.reverse();
  return [...(isSearch ? [] : choices), ...places].filter(({ data }) => data.length > 0);
}

/** Whether an engine of this build can connect to the location. */
export const isUsable = ({ unsupportedReason }: Location) => !unsupportedReason;
const isRegular = ({ isLte }: Location) => !isLte;
const isCellularOnly = ({ isLte }: Location) => isLte;

function automaticLocation(t: Translate): Location {
  return {
    id: '__auto__',
    name: t('locations.autoFastest'),
    country: '',
    countryCode: '',
    city: '',
    isAvailable: true,
    isLte: false,
  };
}
