/*
 * Keeps the fetched tables in the map `loaded`, which `tableOf` reads synchronously and
 * `loadTable` fills. A caller has to await `loadTable` before the table of a language other than
 * English can be read.
 */
import type { LanguageCode } from '../languages';
import { enStrings } from './en';
import type { StringTable } from './table';

/** In a browser each table is a file of its own, fetched when its language is chosen. */
export function tableOf(code: LanguageCode): StringTable | undefined {
  // Undefined until the language has been loaded; English is there from the start.
  return loaded.get(code);
}

export const areTablesAtHand: boolean = false;

/** Fails when the file can't be fetched. */
export async function loadTable(code: string): Promise<void> {
  // English is in `loaded` already and returns here. `Object.hasOwn` turns away unknown codes, and
  // inherited names such as "toString" too.
  if (loaded.has(code) || !Object.hasOwn(TABLES, code)) return;
  // Stored after the import has succeeded, so a failed one leaves no entry and a later call gets
  // here again.
  loaded.set(code, await TABLES[code as keyof typeof TABLES]());
}

/** Every language falls back to English. */
const loaded = new Map<string, StringTable>([['en', enStrings]]);

/**
 * English is left out because it is imported statically above.
 */
const TABLES: Record<Exclude<LanguageCode, 'en'>, () => Promise<StringTable>> = {
  ru: async () => (await import('./ru')).ruStrings,
  be: async () => (await import('./be')).beStrings,
  kk: async () => (await import('./kk')).kkStrings,
  uz: async () => (await import('./uz')).uzStrings,
  hy: async () => (await import('./hy')).hyStrings,
  az: async () => (await import('./az')).azStrings,
  ka: async () => (await import('./ka')).kaStrings,
  ky: async () => (await import('./ky')).kyStrings,
  tg: async () => (await import('./tg')).tgStrings,
  ro: async () => (await import('./ro')).roStrings,
  es: async () => (await import('./es')).esStrings,
  fr: async () => (await import('./fr')).frStrings,
  de: async () => (await import('./de')).deStrings,
  pt: async () => (await import('./pt')).ptStrings,
  it: async () => (await import('./it')).itStrings,
  tr: async () => (await import('./tr')).trStrings,
  id: async () => (await import('./id')).idStrings,
  vi: async () => (await import('./vi')).viStrings,
  zh: async () => (await import('./zh')).zhStrings,
  hi: async () => (await import('./hi')).hiStrings,
  ar: async () => (await import('./ar')).arStrings,
  fa: async () => (await import('./fa')).faStrings,
};
