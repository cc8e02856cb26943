import { readFileSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { format, resolveConfig } from 'prettier';
import { APP_CONFIG } from '../src/core/config';
import { HIDDEN_UNTIL_TRANSLATED } from '../src/i18n/languages';
import { enStrings } from '../src/i18n/locales/en';
import { ruStrings } from '../src/i18n/locales/ru';

const DATA = join(__dirname, 'hiddenLanguages');
const LOCALES = resolve(__dirname, '../src/i18n/locales');

type HiddenLanguage = (typeof HIDDEN_UNTIL_TRANSLATED)[number];
type KeysByArea = Record<string, string>;

/** What a language holds beyond the data that all of them share. */
interface LanguageData {
  /** Areas whose keys, in table order and with a space between them, are other ones than the shared ones. */
  keys?: KeysByArea;
  fromEnglish?: KeysByArea;
  texts: Record<string, string>;
}

/**
 * Writes the tables of the languages that no picker offers yet:
 *
 *   npx tsx scripts/hiddenLanguages.ts
 *
 * Few of their texts are translated; the others follow the Russian table, so run it after a change there.
 */
async function main(): Promise<void> {
  for (const code of HIDDEN_UNTIL_TRANSLATED) {
    const file = join(LOCALES, `${code}.ts`);
    const options = { ...(await resolveConfig(file)), filepath: file };
    writeFileSync(file, await format(moduleOf(code), options));
  }
}

export function buildTable(code: HiddenLanguage): Node {
  const shared = readData('shared');
  const own = readData(code);
  const keys = listKeys({ ...shared.keys, ...own.keys });
  const fromEnglish = new Set([...listKeys(shared.fromEnglish), ...listKeys(own.fromEnglish)]);
  const textOf = (key: string): string => {
    const text = own.texts[key] ?? shared.texts[key];
    if (text !== undefined) return text;
    // Where one form serves all counts but 1, it is the one that fits most of them.
    const isOnlyPlural =
      key === 'streak.daysInRowLabel_other' && !keys.includes('streak.daysInRowLabel_many');
    const source = isOnlyPlural ? 'streak.daysInRowLabel_many' : key;
    return lookUp(fromEnglish.has(key) ? enStrings : ruStrings, source);
  };

  const table: Node = {};
  for (const key of keys) {
    const path = key.split('.');
    const name = path.pop()!;
    const group = path.reduce((node, part) => (node[part] ??= {}) as Node, table);
    group[name] = textOf(key);
  }
  return table;
}

function moduleOf(code: HiddenLanguage): string {
  // The build names the support account, not the machine that writes the tables.
  const handle = `"Telegram: @${APP_CONFIG.supportTelegram}"`;
  const literal = JSON.stringify(buildTable(code)).replace(
    handle,
    '`Telegram: @${APP_CONFIG.supportTelegram}`',
  );
  return `import { APP_CONFIG } from '@/core/config';
import type { StringTable } from './table';

// Written by scripts/hiddenLanguages.ts: change the data there, not this file.
export const ${code}Strings: StringTable = ${literal};
`;
}

interface Node {
  [name: string]: string | Node;
}

function readData(name: string): LanguageData {
  return JSON.parse(readFileSync(join(DATA, `${name}.json`), 'utf8')) as LanguageData;
}

function listKeys(areas: KeysByArea = {}): string[] {
  return Object.entries(areas).flatMap(([area, names]) =>
    names
      .split(' ')
      .filter(Boolean)
      .map((name) => `${area}.${name}`),
  );
}

function lookUp(table: object, key: string): string {
  const text = key.split('.').reduce<unknown>((node, part) => (node as Node | undefined)?.[part], table);
  if (typeof text !== 'string') throw new Error(`No text for ${key}`);
  return text;
}

if (require.main === module) void main();
