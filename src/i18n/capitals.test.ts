/*
 * Checks that capitals follow the app's language, and that English text shown within Turkish keeps
 * its plain I.
 */
import { capitals } from './capitals';
import { changeAppLanguage } from './i18n';

test.each([
  ['en', 'Settings', 'SETTINGS'],
  ['tr', 'Diğer ışık', 'DİĞER IŞIK'],
  ['tr', 'Settings', 'SETTINGS'],
  ['de', 'Größe', 'GRÖSSE'],
])('capitals in %s', async (language, text, expected) => {
  await changeAppLanguage(language);
  expect(capitals(text)).toBe(expected);
  await changeAppLanguage('en');
});
