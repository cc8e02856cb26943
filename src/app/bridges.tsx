import { useEffect } from 'react';
import { afterInteractions } from '@/tools/afterInteractions';
import { isWithinLast } from '@/tools/dates';
import { startOngoing } from '@/tools/ongoing';
import { settleOpenPayments } from '@/commerce/paymentStatus';
import { isRunningOnMac } from '@/core/identity';
import { onReturn } from '@/platform/appState/onReturn';
import { useAuth } from '@/session/useAuth';
import { syncBackgroundSubscriptionToCache } from '@/vpn/backgroundSubscription';
import { prefetchRuleSets } from '@/vpn/nativeBridge';
import { registerVpnNativeStatusBridge } from '@/vpn/nativeStatusBridge';
import { registerNetworkSwitchWatcher } from '@/vpn/networkSwitch';
import { vpnMachine } from '@/vpn/vpnMachine';
import { installWidgetSnapshotSync, syncWidgetSnapshot } from '@/vpn/widget';
import { installWidgetVpnBridge } from '@/vpn/widgetActions';
import { registerQueryNetworkSync } from '@/queries/persistence';
import { useTheme } from '@/ui/theme';
import { askAfterBank } from './askAfterBank';

/**
 * Components that draw nothing: they start what runs beside the interface. What follows the tunnel outlives it, since
 * the tunnel does too.
 */

const PREFETCH_DELAY_MS = 5500;
const RETURN_PERIOD_MS = 5000;

/** Keeps the connection and the subscription in step with what happened outside of the application. */
export function VpnNativeBridge() {
  const { isAuthenticated, refreshSubscription } = useAuth();
  useEffect(() => {
    startOngoing(registerVpnNativeStatusBridge);
    const prefetch = afterInteractions(() => void prefetchRuleSets(), PREFETCH_DELAY_MS);
    return () => prefetch.cancel();
  }, []);
  useEffect(
    () => refreshOnReturn(isAuthenticated, refreshSubscription),
    [isAuthenticated, refreshSubscription],
  );
  return null;
}

/** Kept outside of the component: a sign-in starts its effect anew, which mustn't count as a return. */
let lastReturnAt = 0;

function refreshOnReturn(isSignedIn: boolean, refreshSubscription: () => Promise<unknown>): () => void {
  void syncBackgroundSubscriptionToCache();
  return onReturn(() => {
    if (isWithinLast(RETURN_PERIOD_MS, lastReturnAt)) return;
    lastReturnAt = Date.now();
    void vpnMachine.syncWithNativeTunnelState();
    void syncBackgroundSubscriptionToCache().then(() => (isSignedIn ? refreshSubscription() : undefined));
  });
}

export function WidgetVpnBridge() {
  const { isAuthenticated } = useAuth();
  useEffect(() => installWidgetVpnBridge(), []);
  // Starts anew with each sign-in and sign-out: the widget must show nothing of the previous account.
  useEffect(() => startOngoing(installWidgetSnapshotSync), [isAuthenticated]);
  return null;
}

/** The home-screen widget wears the interface's colours. */
export function WidgetThemeBridge() {
  const { themePreference, themeType } = useTheme();
  useEffect(() => {
    // The widget keeps its former colours when it can't be reached.
    syncWidgetSnapshot({ themePreference, themeResolved: themeType }).catch(() => undefined);
  }, [themePreference, themeType]);
  return null;
}

export function NetworkSwitchWatcherBridge() {
  useEffect(() => {
    if (!isRunningOnMac()) startOngoing(registerNetworkSwitchWatcher);
  }, []);
  return null;
}

export function QueryNetworkSyncBridge() {
  useEffect(() => registerQueryNetworkSync(), []);
  return null;
}

/**
 * Tells of a payment that went through while nobody looked: a bank's application often ends this one, and the link
 * back then starts it without the payment's page.
 */
export function OpenPaymentsBridge() {
  const { isAuthenticated, user } = useAuth();
  useEffect(() => {
    if (!isAuthenticated || !user?.id) return;
    return askAfterBank(async () => !(await settleOpenPayments()), ['PaymentWebView']);
  }, [isAuthenticated, user?.id]);
  return null;
}
