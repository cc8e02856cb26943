import { useEffect, useState } from 'react';
import { useTranslation } from '@/i18n/useTranslation';
import { announce } from '@/platform/accessibility';
import { appState } from '@/platform/appState';
import { readTunnelStatus } from '@/vpn/nativeBridge';
import type { VpnViewState } from '@/vpn/useVpn';
import type { ConnectionView } from './connectionView';

const POLL_EVERY_MS = 3000;

/** Outlives the home tab: the check of a device slot closes it, and the tunnel may go on or off meanwhile. */
let lastState: string | null = null;

/** False while the connected device has no network under its tunnel. */
export function useUnderlyingNetwork(isConnected: boolean): boolean {
  const [hasNetwork, setHasNetwork] = useState(true);
  useEffect(() => {
    if (!isConnected) return;
    let isCurrent = true;
    const ask = async () => {
      if (appState.current() !== 'active') return;
      const status = await readTunnelStatus();
      if (isCurrent && status) setHasNetwork(status.hasUnderlyingInternet !== false);
    };
    void ask();
    const timer = setInterval(() => void ask(), POLL_EVERY_MS);
    return () => {
      isCurrent = false;
      clearInterval(timer);
      setHasNetwork(true);
    };
  }, [isConnected]);
  return hasNetwork;
}

/** Tells users of a screen reader when the protection goes on or off or fails, and when it has no network. */
export function useStatusAnnouncements(
  { error, hasError }: VpnViewState,
  view: ConnectionView,
  isOnline: boolean,
): void {
  const { t } = useTranslation();
  const { state, text } = announcement();

  function announcement(): { state: string | null; text: string } {
    // While the machine tries again by itself, the reason isn't read out after each failure.
    if (hasError && !view.isSettingUp) return { state: 'error', text: error?.message || t('common.error') };
    if (view.display === 'on') return { state: 'on', text: t('home.protected') };
    if (view.isSettingUp) {
      return {
        state: 'connecting',
        text: t(view.isReconnectPending ? 'home.reconnecting' : 'home.connecting'),
      };
    }
    // While the tunnel is taken down, or its state is unknown, there is nothing to read out yet.
    if (view.display === 'connecting') return { state: null, text: '' };
    if (!isOnline) return { state: 'offline', text: `${t('home.unprotected')}. ${t('home.offlineSub')}` };
    return { state: 'off', text: t('home.unprotected') };
  }

  useEffect(() => {
    if (state !== null) announceChange(state, text);
  }, [state, text]);
}

/** Not in the hook: there the React compiler takes the last state for a constant. */
function announceChange(state: string, text: string): void {
  const before = lastState;
  lastState = state;
  if (before !== null && before !== state) announce(text);
}
