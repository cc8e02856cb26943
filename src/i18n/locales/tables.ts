/*
 * Gives the strings of a language synchronously, by running the function that `TABLES` holds for
 * its code. The module cache answers later calls for the same language, so its module is evaluated
 * once. `loadTable` has nothing to do here, and code that awaits it goes straight on.
 */
import type { LanguageCode } from '../languages';
import type { StringTable } from './table';

/** On a device, the table of a language is evaluated when it is first asked for. */
export function tableOf(code: LanguageCode): StringTable | undefined {
  // There is no guard: a code without an entry throws here instead of giving undefined.
  return TABLES[code]();
}

/** Everything is at hand on a device; in a browser it has to be fetched, see `tables.web.ts`. */
export const areTablesAtHand: boolean = true;

/**
 * Resolves for any code, even one that has no table.
 */
export async function loadTable(_code: string): Promise<void> {}

/**
 * The `Record` type makes a missing language a compile error. Each `require` stands inside a
 * function, since at the top level it would evaluate all tables at startup, and the cast gives its
 * untyped result the module's types.
 */
const TABLES: Record<LanguageCode, () => StringTable> = {
  ru: () => (require('./ru') as typeof import('./ru')).ruStrings,
  en: () => (require('./en') as typeof import('./en')).enStrings,
  be: () => (require('./be') as typeof import('./be')).beStrings,
  kk: () => (require('./kk') as typeof import('./kk')).kkStrings,
  uz: () => (require('./uz') as typeof import('./uz')).uzStrings,
  hy: () => (require('./hy') as typeof import('./hy')).hyStrings,
  az: () => (require('./az') as typeof import('./az')).azStrings,
  ka: () => (require('./ka') as typeof import('./ka')).kaStrings,
  ky: () => (require('./ky') as typeof import('./ky')).kyStrings,
  tg: () => (require('./tg') as typeof import('./tg')).tgStrings,
  ro: () => (require('./ro') as typeof import('./ro')).roStrings,
  es: () => (require('./es') as typeof import('./es')).esStrings,
  fr: () => (require('./fr') as typeof import('./fr')).frStrings,
  de: () => (require('./de') as typeof import('./de')).deStrings,
  pt: () => (require('./pt') as typeof import('./pt')).ptStrings,
  it: () => (require('./it') as typeof import('./it')).itStrings,
  tr: () => (require('./tr') as typeof import('./tr')).trStrings,
  id: () => (require('./id') as typeof import('./id')).idStrings,
  vi: () => (require('./vi') as typeof import('./vi')).viStrings,
  zh: () => (require('./zh') as typeof import('./zh')).zhStrings,
  hi: () => (require('./hi') as typeof import('./hi')).hiStrings,
  ar: () => (require('./ar') as typeof import('./ar')).arStrings,
  fa: () => (require('./fa') as typeof import('./fa')).faStrings,
};
