/**
 * Reads vless links in two independent ways. parseVlessConfig splits a link into its fields,
 * replaces absent ones with defaults and throws when the scheme, user or server is missing.
 * validateVlessUriShape builds nothing: it goes from the scheme to the user, host and port and
 * returns the first reason it finds. It alone checks the form of the UUID and the range of the
 * port.
 */
export interface VlessConfig {
  uuid: string;
  server: string;
  port: number;
  security: string;
  type: string;
  encryption: string;
  flow: string;
  sni: string;
  alpn: string[];
  fp: string;
  pbk: string;
  sid: string;
  spx: string;
}

const SCHEME = 'vless://';

export function parseVlessConfig(uri: string): VlessConfig {
  if (!uri.startsWith(SCHEME)) throw new Error('Неверный протокол. Ожидается vless://');
  // The label is cut off first, since it may hold a ? or an @ of its own.
  const [link = ''] = uri.slice(SCHEME.length).split('#', 1);
  const [address = '', query = ''] = link.split('?');
  const [uuid, hostPart] = address.split('@');
  if (!uuid || !hostPart) throw new Error('Неверный формат VLESS конфигурации');

  const { host, port } = splitHostPort(hostPart.split('/', 1)[0] ?? '');
  const portNumber = parseInt(port, 10);
  const fields = new URLSearchParams(query);
  return {
    uuid,
    server: host,
    port: Number.isNaN(portNumber) ? 443 : portNumber,
    security: fields.get('security') || 'none',
    type: fields.get('type') || 'tcp',
    encryption: fields.get('encryption') || 'none',
    flow: fields.get('flow') || '',
    sni: fields.get('sni') || host,
    alpn: fields.get('alpn')?.split(',') ?? ['h2', 'http/1.1'],
    fp: fields.get('fp') || 'chrome',
    pbk: fields.get('pbk') || '',
    sid: fields.get('sid') || '',
    spx: fields.get('spx') || '',
  };
}

const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i;
/**
 * Only the first @ ends the user part, so a second one, as in a@b, would land in the host and is
 * refused here.
 */
const NOT_IN_HOST = /[\s\u0000-\u001f@/?#]/;

/** Why a URI can't be handed to the engine, or null when it is well formed. */
export function validateVlessUriShape(uri: string): string | null {
  if (!uri.startsWith(SCHEME)) return 'not a vless:// URI';
  const link = uri.slice(SCHEME.length);
  const at = link.indexOf('@');
  if (at < 1) return 'missing uuid@host segment';
  if (!UUID.test(link.slice(0, at))) return 'auth segment is not a well-formed UUID';

  const hostAndPort = link.slice(at + 1).split(/[/?#]/, 1)[0] ?? '';
  // Brackets are tried first: cutting [2001:db8::1] at its last colon would give the port 1].
  const bracketed = /^(\[.+\])(?::(.*))?$/s.exec(hostAndPort);
  const colon = hostAndPort.lastIndexOf(':');
  const host = bracketed?.[1] ?? (colon < 0 ? hostAndPort : hostAndPort.slice(0, colon));
  const port = bracketed ? bracketed[2] : colon < 0 ? '' : hostAndPort.slice(colon + 1);
  if (!host || NOT_IN_HOST.test(host)) return 'missing or malformed host';
  // Unlike parseInt, Number takes 80a for NaN as a whole. A written 0 is non-empty text, so it
  // isn't replaced by 443 and fails the range.
  const number = Number(port || 443);
  return Number.isInteger(number) && number >= 1 && number <= 65535 ? null : 'port out of range';
}

/** The host without the brackets of an IPv6 address; the port as written, "" when there is none. */
function splitHostPort(text: string): { host: string; port: string } {
  const bracketed = /^\[([^\]]*)\](?::(.*))?$/.exec(text);
  if (bracketed) return { host: bracketed[1] ?? '', port: bracketed[2] ?? '' };
  const [host = '', port = ''] = text.split(':');
  return { host, port };
}
