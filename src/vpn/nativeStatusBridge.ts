import { afterInteractions } from '@/tools/afterInteractions';
import { subscribeVpnStatus } from '@/platform/vpnModule';
import { isVPNModuleAvailable } from './nativeBridge';
import { vpnMachine } from './vpnMachine';

const FIRST_SYNC_DELAY_MS = 2800;

/** Lets the state machine follow the native tunnel; the result ends that. */
export function registerVpnNativeStatusBridge(): () => void {
  if (!isVPNModuleAvailable()) return () => undefined;
  const unsubscribe = subscribeVpnStatus(({ isConnected, ...details }) =>
    vpnMachine.notifyNativeVpnStatus(Boolean(isConnected), details),
  );
  const start = afterInteractions(() => void vpnMachine.syncWithNativeTunnelState(), FIRST_SYNC_DELAY_MS);
  return () => {
    start.cancel();
    unsubscribe();
  };
}
