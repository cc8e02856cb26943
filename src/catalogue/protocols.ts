/*
 * Judges a server URI by its text alone: which protocol it speaks, whether the engine can take it,
 * and which words explain a refusal. The scheme gives the kind, and for vless the query's type
 * field refines it; the refusal check then looks at the kind first and at the transport after
 * that. The verdict is built in one place, and the support flags and the message for the screen
 * are both derived from it. Nothing is remembered between calls, so each one reads the URI again.
 */
import { i18n } from '@/i18n/i18n';

/** The one tunnel engine; its id goes along with every native connect. */
export const XRAY_ENGINE = { id: 'xray', version: '26.3.27' } as const;

/**
 * Compared with names that transportOf has already lower-cased and unified, which is why "raw"
 * needs no entry: it arrives here as "tcp".
 */
export const XRAY_VLESS_TRANSPORTS: ReadonlySet<string> = new Set([
  'tcp',
  'xhttp',
  'splithttp',
  'ws',
  'grpc',
]);

/** Route switches that the native module gets before every connect. */
export const VPN_ROUTE_DIAGNOSTICS = {
  rejectQuicUdp443: true,
  disableIpv6Tun: false,
  forceFullTunnel: false,
} as const;

export const MOBILE_ENGINE_CAPABILITIES = {
  vlessTcp: true,
  vlessWs: true,
  vlessGrpc: true,
  vlessHttp: false,
  vlessHttpUpgrade: false,
  vlessXhttp: true,
  vlessReality: true,
  vlessTls: true,
  hysteria2: false,
  tuic: false,
  amneziaWg: false,
} as const;

export type ProtocolKind =
  | 'vless-tcp'
  | 'vless-ws'
  | 'vless-grpc'
  | 'vless-http'
  | 'vless-httpupgrade'
  | 'vless-xhttp'
  | 'hysteria2'
  | 'tuic'
  | 'unknown';

export interface ProtocolProfile {
  kind: ProtocolKind;
  transport: string;
  security: string;
  flow: string;
  hasReality: boolean;
}

export interface EngineChoice {
  engine: typeof XRAY_ENGINE.id;
  protocolKind: ProtocolKind;
}

/**
 * The reason comes with a refusal only. It is finished text, so a verdict kept across a change of
 * language keeps its old wording.
 */
export interface ConnectVerdict extends EngineChoice {
  allowed: boolean;
  /** In the interface language of the moment. */
  reason?: string;
}

export interface ProtocolSupport {
  supported: boolean;
  kind: ProtocolKind;
  reason?: string;
}

/**
 * The scheme must be in lower case, while the value of type may be in any. A vless URI without a
 * type counts as tcp; one with a type that the table lacks is unknown.
 */
export function classifySubscriptionUri(uri: string): ProtocolKind {
  const text = uri.trim();
  if (text.startsWith('vless://')) {
    return KIND_BY_TYPE.get(queryParameter(text, 'type').toLowerCase() || 'tcp') ?? 'unknown';
  }
  if (text.startsWith('hysteria2://') || text.startsWith('hy2://')) return 'hysteria2';
  return text.startsWith('tuic://') ? 'tuic' : 'unknown';
}

const KIND_BY_TYPE = new Map<string, ProtocolKind>([
  ['tcp', 'vless-tcp'],
  ['raw', 'vless-tcp'],
  ['ws', 'vless-ws'],
  ['grpc', 'vless-grpc'],
  ['http', 'vless-http'],
  ['h2', 'vless-http'],
  ['httpupgrade', 'vless-httpupgrade'],
  ['xhttp', 'vless-xhttp'],
  ['splithttp', 'vless-xhttp'],
]);

export function parseProtocolProfile(uri: string): ProtocolProfile {
  const kind = classifySubscriptionUri(uri);
  const security = queryParameter(uri, 'security').toLowerCase() || 'none';
  return {
    kind,
    transport: transportOf(uri, kind),
    security,
    flow: queryParameter(uri, 'flow').toLowerCase(),
    hasReality: security === 'reality',
  };
}

/**
 * A type in the query wins for every scheme. Without one, hysteria2 and tuic stand for their own
 * transport and the rest get tcp.
 */
function transportOf(uri: string, kind: ProtocolKind): string {
  const type = queryParameter(uri, 'type').toLowerCase();
  if (type) return type === 'raw' ? 'tcp' : type;
  return kind === 'hysteria2' || kind === 'tuic' ? kind : 'tcp';
}

export function isConnectAllowed(uri: string): ConnectVerdict {
  const choice = resolveEngineForUri(uri);
  const refusal = refusalOf(uri, choice.protocolKind);
  return refusal ? { ...choice, allowed: false, reason: i18n.t(refusal) } : { ...choice, allowed: true };
}

export function resolveEngineForUri(uri: string): EngineChoice {
  return { engine: XRAY_ENGINE.id, protocolKind: classifySubscriptionUri(uri) };
}

export function isProtocolSupportedByMobileEngine(uri: string): ProtocolSupport {
  const { allowed, protocolKind, reason } = isConnectAllowed(uri);
  return allowed ? { supported: true, kind: protocolKind } : { supported: false, kind: protocolKind, reason };
}

/**
 * Gives a translation key, not text. A vless type outside the table is refused as an unknown
 * protocol before its transport is looked at; "h2" is in the table, so it gets as far as the
 * transport message.
 */
function refusalOf(uri: string, kind: ProtocolKind): string | null {
  if (kind === 'unknown') return 'vpnErrors.unsupportedProtocol';
  if (kind === 'hysteria2') return 'vpnErrors.hysteria2Unavailable';
  if (kind === 'tuic') return 'vpnErrors.tuicUnavailable';
  return XRAY_VLESS_TRANSPORTS.has(transportOf(uri, kind)) ? null : 'vpnErrors.xrayOnlyVlessTransport';
}

/** Why the location can't be connected to; "" when it can. */
export function protocolSupportErrorMessage(uri: string, locationName?: string | null): string {
  const { supported, reason } = isProtocolSupportedByMobileEngine(uri);
  if (supported) return '';
  const name = locationName ? `«${locationName}»` : i18n.t('vpnErrors.thisLocation');
  return `${name}: ${reason || i18n.t('vpnErrors.protocolNotSupportedFallback')}`;
}

/**
 * One field of a server URI's query, "" when absent. The device's own URL classes stumble over such URIs,
 * and most of a catalogue's time would go into building their lists of fields.
 */
function queryParameter(uri: string, name: string): string {
  const start = uri.indexOf('?');
  if (start < 0) return '';
  const hash = uri.indexOf('#', start);
  // The fragment is cut off first, so an "&" or "=" in a server's label can't pass for a field. Of
  // repeated fields the first one counts.
  const query = uri.slice(start + 1, hash < 0 ? undefined : hash);
  for (const field of query.split('&')) {
    const equals = field.indexOf('=');
    const key = equals < 0 ? field : field.slice(0, equals);
    // The plain comparison spares decoding for names written without escapes.
    if (key === name || decodeFormText(key) === name) {
      return equals < 0 ? '' : decodeFormText(field.slice(equals + 1));
    }
  }
  return '';
}

function decodeFormText(text: string): string {
  // Pluses go before the escapes are decoded, so an escaped plus survives: "a%2Bb+c" becomes "a+b
  // c".
  const spaced = text.replaceAll('+', ' ');
  if (!spaced.includes('%')) return spaced;
  // Neighbouring escapes are decoded together, because one character may take several bytes. A run
  // that isn't valid UTF-8 stays as written, and the rest of the text is still decoded.
  return spaced.replace(/(?:%[0-9a-f]{2})+/gi, (escapes) => {
    try {
      return decodeURIComponent(escapes);
    } catch {
      return escapes;
    }
  });
}
