/*
 * Turns one request for a tunnel into a row of native calls: the settings are handed over one by
 * one, then the native connect is called and its refusal translated. False covers an abort, an
 * absent module and a refusal that mapNativeConnectRejection doesn't know;
 * resolveConnectFailureMessage has the wording for a failure without a reason. The abort signal is
 * watched twice, by a listener that answers at once and by checks between the preparations.
 */
import { VPN_ROUTE_DIAGNOSTICS } from '@/servers/protocols';
import { autoFailover, localNetworkAccess } from '@/core/storedChoices';
import { readVpnAccessRecord, tellNativeSide } from '@/core/subscription';
import { i18n } from '@/i18n/i18n';
import type { VPNModule } from '@/platform/vpnModule';
import { syncRoutingRulesToNative } from '@/routing/overlay';
import { quietly } from '@/tools/quietly';
import { accessNotActiveError, vpnError } from './errors';
import { isVpnPermissionMissing, readTunnelStatus, VPNNativeModule } from './nativeBridge';
import { refreshPresencePulse } from './presencePulse';
import type { VPNConnector, VPNError, TunnelReading } from './types';

/** Prepares the native module and starts, stops and reads its tunnel. */
export class DefaultVPNConnector implements VPNConnector {
  async connect(uri: string, engineId: string, signal: AbortSignal): Promise<boolean> {
    const native = VPNNativeModule;
    if (!native) return false;
    return new Promise((resolve, reject) => {
      // Answers false without waiting for the native disconnect. A promise settles once, so
      // whatever start brings later changes nothing for the caller.
      const stop = () => {
        void quietly(() => native.disconnect());
        resolve(false);
      };
      if (signal.aborted) return stop();
      signal.addEventListener('abort', stop, { once: true });
      // The listener goes once start has settled; otherwise a later abort of the same signal would
      // take down a tunnel that is already up.
      start(native, uri, engineId, signal)
        .then(resolve, reject)
        .finally(() => signal.removeEventListener('abort', stop));
    });
  }

  /**
   * Without a native module there is no tunnel to stop, which counts as done. A rejected call
   * gives false instead of an error.
   */
  async disconnect(): Promise<boolean> {
    if (!VPNNativeModule) return true;
    try {
      return Boolean(await VPNNativeModule.disconnect());
    } catch {
      return false;
    }
  }

  async getStats(): Promise<TunnelReading | null> {
    const status = await readTunnelStatus();
    if (!status) return null;
    const { isConnected, bytesReceived = 0, bytesSent = 0 } = status;
    return { isConnected, bytesReceived, bytesSent };
  }
}

async function start(
  native: VPNModule,
  uri: string,
  engineId: string,
  signal: AbortSignal,
): Promise<boolean> {
  // The signal is looked at after each step, the last included. Nothing is awaited between that
  // look and native.connect, so an abort during the preparations can't be missed.
  for (const prepare of preparations(native)) {
    await quietly(prepare);
    if (signal.aborted) return false;
  }
  void quietly(() => refreshPresencePulse({ force: true }));
  try {
    return Boolean(await native.connect(uri, engineId));
  } catch (refusal) {
    const error = mapNativeConnectRejection(refusal);
    if (error) throw error;
    return false;
  }
}

/** What the native side has to know before the tunnel starts; none of it decides whether it may start. */
function preparations(native: VPNModule): (() => unknown)[] {
  // A setter that the native module lacks is skipped. The stored choices are read when their turn
  // comes, not when the list is built.
  return [
    syncRoutingRulesToNative,
    () => native.setRejectQuicUdp443?.(VPN_ROUTE_DIAGNOSTICS.rejectQuicUdp443),
    () => native.setDisableIpv6Tun?.(VPN_ROUTE_DIAGNOSTICS.disableIpv6Tun),
    () => native.setForceFullTunnel?.(VPN_ROUTE_DIAGNOSTICS.forceFullTunnel),
    async () => native.setLocalNetworkAccess?.(await localNetworkAccess.readOrDefault()),
    async () => native.setAutoFailover?.(await autoFailover.readOrDefault()),
    async () => tellNativeSide(await readVpnAccessRecord()),
  ];
}

/** The native module's refusals that have a text of their own; null for any other. */
export function mapNativeConnectRejection(refusal: unknown): VPNError | null {
  const { code, userInfo } = (refusal ?? {}) as { code?: unknown; userInfo?: { reason?: unknown } | null };
  const reason = userInfo?.reason;
  // The order matters: CONNECTION_TIMEOUT with the reason access_not_active stays a timeout, while
  // the same reason without any code becomes ACCESS_NOT_ACTIVE.
  if (code === 'VPN_PERMISSION_DENIED') return vpnError(code, 'permissionDenied', { retryable: false });
  if (code === 'VPN_PERMISSION_REQUIRED') return vpnError('CONNECTION_FAILED', 'connectFailedAndroid');
  if (code === 'CONNECTION_TIMEOUT') return vpnError(code, 'serverFailure');
  if (
    code === 'CONTROL_TRAFFIC_FAILED' ||
    code === 'control_traffic_failed' ||
    reason === 'control_traffic_failed'
  ) {
    return vpnError('CONTROL_TRAFFIC_FAILED', 'controlTrafficFailed');
  }
  if (code === 'ACCESS_NOT_ACTIVE' || code === 'access_not_active' || reason === 'access_not_active') {
    return accessNotActiveError();
  }
  return null;
}

/** What to tell the user when the tunnel didn't start and the native side gave no reason. */
export async function resolveConnectFailureMessage(): Promise<string> {
  const isMissing = await isVpnPermissionMissing();
  return i18n.t(isMissing ? 'vpnErrors.connectFailedAndroid' : 'vpnErrors.serverFailure');
}
