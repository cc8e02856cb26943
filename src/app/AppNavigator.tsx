/*
 * Mounts the root stack of the phone interface and chooses its screens from the session: signed
 * out, held at the device limit, or signed in. One navigation container outlives these changes,
 * and the router fits the existing history to the new list of screens. The hooks called beside it
 * tie gifts, push messages, the back key and screen reports to the same session flags. Whatever
 * acts on navigation from outside the tree does so through rootNavigationRef.
 */
import { DarkTheme, DefaultTheme, NavigationContainer, type InitialState } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { useEffect, useRef } from 'react';
import type { AwaitedSignIn } from '@/core/awaitedSignIn';
import { afterInteractions } from '@/tools/afterInteractions';
import { returnFocus } from '@/platform/accessibility';
import { useWindowMetrics } from '@/platform/appearance';
import { backKey } from '@/platform/backKey';
import { layoutDirection } from '@/platform/layoutDirection';
import { useAccountId } from '@/session/useAccountId';
import { useAuth } from '@/session/useAuth';
import { analyticsService } from '@/telemetry/analyticsService';
import { useTheme } from '@/ui/theme';
import { followPushMessages, holdPushMessages } from '@/messaging/incomingPushes';
import { rootNavigationRef } from '@/navigation/navigate';
import { usePushRegistration } from './pushRegistration';
import type { RouteParams } from '@/navigation/routes';
import { DEVICE_LIMIT_STACK, idGetterOf, MAIN_STACK, optionsOf, SCREENS, SIGNED_OUT_STACK } from './screens';
import { overFirstScreen } from './signedInRouter';
import { usePendingGift } from './usePendingGift';
import { useUnseenGifts } from './useUnseenGifts';
import { WITHOUT_HEADER } from './withoutHeader';

const Stack = createNativeStackNavigator<RouteParams>();

const COMPACT_BELOW = 700;

interface AppNavigatorProps {
  onReady: () => void;
}

/** The phone interface: which screens there are depends on who is signed in. */
export function AppNavigator({ onReady }: AppNavigatorProps) {
  const { isAuthenticated, deviceLimitBlocker, deviceSlotChecking, userRole, awaitedSignIn } = useAuth();
  const accountId = useAccountId();
  const { width, height } = useWindowMetrics();
  // The shorter side decides, so turning the device changes nothing: 390 by 844 is compact either
  // way round, 820 by 1180 is not.
  const isCompact = Math.min(width, height) < COMPACT_BELOW;
  // A running slot check counts as limited too, which keeps the main screens away until its result
  // is known.
  const isDeviceLimited = isAuthenticated && (deviceLimitBlocker !== null || deviceSlotChecking);
  // The limit has to be tested first: it implies a signed-in user, so the other order would always
  // choose the main stack.
  const stack = isDeviceLimited ? DEVICE_LIMIT_STACK : isAuthenticated ? MAIN_STACK : SIGNED_OUT_STACK;

  usePendingGift({ isSignedIn: isAuthenticated, isDeviceLimited, userRole, userId: accountId });
  useUnseenGifts(isAuthenticated && !isDeviceLimited);
  usePushRegistration(isAuthenticated, accountId);
  // Only a running check withholds the screens from push messages; a blocker by itself does not.
  usePushMessages(isAuthenticated, !deviceSlotChecking);
  useBackKey();
  const reports = useScreenReports(onReady);

  // React Navigation reads initialState only when the container mounts, so an awaited sign-in that
  // turns up later does not move the user.
  return (
    <NavigationContainer
      ref={rootNavigationRef}
      theme={useNavigationTheme()}
      direction={layoutDirection.isRTL() ? 'rtl' : 'ltr'}
      documentTitle={{ enabled: false }}
      // A link or message may name a screen that this session doesn't have.
      onUnhandledAction={() => undefined}
      initialState={stack === MAIN_STACK && awaitedSignIn ? overMain(awaitedSignIn) : undefined}
      onReady={reports.onReady}
      onStateChange={reports.onStateChange}
    >
      <Stack.Navigator screenOptions={WITHOUT_HEADER} UNSTABLE_router={overFirstScreen}>
        {/* A new key empties the history: nobody goes back into another's session. */}
        <Stack.Group navigationKey={isAuthenticated ? 'main-stack' : 'auth-Welcome'}>
          {stack.map((name) => (
            <Stack.Screen
              key={name}
              name={name}
              getComponent={SCREENS[name]}
              getId={idGetterOf(name)}
              options={optionsOf(name, stack, isCompact)}
            />
          ))}
        </Stack.Group>
      </Stack.Navigator>
    </NavigationContainer>
  );
}

/** Where a guest goes on with a sign-in. The welcome screen of a signed-out device finds it by itself. */
function overMain({ place, challengeId, telegramLink }: AwaitedSignIn): InitialState {
  // Either a challenge or a Telegram link makes this 'save'; with neither it is 'login'.
  const intent = challengeId || telegramLink ? 'save' : 'login';
  // Without an index the last route is the one on view. With a place the history is Main, that
  // place, AccountAccess, so going back passes through the place; without one it leads straight to
  // Main.
  return {
    routes: [{ name: 'Main' }, ...(place ? [place] : []), { name: 'AccountAccess', params: { intent } }],
  };
}

/**
 * The library's own theme supplies the values that are not set here, such as the notification
 * colour.
 */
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

/**
 * Messages are either followed or held, and each change of session ends the one before the other
 * begins. A signed-in user whose account id is not known yet still counts as a case for holding.
 */
function usePushMessages(isSignedIn: boolean, hasScreens: boolean): void {
  const { refreshSubscription } = useAuth();
  const accountId = useAccountId();
  useEffect(() => {
    let stop: (() => void) | undefined;
    const start = afterInteractions(() => {
      stop =
        isSignedIn && accountId
          ? followPushMessages(accountId, refreshSubscription, hasScreens)
          : holdPushMessages();
    });
    // Before the delayed start has run, stop is undefined and cancelling is enough; afterwards
    // cancel comes too late and stop ends the subscription. Without both, a quick change of
    // session could leave an old one behind.
    return () => {
      start.cancel();
      stop?.();
    };
  }, [isSignedIn, accountId, refreshSubscription, hasScreens]);
}

/** The navigation library listens to a phone's back key itself, but not to the one that a browser plays. */
function useBackKey(): void {
  useEffect(
    () =>
      backKey.subscribe(() => {
        // The return value tells whether the press was used. It is false before the navigator is
        // ready and on the first screen.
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
  // Holds only the name reported last, so Home, Plans, Home gives three reports, while two changes
  // of state in a row on Plans give one. It is a ref because a change must not redraw the
  // navigator.
  const reported = useRef<string>(undefined);
  const firstReport = useRef<{ cancel(): void }>(undefined);
  useEffect(() => () => firstReport.current?.cancel(), []);
  return {
    onReady: () => {
      // The name is noted at once although its report waits, so a change of state on the same
      // screen meanwhile does not report it twice. The waiting report keeps this name even if the
      // user has moved on by then.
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
      returnFocus();
      const screen = rootNavigationRef.getCurrentRoute()?.name;
      // The state also changes when only params or the routes underneath do, and the screen on
      // view is then the same.
      if (!screen || screen === reported.current) return;
      reported.current = screen;
      analyticsService.trackScreen(screen);
    },
  };
}
