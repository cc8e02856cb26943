/*
 * Pins how a server label is taken apart. Standalone cellular marks and the first flag are cut
 * out, then the remaining text is split into country and city. The name check and the flag
 * conversions that the parser builds on are also tested alone.
 */
import {
  countryCodeToFlagEmoji,
  flagEmojiToCountryCode,
  isLteServerName,
  parseLocationFragmentMeta,
} from './labels';

// Only the first and last pieces between separators count, so "Germany - Frankfurt - 2" loses
// Frankfurt. A lone piece keeps its separator, as in "- Moscow".
test.each([
  // label, code, country, city, cellular
  ['', 'XX', '', '', false],
  ['🇩🇪', 'DE', 'DE', '', false],
  ['🇩🇪 Amsterdam', 'DE', 'Amsterdam', '', false],
  ['🇩🇪🇳🇱 Dual', 'DE', '🇳🇱 Dual', '', false],
  ['Brazil', 'XX', 'Brazil', '', false],
  ['LTE', 'XX', '', '', true],
  ['4G/5G Moscow', 'XX', '/ Moscow', '', true],
  ['LTE - Moscow', 'XX', '- Moscow', '', true],
  ['🇺🇸 New York | LTE', 'US', 'New York |', '', true],
  ['МТС LTE Москва', 'XX', 'МТС Москва', '', true],
  ['Мобильный 🇷🇺', 'RU', 'Мобильный', '', true],
  ['VoLTE Riga', 'LV', 'VoLTE Riga', '', false],
  ['Germany - Frankfurt - 2', 'DE', 'Germany', '2', false],
  ['Frankfurt, NL', 'NL', 'NL', 'Frankfurt', false],
  ['DE - Amsterdam', 'NL', 'DE', 'Amsterdam', false],
  ['Germany | Amsterdam', 'NL', 'Amsterdam', 'Germany', false],
  ['Berlin - Paris', 'DE', 'Paris', 'Berlin', false],
  ['Amsterdam - Netherlands', 'NL', 'Amsterdam', 'Netherlands', false],
  ['Vilnius — Литва', 'LT', 'Литва', 'Vilnius', false],
  ['abc, wxyz', 'XX', 'wxyz', 'abc', false],
])('reads the label %j', (label, countryCode, country, city, isLte) => {
  expect(parseLocationFragmentMeta(label)).toMatchObject({ countryCode, country, city, isLte });
});

test('shows the flag of the label, else that of its country', () => {
  // The flag's own code XX counts as found, so the text is not searched for a country.
  expect(parseLocationFragmentMeta(' 🇽🇽 Test ')).toMatchObject({
    rawLabel: '🇽🇽 Test',
    emoji: '🇽🇽',
    countryCode: 'XX',
  });
  expect(parseLocationFragmentMeta('Sweden').emoji).toBe('🇸🇪');
  expect(parseLocationFragmentMeta('Brazil').emoji).toBeUndefined();
});

test('knows cellular servers by their name', () => {
  for (const name of ['мтсlte', 'x.5G', 'Automobile', 'Yota', 'Сотовая', 'мтс  lte2', 'mobi.data']) {
    expect([name, isLteServerName(name)]).toEqual([name, true]);
  }
  // Digits and underscores are word characters, so "lte2" and "lte_1" have no boundary after the
  // mark.
  for (const name of ['volte', 'lte2', 'lte_1', 'мтс', '14g', '']) {
    expect([name, isLteServerName(name)]).toEqual([name, false]);
  }
});

test('turns flags into codes and back', () => {
  expect(flagEmojiToCountryCode('🇩🇪')).toBe('DE');
  // Four UTF-16 units are required: a trailing space makes five, and "abcd" has four but no flag.
  for (const text of ['🇩', '🇩🇪🇳', '🇩🇪 ', 'DE', 'abcd', '', null]) {
    expect(flagEmojiToCountryCode(text)).toBeUndefined();
  }
  expect(countryCodeToFlagEmoji(' de ')).toBe('🇩🇪');
  for (const text of ['DEU', 'D1', 'xx', '', undefined]) {
    expect(countryCodeToFlagEmoji(text)).toBeUndefined();
  }
});
