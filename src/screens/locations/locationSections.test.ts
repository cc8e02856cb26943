/*
 * Checks how a catalogue, a search text and the stored ids turn into the sections of the locations
 * screen. Most cases run through drawn, which puts findPlaces and buildSections together and
 * writes each section as one line of text. The later tests call findPlaces alone and switch the
 * interface language.
 */
import { place } from '@/core/testing';
import { i18n } from '@/i18n/i18n';
import { getLocationTitle } from '@/servers/countries';
import { buildSections, findPlaces } from './locationSections';

const locations = [
  place('se-1', 'SE', { name: '', city: 'Stockholm' }),
  place('se-2', 'SE', { name: '', city: 'Malmö' }),
  place('nl-1', 'NL', { name: '' }),
  place('lte-1', 'SE', { name: '', isLte: true }),
];
/**
 * Typed on its own, as a bare empty array in the object below would not accept ids in the cases.
 */
const none: string[] = [];
const everything = { locations, search: '', isCellular: false, favoriteIds: none, recentIds: none };

/**
 * Each case names only what differs from the defaults. The automatic entry is written by its name,
 * the others by their location titles.
 */
function drawn(over: Partial<typeof everything>): string[] {
  const { search, isCellular, favoriteIds, recentIds, ...listed } = { ...everything, ...over };
  const places = findPlaces(listed.locations, search, isCellular);
  return buildSections(places, favoriteIds, recentIds, (key) => i18n.t(key)).map(
    ({ title, kind, data }) =>
      `${title}: ${kind === 'auto' ? data[0]!.name : data.map((one) => getLocationTitle(one)).join(', ')}`,
  );
}

const AUTO = 'Automatic: Automatic (fastest)';
/**
 * se-2 is numbered as the second Swedish entry in this section; alone under Recent it is plain
 * Sweden. lte-1 is absent because the phone is not on cellular.
 */
const COUNTRIES = 'Countries: Sweden, Sweden #2, Netherlands';

// In the favorites case fi-1 is gone and lte-1 is hidden off cellular, which leaves nl-1. nl-1 is
// then dropped from Recent as a favorite already, which leaves se-2. On cellular the LTE section
// moves above the countries once one of its servers has a ping, here 60. A search ignores case and
// outer spaces, and its result has neither the automatic entry nor favorites. An unusable location
// is listed last, so France follows the Netherlands although it was given first.
test.each<[string, Parameters<typeof drawn>[0], string[]]>([
  ['on Wi-Fi', {}, [AUTO, COUNTRIES]],
  ['with an empty catalogue', { locations: [] }, [AUTO]],
  [
    'with favourites and recent choices, some of them gone or cellular',
    { favoriteIds: ['fi-1', 'nl-1', 'lte-1'], recentIds: ['nl-1', 'se-2', 'gone'] },
    [AUTO, 'Favorites: Netherlands', 'Recent: Sweden', COUNTRIES],
  ],
  ['on cellular, unmeasured', { isCellular: true }, [AUTO, COUNTRIES, 'LTE: Sweden']],
  [
    'on cellular, once a cellular server answers',
    { isCellular: true, locations: [locations[2]!, { ...locations[3]!, ping: 60 }] },
    [AUTO, 'LTE: Sweden', 'Countries: Netherlands'],
  ],
  ['while searching', { search: '  MALM', favoriteIds: ['se-2'] }, ['Countries: Sweden']],
  [
    'while searching for a city by another name than the service gives it',
    { search: 'Berl', locations: [place('de-1', 'DE', { name: 'Германия, Берлин' }), locations[2]!] },
    ['Countries: Germany'],
  ],
  [
    'while searching without the accents of a name',
    { search: 'кельн', locations: [place('de-1', 'DE', { name: 'Кёльн' }), locations[2]!] },
    ['Countries: Germany'],
  ],
  [
    'with a location that this build can not use',
    { locations: [place('fr-1', 'FR', { unsupportedReason: 'Protocol.' }), locations[2]!] },
    [AUTO, 'Countries: Netherlands, France'],
  ],
  ['without a match', { search: 'atlantis' }, []],
  ['while searching for Rome', { search: 'rome', locations: [place('ro-1', 'RO', { name: '' })] }, []],
  [
    'while an Italian searches for Rome',
    { search: 'roma', locations: [place('it-1', 'IT', { name: 'Италия, Рим-2' }), locations[2]!] },
    ['Countries: Italy'],
  ],
])('the list %s', (_case, over, expected) => {
  expect(drawn(over)).toEqual(expected);
});

test('a country is found by each of its names, whatever the language; one of its cities finds no other', async () => {
  const places = ['US', 'GB', 'TR', 'RU', 'DE'].map((code) => place(code, code, { name: '' }));
  // Joins the found ids into one text: an empty one means no match, and a second match would show
  // up as an extra id.
  const find = (search: string) => String(findPlaces(places, search, false).found.map(({ id }) => id));
  // Nothing is found for berlin, since the German location here names no city and a city must not
  // stand for its whole country.
  expect(['USA', 'u.s.', 'uk', 'Turkey', 'сша', 'berlin'].map(find)).toEqual([
    'US',
    'US',
    'GB',
    'TR',
    'US',
    '',
  ]);
  await i18n.changeLanguage('ru');
  // English names still work under a Russian interface. The k in the third word part matters: it
  // keeps the United States out of the result.
  expect(['us', 'united k', 'turkey', '-'].map(find)).toEqual(['US', 'GB', 'TR', '']);
  // The language is shared by the tests in this file, and those that expect English titles need it
  // back.
  await i18n.changeLanguage('en');
});

test('a Turkish name is found whichever i is typed', async () => {
  await i18n.changeLanguage('tr');
  for (const search of ['isveç', 'İsveç', 'ISVEÇ', 'ısveç']) {
    // se-1 and se-2; the LTE location is not counted among the countries.
    expect(findPlaces(locations, search, false).countries).toHaveLength(2);
  }
  await i18n.changeLanguage('en');
});
