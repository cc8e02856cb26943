import { useSyncExternalStore } from 'react';
import type { Location } from '@/core/records';
import { createStore, useStore } from '@/tools/store';
import { formatConnectionTime } from './sessionClock';
import type { VPNError, VPNSnapshot, VPNState } from './types';
import { vpnMachine } from './vpnMachine';

/** The connection as screens show it. */
export interface VpnViewState {
  state: VPNState;
  /** False while nobody knows yet whether a tunnel runs: neither may be claimed. */
  isKnown: boolean;
  isIdle: boolean;
  isLoadingConfig: boolean;
  isConnecting: boolean;
  /** On the way to a connection. */
  isBusy: boolean;
  isConnected: boolean;
  isDisconnecting: boolean;
  hasError: boolean;
  location: Location | null;
  error: VPNError | null;
  attempts: number;
  /** The user may be offered another try. */
  canRetry: boolean;
  /** Null means the best location. */
  connect: (location: Location | null) => Promise<boolean>;
  disconnect: () => Promise<void>;
  retry: () => Promise<void>;
  reset: () => void;
}

export interface VpnViewStateWithTraffic extends VpnViewState {
  /** Whole seconds. */
  connectionTime: number;
  connectionTimeFormatted: string;
  bytesReceived: number;
  bytesSent: number;
}

/** Redraws its screen every second while connected; a screen without clock and counters takes `useVpnSession`. */
export function useVpn(): VpnViewStateWithTraffic {
  return useStore(withTraffic);
}

/** Redraws its screen only when the state, the location, the error or the attempts change. */
export function useVpnSession(): VpnViewState {
  return useStore(session);
}

/** Whether the machine will try again by itself. */
export function useReconnectScheduled(): boolean {
  return useSyncExternalStore(followMachine, isReconnectScheduled, isReconnectScheduled);
}

const followMachine = (changed: () => void) => vpnMachine.subscribe(changed);
const isReconnectScheduled = () => vpnMachine.getSnapshot().reconnectScheduledAt !== null;

const actions = {
  connect: (location: Location | null) => vpnMachine.connect(location),
  disconnect: () => vpnMachine.disconnect(),
  retry: () => vpnMachine.retry(),
  reset: () => vpnMachine.reset(),
};

const session = createStore(sessionView(vpnMachine.getSnapshot()));
const withTraffic = createStore(trafficView(vpnMachine.getSnapshot()));

vpnMachine.subscribe((snapshot) => {
  session.set((held) => {
    const next = sessionView(snapshot);
    return isSameSession(held, next) ? held : next;
  });
  withTraffic.set((held) => {
    const next = trafficView(snapshot);
    return isSameRecord(held, next) ? held : next;
  });
});

function sessionView({ state, context, isStarting, isTunnelKnown }: VPNSnapshot): VpnViewState {
  const { location, error, attempts } = context;
  const hasError = state === 'error';
  return {
    state,
    isKnown: isTunnelKnown,
    isIdle: state === 'idle',
    isLoadingConfig: state === 'loading_config',
    isConnecting: state === 'connecting',
    isBusy: isStarting || state === 'loading_config' || state === 'connecting',
    isConnected: state === 'connected',
    isDisconnecting: state === 'disconnecting',
    hasError,
    location,
    error,
    attempts,
    canRetry:
      hasError && error?.retryable === true && attempts < vpnMachine.getRetryConfigSnapshot().maxAttempts,
    ...actions,
  };
}

function trafficView(snapshot: VPNSnapshot): VpnViewStateWithTraffic {
  const { connectionTime, stats } = snapshot.context;
  return {
    ...sessionView(snapshot),
    connectionTime,
    connectionTimeFormatted: formatConnectionTime(connectionTime),
    bytesReceived: stats.bytesReceived,
    bytesSent: stats.bytesSent,
  };
}

function isSameSession(a: VpnViewState, b: VpnViewState): boolean {
  return (
    isSameBy(a, b, ['state', 'isKnown', 'isBusy', 'attempts']) &&
    isSameBy(a.error, b.error, ['code', 'message', 'retryable']) &&
    isSameBy(a.location, b.location, ['id', 'ping', 'name'])
  );
}

function isSameBy<T extends object>(a: T | null, b: T | null, keys: readonly (keyof T)[]): boolean {
  return a === b || (a !== null && b !== null && keys.every((key) => a[key] === b[key]));
}

function isSameRecord<T extends object>(a: T, b: T): boolean {
  return isSameBy(a, b, Object.keys(b) as (keyof T)[]);
}
