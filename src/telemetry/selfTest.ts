import { apiService } from '@/api/apiService';
import { getLocationTitle } from '@/servers/countries';
import { isLteServerName } from '@/servers/labels';
import { getAppVersion } from '@/core/config';
import { getDeviceName } from '@/core/identity';
import type { Location } from '@/core/records';
import { storage } from '@/core/storage';
import { localNetworkAccess } from '@/core/storedChoices';
import { withTimeout } from '@/tools/withTimeout';
import { deviceInfo } from '@/platform/deviceInfo';
import { networkState } from '@/platform/network';
import { readChoice } from '@/vpn/destination';
import { VPNNativeModule } from '@/vpn/nativeBridge';
import type { VPNState } from '@/vpn/types';
import { parseVlessConfig } from '@/servers/vlessConfig';
import { vpnMachine } from '@/vpn/vpnMachine';

export interface DiagnosticCheck {
  id: 'network' | 'vpnModule' | 'service' | 'server' | 'tunnel';
  status: 'pass' | 'fail' | 'warn' | 'skipped';
  value?: string;
}

export interface ConnectionDiagnosticsResult {
  createdAt: string;
  checks: DiagnosticCheck[];
  platform: 'android';
  osVersion: string;
  appVersion: string;
  deviceModel: string;
  networkType: string;
  cellularGeneration?: string;
  vpnState: VPNState;
  vpnErrorCode?: string;
  /** Null when the tunnel's status couldn't be read. */
  nativeConnected: boolean | null;
  location: string;
  isLte: boolean;
  localNetworkAccess: boolean;
  serverLatencyMs?: number;
}

const PROBE_MS = 4000;
const SERVICE_MS = 6000;
const SERVER_MS = 5000;

/** Looks at the whole way from the device to the server, in one pass; never fails. */
export async function runConnectionDiagnostics(): Promise<ConnectionDiagnosticsResult> {
  const { state, context } = vpnMachine.getSnapshot();
  const module = VPNNativeModule;
  const [network, tunnel, permitted, locations, selected, hasLocalNetwork, deviceName] = await Promise.all([
    probe(() => networkState.fetch(), null, PROBE_MS),
    probe(async () => (await module?.getStatus()) ?? null, null, PROBE_MS),
    probe(async () => (module?.hasVpnPermission ? module.hasVpnPermission() : !!module), false, PROBE_MS),
    probe(() => apiService.getLocations(), null, SERVICE_MS),
    readChoice(),
    localNetworkAccess.readOrDefault(),
    probe(getDeviceName, 'android'),
  ]);

  const location = context.location ?? selected;
  const networkType = networkLabel(network?.type);
  const isUsable =
    network?.isConnected !== false && network?.type !== 'none' && tunnel?.hasUnderlyingInternet !== false;
  const serviceAnswers = locations?.success === true && locations.data.length > 0;
  const server = isUsable ? await checkServer(location) : SKIPPED;
  const nativeConnected = tunnel?.isConnected ?? null;

  return {
    createdAt: new Date().toISOString(),
    checks: [
      { id: 'network', status: isUsable ? 'pass' : 'fail', value: networkType },
      { id: 'vpnModule', status: !module ? 'fail' : permitted ? 'pass' : 'skipped' },
      { id: 'service', status: serviceAnswers ? 'pass' : isUsable ? 'fail' : 'warn' },
      {
        id: 'server',
        status: server.status,
        ...(server.latencyMs !== undefined && { value: String(server.latencyMs) }),
      },
      { id: 'tunnel', status: tunnelStatus(nativeConnected, state), value: state },
    ],
    platform: 'android',
    osVersion: deviceInfo.osVersion,
    appVersion: getAppVersion(),
    deviceModel: sanitizeDiagnosticValue(deviceName),
    networkType,
    cellularGeneration: network?.cellularGeneration ?? undefined,
    vpnState: state,
    vpnErrorCode: context.error?.code,
    nativeConnected,
    location: location ? sanitizeDiagnosticValue(getLocationTitle(location)) : 'not_selected',
    isLte: location ? location.isLte || isLteServerName(location.name) : false,
    localNetworkAccess: hasLocalNetwork,
    serverLatencyMs: server.latencyMs,
  };
}

/** A failure, or an answer that comes too late, gives the fallback. */
async function probe<T, F>(ask: () => Promise<T>, fallback: F, limitMs?: number): Promise<T | F> {
  try {
    return await (limitMs ? withTimeout(ask(), limitMs, () => fallback) : ask());
  } catch {
    return fallback;
  }
}

const NAMED_NETWORKS: readonly string[] = ['wifi', 'cellular', 'ethernet', 'none', 'vpn'];

function networkLabel(type: string | undefined): string {
  return type && NAMED_NETWORKS.includes(type) ? type : 'unknown';
}

interface ServerCheck {
  status: DiagnosticCheck['status'];
  latencyMs?: number;
}

const SKIPPED: ServerCheck = { status: 'skipped' };

/** Asks the native module itself: the catalogue's way of measuring leaves local servers out. */
async function checkServer(location: Location | null): Promise<ServerCheck> {
  if (!location?.id || !VPNNativeModule?.measureTcpPing) return SKIPPED;
  const uri = await probe(() => storage.getVlessUriForLocationId(location.id), null);
  if (!uri) return SKIPPED;
  const latency = await probe(
    async () => {
      const { server, port } = parseVlessConfig(uri);
      return VPNNativeModule?.measureTcpPing?.(server, port, PROBE_MS);
    },
    null,
    SERVER_MS,
  );
  if (typeof latency !== 'number' || !Number.isFinite(latency)) return { status: 'fail' };
  return { status: 'pass', latencyMs: Math.max(0, Math.round(latency)) };
}

function tunnelStatus(nativeConnected: boolean | null, state: VPNState): DiagnosticCheck['status'] {
  if (nativeConnected === null) return 'skipped';
  if (nativeConnected !== (state === 'connected')) return 'fail';
  return nativeConnected ? 'pass' : 'skipped';
}

/** The result as a text for support, with every value cleaned. */
export function buildConnectionDiagnosticReport(result: ConnectionDiagnosticsResult): string {
  const lines: [string, unknown][] = [
    ['created_at', result.createdAt],
    ['app_version', result.appVersion],
    ['platform', result.platform],
    ['os_version', result.osVersion],
    ['device_model', result.deviceModel],
    ['network_type', result.networkType],
    ['cellular_generation', result.cellularGeneration],
    ['vpn_state', result.vpnState],
    ['vpn_error_code', result.vpnErrorCode],
    ['native_connected', result.nativeConnected],
    ['location', result.location],
    ['location_type', result.isLte ? 'lte' : 'standard'],
    ['local_network_access', result.localNetworkAccess],
    ['server_latency_ms', result.serverLatencyMs],
    ...result.checks.map(({ id, status, value }): [string, unknown] => [
      `check_${id}`,
      value ? `${status} (${value})` : status,
    ]),
  ];
  return [
    'Corvath connection diagnostics',
    ...lines.map(([name, value]) => `${name}: ${sanitizeDiagnosticValue(value) || 'unknown'}`),
    'privacy: no IP address, browsing history, VPN key, token, email or message content included',
  ].join('\n');
}

const MAX_VALUE = 120;
/** Longer values are first cut between two words: some patterns below would take very long for them. */
const MAX_CLEANED = 1000;

/** In this order: an address inside a link goes with the link. */
const HIDDEN: readonly (readonly [RegExp, string])[] = [
  [/(?:https?|vless|vmess|trojan|ss|socks5?):\/\/\S*/gi, '[redacted-url]'],
  [/\b[\w-]{20,}\.[\w-]{20,}\.[\w-]{20,}\b/g, '[redacted-token]'],
  [/\b[\w.+-]+@[\w.-]+\.[A-Za-z]{2,}\b/g, '[redacted-email]'],
  [/\b\d{1,3}(?:\.\d{1,3}){3}\b/g, '[redacted-ip]'],
  [/\b[\da-f]{8}-[\da-f]{4}-[1-5][\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}\b/gi, '[redacted-id]'],
  [/\b(?:[\da-f]{1,4}:){3,7}[\da-f]{0,4}\b/gi, '[redacted-ip]'],
  [/(?:[\da-f]{1,4}:)*[\da-f]{0,4}::[\da-f:]*/gi, '[redacted-ip]'],
  [/[\r\n\t]+/g, ' '],
];

export function sanitizeDiagnosticValue(value: unknown): string {
  const text = value === undefined || value === null ? '' : String(value);
  const start = text.length > MAX_CLEANED ? text.slice(0, text.lastIndexOf(' ', MAX_CLEANED) + 1) : text;
  return HIDDEN.reduce((cleaned, [pattern, sign]) => cleaned.replace(pattern, sign), start)
    .trim()
    .slice(0, MAX_VALUE);
}
