import { afterInteractions } from '@/tools/afterInteractions';
import { subscribeVpnStatus } from '@/platform/vpnModule';
import { isVPNModuleAvailable } from './nativeBridge';
import { vpnMachine } from './vpnMachine';

/** Once more when the start is over: the native side may have been too busy to answer. */
const SECOND_SYNC_DELAY_MS = 2800;

/** Lets the state machine follow the native tunnel; the result ends that. */
export function registerVpnNativeStatusBridge(): () => void {
  if (!isVPNModuleAvailable()) return () => undefined;
  const unsubscribe = subscribeVpnStatus(({ isConnected, ...details }) =>
    vpnMachine.notifyNativeVpnStatus(Boolean(isConnected), details),
  );
  const sync = () => void vpnMachine.syncWithNativeTunnelState().catch(() => undefined);
  sync();
  const again = afterInteractions(sync, SECOND_SYNC_DELAY_MS);
  return () => {
    again.cancel();
    unsubscribe();
  };
}
