import { getI18nLanguage } from './i18n';

/**
 * A caption in capitals. Styles (`textTransform`) would follow the page's or the device's language,
 * and get the Turkish i wrong, or the English one on a Turkish phone.
 */
export function capitals(text: string): string {
  const hasDottedCapital = ['tr', 'az'].includes(getI18nLanguage());
  return (hasDottedCapital ? text.replaceAll('i', 'İ') : text).toUpperCase();
}
