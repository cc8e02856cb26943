/*
 * Gives the browser build a simulated VPN module in place of a native one. Loading it configures
 * the simulation with storage, a delay and a permission dialog, and status events reach listeners
 * through the shared event source.
 */
import { showAlert } from '../alerts';
import { nativeEvents } from '../nativeEvents';
import { simulatedVpn } from '../simulated/vpn';
import { clientName } from '../web/client';
import { VPN_STATUS_EVENT, type VPNModule, type VPNStatusEvent } from './types';

export type { NativeTunnelStatus, PresencePulseConfig, VPNModule, VPNStatusEvent } from './types';

/**
 * Each simulated device keeps its own tunnel state: "?device=tablet" gives "corvath-tablet:vpn",
 * and no parameter gives "corvath-phone:vpn".
 */
const KEPT = `corvath-${clientName()}:vpn`;

simulatedVpn.configure({
  latencyMs: 700,
  load: () => localStorage.getItem(KEPT),
  save: (text) => localStorage.setItem(KEPT, text),
  // The promise settles only when a button is pressed: true for OK, false for Cancel.
  askPermission: () =>
    new Promise((resolve) => {
      showAlert(
        'Connection request',
        'Corvath VPN wants to set up a VPN connection that allows it to monitor network traffic. Only accept if you trust the source.',
        [
          { text: 'Cancel', style: 'cancel', onPress: () => resolve(false) },
          { text: 'OK', onPress: () => resolve(true) },
        ],
      );
    }),
});

export const VPNNativeModule: VPNModule | undefined = simulatedVpn.module;

export function subscribeVpnStatus(listener: (event: VPNStatusEvent) => void): () => void {
  return nativeEvents.subscribe(VPN_STATUS_EVENT, listener);
}
