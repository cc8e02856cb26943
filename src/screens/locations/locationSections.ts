import { getLocationSearchText, withCountryDisplayIndexes } from '@/catalogue/countries';
import type { Location } from '@/core/records';
import type { Translate } from '@/i18n/useTranslation';

export interface LocationSection {
  title: string;
  kind: 'auto' | 'favorites' | 'recent' | 'main';
  data: Location[];
}

interface Listed {
  locations: readonly Location[];
  search: string;
  isCellular: boolean;
  favoriteIds: readonly string[];
  recentIds: readonly string[];
}

export function buildSections(listed: Listed, t: Translate): LocationSection[] {
  const { isCellular, favoriteIds, recentIds } = listed;
  const query = listed.search.trim().toLowerCase();
  const found = listed.locations.filter(
    (location) =>
      (isCellular || !location.isLte) && (query === '' || getLocationSearchText(location).includes(query)),
  );
  const byIds = (ids: readonly string[]) =>
    ids.flatMap((id) => found.find((location) => location.id === id) ?? []);

  const countries = section(
    'locations.countries',
    'main',
    withCountryDisplayIndexes(found.filter(isRegular)),
  );
  const lte = section(
    'locations.lteSection',
    'main',
    withCountryDisplayIndexes(found.filter(isCellularOnly)),
  );
  const lteWorks = isCellular && lte.data.some(({ ping }) => ping !== undefined);
  const places = lteWorks ? [lte, countries] : [countries, lte];
  const choices =
    query === ''
      ? [
          section('locations.autoSection', 'auto', [automaticLocation(t)]),
          section('locations.favorites', 'favorites', byIds(favoriteIds)),
          section('locations.recent', 'recent', byIds(recentIds.filter((id) => !favoriteIds.includes(id)))),
        ]
      : [];
  return [...choices, ...places].filter(({ data }) => data.length > 0);

  function section(title: string, kind: LocationSection['kind'], data: Location[]): LocationSection {
    return { title: t(title), kind, data };
  }
}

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
