/**
 * The application's own native module that runs the tunnel. A method marked optional may be missing on a
 * device; every call may reject.
 */
export interface VPNModule {
  /** Truthy when the tunnel is up. A refusal carries `code` and `userInfo.reason`. */
  connect(uri: string, engineId?: string): Promise<unknown>;
  /** Truthy when the tunnel is down. */
  disconnect(): Promise<unknown>;
  getStatus(): Promise<NativeTunnelStatus>;
  hasVpnPermission?(): Promise<boolean>;
  /** Shows the system's dialog where needed. */
  prepareVpnPermission?(): Promise<boolean | null>;
  hasVpnDataConsent?(): Promise<boolean>;
  acceptVpnDataConsent?(): Promise<boolean>;
  setRejectQuicUdp443?(on: boolean): Promise<void> | void;
  setDisableIpv6Tun?(on: boolean): Promise<void> | void;
  setForceFullTunnel?(on: boolean): Promise<void> | void;
  setLocalNetworkAccess?(on: boolean): Promise<void> | void;
  setAutoFailover?(on: boolean): Promise<void> | void;
  saveLteConfigs?(uris: string[]): Promise<void> | void;
  saveRoutingRulesJSON?(json: string): Promise<void> | void;
  /** Milliseconds; rejects or gives null on failure. */
  measureTcpPing?(host: string, port: number, timeoutMs: number): Promise<number | null>;
  /** Truthy when the running tunnel moved to the server. */
  switchServer?(uri: string): Promise<unknown>;
  setPresencePulse?(config: PresencePulseConfig | null): Promise<void> | void;
  getInstalledApps?(): Promise<{ label: string; packageName: string }[]>;
  getSplitTunnelApps?(): Promise<string[]>;
  /** Rejects with a message that is shown. */
  setSplitTunnelApps?(packageNames: string[]): Promise<void>;
  isIgnoringBatteryOptimizations?(): Promise<boolean>;
  requestIgnoreBatteryOptimizations?(): Promise<void> | void;
  /** 64 lower-case hexadecimal digits. */
  generateSecureNonce?(): Promise<string>;
  getDeviceModel?(): Promise<string>;
  getDiagnosticLogs?(maxBytes: number): Promise<{ native?: string; xrayError?: string }>;
  prefetchRuleSets?(): Promise<void> | void;
  /** True in builds distributed through the Play store. */
  googlePlayDistribution?: boolean;
}

export interface PresencePulseConfig {
  token: string;
  apiBaseUrl: string;
  intervalSeconds: number;
}

export interface NativeTunnelStatus {
  isConnected: boolean;
  /** Seconds since the epoch; 0 or missing when not known. */
  sessionStartedAt?: number;
  activeVlessUri?: string;
  bytesReceived?: number;
  bytesSent?: number;
  /** False when the device has no internet under the tunnel. */
  hasUnderlyingInternet?: boolean;
}

/** What "VPNStatusChanged" carries; each field may be missing. */
export interface VPNStatusEvent {
  isConnected?: boolean;
  disconnectCause?: string;
  /** Seconds since the epoch. */
  sessionStartedAt?: number;
  /** The native side will reconnect by itself. */
  reconnectManagedBySystem?: boolean;
  /** The tunnel moved to another server by itself. */
  serverSwitched?: boolean;
  newVlessUri?: string;
}

export const VPN_STATUS_EVENT = 'VPNStatusChanged';
