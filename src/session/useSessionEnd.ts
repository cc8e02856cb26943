import { useState } from 'react';
import { useOneAtATime } from '@/ui/useOneAtATime';
import { useVpnSession } from '@/vpn/useVpn';
import { useAuth } from './useAuth';

/** What a session that ended by itself leaves behind: the question why, and perhaps a tunnel that still runs. */
export function useSessionEnd() {
  const { isSessionEnded } = useAuth();
  const { isConnected, isDisconnecting, disconnect } = useVpnSession();
  const { busy, run } = useOneAtATime();
  const isTunnelUp = isConnected || isDisconnecting;
  const [wasTunnelUp, setWasTunnelUp] = useState(false);
  if (isTunnelUp && !wasTunnelUp) setWasTunnelUp(true);
  return {
    isSessionEnded,
    isTunnelUp,
    /** The tunnel stopped while the screen was open, perhaps by itself: without a session it doesn't run for long. */
    isTunnelGone: wasTunnelUp && !isTunnelUp,
    isStopping: busy || isDisconnecting,
    // A stop that failed leaves the button, for another press.
    stop: () => void run(() => disconnect().catch(() => undefined)),
  };
}
