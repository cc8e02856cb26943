import { pause } from '@/platform/appState/inTime';
import { withTimeout } from '@/tools/withTimeout';
import { normalizeVpnError, vpnError } from './errors';
import { readTunnelStatus } from './nativeBridge';
import type { VPNConnector, VPNError } from './types';

const ASK_AGAIN_AFTER_MS = 500;

interface StopOutcome {
  /** The native side has taken the stop. */
  isTaken: boolean;
  isUp: boolean;
  error: VPNError | null;
}

/** A stop that was answered may have failed all the same, so the tunnel is asked whether it still runs. */
export async function stopTunnel(
  connector: VPNConnector,
  limitMs: number,
  wasUp: () => boolean,
): Promise<StopOutcome> {
  const failure = () => vpnError('DISCONNECTION_FAILED', 'disconnectionTimeout');
  try {
    const isTaken = await withTimeout<boolean>(connector.disconnect(), limitMs, failure);
    let status = await readTunnelStatus();
    for (let more = 2; !isTaken && !status && more > 0; more--) {
      await pause(ASK_AGAIN_AFTER_MS);
      status = await readTunnelStatus();
    }
    const isUp = status?.isConnected === true;
    return { isTaken, isUp, error: isUp ? failure() : null };
  } catch (raised) {
    const status = await readTunnelStatus();
    // When the status can't be read either, the tunnel counts as up if it was up before.
    const isUp = status ? status.isConnected : wasUp();
    return { isTaken: false, isUp, error: normalizeVpnError(raised, 'DISCONNECTION_FAILED') };
  }
}
