import { hideBearerTokens, hideDestinations, hideEmails, hideProxyUris } from './redactionRules';

/** Also matches a mere start of a token: a long run without dots would else be searched again from each character. */
const JWT = /\beyJ[\w-]+(\.[\w-]+\.[\w-]+)?/g;
const WEB_URL = /\bhttps?:\/\/[^\s"'<>]+/gi;
/** A key word may end a longer one: "token" covers "access_token", "uuid" covers "vless_uuid". */
const SECRET_PAIR =
  /((?:authorization|cookie|token|password|passwd|secret|nonce|otp|email|pbk|public_?key|private_?key|sid|short_?id|uuid|subscription_url)["']?\s*[=:]\s*["']?)[^\s&,;"'}\]]+/gi;
const CYRILLIC_CODE = /(?<![\p{L}\d_])([кК][оО][дД]\s*(?:[:=]\s*)?)\d{4,8}(?![A-Za-z0-9_])/gu;
const CODE = /\b((?:otp|(?:login|verification|confirmation)[ _-]?code)\s*(?:[:=]\s*)?)\d{4,8}(?!\w)/gi;
const UUID = /\b[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}\b/gi;
/** Matches at the start of a run only: a short run would else be searched again from each of its characters. */
const LONG_RUN = /(?<![\w-])[\w-]{32,}/g;

/** Removes server configurations, credentials, addresses and codes. The order of the rules matters. */
export function scrubLogText(text: string | null | undefined): string {
  if (!text) return '';
  let result = hideDestinations(hideBearerTokens(hideProxyUris(text)));
  if (result.includes('eyJ')) result = result.replace(JWT, (run, rest) => (rest ? '[TOKEN]' : run));
  result = hideEmails(result);
  if (result.includes('://')) result = result.replace(WEB_URL, withoutQuery);
  return result
    .replace(SECRET_PAIR, '$1[REDACTED]')
    .replace(CYRILLIC_CODE, '$1[REDACTED]')
    .replace(CODE, '$1[REDACTED]')
    .replace(UUID, '[UUID]')
    .replace(LONG_RUN, hideToken);
}

/** The engine's log without the lines that tell where the user's traffic went. */
export function scrubNativeLogText(text: string | null | undefined): string {
  return (text ?? '')
    .split(/\r?\n/)
    .filter((line) => line.trim() && !isPrivateXrayLine(line))
    .map((line) => scrubLogText(line))
    .join('\n');
}

const PRIVATE_LINE = [
  /\baccepted\b/i,
  /\b(?:sniffed domain|default route for|taking detour|found (?:route|rule))\b/i,
  /\b(?:(?:app|proxy)\/dns|dns (?:query|request|response|answer|lookup))\b/i,
];

/** The way that a connection takes, as in "[socks-in -> proxy]". */
const ROUTE_START = /\[[^\][\r\n]*(?:->|>>)/;

export function isPrivateXrayLine(line: string): boolean {
  const start = line.search(ROUTE_START);
  // One pattern for start and end would search a very long line without an end again and again.
  return (start >= 0 && line.includes(']', start)) || PRIVATE_LINE.some((pattern) => pattern.test(line));
}

/** The newest whole lines that fit; of a last line that alone is too long, its end. */
export function tailLines(text: string | null | undefined, maxBytes: number, maxLines = Infinity): string {
  if (!text) return '';
  const lines = text.split('\n');
  const taken: string[] = [];
  let bytes = 0;
  for (let index = lines.length - 1; index >= 0 && taken.length < maxLines; index--) {
    const line = lines[index]!;
    if (!line && taken.length === 0) continue;
    bytes += utf8ByteLength(line) + 1;
    if (bytes > maxBytes) {
      const units = Math.floor(maxBytes / 3);
      if (taken.length === 0 && units > 0) taken.push(line.slice(-units));
      break;
    }
    taken.push(line);
  }
  return taken.reverse().join('\n');
}

export function utf8ByteLength(text: string): number {
  // Most log lines, and on the device this search is many times faster than the loop.
  if (!/[^\u0000-\u007f]/.test(text)) return text.length;
  let bytes = 0;
  for (let index = 0; index < text.length; index++) {
    const unit = text.charCodeAt(index);
    if (unit < 0x80) bytes += 1;
    else if (unit < 0x800) bytes += 2;
    else if (unit >= 0xd800 && unit <= 0xdbff) {
      bytes += 4;
      index++;
    } else bytes += 3;
  }
  return bytes;
}

function withoutQuery(link: string): string {
  try {
    const url = new URL(link);
    const origin = url.origin && url.origin !== 'null' ? url.origin : `${url.protocol}//${url.host}`;
    return url.pathname === '/' ? origin : origin + url.pathname;
  } catch {
    return link.replace(/[?#].*$/s, '');
  }
}

function hideToken(run: string): string {
  const token = run.replace(/^-+|-+$/g, '');
  const isToken = token.length >= 32 && /\d/.test(token) && /[A-Za-z]/.test(token);
  return isToken ? run.replace(token, '[TOKEN]') : run;
}
