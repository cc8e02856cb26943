/*
 * Checks how a location gets its country, title and number from incomplete data. A usable code
 * goes first; otherwise the country is looked for in the free text, and the title can fall back to
 * the country or server name. The interface language is state that the tests share through i18n,
 * and the expected names depend on it.
 */
import type { Location } from '@/core/records';
import { i18n } from '@/i18n/i18n';
import {
  detectCountryCodeFromText,
  getLocalizedCountryName,
  getLocationSearchText,
  getLocationTitle,
  resolvePresentedLocation,
  withCountryDisplayIndexes,
} from './countries';

/**
 * XX counts as no country, so a location that keeps this default goes through the text search.
 */
const location = (fields: Partial<Location>): Location => ({
  id: 'id',
  name: '',
  country: '',
  countryCode: 'XX',
  city: '',
  isAvailable: true,
  isLte: false,
  ...fields,
});

// Two tests below leave the interface in Russian; the returned promise makes Jest wait for the
// reset.
beforeEach(() => i18n.changeLanguage('en'));

// Aliases of up to three letters must stand free: # is part of a word, so us#1 gives nothing, nor
// does the us inside Russia. The first country in the alias table wins, not the first in the text,
// hence NL for Frankfurt or Amsterdam.
test.each([
  ['U.S.A.', 'US'],
  ['United-States', 'US'],
  ['us#1', undefined],
  ['North Korea', 'KR'],
  ['Australia', undefined],
  ['Russia', undefined],
  ['it works', 'IT'],
  ['Server at Helsinki', 'FI'],
  ['Frankfurt or Amsterdam', 'NL'],
  ['İstanbul', undefined],
  ['сервер_ЛИТВА', 'LT'],
  ['constructor', undefined],
  [null, undefined],
])('finds the country of %j', (text, code) => {
  expect(detectCountryCodeFromText(text)).toBe(code);
});

test('names countries in the language of the interface', async () => {
  expect(getLocalizedCountryName(' de ')).toBe('Germany');
  for (const code of ['', '  ', 'xx', null, undefined]) expect(getLocalizedCountryName(code)).toBe('');
  expect(getLocalizedCountryName('USA')).toBe('USA');
  expect(getLocalizedCountryName('DE', 'fr-FR')).toBe('Allemagne');
  await i18n.changeLanguage('de');
  expect(getLocalizedCountryName('DE')).toBe('Deutschland');
  // Either a Russian tag or a Russian interface is enough for the Russian names, so this holds
  // while the interface is German.
  expect(getLocalizedCountryName('AE', 'ru-RU')).toBe('ОАЭ');
  await i18n.changeLanguage('ru');
  expect(getLocalizedCountryName('AE', 'en-US')).toBe('ОАЭ');
  expect(getLocalizedCountryName('AL')).toBe('Албания');
  expect(getLocalizedCountryName('QQ')).toBe('QQ');
});

test.each<[string, Partial<Location>]>([
  ['Germany #2', { countryCode: 'DE', displayIndex: 2 }],
  ['Germany', { countryCode: 'DE', displayIndex: 1, city: 'Berlin', isLte: true }],
  ['Germany', { city: 'Frankfurt' }],
  ['Brazil', { country: 'Brazil' }],
  ['Fast one', { countryCode: 'USA', country: 'USA', name: ' Fast one ' }],
  ['Server', {}],
])('titles a location %j', (title, fields) => {
  expect(getLocationTitle(location(fields))).toBe(title);
});

test('a title follows a change of language at once', async () => {
  const germany = location({ countryCode: 'DE', name: 'Frankfurt 1', isLte: true });
  expect(getLocationTitle(germany)).toBe('Germany');
  await i18n.changeLanguage('ru');
  expect(getLocationTitle(germany)).toBe('Германия');
  expect(getLocationSearchText(germany)).toBe('германия lte германия frankfurt 1 de');
});

test('numbers repeated countries, cellular ones apart', () => {
  const list = [
    location({ countryCode: 'DE' }),
    location({ countryCode: 'DE', isLte: true }),
    location({ countryCode: 'DE', displayIndex: 7 }),
    location({ countryCode: '', country: 'Chad' }),
    location({}),
    location({ country: 'elsewhere' }),
  ];
  const indexes = withCountryDisplayIndexes(list).map(({ displayIndex }) => displayIndex);
  // The third repeats regular DE while the cellular one counts apart; the sixth shares XX with the
  // fifth, as the code goes before the country text.
  expect(indexes).toEqual([undefined, undefined, 2, undefined, undefined, 2]);
  expect(list[2]!.displayIndex).toBe(7);
});

test('presents the connected location only while there is one', () => {
  const [connected, selected] = [location({ id: 'a' }), location({ id: 'b' })];
  expect(resolvePresentedLocation(true, connected, selected)).toBe(connected);
  expect(resolvePresentedLocation(false, connected, selected)).toBe(selected);
  expect(resolvePresentedLocation(true, null, selected)).toBe(selected);
  expect(resolvePresentedLocation(true, null, undefined)).toBeNull();
});
