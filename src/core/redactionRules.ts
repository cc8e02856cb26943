/** What the log and telemetry both remove. Cheap tests come before the patterns: most texts hold none of it. */

const PROXY_URI = /\b(?:vless|vmess|trojan|ss|socks5?|hysteria2?|hy2|tuic):\/\/[^\s"'<>]+/gi;
const BEARER = /\bBearer\s+[^\s"',;]+/gi;
/** Also matches a run without "@": a long one would else be searched again from each of its characters. */
const EMAIL = /\b[\w.%+-]+(@[A-Za-z0-9.-]+\.[A-Za-z]{2,}\b)?/g;

/** As the engine writes them: "tcp:host:443", "dial tcp 203.0.113.7:443", "read tcp 10.0.0.2:4123->203.0.113.7:443". */
const ENDPOINT =
  /\b((?:tcp|udp)[46]?(?::|\s+))(?:\[[^\][\s]+\]|[^\s:[\]]+):\d{1,5}\b(?:->(?:\[[^\][\s]+\]|[^\s:[\]]+):\d{1,5}\b)?/gi;
/** A host name has a dot: "lookup failed" names none. */
const LOOKED_UP = /\b(lookup\s+)[^\s:.]+\.[^\s:]+/gi;

/** Where the user's traffic went, or was to go. */
export function hideDestinations(text: string): string {
  return text.replace(ENDPOINT, '$1[DEST]').replace(LOOKED_UP, '$1[DEST]');
}

export function hideProxyUris(text: string): string {
  return text.includes('://') ? text.replace(PROXY_URI, '[VPN_CONFIG]') : text;
}

export function hideBearerTokens(text: string): string {
  return text.replace(BEARER, 'Bearer [REDACTED]');
}

export function hideEmails(text: string): string {
  if (!text.includes('@')) return text;
  return text.replace(EMAIL, (run, domain) => (domain ? '[EMAIL]' : run));
}
