import { NativeModules } from 'react-native';
import { nativeEvents } from '../nativeEvents';
import { VPN_STATUS_EVENT, type VPNModule, type VPNStatusEvent } from './types';

export type { NativeTunnelStatus, PresencePulseConfig, VPNModule, VPNStatusEvent } from './types';

/** Absent in a build without the native module: nothing then pretends to connect. */
export const VPNNativeModule: VPNModule | undefined = NativeModules.VPNModule ?? undefined;

export function subscribeVpnStatus(listener: (event: VPNStatusEvent) => void): () => void {
  return nativeEvents.subscribe(VPN_STATUS_EVENT, listener);
}
