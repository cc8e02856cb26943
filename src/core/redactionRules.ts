/** What the log and telemetry both remove. Cheap tests come first: most texts hold none of it. */

const PROXY_URI = /\b(?:vless|vmess|trojan|ss|socks5?|hysteria2?|hy2|tuic):\/\/[^\s"'<>]+/gi;
const BEARER = /\bBearer\s+[^\s"',;]+/gi;
/** Takes every run of address characters, so that a long run without "@" is walked once. */
const EMAIL = /\b[\w.%+-]+(@[A-Za-z0-9.-]+\.[A-Za-z]{2,}\b)?/g;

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
