import { REGION_CODES, REGION_NAMES } from './data/regionNames';
import { resolveAppLanguage, type AppLanguage } from './languages';

const namesByLanguage = new Map<AppLanguage, Map<string, string>>();

/** The name of a country in the language of a locale tag; nothing for a code that is no country's. */
export function regionName(localeTag: string, regionCode: string): string | undefined {
  const language = resolveAppLanguage(localeTag);
  let names = namesByLanguage.get(language);
  if (!names) {
    names = readNames(language);
    namesByLanguage.set(language, names);
  }
  return names.get(regionCode);
}

function readNames(language: AppLanguage): Map<string, string> {
  const names = REGION_NAMES[language].split('|');
  return new Map(REGION_CODES.split(' ').map((code, index) => [code, names[index] ?? code]));
}
