import { getI18nLanguage } from './i18n';
import { tableOf } from './locales/tables';

/**
 * A caption in capitals. Styles (`textTransform`) would follow the page's or the device's language,
 * and get the Turkish i wrong, or the English one on a Turkish phone.
 */
export function capitals(text: string): string {
  const hasDottedCapital = ['tr', 'az'].includes(getI18nLanguage()) && !isEnglish(text);
  return (hasDottedCapital ? text.replaceAll('i', 'İ') : text).toUpperCase();
}

/** Texts that a language lacks are shown in English. */
function isEnglish(text: string): boolean {
  englishTexts ??= JSON.stringify(tableOf('en'));
  return englishTexts.includes(JSON.stringify(text));
}

let englishTexts: string | undefined;
