import { detectCountryCodeFromText, normalizeLookupText } from './countries';

/** What the operators wrote after a server's URI: usually a flag, a country, a city, a cellular mark. */
export interface LocationFragmentMeta {
  rawLabel: string;
  emoji?: string;
  /** "XX" when no country was recognised. */
  countryCode: string;
  country: string;
  city: string;
  isLte: boolean;
}

export function parseLocationFragmentMeta(label: string): LocationFragmentMeta {
  const rawLabel = label.trim();
  const isLte = isLteServerName(rawLabel);
  const unmarked = isLte ? rawLabel.replace(STANDALONE_MARKERS, '') : rawLabel;
  const flagStart = unmarked.search(FLAG);
  const flag = flagStart < 0 ? undefined : unmarked.slice(flagStart, flagStart + 4);
  const text = collapse(flag ? withoutFlag(unmarked, flagStart) : unmarked);
  const countryCode = flagEmojiToCountryCode(flag) ?? detectCountryCodeFromText(text) ?? 'XX';
  const { country, city } = splitPlace(text);
  return {
    rawLabel,
    emoji: flag ?? countryCodeToFlagEmoji(countryCode),
    countryCode,
    country: country || (countryCode === 'XX' ? '' : countryCode),
    city,
    isLte,
  };
}

/** Whether a server's name says that it is meant for mobile networks. */
export function isLteServerName(text: string): boolean {
  return CELLULAR.test(text);
}

// `\b` knows ASCII letters only, which is wanted: Cyrillic letters may touch the marker.
const CELLULAR = /\b(?:lte|4g|5g)\b|cellular|mobile|mobidata|mobi\.data|сотов|мобильн|йота|yota|мтс\s*lte/i;
const STANDALONE_MARKERS = /\b(?:lte|4g|5g)\b/gi;
const FLAG = /[\u{1F1E6}-\u{1F1FF}]{2}/u;
const SEPARATORS = /[|,–—-]/;

const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ';
const UNIT_OF_A = 0xdde6;
const INDICATORS = [...'🇦🇧🇨🇩🇪🇫🇬🇭🇮🇯🇰🇱🇲🇳🇴🇵🇶🇷🇸🇹🇺🇻🇼🇽🇾🇿'];

export function flagEmojiToCountryCode(emoji?: string | null): string | undefined {
  // A flag is two characters of two units each, and the second unit tells the letter.
  if (!emoji || emoji.length !== 4 || !FLAG.test(emoji)) return undefined;
  return LETTERS[emoji.charCodeAt(1) - UNIT_OF_A]! + LETTERS[emoji.charCodeAt(3) - UNIT_OF_A]!;
}

export function countryCodeToFlagEmoji(code?: string | null): string | undefined {
  const country = (code ?? '').trim().toUpperCase();
  if (country === 'XX' || !/^[A-Z]{2}$/.test(country)) return undefined;
  return INDICATORS[LETTERS.indexOf(country[0]!)]! + INDICATORS[LETTERS.indexOf(country[1]!)]!;
}

/** Operators write "country - city" as often as "city, country". */
function splitPlace(text: string): { country: string; city: string } {
  if (!SEPARATORS.test(text)) return { country: text, city: '' };
  const pieces = text.split(SEPARATORS).filter((piece) => piece !== '' && piece !== ' ');
  if (pieces.length < 2) return { country: text, city: '' };
  const first = pieces[0]!.trim();
  const last = pieces[pieces.length - 1]!.trim();
  return isCountryFirst(first, last) ? { country: first, city: last } : { country: last, city: first };
}

function isCountryFirst(first: string, last: string): boolean {
  const firstCode = detectCountryCodeFromText(first);
  const lastCode = detectCountryCodeFromText(last);
  if (!firstCode && !lastCode) return first.length >= last.length;
  if (!firstCode || !lastCode) return Boolean(firstCode);
  return firstCode === lastCode || /^[a-z]{2,3}$/.test(normalizeLookupText(first));
}

function withoutFlag(text: string, index: number): string {
  const rest = text.slice(index + 4);
  return index === 0 ? rest : `${text.slice(0, index)} ${rest}`;
}

function collapse(text: string): string {
  return (/\s\s|[^\S ]/.test(text) ? text.replace(/\s+/g, ' ') : text).trim();
}
