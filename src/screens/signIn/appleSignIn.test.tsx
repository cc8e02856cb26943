/*
 * Runs Apple sign-in through the whole application against a simulated platform and a test
 * backend, from the welcome screen and from a guest's account access.
 */
import { screen, waitFor } from '@testing-library/react-native';
import { backendForTests } from '@/api/testBackend';
import { simulatedApple } from '@/session/testApple';
import { openApplication, press } from './testNavigator';

jest.mock('@/screens/home/HomeScreen', () => require('@/screens/testStandIn').standIn('HomeScreen'));
jest.mock('@/platform/appleSignIn', () => require('@/session/testApple').platform);

const backend = backendForTests();
// The simulated platform is shared by the tests, so a failure set in one must not reach the next.
beforeEach(() => simulatedApple.reset());
const signIn = () => press('Sign in with Apple');

test('where Apple is there, the welcome screen offers it', async () => {
  const { session } = await openApplication();
  // A failure with this code ends quietly: the button stops being busy and no error text appears.
  simulatedApple.failure = { code: 1001 };
  await signIn();
  await waitFor(() =>
    expect(screen.getByRole('button', { name: 'Sign in with Apple', busy: false })).toBeTruthy(),
  );
  expect(screen.queryByText(/^Couldn't sign in/)).toBeNull();

  simulatedApple.failure = null;
  // The answer claims success but carries only a user id, which isn't enough for a session. The
  // fault is used up by one request, so the next attempt succeeds.
  backend.failNext({ path: '/auth/social/', body: { success: true, data: { user: { id: 9 } } } });
  await signIn();
  await screen.findByText("Couldn't sign in with Apple. Use email or Telegram instead.");
  await signIn();
  await screen.findByText('HomeScreen');
  expect(session.getValue().user).toMatchObject({ name: 'Ann Lee' });
});

test('and so does the account access screen', async () => {
  const { open, routes } = await openApplication({ isAuthenticated: true, userRole: 'guest' });
  await open('AccountAccess', { intent: 'login' });
  await signIn();
  await waitFor(() => expect(routes()).toEqual(['Main']));
});
