import type { Location, VlessUriMap } from '@/core/records';
import { VPNNativeModule } from '@/platform/vpnModule';
import { numberFrom } from '@/tools/jsonRecord';
import { parseHostPortFromVlessUri } from './subscriptionLink';

const TIMEOUT_MS = 4000;
const CONCURRENCY = 5;

export function isNativeTcpPingAvailable(): boolean {
  return typeof VPNNativeModule?.measureTcpPing === 'function';
}

/** How long a TCP connection to the server takes, in whole milliseconds; null when there is none. */
export async function measureTcpRttMs(
  host: string,
  port: number,
  timeoutMs = TIMEOUT_MS,
): Promise<number | null> {
  if (isLocalNetworkHost(host)) return null;
  try {
    return readPing(await VPNNativeModule?.measureTcpPing?.(host, port, timeoutMs));
  } catch {
    // An unreachable server is an answer like any other.
    return null;
  }
}

/** The native side may answer with text, and with a negative number for a server that is down. */
function readPing(answer: unknown): number | null {
  const ms = numberFrom(answer) ?? -1;
  return ms >= 0 ? Math.max(1, Math.round(ms)) : null;
}

/** Copies of the locations in their order, each with its new ping or without one. */
export async function applyTcpPingsToLocations(
  locations: readonly Location[],
  uriById: VlessUriMap,
  { timeoutMs = TIMEOUT_MS, concurrency = CONCURRENCY } = {},
): Promise<Location[]> {
  const copies = locations.map((location) => ({ ...location }));
  if (!isNativeTcpPingAvailable()) return copies;
  let next = 0;
  const work = async () => {
    while (next < copies.length) {
      const location = copies[next++]!;
      const uri = Object.hasOwn(uriById, location.id) ? uriById[location.id]! : '';
      const server = parseHostPortFromVlessUri(uri);
      const ping = server && (await measureTcpRttMs(server.host, server.port, timeoutMs));
      if (ping === null) delete location.ping;
      else location.ping = ping;
    }
  };
  await Promise.all(Array.from({ length: Math.min(concurrency, copies.length) }, work));
  return copies;
}

/** The measured pings laid over a list by id; untouched locations keep their identity. */
export function withPingsOf(locations: readonly Location[], measured: readonly Location[]): Location[] {
  const pings = new Map(measured.map(({ id, ping }) => [id, ping]));
  return locations.map((location) =>
    pings.has(location.id) && pings.get(location.id) !== location.ping
      ? { ...location, ping: pings.get(location.id) }
      : location,
  );
}

/** Hosts of the user's own network, which say nothing about a server's distance. */
export function isLocalNetworkHost(host: string): boolean {
  const name = host.trim().toLowerCase().replace(/^\[/, '').replace(/\]$/, '').replace(/\.$/, '');
  if (!name || name === 'localhost' || name === 'localhost.localdomain' || name.endsWith('.local')) {
    return true;
  }
  if (name.includes(':')) return name === '::' || /^(?:::1$|f[cdf]|fe80)/.test(name);
  const parts = /^\d+(?:\.\d+){3}$/.test(name) ? name.split('.').map(Number) : [];
  const [first, second] = parts;
  if (first === undefined || second === undefined || parts.some((part) => part > 255)) return false;
  return (
    [0, 10, 127].includes(first) ||
    first >= 224 ||
    (first === 100 && second >= 64 && second <= 127) ||
    (first === 169 && second === 254) ||
    (first === 172 && second >= 16 && second <= 31) ||
    (first === 192 && second === 168)
  );
}
