import { DarkTheme, DefaultTheme, NavigationContainer } from '@react-navigation/native';
import {
  createNativeStackNavigator,
  type NativeStackNavigationOptions,
} from '@react-navigation/native-stack';
import { useEffect, useRef } from 'react';
import { afterInteractions } from '@/tools/afterInteractions';
import { useWindowMetrics } from '@/platform/appearance';
import { backKey } from '@/platform/backKey';
import { layoutDirection } from '@/platform/layoutDirection';
import { useAuth } from '@/session/useAuth';
import { analyticsService } from '@/telemetry/analyticsService';
import { useTheme } from '@/ui/theme';
import { rootNavigationRef } from '@/navigation/navigate';
import { usePushRegistration } from './pushRegistration';
import { isRouteAvailable, SCREENS, WITHOUT_HEADER, type RouteName, type RouteParams } from '@/navigation/routes';
import { usePendingGift } from './usePendingGift';

const Stack = createNativeStackNavigator<RouteParams>();

/** In the main stack of a phone they rise from the bottom edge. */
const RISING: readonly RouteName[] = [
  'Locations',
  'Register',
  'AccountAccess',
  'ConnectionSuccess',
  'Trust',
  'About',
  'Help',
  'Routing',
  'ConnectionDiagnostics',
  'NotificationSettings',
  'SplitTunnel',
  'GiftRedeem',
  'PayHistory',
];

/** The first of each is where it starts. */
const MAIN_STACK: readonly RouteName[] = [
  'Main',
  ...RISING,
  'SaveAccess',
  'Plans',
  'GiftCenter',
  'GiftCheckout',
  'GiftSuccess',
  'GrowthOffer',
  'Checkout',
  'PaymentWebView',
  'PaySuccess',
  'DeviceManage',
  'InviteCode',
  'Support',
  'SupportChat',
  'CheckoutEmailSignIn',
  'AccountDeletion',
];
const DEVICE_LIMIT_STACK: readonly RouteName[] = [
  'DeviceLimit',
  'Plans',
  'Checkout',
  'PaySuccess',
  'PaymentWebView',
  'CheckoutEmailSignIn',
  'AccountDeletion',
];
const SIGNED_OUT_STACK: readonly RouteName[] = ['Welcome', 'InviteCode', 'Register'];

/** A swipe must not take the user out of a payment or of a block. */
const WITHOUT_SWIPE: ReadonlySet<RouteName> = new Set(['DeviceLimit', 'PaymentWebView', 'PaySuccess']);

const COMPACT_BELOW = 700;

interface AppNavigatorProps {
  onReady: () => void;
}

/** The phone interface: which screens there are depends on who is signed in. */
export function AppNavigator({ onReady }: AppNavigatorProps) {
  const { isAuthenticated, deviceLimitBlocker, deviceSlotChecking, user, userRole } = useAuth();
  const { width, height } = useWindowMetrics();
  const isDeviceLimited =
    isAuthenticated &&
    (deviceLimitBlocker !== null || deviceSlotChecking) &&
    // Until its screen exists, the home tab tells of the block when a connect is refused.
    isRouteAvailable('DeviceLimit');
  const stack = isDeviceLimited ? DEVICE_LIMIT_STACK : isAuthenticated ? MAIN_STACK : SIGNED_OUT_STACK;

  usePendingGift({ isSignedIn: isAuthenticated, isDeviceLimited, userRole, userId: user?.id });
  usePushRegistration(isAuthenticated, user?.id);
  useBackKey();
  const reports = useScreenReports(onReady);

  const optionsOf = (name: RouteName): NativeStackNavigationOptions => ({
    animation: animationOf(name, stack, Math.min(width, height) < COMPACT_BELOW),
    gestureEnabled: !WITHOUT_SWIPE.has(name),
  });
  return (
    <NavigationContainer
      ref={rootNavigationRef}
      theme={useNavigationTheme()}
      direction={layoutDirection.isRTL() ? 'rtl' : 'ltr'}
      documentTitle={{ enabled: false }}
      // A link or message may name a screen that this session doesn't have.
      onUnhandledAction={() => undefined}
      onReady={reports.onReady}
      onStateChange={reports.onStateChange}
    >
      <Stack.Navigator screenOptions={WITHOUT_HEADER}>
        {/* A new key empties the history: nobody goes back into another's session. */}
        <Stack.Group navigationKey={isAuthenticated ? 'main-stack' : 'auth-Welcome'}>
          {stack.filter(isRouteAvailable).map((name) => (
            <Stack.Screen key={name} name={name} getComponent={SCREENS[name]!} options={optionsOf(name)} />
          ))}
        </Stack.Group>
      </Stack.Navigator>
    </NavigationContainer>
  );
}

function animationOf(
  name: RouteName,
  stack: readonly RouteName[],
  isCompact: boolean,
): NativeStackNavigationOptions['animation'] {
  if (name === 'DeviceLimit' || (name === 'PaySuccess' && stack === MAIN_STACK)) return 'fade';
  if (RISING.includes(name) && stack === MAIN_STACK && isCompact) return 'slide_from_bottom';
  return layoutDirection.isRTL() ? 'slide_from_left' : 'slide_from_right';
}

function useNavigationTheme() {
  const { theme, isDark } = useTheme();
  const base = isDark ? DarkTheme : DefaultTheme;
  return {
    ...base,
    colors: {
      ...base.colors,
      primary: theme.primary,
      background: theme.background,
      card: theme.cardBase,
      text: theme.textPrimary,
      border: theme.border,
    },
  };
}

/** On a phone the navigation library does the same; a browser has only this. */
function useBackKey(): void {
  useEffect(
    () =>
      backKey.subscribe(() => {
        if (!rootNavigationRef.isReady() || !rootNavigationRef.canGoBack()) return false;
        rootNavigationRef.goBack();
        return true;
      }),
    [],
  );
}

const FIRST_REPORT_DELAY_MS = 3000;

/** Analytics learns each screen once; the first one when the start is over. */
function useScreenReports(onReady: () => void) {
  const reported = useRef<string>(undefined);
  const firstReport = useRef<{ cancel(): void }>(undefined);
  useEffect(() => () => firstReport.current?.cancel(), []);
  return {
    onReady: () => {
      const screen = rootNavigationRef.getCurrentRoute()?.name;
      if (screen) {
        reported.current = screen;
        analyticsService.setCurrentScreen(screen);
        firstReport.current = afterInteractions(
          () => analyticsService.trackNow('screen_viewed', { screen }, { screen }),
          FIRST_REPORT_DELAY_MS,
        );
      }
      onReady();
    },
    onStateChange: () => {
      const screen = rootNavigationRef.getCurrentRoute()?.name;
      if (!screen || screen === reported.current) return;
      reported.current = screen;
      analyticsService.trackScreen(screen);
    },
  };
}
