/*
 * Plays changes of session against the real navigator and compares the names in its root history.
 * Each test renders AppNavigator inside a hand-made auth context, and a rerender with another
 * session stands for a sign-in, a sign-out or a slot check while the navigation container stays
 * the same. The mocked screens are looked up by name as text, so waiting for a name means waiting
 * until that screen is drawn. The query client is shared by the tests and emptied after each one.
 */
import { StackActions } from '@react-navigation/native';
import { QueryClientProvider } from '@tanstack/react-query';
import { act, render, screen } from '@testing-library/react-native';
import { simulated } from '@/platform/testing';
import { queryClient, SUPPORT_TICKETS_QUERY_KEY } from '@/queries/queryClient';
import { AuthContext } from '@/session/useAuth';
import type { AuthContextValue } from '@/session/types';
import { ThemeProvider } from '@/ui/theme';
import { AppNavigator } from './AppNavigator';
import { navigateMainTab, navigateRoot, rootNavigationRef } from '@/navigation/navigate';

jest.mock('@/screens/home/HomeScreen', () => require('@/screens/testStandIn').standIn('HomeScreen'));
jest.mock('@/screens/locations/LocationsScreen', () =>
  require('@/screens/testStandIn').standIn('LocationsScreen'),
);
jest.mock('@/screens/devices/DeviceLimitScreen', () =>
  require('@/screens/testStandIn').standIn('DeviceLimitScreen'),
);
jest.mock('@/screens/plans/PlansScreen', () => require('@/screens/testStandIn').standIn('PlansScreen'));
jest.mock('@/screens/signIn/WelcomeScreen', () => require('@/screens/testStandIn').standIn('WelcomeScreen'));
jest.mock('@/screens/signIn/RegisterScreen', () =>
  require('@/screens/testStandIn').standIn('RegisterScreen'),
);

/**
 * Fields left out read as undefined. Without awaitedSignIn the navigator gets no initial state and
 * starts on the first screen of its stack.
 */
const SIGNED_OUT = {
  isAuthenticated: false,
  deviceLimitBlocker: null,
  deviceSlotChecking: false,
  user: null,
  subscription: null,
  userRole: 'unknown',
} as Partial<AuthContextValue>;
const SIGNED_IN = { ...SIGNED_OUT, isAuthenticated: true, user: { id: 1 } };

const inSession = (session: Partial<AuthContextValue>) => (
  <QueryClientProvider client={queryClient}>
    <ThemeProvider>
      <AuthContext.Provider value={session as AuthContextValue}>
        <AppNavigator onReady={() => undefined} />
      </AuthContext.Provider>
    </ThemeProvider>
  </QueryClientProvider>
);
beforeEach(() => queryClient.setQueryData(SUPPORT_TICKETS_QUERY_KEY, []));
afterEach(() => queryClient.clear());

/**
 * From the bottom of the stack to the top, so the last name is the screen on view.
 */
const routes = () => rootNavigationRef.getRootState()?.routes.map(({ name }) => name);

test('nobody goes back into what lay before a sign-in or a sign-out', async () => {
  const { rerender } = render(inSession(SIGNED_OUT));
  await screen.findByText('WelcomeScreen');
  act(() => navigateRoot('Register'));
  expect(routes()).toEqual(['Welcome', 'Register']);

  // Both stacks have the registration.
  rerender(inSession(SIGNED_IN));
  await screen.findByText('HomeScreen');
  // Register would be a valid route here as well; it goes only because the group's navigationKey
  // changes with the sign-in.
  expect(routes()).toEqual(['Main']);

  act(() => navigateRoot('Locations'));
  rerender(inSession(SIGNED_OUT));
  await screen.findByText('WelcomeScreen');
  expect(routes()).toEqual(['Welcome']);
  // With one route left there is nothing to go back to, so the navigator's handler leaves the
  // press unused.
  expect(simulated.pressBack()).toBe(false);
});

test('the back key and a link to a tab lead back; a screen that does not exist leads nowhere', async () => {
  // React Navigation reports an unhandled action through console.error during development. The spy
  // keeps the output quiet and lets the end of the test prove that no such report was made.
  const error = jest.spyOn(console, 'error').mockImplementation(() => undefined);
  render(inSession(SIGNED_IN));
  await screen.findByText('HomeScreen');
  // The cast lets a name through that the route types do not know, as a link from outside may
  // carry one.
  act(() => navigateRoot('Nowhere' as 'Main'));
  act(() => navigateMainTab('Settings'));
  expect(routes()).toEqual(['Main']);

  act(() => navigateRoot('Locations'));
  expect(routes()).toEqual(['Main', 'Locations']);
  act(() => void simulated.pressBack());
  expect(routes()).toEqual(['Main']);

  act(() => navigateRoot('Locations'));
  // The tabs lie inside Main, so going to one removes Locations above it instead of adding a
  // second Main.
  act(() => navigateMainTab('Home'));
  expect(routes()).toEqual(['Main']);
  expect(error).not.toHaveBeenCalled();
  error.mockRestore();
});

test('links never lay the plans over the plans', async () => {
  render(inSession(SIGNED_IN));
  await screen.findByText('HomeScreen');
  act(() => navigateRoot('Plans'));
  act(() => navigateRoot('Locations'));
  // The history is Main, Plans, Locations at this point. The older Plans is taken out and one with
  // the new params lies on top, which gives Main, Locations, Plans.
  act(() => navigateRoot('Plans', { context: 'push' }));
  expect(routes()).toEqual(['Main', 'Locations', 'Plans']);
  expect(rootNavigationRef.getCurrentRoute()?.params).toEqual({ context: 'push' });

  // An offer that has ended gives way to the plans.
  act(() => navigateRoot('Trust'));
  // Replacing Trust alone would leave Main, Locations, Plans, Plans; the expected history has only
  // one of the two.
  act(() => rootNavigationRef.dispatch(StackActions.replace('Plans')));
  expect(routes()).toEqual(['Main', 'Locations', 'Plans']);
});

test('a notification that was opened while signed out is followed once the slot check is over', async () => {
  const { rerender } = render(inSession(SIGNED_OUT));
  await screen.findByText('WelcomeScreen');
  act(() => simulated.push.tap({ message_id: 'early', screen: 'Locations' }));
  rerender(inSession({ ...SIGNED_IN, deviceSlotChecking: true }));
  await screen.findByText('DeviceLimitScreen');
  // Gives the delayed push effect time to run during the slot check, so the test also shows that
  // the message is not used up while its screen is missing.
  await act(() => new Promise((resolve) => setTimeout(resolve, 100)));
  rerender(inSession(SIGNED_IN));
  await screen.findByText('LocationsScreen');
});

test('a finished slot check leads to the home tab; a purchase on the way stays open above either', async () => {
  const { rerender } = render(inSession({ ...SIGNED_IN, deviceSlotChecking: true }));
  await screen.findByText('DeviceLimitScreen');
  rerender(inSession(SIGNED_IN));
  await screen.findByText('HomeScreen');
  expect(routes()).toEqual(['Main']);

  act(() => navigateRoot('Locations'));
  act(() => navigateRoot('Plans'));
  // Both sessions are signed in, so the navigationKey stays the same and routes known to both
  // stacks survive. Main and Locations fall away, Plans remains, and DeviceLimit is put beneath
  // it.
  rerender(inSession({ ...SIGNED_IN, deviceSlotChecking: true }));
  expect(routes()).toEqual(['DeviceLimit', 'Plans']);
  rerender(inSession(SIGNED_IN));
  // Only the first screen of the main stack returns beneath Plans; the Locations lost on the way
  // does not come back.
  expect(routes()).toEqual(['Main', 'Plans']);
  act(() => void simulated.pressBack());
  await screen.findByText('HomeScreen');
});
