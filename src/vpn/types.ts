import type { Location } from '@/core/records';

export type VPNState = 'idle' | 'loading_config' | 'connecting' | 'connected' | 'disconnecting' | 'error';

export type VPNErrorCode =
  | 'VPN_PERMISSION_DENIED'
  | 'CONNECTION_FAILED'
  | 'CONNECTION_TIMEOUT'
  | 'CONTROL_TRAFFIC_FAILED'
  | 'ACCESS_NOT_ACTIVE'
  | 'CONFIG_TIMEOUT'
  | 'CONFIG_FETCH_FAILED'
  | 'DEVICE_LIMIT'
  | 'CANCELLED'
  | 'NATIVE_TUNNEL_UNSTABLE'
  | 'DISCONNECTION_FAILED'
  | 'UNSUPPORTED_PROTOCOL';

/** Raised by the steps of a connection and kept in the context; the message is ready to be shown. */
export class VPNError extends Error {
  override readonly name = 'VPNError';

  constructor(
    readonly code: VPNErrorCode,
    message: string,
    readonly retryable = true,
  ) {
    super(message);
  }
}

interface VPNStats {
  bytesReceived: number;
  bytesSent: number;
}

export interface TunnelReading extends VPNStats {
  isConnected: boolean;
}

export interface VPNContext {
  /** The location in use, or the last one used. */
  location: Location | null;
  /** The server URI in use. */
  vlessConfig: string | null;
  engineId: string | null;
  connectedAt: Date | null;
  /** Whole seconds since `connectedAt`. */
  connectionTime: number;
  stats: VPNStats;
  error: VPNError | null;
  /** Failed connect attempts. */
  attempts: number;
}

export interface VPNSnapshot {
  state: VPNState;
  context: Readonly<VPNContext>;
  updatedAt: Date;
  /** When a pending reconnect will run, in milliseconds since the epoch. */
  reconnectScheduledAt: number | null;
  /** A connect was asked for, and the machine still works out where to. */
  isStarting: boolean;
  /** False from the start until the native side has said whether a tunnel runs. */
  isTunnelKnown: boolean;
  /** The system is bringing back a tunnel that it has lost. */
  isLeftToSystem: boolean;
}

/** Why the native side says that the tunnel stopped. */
export type DisconnectCause =
  | 'user'
  | 'serverFailure'
  | 'system'
  | 'configChanged'
  | 'unknown'
  | 'controlTrafficFailed'
  | 'accessNotActive';

export interface RetryConfig {
  maxAttempts: number;
  initialDelayMs: number;
  backoffFactor: number;
  maxDelayMs: number;
}

export interface VPNTimeouts {
  configFetchMs: number;
  connectMs: number;
  disconnectMs: number;
}

/** Finds the server URI for a location; null when there is none or the signal fired. */
export interface ConfigFetcher {
  fetch(location: Location | null, signal: AbortSignal): Promise<string | null>;
}

/** Starts, stops and reads the tunnel. */
export interface VPNConnector {
  /** True when the tunnel is up. Stops the attempt when the signal fires. */
  connect(uri: string, engineId: string, signal: AbortSignal): Promise<boolean>;
  /** False when that failed. Never raises. */
  disconnect(): Promise<boolean>;
  getStats(): Promise<TunnelReading | null>;
}

/** The text that says why a gate has refused a connect. */
export type ConnectRefusal = 'vpnErrors.accessNotActive' | 'deviceLimit.title';
