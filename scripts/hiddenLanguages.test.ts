/*
 * Compares the tables as JSON text, so that the order of their keys counts as well.
 */
import { HIDDEN_UNTIL_TRANSLATED } from '../src/i18n/languages';
import { tableOf } from '../src/i18n/locales/tables';
import { buildTable } from './hiddenLanguages';

test.each(HIDDEN_UNTIL_TRANSLATED)('the table of "%s" follows its data and the Russian table', (code) => {
  expect(JSON.stringify(tableOf(code))).toBe(JSON.stringify(buildTable(code)));
});
