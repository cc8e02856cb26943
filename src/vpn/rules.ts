import type { RetryConfig, VPNContext, VPNSnapshot, VPNState, VPNTimeouts } from './types';

/**
 * The moves a connection may make. A tunnel that drops passes through "idle" before it shows an error,
 * and a connect that is cancelled while the tunnel starts passes through "disconnecting".
 */
export const VALID_TRANSITIONS: Readonly<Record<VPNState, readonly VPNState[]>> = {
  idle: ['loading_config', 'connected', 'error'],
  loading_config: ['connecting', 'idle', 'error'],
  connecting: ['connected', 'disconnecting', 'error'],
  connected: ['disconnecting', 'idle'],
  // A stop that failed leaves the tunnel up.
  disconnecting: ['idle', 'connected', 'error'],
  error: ['idle', 'loading_config', 'connected'],
};

/** Connected, or on the way there: also while the machine or the system is about to reconnect. */
export function isUnderWay(snapshot: VPNSnapshot): boolean {
  const { state, isStarting, reconnectScheduledAt, isLeftToSystem } = snapshot;
  const isUp = ['connected', 'connecting', 'loading_config'].includes(state);
  return isUp || isStarting || reconnectScheduledAt !== null || isLeftToSystem;
}

export const NO_STATS = { bytesReceived: 0, bytesSent: 0 } as const;

export const INITIAL_CONTEXT: VPNContext = {
  location: null,
  vlessConfig: null,
  engineId: null,
  connectedAt: null,
  connectionTime: 0,
  stats: NO_STATS,
  error: null,
  attempts: 0,
};

export const DEFAULT_RETRY_CONFIG: RetryConfig = {
  maxAttempts: 3,
  initialDelayMs: 2000,
  backoffFactor: 2,
  maxDelayMs: 12_000,
};

export function retryDelayMs(config: RetryConfig, attempt: number): number {
  return Math.min(config.initialDelayMs * config.backoffFactor ** (attempt - 1), config.maxDelayMs);
}

export const DEFAULT_TIMEOUTS: VPNTimeouts = {
  configFetchMs: 22_000,
  connectMs: 52_000,
  disconnectMs: 12_000,
};

/** How long Android's native connect may take before it gives up by itself. */
export const ANDROID_NATIVE_CONNECT_HARD_TIMEOUT_MS = 90_000;

export function timeoutsForPlatform(platform: string): VPNTimeouts {
  if (platform !== 'android') return DEFAULT_TIMEOUTS;
  return { ...DEFAULT_TIMEOUTS, connectMs: ANDROID_NATIVE_CONNECT_HARD_TIMEOUT_MS + 10_000 };
}

/** For so long after the application stopped the tunnel, a native stop is taken as the answer to that. */
export const OWN_DISCONNECT_ECHO_MS = 8000;
