/*
 * Pins how locale names from devices turn into interface languages, which languages are offered
 * and what unknown codes get.
 */
import {
  findLanguageOption,
  formatLanguageLabel,
  isAppLanguage,
  LANGUAGE_CODES,
  localeTagForLanguage,
  resolveAppLanguage,
  SUPPORTED_LANGUAGE_CODES,
} from './languages';

// Case, spaces and underscores don't matter. "kaa" is neither "ka" nor "kk", and no known prefix
// starts it, so it ends in English.
test.each([
  [undefined, 'en'],
  ['  ', 'en'],
  [' EN_gb ', 'en'],
  ['uk_UA', 'ru'],
  ['ua', 'ru'],
  ['be-BY', 'ru'],
  ['kk', 'ru'],
  ['tg-TJ', 'ru'],
  ['rus', 'ru'],
  ['md', 'ro'],
  ['in_ID', 'id'],
  ['pes-IR', 'fa'],
  ['pt_BR', 'pt'],
  ['zh-Hant-TW', 'zh'],
  ['es-419', 'es'],
  ['ja-JP', 'en'],
  ['sr-Latn-RS', 'en'],
  ['kaa', 'en'],
])('the locale %p gives the language %s', (locale, language) => {
  expect(resolveAppLanguage(locale)).toBe(language);
});

test('offers only languages whose texts are complete enough', () => {
  expect(SUPPORTED_LANGUAGE_CODES.join(' ')).toBe('ru en ro es fr de pt it tr id vi zh hi ar fa');
  // The 15 languages on offer and the 8 hidden ones.
  expect(LANGUAGE_CODES).toHaveLength(23);
  expect(['kk', '', undefined, 'RU', 'fa'].map(isAppLanguage)).toEqual([false, false, false, false, true]);
});

test('describes a language, and falls back for unknown codes', () => {
  expect(formatLanguageLabel(findLanguageOption('en'))).toBe('🇬🇧 English');
  // A hidden language has no option, so the first one, Russian, is returned.
  expect(findLanguageOption('be').code).toBe('ru');
  expect(['ro', 'kk', 'xx'].map(localeTagForLanguage)).toEqual(['ro-MD', 'kk-KZ', 'en-US']);
});
