/*
 * Decides from a server URI's text alone whether the tunnel engine can connect to it, and words
 * the refusal. The scheme and the type field give a kind and a transport, from which a translation
 * key for the refusal, or none, is chosen. The exported checks rest on that one reading, so they
 * agree with each other. A newly accepted VLESS transport needs an entry both in the set of
 * transports and in the map from type to kind.
 */
import { i18n } from '@/i18n/i18n';
import type { TextKey } from '@/i18n/textKey';

/** The one tunnel engine; its id goes along with every native connect. */
export const XRAY_ENGINE = { id: 'xray', version: '26.3.27' } as const;

/**
 * A VLESS server is accepted only if its transport is listed here. "raw" needs no entry, since it
 * has become "tcp" by then.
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
  /**
   * Lower-case type as the URI gave it, except that "raw" becomes "tcp"; "splithttp" stays
   * although its kind is vless-xhttp. Without a type it is the protocol's default.
   */
  transport: string;
  security: string;
  flow: string;
  hasReality: boolean;
}

export interface EngineChoice {
  engine: typeof XRAY_ENGINE.id;
  protocolKind: ProtocolKind;
}

interface ConnectVerdict extends EngineChoice {
  allowed: boolean;
  /** In the interface language of the moment. */
  reason?: string;
}

export interface ProtocolSupport {
  supported: boolean;
  kind: ProtocolKind;
  reason?: string;
}

export function classifySubscriptionUri(uri: string): ProtocolKind {
  return inspect(uri).kind;
}

function inspect(uri: string): Pick<ProtocolProfile, 'kind' | 'transport'> {
  const text = uri.trim();
  const type = queryParameter(text, 'type').toLowerCase();
  const transport = type === 'raw' ? 'tcp' : type;

  if (text.startsWith('vless://')) {
    return { kind: KIND_BY_TYPE.get(type || 'tcp') ?? 'unknown', transport: transport || 'tcp' };
  }
  if (text.startsWith('hysteria2://') || text.startsWith('hy2://')) {
    return { kind: 'hysteria2', transport: transport || 'hysteria2' };
  }
  if (text.startsWith('tuic://')) return { kind: 'tuic', transport: transport || 'tuic' };
  return { kind: 'unknown', transport: transport || 'tcp' };
}

/**
 * A Map, so that a type such as "constructor" finds nothing, where a plain object would return an
 * inherited member.
 */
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
  const security = queryParameter(uri, 'security').toLowerCase() || 'none';
  return {
    ...inspect(uri),
    security,
    flow: queryParameter(uri, 'flow').toLowerCase(),
    hasReality: security === 'reality',
  };
}

export function isConnectAllowed(uri: string): ConnectVerdict {
  const { kind, transport } = inspect(uri);
  const refusal = refusalOf(kind, transport);
  return {
    engine: XRAY_ENGINE.id,
    protocolKind: kind,
    allowed: !refusal,
    reason: refusal ? translated(refusal) : undefined,
  };
}

/**
 * Names the engine even for a server that isConnectAllowed refuses.
 */
export function resolveEngineForUri(uri: string): EngineChoice {
  return { engine: XRAY_ENGINE.id, protocolKind: classifySubscriptionUri(uri) };
}

export function isProtocolSupportedByMobileEngine(uri: string): ProtocolSupport {
  const { allowed, protocolKind, reason } = isConnectAllowed(uri);
  return { supported: allowed, kind: protocolKind, reason };
}

/**
 * Past the first three checks only VLESS kinds remain. A recognised kind can still be refused:
 * "h2" is vless-http, but its transport is not among the engine's.
 */
function refusalOf(kind: ProtocolKind, transport: string): TextKey | null {
  if (kind === 'unknown') return 'vpnErrors.unsupportedProtocol';
  if (kind === 'hysteria2') return 'vpnErrors.hysteria2Unavailable';
  if (kind === 'tuic') return 'vpnErrors.tuicUnavailable';
  return XRAY_VLESS_TRANSPORTS.has(transport) ? null : 'vpnErrors.xrayOnlyVlessTransport';
}

const reasons = new Map<string, string>();

/** A subscription may hold thousands of servers refused for one reason, and a translation takes its time. */
function translated(key: TextKey): string {
  // The language is part of the key, so a switch to another one doesn't bring back old texts.
  const id = `${i18n.language} ${key}`;
  const known = reasons.get(id);
  if (known !== undefined) return known;
  const text = i18n.t(key);
  reasons.set(id, text);
  return text;
}

/** Why the location can't be connected to; "" when it can. */
export function protocolSupportErrorMessage(uri: string, locationName?: string | null): string {
  const { supported, reason } = isProtocolSupportedByMobileEngine(uri);
  if (supported) return '';
  const name = locationName ? `«${locationName}»` : i18n.t('vpnErrors.thisLocation');
  return `${name}: ${reason || i18n.t('vpnErrors.protocolNotSupportedFallback')}`;
}

/** One field of a server URI's query, "" when absent. The device's own URL classes stumble over such URIs. */
function queryParameter(uri: string, name: keyof typeof FIELDS): string {
  const start = uri.indexOf('?');
  if (start < 0) return '';
  const hash = uri.indexOf('#', start);
  // The slice keeps its leading "?" because the patterns use it as their anchor; a later "?" is
  // plain data.
  const value = FIELDS[name].exec(hash < 0 ? uri.slice(start) : uri.slice(start, hash))?.[1] ?? '';
  return /[+%]/.test(value) ? decodeFormText(value) : value;
}

const FIELDS = {
  type: /(?:^\?|&)type=([^&]*)/,
  security: /(?:^\?|&)security=([^&]*)/,
  flow: /(?:^\?|&)flow=([^&]*)/,
};

/**
 * A run of escapes is decoded as a whole because one character may take several, as %D0%A0 does
 * for "Р"; a run that isn't valid UTF-8 stays as it was.
 */
function decodeFormText(text: string): string {
  return text.replaceAll('+', ' ').replace(/(?:%[0-9a-f]{2})+/gi, (escapes) => {
    try {
      return decodeURIComponent(escapes);
    } catch {
      return escapes;
    }
  });
}
