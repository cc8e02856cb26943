/*
 * Turns changes of the application state and of the VPN machine into analytics events. Each
 * installer remembers the previous state and compares it with the new one, so an event marks a
 * transition, and further snapshots of the same state add nothing. Lifecycle events are flushed at
 * once, while connection events are recorded without anyone waiting for them. The function an
 * installer returns ends its subscription.
 */
import { isFirstTime } from '@/core/flags';
import { APP_STORAGE_KEYS } from '@/core/storageKeys';
import { describeNode } from '@/servers/describeNode';
import { getNetworkType, startNetworkTypeTracking } from '@/core/networkType';
import { appState } from '@/platform/appState';
import type { VPNSnapshot, VPNState } from '@/vpn/types';
import { vpnMachine } from '@/vpn/vpnMachine';
import { analyticsService } from './analyticsService';
import type { AnalyticsEventMeta, EventPayload } from './eventRecord';

const FIRST_CONNECT_KEY = APP_STORAGE_KEYS.analyticsFirstConnectSent;

/** Records the application's way to the background and back, until the result is called. */
export function installAnalyticsLifecycle(): () => void {
  void analyticsService.init();
  let previous = appState.current();
  return appState.subscribe((state) => {
    const from = previous;
    previous = state;
    if (state === 'active' && from !== 'active') {
      // noteForeground runs before the event is recorded, so app_foregrounded already carries the
      // new session id.
      void recordAndFlush('app_foregrounded', { session_rotated: analyticsService.noteForeground() });
    } else if (state !== 'active' && from === 'active') {
      void recordAndFlush('app_backgrounded');
      analyticsService.noteBackground();
    }
  });
}

/** Delivers the queue with the new event in it: there may be no other chance for a while. */
async function recordAndFlush(name: string, properties?: EventPayload): Promise<void> {
  // The order matters: a flush sends what the queue holds, and track resolves only when the event
  // is in it or lost.
  await analyticsService.track(name, properties);
  await analyticsService.flush();
}

/** Records the attempts, successes, failures and ends of the connection, until the result is called. */
export function installVpnAnalytics(): () => void {
  const stopTracking = startNetworkTypeTracking();
  let previous = vpnMachine.getSnapshot();
  let attemptedAt = 0;
  // When installed during a connection, this records no connect, but the later disconnect can
  // still tell its duration.
  let connectedAt = previous.context.connectedAt?.getTime() ?? 0;

  // Undefined until an attempt has been seen, so that no duration is counted from time zero.
  const sinceAttempt = () => (attemptedAt ? Date.now() - attemptedAt : undefined);

  const unsubscribe = vpnMachine.subscribe((snapshot) => {
    const { state, context } = snapshot;
    const before = previous;
    previous = snapshot;

    // loading_config followed by connecting is one attempt, timed from the first of the two.
    if (isStarting(state) && !isStarting(before.state)) {
      attemptedAt = Date.now();
      analyticsService.trackNow('vpn_connect_attempt', locationPayload(snapshot), { status: 'started' });
    }
    if (state === 'connected' && before.state !== 'connected') {
      connectedAt = context.connectedAt?.getTime() ?? Date.now();
      recordConnect(locationPayload(snapshot), { status: 'success', durationMs: sinceAttempt() });
    }
    if (state === 'error' && before.state !== 'error') {
      const { error, attempts } = context;
      analyticsService.trackNow(
        'vpn_connect_failed',
        {
          ...locationPayload(snapshot),
          error_message: error?.message,
          retryable: error?.retryable,
          attempts,
        },
        {
          status: 'failed',
          errorCode: error?.code || 'VPN_ERROR',
          severity: 'error',
          durationMs: sinceAttempt(),
        },
      );
    }
    // Place and traffic come from the previous snapshot, the last one of the connection that
    // ended, since the new one may hold other values. A step from connected straight to connecting
    // records the attempt first and then this disconnect.
    if (before.state === 'connected' && state !== 'connected') {
      const { bytesReceived, bytesSent } = before.context.stats;
      analyticsService.trackNow(
        'disconnect',
        {
          ...locationPayload(before),
          next_state: state,
          bytes_received: bytesReceived,
          bytes_sent: bytesSent,
        },
        { status: 'success', durationMs: connectedAt ? Date.now() - connectedAt : undefined },
      );
      connectedAt = 0;
    }
  });

  return () => {
    unsubscribe();
    stopTracking();
  };
}

function isStarting(state: VPNState): boolean {
  return state === 'loading_config' || state === 'connecting';
}

function recordConnect(properties: EventPayload, meta: AnalyticsEventMeta): void {
  analyticsService.trackNow('connect', properties, meta);
  // first_connect comes later than connect but with the same payload and duration, as both were
  // worked out before the wait.
  void isFirstTime(FIRST_CONNECT_KEY).then((isFirst) => {
    if (isFirst) analyticsService.trackNow('first_connect', properties, meta);
  });
}

/**
 * Unknown parts are left out instead of being sent empty. Of the config only the node, transport
 * and security are used; the config itself doesn't go into the payload.
 */
export function locationPayload({ context }: VPNSnapshot): EventPayload {
  const { location, vlessConfig, engineId } = context;
  const { nodeId, transport, security } = describeNode(vlessConfig);
  return {
    ...(location && {
      location_id: location.id,
      location_name: location.name,
      location_country: location.country,
      location_ping: location.ping,
    }),
    ...(nodeId && { node_id: nodeId }),
    ...(transport && { transport }),
    ...(security && { transport_security: security }),
    network_type: getNetworkType(),
    ...(engineId && { engine_id: engineId }),
  };
}
