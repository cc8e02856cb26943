/*
 * Puts together what lives for the whole run: bridges, status bar and link handler, and beside
 * them the interface itself. While the session is being restored an interim picture stands in for
 * the interface; afterwards a television gets its own application and a phone the navigator with
 * its overlays. Two stores are read in small components of their own, so that their changes do not
 * redraw everything here.
 */
import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { deviceInfo } from '@/platform/deviceInfo';
import { SafeAreaBelow } from '@/platform/safeArea';
import { StatusBar } from '@/platform/statusBar';
import { useAuth } from '@/session/useAuth';
import { useTheme } from '@/ui/theme';
import { topRoom } from '@/ui/topRoom';
import { AppNavigator } from './AppNavigator';
import { InterimView } from './BootSplashGate';
import { arePagesCovered } from './coveredPages';
import {
  NetworkSwitchWatcherBridge,
  OpenPaymentsBridge,
  QueryNetworkSyncBridge,
  VpnNativeBridge,
  WidgetThemeBridge,
  WidgetVpnBridge,
} from './bridges';
import { DeepLinkHandler } from './DeepLinkHandler';
import { startDelayedServices } from './delayedStart';
import { HomeConnectionPreview } from '@/screens/home/HomeConnectionPreview';
import { AndroidTvApp } from '@/screens/tv/AndroidTvApp';
import { requestedPairing } from '@/screens/tv/requestedPairing';
import { TvPairingApproval } from '@/screens/tv/TvPairingApproval';
import { useStore } from '@/tools/store';
import { LaunchScreen } from './LaunchScreen';
import { PhoneOverlays } from './PhoneOverlays';
import { startupMark } from './startupMark';

const { isTV } = deviceInfo;

interface AppContentProps {
  /** The notice was accepted a moment ago: the home tab's picture stays until the tab itself is there. */
  keepHomeVisibleWhileLoading: boolean;
}

export function AppContent({ keepHomeVisibleWhileLoading }: AppContentProps) {
  const { authHydrating } = useAuth();
  const { theme, isDark } = useTheme();
  useEffect(() => startDelayedServices(), []);

  // A phone whose notice was just accepted keeps the home preview; a television, or a start
  // without that step, gets the launch screen. InterimView draws either one only after the start
  // picture is gone.
  const fallback =
    keepHomeVisibleWhileLoading && !isTV ? <HomeConnectionPreview isLoading /> : <LaunchScreen />;
  // The bridges stand outside the switch on authHydrating, so they stay mounted when the interim
  // view gives way to the interface.
  return (
    <>
      <VpnNativeBridge />
      {isTV ? null : <WidgetVpnBridge />}
      {isTV ? null : <WidgetThemeBridge />}
      <NetworkSwitchWatcherBridge />
      <QueryNetworkSyncBridge />
      <OpenPaymentsBridge />
      <StatusBar
        animated
        hidden={isTV}
        barStyle={isDark ? 'light-content' : 'dark-content'}
        backgroundColor={theme.background}
        translucent={false}
      />
      <DeepLinkHandler />
      {isTV ? null : <PairingApproval />}
      {authHydrating ? <InterimView>{fallback}</InterimView> : <Interface />}
      {authHydrating || isTV ? null : <PhoneOverlays />}
    </>
  );
}

/**
 * Holds the subscription to the pairing request, so a request that comes or goes redraws this
 * component and not AppContent.
 */
function PairingApproval() {
  const isRequested = useStore(requestedPairing) !== null;
  return isRequested ? <TvPairingApproval /> : null;
}

/**
 * Both stores are read before the return for televisions, which uses neither, because hooks must
 * run in the same order on each render. Covered pages stay mounted and keep their state; they are
 * only hidden from assistive technology.
 */
function Interface() {
  const height = useStore(topRoom);
  const isCovered = useStore(arePagesCovered);
  if (isTV) return <AndroidTvApp />;
  return (
    <SafeAreaBelow height={height}>
      <View aria-hidden={isCovered} style={styles.fill}>
        <AppNavigator onReady={reportReady} />
      </View>
    </SafeAreaBelow>
  );
}

function reportReady(): void {
  startupMark('navigator ready');
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
