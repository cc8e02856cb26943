import type { Location, VlessUriMap } from '@/core/records';
import { parseLocationFragmentMeta } from './labels';
import { isConnectAllowed } from './protocols';

interface ServerAddress {
  host: string;
  port: number;
}

/** The text of a subscription, whether it came plain or as base64. */
export function decodeSubscriptionPayload(body: string): string {
  const text = body.trim();
  if (/vless:\/\/|hysteria2:\/\/|hy2:\/\/|tuic:\/\//.test(text)) return text;
  try {
    return decodeBase64Utf8(text);
  } catch {
    return text;
  }
}

/** Takes the URL-safe alphabet, line breaks and missing padding; fails on what isn't base64. */
export function decodeBase64Utf8(text: string): string {
  // The decoder skips white space, and needs no padding as long as there is none at all.
  const digits = text.split('=', 1)[0]!.replaceAll('-', '+').replaceAll('_', '/');
  const binary = atob(digits);
  // Mostly it is plain ASCII, which has as many bytes as characters and needs no second pass.
  if (new TextEncoder().encode(binary).length === binary.length) return binary;
  return new TextDecoder().decode(Uint8Array.from(binary, (char) => char.charCodeAt(0)));
}

/** Favourites, selections and stored catalogues refer to these ids: the same line must always give the same. */
export function stableLocationIdFromSubscriptionUri(line: string): string {
  let hash = 5381;
  // The product stays exact, and the bit operation keeps its lower 32 bits.
  for (let index = 0; index < line.length; index++) hash = (hash * 33) ^ line.charCodeAt(index);
  return `loc_${(hash >>> 0).toString(16)}`;
}

/** The servers of a subscription in their order, also those that the engine can't run. */
export function parseLocationsFromSubscription(text: string): {
  locations: Location[];
  uriById: VlessUriMap;
} {
  const locations: Location[] = [];
  // Without a prototype it takes thousands of ids faster.
  const uriById: VlessUriMap = Object.create(null);
  for (const rawLine of text.split('\n')) {
    const line = rawLine.trim();
    if (!SERVER_URI.test(line)) continue;
    const id = stableLocationIdFromSubscriptionUri(line);
    if (uriById[id] !== undefined) continue;
    uriById[id] = line;
    locations.push(locationFromLine(id, line));
  }
  return { locations, uriById };
}

const SERVER_URI = /^(?:vless|hysteria2|hy2|tuic):\/\//i;

function locationFromLine(id: string, line: string): Location {
  const { rawLabel, country, countryCode, city, emoji, isLte } = parseLocationFragmentMeta(labelOf(line));
  const { allowed, protocolKind, reason } = isConnectAllowed(line);
  const name = rawLabel || addressText(line);
  return {
    id,
    name,
    country: country || name,
    countryCode,
    city,
    emoji,
    isAvailable: allowed,
    isLte,
    protocolKind,
    unsupportedReason: reason,
  };
}

function labelOf(line: string): string {
  const hash = line.lastIndexOf('#');
  const label = hash < 0 ? '' : line.slice(hash + 1);
  try {
    return decodeURIComponent(label.includes('+') ? label.replaceAll('+', ' ') : label);
  } catch {
    return label;
  }
}

/** The name of a server without a label. */
function addressText(line: string): string {
  const rest = line.replace(/^vless:\/\//i, '');
  return rest.slice(rest.indexOf('@') + 1).split('?', 1)[0]!;
}

/** How often the subscription asks to be read again; the last valid header counts. */
export function parseSubscriptionMeta(text: string): { profileUpdateIntervalH: number | null } {
  let profileUpdateIntervalH: number | null = null;
  for (const line of text.split('\n')) {
    const value = line.match(/^\s*#profile-update-interval:(.*)/is)?.[1];
    const hours = parseInt(value ?? '', 10);
    if (hours > 0) profileUpdateIntervalH = hours;
  }
  return { profileUpdateIntervalH };
}

/** The last routing profile that the subscription carries, as a link. */
export function extractHappRoutingLink(text: string): string | null {
  let link: string | null = null;
  for (const line of text.split('\n')) {
    const start = line.search(/happ:\/\/routing\/onadd\//i);
    if (start >= 0) link = line.slice(start).trim();
  }
  return link;
}

export function parseHostPortFromVlessUri(uri: string): ServerAddress | null {
  if (!uri || !/^vless:\/\//i.test(uri)) return null;
  const at = uri.indexOf('@');
  if (at < 0) return null;
  const { host, port } =
    splitHostPort(
      uri
        .slice(at + 1)
        .split(/[?#/]/, 1)[0]!
        .trim(),
    ) ?? {};
  const number = parseInt(port ?? '', 10);
  return host && number >= 1 && number <= 65535 ? { host, port: number } : null;
}

/** Tells servers apart: two URIs with the same key lead to the same server with the same user. */
export function vlessLinkBase(uri: string): string | null {
  const text = uri.trim();
  if (!text.startsWith('vless://')) return null;
  const address = text.slice('vless://'.length).split(/[?#]/, 1)[0]!;
  const at = address.indexOf('@');
  if (at < 0 || at === address.length - 1) return null;
  const server = splitHostPort(address.slice(at + 1));
  return server && `${server.host.toLowerCase()}:${server.port}:${address.slice(0, at).toLowerCase()}`;
}

export function vlessEndpointsEqual(a?: string | null, b?: string | null): boolean {
  const key = a && b ? vlessLinkBase(a) : null;
  return key !== null && key === vlessLinkBase(b!);
}

/** The port stays text; 443 when none is written. Null for an IPv6 address without its closing bracket. */
function splitHostPort(text: string): { host: string; port: string } | null {
  const bracket = text.indexOf(']');
  if (text.startsWith('[')) {
    if (bracket < 0) return null;
    const hasPort = text[bracket + 1] === ':';
    return { host: text.slice(1, bracket), port: hasPort ? text.slice(bracket + 2) : '443' };
  }
  const colon = text.lastIndexOf(':');
  return colon < 0
    ? { host: text, port: '443' }
    : { host: text.slice(0, colon), port: text.slice(colon + 1) };
}
