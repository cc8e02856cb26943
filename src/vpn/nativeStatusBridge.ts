import { afterInteractions } from '@/tools/afterInteractions';
import { endOverdueWaits } from '@/tools/withTimeout';
import { appState } from '@/platform/appState';
import { networkState } from '@/platform/network';
import { subscribeVpnStatus } from '@/platform/vpnModule';
import { isVPNModuleAvailable } from './nativeBridge';
import { vpnMachine } from './vpnMachine';

/** Once more when the start is over: the native side may have been too busy to answer. */
const SECOND_SYNC_DELAY_MS = 2800;
const ASK_AGAIN_EVERY_MS = 5000;

/** Lets the state machine follow the native tunnel; the result ends that. */
export function registerVpnNativeStatusBridge(): () => void {
  if (!isVPNModuleAvailable()) return () => undefined;
  const unsubscribe = subscribeVpnStatus(({ isConnected, ...details }) => {
    endWaitsOutOfSight();
    vpnMachine.notifyNativeVpnStatus(Boolean(isConnected), details);
  });
  const unsubscribeNetwork = networkState.subscribe(endWaitsOutOfSight);
  const sync = () => void vpnMachine.syncWithNativeTunnelState().catch(() => undefined);
  sync();
  const again = afterInteractions(sync, SECOND_SYNC_DELAY_MS);
  const untilAnswered = setInterval(() => {
    if (vpnMachine.getSnapshot().isTunnelKnown) clearInterval(untilAnswered);
    else sync();
  }, ASK_AGAIN_EVERY_MS);
  return () => {
    again.cancel();
    clearInterval(untilAnswered);
    unsubscribe();
    unsubscribeNetwork();
  };
}

/**
 * While the application isn't in front, no timer ends the wait for a native call that never returns: the tunnel would
 * stay down until the user's return.
 */
function endWaitsOutOfSight(): void {
  if (appState.current() !== 'active') endOverdueWaits();
}
