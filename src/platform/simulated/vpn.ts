import { VPN_STATUS_EVENT, type VPNModule, type VPNStatusEvent } from '../vpnModule/types';
import { controlled } from './controls';
import { deviceTimeout } from './deviceTimeout';
import { world } from './world';

interface Settings {
  /** How long a connect takes; pings then take their own time too. */
  latencyMs: number;
  /** The device keeps a running tunnel, consent and choices while the application is closed. */
  load: () => string | null;
  save: (text: string) => void;
  /** The system's own question whether the application may build a VPN. */
  askPermission: () => Promise<boolean | null>;
}

interface Kept {
  uri: string | null;
  startedAt: number;
  permission: boolean;
  dataConsent: boolean;
  splitTunnelApps: string[];
  batteryExempt: boolean;
}

const NEW_DEVICE: Kept = {
  uri: null,
  startedAt: 0,
  permission: false,
  dataConsent: false,
  splitTunnelApps: [],
  batteryExempt: false,
};

const DEFAULTS: Settings = {
  latencyMs: 0,
  load: () => null,
  save: () => undefined,
  askPermission: async () => true,
};

const APPS = [
  { label: 'Calendar', packageName: 'org.example.calendar' },
  { label: 'City Bank', packageName: 'org.example.bank' },
  { label: 'Maps', packageName: 'org.example.maps' },
  { label: 'Messages', packageName: 'org.example.messages' },
  { label: 'Music', packageName: 'org.example.music' },
  { label: 'Taxi', packageName: 'org.example.taxi' },
];

/** What the application handed over last, for a look from outside. */
const NOTHING_RECEIVED = {
  routingRules: null as string | null,
  failoverPool: [] as string[],
  presencePulse: null as unknown,
  flags: {} as Record<string, boolean>,
};

let settings = DEFAULTS;
let kept: Kept | null = null;
let received = { ...NOTHING_RECEIVED };
/** Requests are numbered, since a stop takes down only what was up or on its way when it was asked for. */
let lastRequest = 0;
let startedBy = 0;
/** The system is about to bring a lost tunnel back. */
let restoration: ReturnType<typeof setTimeout> | undefined;
const deadHosts = new Set<string>();
const pings = new Map<string, number>();

function state(): Kept {
  if (!kept) {
    const text = settings.load();
    kept = { ...NEW_DEVICE, ...(text ? (JSON.parse(text) as Partial<Kept>) : {}) };
  }
  return kept;
}

function keep(change: Partial<Kept>): void {
  kept = { ...state(), ...change };
  settings.save(JSON.stringify(kept));
}

function emit(event: VPNStatusEvent): void {
  world.nativeEvents.emit({ name: VPN_STATUS_EVENT, payload: event });
}

const wait = async (ms: number) => {
  if (ms > 0) await new Promise<void>((resolve) => deviceTimeout(resolve, ms));
};
const seconds = () => Math.floor(Date.now() / 1000);

/** The same host always has the same ping, between 18 and 180 ms. */
function pingOf(host: string): number {
  const fixed = pings.get(host);
  if (fixed !== undefined) return fixed;
  let hash = 7;
  for (const char of host) hash = (hash * 31 + char.charCodeAt(0)) % 9973;
  return 18 + (hash % 163);
}

function hostOf(uri: string): string {
  return uri.match(/@(\[[^\]]+\]|[^:/?#]+)/)?.[1] ?? uri;
}

function start(uri: string, request = lastRequest): void {
  clearTimeout(restoration);
  startedBy = request;
  keep({ uri, startedAt: seconds() });
  emit({ isConnected: true, sessionStartedAt: state().startedAt });
}

function stop(event: VPNStatusEvent): void {
  clearTimeout(restoration);
  keep({ uri: null, startedAt: 0 });
  emit({ ...event, isConnected: false });
}

interface Operations extends Omit<Required<VPNModule>, 'connect' | 'disconnect'> {
  connect(uri: string, engineId: string | undefined, request: number): Promise<unknown>;
  disconnect(request: number): Promise<unknown>;
}

const { api, controls } = controlled<Operations>({
  async connect(uri, _engineId, request) {
    await wait(settings.latencyMs);
    if (request !== lastRequest) return false;
    if (!state().permission) throw refusal('VPN_PERMISSION_REQUIRED');
    if (world.network.get().type === 'none') throw refusal('CONNECTION_TIMEOUT');
    if (deadHosts.has(hostOf(uri))) throw refusal('CONTROL_TRAFFIC_FAILED');
    start(uri);
    return true;
  },
  async disconnect(request) {
    await wait(settings.latencyMs / 4);
    clearTimeout(restoration);
    if (state().uri && startedBy < request) stop({ disconnectCause: 'user' });
    return true;
  },
  async getStatus() {
    const { uri, startedAt } = state();
    const age = uri ? Math.max(0, Date.now() / 1000 - startedAt) : 0;
    return {
      isConnected: uri !== null,
      sessionStartedAt: startedAt,
      activeVlessUri: uri ?? '',
      bytesReceived: Math.round(age * 183_500),
      bytesSent: Math.round(age * 21_300),
      hasUnderlyingInternet: world.network.get().isConnected !== false,
    };
  },
  hasVpnPermission: async () => state().permission,
  async prepareVpnPermission() {
    if (state().permission) return true;
    const granted = await settings.askPermission();
    if (granted) keep({ permission: true });
    return granted;
  },
  hasVpnDataConsent: async () => state().dataConsent,
  async acceptVpnDataConsent() {
    keep({ dataConsent: true });
    return true;
  },
  setRejectQuicUdp443: (on) => flag('rejectQuicUdp443', on),
  setDisableIpv6Tun: (on) => flag('disableIpv6Tun', on),
  setForceFullTunnel: (on) => flag('forceFullTunnel', on),
  setLocalNetworkAccess: (on) => flag('localNetworkAccess', on),
  setAutoFailover: (on) => flag('autoFailover', on),
  async saveLteConfigs(uris) {
    received.failoverPool = uris;
  },
  async saveRoutingRulesJSON(json) {
    received.routingRules = json;
  },
  async measureTcpPing(host, _port, timeoutMs) {
    const ping = pingOf(host);
    const lost = deadHosts.has(host) || world.network.get().type === 'none' || ping > timeoutMs;
    if (settings.latencyMs > 0) await wait(lost ? Math.min(timeoutMs, 900) : ping);
    if (lost) throw new Error('timeout');
    return ping;
  },
  async switchServer(uri) {
    if (!state().uri || deadHosts.has(hostOf(uri))) return false;
    keep({ uri });
    emit({
      isConnected: true,
      sessionStartedAt: state().startedAt,
      serverSwitched: true,
      newVlessUri: uri,
    });
    return true;
  },
  async setPresencePulse(config) {
    received.presencePulse = config;
  },
  getInstalledApps: async () => APPS,
  getSplitTunnelApps: async () => state().splitTunnelApps,
  async setSplitTunnelApps(packageNames) {
    keep({ splitTunnelApps: packageNames });
  },
  isIgnoringBatteryOptimizations: async () => state().batteryExempt,
  async requestIgnoreBatteryOptimizations() {
    keep({ batteryExempt: true });
  },
  async generateSecureNonce() {
    const bytes = globalThis.crypto.getRandomValues(new Uint8Array(32));
    return [...bytes].map((byte) => byte.toString(16).padStart(2, '0')).join('');
  },
  getDeviceModel: async () => 'Corvath One',
  getDiagnosticLogs: async () => ({ native: 'simulated tunnel ready', xrayError: '' }),
  async prefetchRuleSets() {},
  googlePlayDistribution: false,
});

const module: VPNModule = {
  ...api,
  // Gets its number before the controls hold it up: a stop meanwhile then still calls it off.
  connect: (uri, engineId) => api.connect(uri, engineId, ++lastRequest),
  disconnect: () => api.disconnect(++lastRequest),
};

async function flag(name: string, on: boolean): Promise<void> {
  received.flags[name] = on;
}

function refusal(code: string): Error {
  return Object.assign(new Error(code), { code, userInfo: { reason: code } });
}

/** A device's tunnel without a tunnel: it keeps the native contract and can be disturbed from outside. */
export const simulatedVpn = {
  module,
  controls,
  configure(change: Partial<Settings>): void {
    settings = { ...settings, ...change };
    kept = null;
  },
  received: () => received,
  connectedUri: () => state().uri,
  /** The tunnel, or the connect on its way, breaks for a reason: "serverFailure", "system", "unknown" … */
  drop(disconnectCause = 'unknown'): void {
    lastRequest++;
    stop({ disconnectCause });
  },
  /** The tunnel's process dies, and nobody is left to tell of it. */
  dieSilently(): void {
    clearTimeout(restoration);
    keep({ uri: null, startedAt: 0 });
  },
  /** The system loses the tunnel and brings it back by itself. */
  dropAndRestore(afterMs = 3000): void {
    const { uri } = state();
    if (!uri) return;
    stop({ disconnectCause: 'system', reconnectManagedBySystem: true });
    restoration = deviceTimeout(() => start(uri, startedBy), afterMs);
  },
  /** Somebody else starts the tunnel: the system's settings, a widget. */
  startFromOutside(uri: string): void {
    keep({ permission: true });
    start(uri);
  },
  /** The next connect is refused with this code. */
  refuseNext(code: string): void {
    controls.failNext('connect', refusal(code));
  },
  /** The server stops answering: pings fail and no tunnel starts there. */
  setHostDead(host: string, dead = true): void {
    if (dead) deadHosts.add(host);
    else deadHosts.delete(host);
  },
  setPing(host: string, ms: number): void {
    pings.set(host, ms);
  },
  grant(change: { permission?: boolean; dataConsent?: boolean }): void {
    keep(change);
  },
  reset(): void {
    settings = DEFAULTS;
    kept = null;
    received = { ...NOTHING_RECEIVED, failoverPool: [], flags: {} };
    lastRequest++;
    clearTimeout(restoration);
    deadHosts.clear();
    pings.clear();
    controls.reset();
  },
};
