/*
 * Compares the tables of texts with the English one and with the source code. Nested tables are
 * flattened into maps from dotted keys to texts, so that keys can be looked up directly. Faults
 * are gathered into lists that should be empty, which makes a failure name each bad key at once.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { LANGUAGE_CODES, SUPPORTED_LANGUAGE_CODES } from '../languages';
import { pluralRule } from '../pluralRules';
import { enStrings } from './en';
import { ruStrings } from './ru';
import { tableOf } from './tables';

const english = flatten(enStrings);
/**
 * "common.day_few" becomes "common.day", the name that the forms of one count share.
 */
const withoutPlural = (key: string) => key.replace(/_(zero|one|two|few|many|other)$/, '');
/** English knows a count's text by its last form. */
const reference = (key: string) => english.get(key) ?? english.get(`${withoutPlural(key)}_other`);

const EMPTY_ON_PURPOSE = ['deviceManage.unlinkRebind'];
/** Everywhere but in English it takes two lines. */
const OTHER_LINES = ['auth.headline', 'paywall.title'];
/** What follows is written without a space there. */
const WITHOUT_SPACE = [
  'it auth.termsAnd',
  'ar auth.termsAnd',
  'zh auth.termsAnd',
  'zh auth.termsPrefix',
  'zh auth.hasAccount',
];

test.each(LANGUAGE_CODES)('the texts of "%s" fit where the English ones stand', (code) => {
  // Sorted, because a translation may put its parameters in another order.
  const parameters = (text: string) => (text.match(/{{\w+}}/g) ?? []).sort().join();
  const lines = (text: string) => text.split('\n').length;
  const edges = (text: string) => [/^ /.test(text), / $/.test(text)].join();
  const faults = [...flatten(tableOf(code) ?? {})].flatMap(([key, text]) => {
    const model = reference(key);
    if (model === undefined) return `${key}: English has no such text`;
    // Each check gives false or a description, and the `flatMap` below keeps the descriptions. One
    // text can have several faults.
    return [
      text === '' && !EMPTY_ON_PURPOSE.includes(key) && 'is empty',
      parameters(text) !== parameters(model) && 'has other parameters',
      lines(text) !== lines(model) && !OTHER_LINES.includes(key) && 'has other line breaks',
      edges(text) !== edges(model) &&
        !WITHOUT_SPACE.includes(`${code} ${key}`) &&
        'has other spaces at its ends',
    ].flatMap((fault) => (fault ? `${key}: ${fault}` : []));
  });
  expect(faults).toEqual([]);
});

test.each(SUPPORTED_LANGUAGE_CODES)('a count finds its plural form in "%s"', (code) => {
  const table = flatten(tableOf(code) ?? {});
  const { select } = pluralRule(code);
  // The counts 0 to 199 decide which forms are asked for: in English 1 gives "one" and the rest
  // give "other".
  const forms = new Set([...Array(200).keys()].map(select));
  const held = new Set([...table.keys()].map(withoutPlural));
  // A family of forms is checked once the table holds any key of it. One that is wholly absent is
  // left to the fallback languages.
  const families = [...english.keys()]
    .filter((key) => key.endsWith('_other'))
    .map(withoutPlural)
    .filter((family) => held.has(family));
  const missing = families.flatMap((family) =>
    [...forms].map((form) => `${family}_${form}`).filter((key) => !table.has(key)),
  );
  expect(missing).toEqual([]);
});

test('Russian has every text', () => {
  const russian = flatten(ruStrings);
  // English plural keys count too, so Russian needs its "_other" forms besides its own.
  expect([...english.keys()].filter((key) => !russian.has(key))).toEqual([]);
});

test('every text that the code names exists', () => {
  const areas = Object.keys(enStrings).join('|');
  // Finds quoted names that start with an area of the table, such as 'common.back'. A name put
  // together from a variable doesn't match, since a quote must follow its last word.
  const named = new RegExp(`['"\`]((?:${areas})(?:\\.\\w+)+)['"\`]`, 'g');
  // Code that passes a count names the text without its plural ending, so both spellings are
  // known.
  const known = new Set([...english.keys()].flatMap((key) => [key, withoutPlural(key)]));
  const missing = sourceFiles(join(__dirname, '../..')).flatMap((file) =>
    [...readFileSync(file, 'utf8').matchAll(named)]
      .map((match) => match[1] as string)
      .filter((key) => !known.has(key))
      .map((key) => `${file}: ${key}`),
  );
  expect(missing).toEqual([]);
});

/**
 * Goes down recursively, adding each name and a dot to the prefix: { common: { back: "Back" } }
 * gives "common.back".
 */
function flatten(node: object, prefix = ''): Map<string, string> {
  return new Map(
    Object.entries(node).flatMap(([name, value]) =>
      typeof value === 'string'
        ? [[prefix + name, value] as const]
        : [...flatten(value, `${prefix}${name}.`)],
    ),
  );
}

function sourceFiles(folder: string): string[] {
  return readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => /\.tsx?$/.test(name) && !/\.test\.|locales/.test(name))
    .map((name) => join(folder, name));
}
