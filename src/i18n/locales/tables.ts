import type { LanguageCode } from '../languages';
import { enStrings } from './en';
import { ruStrings } from './ru';
import type { StringTable } from './table';

/** The texts there are. A language without a table here is answered by its fallbacks. */
export const stringTables: Partial<Record<LanguageCode, StringTable>> = {
  ru: ruStrings,
  en: enStrings,
};
