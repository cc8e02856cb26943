import { createElement, useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { deviceInfo } from '@/platform/deviceInfo';
import { SafeAreaBelow } from '@/platform/safeArea';
import { StatusBar } from '@/platform/statusBar';
import { useAuth } from '@/session/useAuth';
import { useTheme } from '@/ui/theme';
import { topRoom } from '@/ui/topRoom';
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
import { requestedPairing } from '@/screens/tv/requestedPairing';
import { useStore } from '@/tools/store';
import { LaunchScreen } from './LaunchScreen';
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

  const fallback =
    keepHomeVisibleWhileLoading && !isTV ? <HomeConnectionPreview isLoading /> : <LaunchScreen />;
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
      {authHydrating || isTV ? null : <Overlays />}
    </>
  );
}

/** Loads the dialog's code only when a TV asks to be let in: most phones never need it. */
function PairingApproval() {
  const isRequested = useStore(requestedPairing) !== null;
  if (!isRequested) return null;
  const module = require('@/screens/tv/TvPairingApproval') as typeof import('@/screens/tv/TvPairingApproval');
  return createElement(module.TvPairingApproval);
}

/** The code of the interface, and of what lies over it, is loaded when it is drawn: the start doesn't wait for it. */
function Interface() {
  const height = useStore(topRoom);
  const isCovered = useStore(arePagesCovered);
  if (isTV) {
    const module = require('@/screens/tv/AndroidTvApp') as typeof import('@/screens/tv/AndroidTvApp');
    return createElement(module.AndroidTvApp);
  }
  const { AppNavigator } = require('./AppNavigator') as typeof import('./AppNavigator');
  return (
    <SafeAreaBelow height={height}>
      <View aria-hidden={isCovered} style={styles.fill}>
        {createElement(AppNavigator, { onReady: reportReady })}
      </View>
    </SafeAreaBelow>
  );
}

function Overlays() {
  const { PhoneOverlays } = require('./PhoneOverlays') as typeof import('./PhoneOverlays');
  return createElement(PhoneOverlays);
}

function reportReady(): void {
  startupMark('navigator ready');
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
