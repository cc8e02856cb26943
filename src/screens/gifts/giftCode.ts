export const GIFT_CODE_PREFIX = 'CRVT';
export const GIFT_CODE_LENGTH = 16;
/** Without the characters that look alike: O, I, 0 and 1. */
export const GIFT_CODE_ALPHABET = '23456789ABCDEFGHJKLMNPQRSTUVWXYZ';
/** What the field shows while no code has been entered. */
export const EMPTY_GIFT_CODE = `${GIFT_CODE_PREFIX}-`;

export interface ParsedGiftCode {
  /** What has been read so far, with prefix and dashes. */
  formatted: string;
  /** The only form that the backend gets; null until the code is complete. */
  canonical: string | null;
  complete: boolean;
  hasAmbiguousCharacters: boolean;
}

/** Reads a code however it was typed or pasted: in lower case, without dashes, or inside a link or message. */
export function parseGiftCodeInput(input: unknown): ParsedGiftCode {
  const letters = extractToken(String(input ?? ''))
    .toUpperCase()
    .replace(/[^A-Z0-9]/g, '');
  const prefixAt = letters.lastIndexOf(GIFT_CODE_PREFIX);
  const start = prefixAt < 0 ? 0 : prefixAt + GIFT_CODE_PREFIX.length;
  const code = letters.slice(start, start + GIFT_CODE_LENGTH);
  const formatted = EMPTY_GIFT_CODE + (code.match(/.{1,4}/g) ?? []).join('-');
  const complete =
    code.length === GIFT_CODE_LENGTH && [...code].every((one) => GIFT_CODE_ALPHABET.includes(one));
  return {
    formatted,
    canonical: complete ? formatted : null,
    complete,
    hasAmbiguousCharacters: /[01IO]/.test(code),
  };
}

export function normalizeGiftCode(input: unknown): string | null {
  return parseGiftCodeInput(input).canonical;
}

/** The value of the first "token" parameter of a link inside the text; the text itself when there is none. */
export function extractToken(text: string): string {
  const value = /[?&#]token=([^&#\s]*)/i.exec(text)?.[1];
  if (!value) return text;
  try {
    return decodeURIComponent(value);
  } catch {
    return value;
  }
}

/** Where the caret belongs after an edit within the code; undefined at its end, where it goes by itself. */
export function caretAfterEdit(before: string, typed: string): number | undefined {
  let kept = 0;
  while (kept < Math.min(before.length, typed.length) && before.at(-1 - kept) === typed.at(-1 - kept)) kept++;
  return kept === 0 ? undefined : parseGiftCodeInput(typed.slice(0, -kept)).formatted.length;
}
