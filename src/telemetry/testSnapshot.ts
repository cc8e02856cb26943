import type { Location } from '@/core/records';
import type { VPNContext, VPNSnapshot, VPNState } from '@/vpn/types';
import { vpnMachine } from '@/vpn/vpnMachine';

export const BERLIN: Location = {
  id: 'de1',
  name: 'Berlin 1',
  country: 'Germany',
  countryCode: 'DE',
  city: 'Berlin',
  isAvailable: true,
  isLte: false,
  ping: 31,
};

export function snapshotOf(state: VPNState, context: Partial<VPNContext> = {}): VPNSnapshot {
  return {
    state,
    context: {
      location: null,
      vlessConfig: null,
      engineId: null,
      connectedAt: null,
      connectionTime: 0,
      stats: { bytesReceived: 0, bytesSent: 0 },
      error: null,
      attempts: 0,
      ...context,
    },
    updatedAt: new Date(),
    reconnectScheduledAt: null,
    isStarting: false,
    isTunnelKnown: true,
    isLeftToSystem: false,
  };
}

/** Lets a test tell the machine's subscribers what it does. Tests only. */
export function playMachine(): (state: VPNState, context?: Partial<VPNContext>) => void {
  let current = snapshotOf('idle');
  const listeners = new Set<(snapshot: VPNSnapshot) => void>();
  jest.spyOn(vpnMachine, 'getSnapshot').mockImplementation(() => current);
  jest.spyOn(vpnMachine, 'subscribe').mockImplementation((listener) => {
    listeners.add(listener);
    listener(current);
    return () => void listeners.delete(listener);
  });
  return (state, context) => {
    current = snapshotOf(state, context);
    for (const listener of listeners) listener(current);
  };
}
