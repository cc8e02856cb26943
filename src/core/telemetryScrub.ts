import { hideBearerTokens, hideDestinations, hideEmails, hideProxyUris } from './redactionRules';

const JWT = /\beyJ[\w-]+(\.[\w-]+\.[\w-]+\b)?/g;
/** A key word may end a longer one: "token" covers "access_token", "code" covers "error_code". */
const SECRET_PAIR =
  /((?:authorization|token|password|secret|nonce|otp|email|code)["']?\s*[=:]\s*["']?)[^\s&,;"'}]+/gi;
const CYRILLIC_CODE = /(?<![\p{L}\d_])([кК][оО][дД])\s+\d{4,8}(?![A-Za-z0-9_])/gu;
const CODE = /\b(otp|code)\s+\d{4,8}(?!\w)/gi;
const WEB_URL = /\bhttps?:\/\/[^\s"'<>]+/gi;

/** Cleans a text that leaves as telemetry: stricter on URLs than the log, since nobody needs their paths there. */
export function scrubTelemetryText(text: string): string {
  let result = hideDestinations(hideBearerTokens(hideProxyUris(text)));
  if (result.includes('eyJ')) result = result.replace(JWT, (run, rest) => (rest ? '[TOKEN]' : run));
  result = hideEmails(result)
    .replace(SECRET_PAIR, '$1[REDACTED]')
    .replace(CYRILLIC_CODE, '$1 [REDACTED]')
    .replace(CODE, '$1 [REDACTED]');
  return result.includes('://') ? result.replace(WEB_URL, originOnly) : result;
}

const MAX_DEPTH = 12;
const OMITTED = '[OMITTED]';
const SENSITIVE_NAMES = [
  /^(?:(?:proxy-)?authorization|(?:set-)?cookie|code|jwt|uuid|config|request|response|vpn_?config)$/i,
  /token|password|secret|nonce|otp|email|credential/i,
  /(?:verification|confirmation|invite|login)[_-]?code$/i,
  /^(?:vless|subscription)/i,
];

/** A cleaned deep copy. What is nested too deep, or met a second time, is left out. */
export function scrubTelemetry(value: unknown): unknown {
  return copy(value, 0, new Set());
}

function copy(value: unknown, depth: number, seen: Set<object>): unknown {
  if (typeof value === 'string') return scrubTelemetryText(value);
  if (typeof value !== 'object' || value === null) return value;
  if (depth > MAX_DEPTH || seen.has(value)) return OMITTED;
  seen.add(value);
  if (value instanceof Error) {
    const { name, message, stack } = scrubTelemetryError(value);
    return value.stack ? { name, message, stack } : { name, message };
  }
  if (Array.isArray(value)) return value.map((item) => copy(item, depth + 1, seen));
  return Object.fromEntries(
    Object.entries(value).map(([name, field]) => [
      name,
      SENSITIVE_NAMES.some((pattern) => pattern.test(name)) ? '[REDACTED]' : copy(field, depth + 1, seen),
    ]),
  );
}

export function scrubTelemetryError(value: unknown): Error {
  const original = value instanceof Error ? value : null;
  const message = original ? original.message : typeof value === 'string' ? value : 'Unknown error';
  const scrubbed = new Error(scrubTelemetryText(String(message)));
  if (original) scrubbed.name = scrubTelemetryText(String(original.name));
  // Any other value keeps this error's own stack: it tells who reported it, and a crash report needs one.
  if (original?.stack) scrubbed.stack = scrubTelemetryText(original.stack);
  return scrubbed;
}

function originOnly(link: string): string {
  try {
    return `${new URL(link).origin}/[REDACTED_PATH]`;
  } catch {
    return '[URL]';
  }
}
