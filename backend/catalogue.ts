/*
 * Keeps one fixed table of servers and renders it in two forms: records for the catalogue, and
 * link lines for a subscription. Servers marked as link-only are left out of the first form but
 * are present in the second. Both constants below the functions are read only when a function is
 * called, after the module has loaded.
 */
import type { Json } from './http';

/** The servers that the service offers, as the catalogue and as lines of a subscription. */
interface Server {
  id: string;
  name: string;
  country: string;
  countryCode: string;
  city: string;
  host: string;
  label: string;
  ping?: number;
  lte?: boolean;
  /** Query of the line; plain TCP with Reality when absent. */
  transport?: string;
  /**
   * Absent for the servers that lineOf writes as vless.
   */
  scheme?: 'hysteria2';
  /** Found in the subscription only. */
  linkOnly?: boolean;
}

/**
 * The order counts: the first entry is the default of serverLine, and the subscription lists the
 * servers in this order.
 */
const SERVERS: Server[] = [
  server('se', 'Sweden', 'SE', 'Stockholm', '🇸🇪 Швеция, Стокгольм', { ping: 38 }),
  server('de', 'Germany', 'DE', 'Frankfurt', '🇩🇪 Германия, Франкфурт', { ping: 44 }),
  server('de-2', 'Germany', 'DE', 'Berlin', '🇩🇪 Германия, Берлин', {
    ping: 49,
    transport: 'type=ws&path=%2Fstream',
  }),
  server('nl', 'Netherlands', 'NL', 'Amsterdam', '🇳🇱 Нидерланды, Амстердам', { ping: 47 }),
  server('fi', 'Finland', 'FI', 'Helsinki', '🇫🇮 Финляндия, Хельсинки', { ping: 31 }),
  server('usa', 'United States', 'US', 'New York', '🇺🇸 США, Нью-Йорк', {
    ping: 128,
    transport: 'type=grpc&serviceName=edge',
  }),
  server('fi-lte', 'Finland', 'FI', 'Helsinki', '🇫🇮 Финляндия LTE', { ping: 40, lte: true }),
  server('fr', 'France', 'FR', 'Paris', '🇫🇷 Франция, Париж', {
    linkOnly: true,
    transport: 'type=httpupgrade&path=%2Fup',
  }),
  server('pl', 'Poland', 'PL', 'Warsaw', '🇵🇱 Польша, Варшава', { linkOnly: true, scheme: 'hysteria2' }),
  server('x1', 'Node 17', 'XX', '', 'Узел 17', { linkOnly: true }),
];

/**
 * The host is built from the id, so each id has to be unique and fit for a host name. An LTE
 * server gets the suffix in its name: "Finland LTE" beside "Finland".
 */
function server(
  id: string,
  country: string,
  countryCode: string,
  city: string,
  label: string,
  more: Partial<Server>,
): Server {
  // The extra fields are spread last and would win over the computed ones.
  const name = more.lte ? `${country} LTE` : country;
  return { id, name, country, countryCode, city, label, host: `${id}.nodes.corvath.example`, ...more };
}

export function catalogueRecords(): Json[] {
  return SERVERS.filter((one) => !one.linkOnly).map((one) => ({
    id: one.id,
    name: one.name,
    country: one.country,
    country_code: one.countryCode,
    city: one.city,
    ping: one.ping,
    is_lte: one.lte ?? false,
    is_available: true,
  }));
}

/** The server line of one catalogue location, or of the first server. */
export function serverLine(uuid: string, locationId?: string): string | null {
  // An id that is unknown gives null, while one that is absent or empty gives the first server.
  // Link-only servers are found too.
  const found = locationId ? SERVERS.find((one) => one.id === locationId) : SERVERS[0];
  return found ? lineOf(found, uuid) : null;
}

/** The text behind a subscription link: servers, how often to come back, and the service's routing profile. */
export function subscriptionText(uuid: string): string {
  // Base64 keeps the profile on one line, which the line-based text below needs.
  const profile = Buffer.from(JSON.stringify(ROUTING_PROFILE)).toString('base64');
  return [
    '#profile-title: Corvath',
    '#profile-update-interval: 12',
    `happ://routing/onadd/${profile}`,
    ...SERVERS.map((one) => lineOf(one, uuid)),
    '',
  ].join('\n');
}

const ROUTING_PROFILE = {
  Name: 'Corvath',
  GlobalProxy: 'true',
  RemoteDNSType: 'DoH',
  RemoteDNSDomain: 'https://dns.corvath.example/dns-query',
  RemoteDNSIP: '203.0.113.53',
  DomesticDNSType: 'DoU',
  DomesticDNSDomain: '',
  DomesticDNSIP: '198.51.100.53',
  DirectSites: ['geosite:category-ru', 'domain:bank.example'],
  DirectIp: ['10.0.0.0/8', '192.168.0.0/16', 'geoip:ru'],
  ProxySites: ['domain:video.example'],
  ProxyIp: [],
  BlockSites: ['full:ads.tracker.example'],
  BlockIp: [],
  DomainStrategy: 'IPIfNonMatch',
};

function lineOf(one: Server, uuid: string): string {
  // The labels hold spaces, commas, Cyrillic letters and flags, which cannot stand in a link as
  // they are.
  const label = encodeURIComponent(one.label);
  // Returns before the transport is looked at, so that field has no effect on a hysteria2 server.
  if (one.scheme === 'hysteria2') return `hysteria2://${uuid}@${one.host}:443?sni=${one.host}#${label}`;
  // A server's own transport replaces the whole default, flow included: Berlin's line gets
  // "type=ws&path=%2Fstream" and no flow. Values in the table must therefore be escaped already.
  const transport = one.transport ?? 'type=tcp&flow=xtls-rprx-vision';
  const security = `security=reality&sni=www.corvath.example&fp=chrome&pbk=${PUBLIC_KEY}&sid=6ba85179`;
  return `vless://${uuid}@${one.host}:443?encryption=none&${transport}&${security}#${label}`;
}

/**
 * Base64url has no "+", "/" or "=", so the key goes into the query without escaping. The text is
 * 32 bytes long, the length of an X25519 key.
 */
const PUBLIC_KEY = Buffer.from('corvath-development-reality-key!').toString('base64url');
