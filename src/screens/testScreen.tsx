/*
 * Renders one screen for a test inside a real navigation container, with a session value made by
 * hand and the app's shared query client. A test builds the session with account(), passes it to
 * renderScreen(), and then reads the current route or drives navigation through the returned
 * helpers. The destinations are blank screens, so a test can see where the user was led without
 * loading those modules.
 */
import { NavigationContainer, createNavigationContainerRef } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { QueryClientProvider } from '@tanstack/react-query';
import { act, render } from '@testing-library/react-native';
import type { ComponentType } from 'react';
import type { RouteName, RouteParams } from '@/navigation/routes';
import { queryClient } from '@/queries/queryClient';
import type { Subscription, User } from '@/core/records';
import { normalizeSubscription } from '@/core/subscriptionRecord';
import type { AuthContextValue } from '@/session/types';
import { AuthContext } from '@/session/useAuth';
import { ThemeProvider } from '@/ui/theme';

const Stack = createNativeStackNavigator<RouteParams>();
const Below = () => null;
/** Where screens lead to. */
const NEIGHBOURS: RouteName[] = [
  'AccountAccess',
  'Plans',
  'Checkout',
  'GrowthOffer',
  'PaymentWebView',
  'PaySuccess',
  'SupportChat',
];

// Registered by the mere import, in every test file that uses these helpers. The query client is
// one object for all tests, so without this a cached answer would carry over into the next test.
afterEach(() => queryClient.clear());

const ANN: User = { id: '1', name: 'Ann Lee', email: 'ann@example.org', telegramId: null };

/**
 * The plan fields are merged before normalizeSubscription runs, so they take the raw form of a
 * record; what is given in over replaces finished context values. By default the plan ends 30 days
 * from now (30 × 86,400,000 ms).
 */
export function account(plan: Record<string, unknown> = {}, over: Partial<AuthContextValue> = {}) {
  const subscription = normalizeSubscription({
    id: '7',
    isActive: true,
    status: 'paid',
    expiresAt: new Date(Date.now() + 30 * 86_400_000).toISOString(),
    ...plan,
  }) as Subscription;
  // The cast hides the context fields that are not listed here: they are undefined unless over
  // supplies them.
  return {
    user: ANN,
    subscription,
    userRole: 'owner',
    isAuthenticated: true,
    initialSubscriptionSyncPending: false,
    refreshSubscription: async () => true,
    ...over,
  } as AuthContextValue;
}

/** Draws a screen over another one, signed in with the given session. The result tells where the user is. */
export async function renderScreen<N extends RouteName>(
  name: N,
  component: ComponentType,
  session: AuthContextValue,
  params?: RouteParams[N],
) {
  const navigation = createNavigationContainerRef<RouteParams>();
  const draw = (value: AuthContextValue) => (
    <QueryClientProvider client={queryClient}>
      <ThemeProvider>
        <AuthContext.Provider value={value}>
          <NavigationContainer
            ref={navigation}
            initialState={{ index: 1, routes: [{ name: 'About' }, { name, params }] }}
            onUnhandledAction={() => undefined}
          >
            <Stack.Navigator screenOptions={{ headerShown: false }}>
              <Stack.Screen name="About" component={Below} />
              <Stack.Screen name={name} component={component} />
              {NEIGHBOURS.filter((other) => other !== name).map((other) => (
                <Stack.Screen key={other} name={other} component={Below} />
              ))}
            </Stack.Navigator>
          </NavigationContainer>
        </AuthContext.Provider>
      </ThemeProvider>
    </QueryClientProvider>
  );
  const view = render(draw(session));
  // Lets promises that are already settled deliver their state updates inside act, before the test
  // looks at the screen.
  await act(async () => undefined);
  return {
    ...view,
    // Draws into the same tree, so the navigation state and the screen's own state survive a
    // change of session.
    redrawWith: (value: AuthContextValue) => view.rerender(draw(value)),
    route: () => navigation.getCurrentRoute(),
    // Works right after the first drawing because the initial state has 'About' at index 0 beneath
    // the screen at index 1.
    goBack: () => act(() => navigation.goBack()),
    leaveFor: (next: 'Plans' | 'SupportChat') => act(() => navigation.navigate(next)),
  };
}
