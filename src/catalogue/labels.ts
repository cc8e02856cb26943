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
  let text = collapse(isLte ? rawLabel.replace(STANDALONE_MARKERS, '') : rawLabel);
  const flag = text.match(FLAG);
  if (flag) text = collapse(`${text.slice(0, flag.index)} ${text.slice(flag.index! + flag[0].length)}`);
  const countryCode = flagEmojiToCountryCode(flag?.[0]) ?? detectCountryCodeFromText(text) ?? 'XX';
  const { country, city } = splitPlace(text);
  return {
    rawLabel,
    emoji: flag?.[0] ?? countryCodeToFlagEmoji(countryCode),
    countryCode,
    country: country || (countryCode === 'XX' ? '' : countryCode),
    city,
    isLte,
  };
}

/** Whether a server's name says that it is meant for mobile networks. */
export function isLteServerName(text: string): boolean {
  return CELLULAR.test(text.toLowerCase());
}

// `\b` knows ASCII letters only, which is wanted: Cyrillic letters may touch the marker.
const CELLULAR = /\b(?:lte|4g|5g)\b|cellular|mobile|mobidata|mobi\.data|сотов|мобильн|йота|yota|мтс\s*lte/;
const STANDALONE_MARKERS = /\b(?:lte|4g|5g)\b/gi;
const FLAG = /[\u{1F1E6}-\u{1F1FF}]{2}/u;
const SEPARATORS = /[|,–—-]/;

const FIRST_INDICATOR = 0x1f1e6;
const CODE_OF_A = 65;

export function flagEmojiToCountryCode(emoji?: string | null): string | undefined {
  // A flag is two characters of two units each.
  if (!emoji || emoji.length !== 4 || !FLAG.test(emoji)) return undefined;
  const letters = [emoji.codePointAt(0)!, emoji.codePointAt(2)!];
  return String.fromCharCode(...letters.map((letter) => letter - FIRST_INDICATOR + CODE_OF_A));
}

export function countryCodeToFlagEmoji(code?: string | null): string | undefined {
  const country = (code ?? '').trim().toUpperCase();
  if (country === 'XX' || !/^[A-Z]{2}$/.test(country)) return undefined;
  const letters = [country.charCodeAt(0), country.charCodeAt(1)];
  return String.fromCodePoint(...letters.map((letter) => letter - CODE_OF_A + FIRST_INDICATOR));
}

/** Operators write "country - city" as often as "city, country". */
function splitPlace(text: string): { country: string; city: string } {
  const pieces = SEPARATORS.test(text) ? text.split(SEPARATORS).flatMap((piece) => piece.trim() || []) : [];
  if (pieces.length < 2) return { country: text, city: '' };
  const first = pieces[0]!;
  const last = pieces[pieces.length - 1]!;
  return isCountryFirst(first, last) ? { country: first, city: last } : { country: last, city: first };
}

function isCountryFirst(first: string, last: string): boolean {
  const firstCode = detectCountryCodeFromText(first);
  const lastCode = detectCountryCodeFromText(last);
  if (!firstCode && !lastCode) return first.length >= last.length;
  if (!firstCode || !lastCode) return Boolean(firstCode);
  return firstCode === lastCode || /^[a-z]{2,3}$/.test(normalizeLookupText(first));
}

function collapse(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}
