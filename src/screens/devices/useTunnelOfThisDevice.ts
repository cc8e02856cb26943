import { useEffect, useEffectEvent, useState } from 'react';
import { useVpnSession } from '@/vpn/useVpn';
import { vpnMachine } from '@/vpn/vpnMachine';

/**
 * Whether this device is protected, and when it last stopped being so while the screen was mounted. The machine
 * itself is followed: a tab in the background isn't drawn, and would note the moment too late.
 */
export function useTunnelOfThisDevice(onChange?: () => void) {
  const { isConnected } = useVpnSession();
  const [disconnectedAt, setDisconnectedAt] = useState<string | null>(null);
  const tell = useEffectEvent(() => onChange?.());
  useEffect(() => {
    let wasUp = isUp();
    return vpnMachine.subscribe(() => {
      if (isUp() === wasUp) return;
      wasUp = isUp();
      if (!wasUp) setDisconnectedAt(new Date().toISOString());
      tell();
    });
  }, []);
  return { isConnected, disconnectedAt };
}

const isUp = () => vpnMachine.getSnapshot().state === 'connected';
