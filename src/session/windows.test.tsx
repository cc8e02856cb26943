/*
 * Checks that a newly opened window picks up whatever the session was doing when an earlier window
 * closed. Each `openWindow` mounts its own `AuthProvider`, while `sessionServices` and storage are
 * shared, as in a process that outlives its windows. Ann's session is stored before each test, so
 * the first window opens signed in. Tests act through `auth` and mostly set the length and outcome
 * of a change through the mocked `vpn.disconnect`.
 */
import { act, render, screen } from '@testing-library/react-native';
import { useEffect } from 'react';
import { Text } from 'react-native';
import { sessionHandlers } from '@/api/sessionHandlers';
import { saveOfflineSession } from '@/core/offlineSession';
import { storage } from '@/core/storage';
import { simulated } from '@/platform/testing';
import { AuthProvider } from './AuthProvider';
import { sessionServices } from './services';
import { jwt, subscription, type testSession } from './testSession';
import type { AuthContextValue } from './types';
import { useAuth } from './useAuth';

/** Android takes windows away and makes new ones, while a tunnel keeps the process. */

jest.mock('./services', () => ({
  sessionServices: jest.requireActual('./testSession').testSession().services,
}));
/**
 * The same mocks that the provider uses, made once for the whole file, so an answer set here
 * reaches windows that are already open.
 */
const { api, vpn } = sessionServices as unknown as ReturnType<typeof testSession>['services'];

const ANN = { id: '1', name: 'Ann', email: 'ann@example.org' };
const BOB = { id: '2', name: 'Bob', email: 'bob@example.org' };
/**
 * Made once and kept, so that the stored token can be compared with it; the name sets it apart
 * from Ann's.
 */
const OF_BOB = jwt(3600, 'of Bob');

let auth: AuthContextValue;

function Interface() {
  const value = useAuth();
  // Without a dependency list the effect runs after each render, so `auth` holds the latest value.
  // With two windows open, it comes from the one that rendered last.
  useEffect(() => {
    auth = value;
  });
  const { authHydrating, isAuthenticated, user } = value;
  return <Text testID="name">{authHydrating ? 'launch' : isAuthenticated ? user?.name : 'nobody'}</Text>;
}

async function openWindow() {
  const window = render(
    <AuthProvider>
      <Interface />
    </AuthProvider>,
  );
  await pass(100);
  return window;
}

/**
 * `act` lets React apply the updates that the timers cause before the next check looks at the
 * screen.
 */
const pass = (ms: number) => act(() => jest.advanceTimersByTimeAsync(ms));
const shown = () => screen.getByTestId('name').props.children as string;

beforeEach(async () => {
  jest.useFakeTimers();
  await storage.clearAll();
  await storage.setAuthToken(jwt(3600, 'of Ann'));
  await storage.setOnboardingCompleted(true);
  // The account request answers as offline here, so Ann's name has to come from this stored copy.
  await saveOfflineSession({ user: ANN, subscription: subscription() });
});
afterEach(() => {
  // Forgets calls but keeps implementations. A `disconnect` set by one test would last into the
  // next, which is why later tests call `mockReset`.
  jest.clearAllMocks();
  jest.useRealTimers();
});

const signIn = () => auth.signInWithBackendSession(OF_BOB, BOB, subscription({ id: '8' }));
const logOut = () => auth.logout();
const endSession = async () => {
  // Not awaited, so the end of the session arrives while this sign-in is still under way; its
  // rejection is expected and swallowed.
  void signIn().catch(() => undefined);
  await sessionHandlers.authErrorHandler?.();
};

// After the action come the seconds that the disconnect takes, whether it succeeds, what is shown
// shortly before it ends and what is shown afterwards. At 5 seconds the new window is still
// waiting; at 15 it has stopped waiting and shows nobody, but still takes over the late outcome.
test.each([
  ['a sign-in that succeeds', signIn, 5, true, 'launch', 'Bob'],
  ['a sign-in that fails', signIn, 5, false, 'launch', 'Ann'],
  ['a sign-in that succeeds late', signIn, 15, true, 'nobody', 'Bob'],
  ['a sign-in that fails late', signIn, 15, false, 'nobody', 'Ann'],
  ['a logout', logOut, 5, true, 'launch', 'nobody'],
  ['a sign-in that the end of the session overtakes', endSession, 5, true, 'launch', 'nobody'],
])('windows that are opened during %s', async (_what, change, seconds, isDone, meanwhile, afterwards) => {
  const first = await openWindow();
  expect(shown()).toBe('Ann');
  vpn.disconnect.mockImplementation(async () => {
    await new Promise((resolve) => setTimeout(resolve, seconds * 1000));
    if (!isDone) throw new Error('no service');
  });
  change().catch(() => undefined);
  await pass(100);
  first.unmount();
  // A window that opens and closes during the change must not end or disturb it for the one after.
  (await openWindow()).unmount();
  await openWindow();
  expect(shown()).toBe('launch');
  // About 4.3 of 5 seconds, or 14.3 of 15, have passed by now, so the disconnect is still running.
  await pass(seconds * 1000 - 1000);
  expect(shown()).toBe(meanwhile);
  await pass(2000);
  expect(shown()).toBe(afterwards);
  // What is stored must agree with what is shown: Bob's token stays only where Bob is signed in.
  expect((await storage.getAuthToken()) === OF_BOB).toBe(afterwards === 'Bob');
});

test.each([
  ['once it is open', 0, 'Ann'],
  ['while it starts', 3500, 'launch'],
])('a sign-in that Telegram confirms to the next window %s shows there', async (_when, startMs, before) => {
  vpn.disconnect.mockReset();
  const first = await openWindow();
  api.getTelegramLinkToken.mockResolvedValue({ success: true, data: { link_token: 'abc' } });
  void auth.startTelegramLinking();
  await pass(100);
  first.unmount();
  // Holds up the next storage read, so that the window is still starting when its text is checked.
  if (startMs) simulated.keyValue.controls.delayNext('getItem', startMs);
  await openWindow();
  expect(shown()).toBe(before);
  const data = { status: 'linked', accessToken: OF_BOB, user: BOB, subscription: null, role: 'owner' };
  // The confirmation is set after the first window has closed, so the window now open has to pick
  // it up.
  api.getTelegramLoginStatus.mockResolvedValue({ success: true, data });
  await pass(5000);
  expect(shown()).toBe('Bob');
});

test('in the next window a sign-in that hangs may be begun again, but no guest comes between', async () => {
  const first = await openWindow();
  // The first disconnect never settles. After it the reset mock returns undefined at once, so the
  // repeated sign-in can go through.
  vpn.disconnect.mockReset().mockReturnValueOnce(new Promise(() => undefined));
  void signIn();
  first.unmount();
  const second = await openWindow();
  await pass(10_000);
  void auth.startGuestTrial();
  await pass(1000);
  expect(shown()).toBe('nobody');
  // The hanging sign-in still counts as under way, so asking for a guest session must not register
  // an account.
  expect(api.registerAppUser).not.toHaveBeenCalled();
  void signIn();
  await pass(100);
  second.unmount();
  await openWindow();
  expect(shown()).toBe('Bob');
});

test('the next window shows nobody where a logout hangs and a sign-in over it has failed', async () => {
  const first = await openWindow();
  // The first call belongs to the logout and takes a minute; the second belongs to the sign-in and
  // fails at once.
  vpn.disconnect
    .mockReset()
    .mockImplementationOnce(() => new Promise((resolve) => setTimeout(resolve, 60_000)))
    .mockRejectedValueOnce(new Error('no service'));
  void logOut();
  await pass(100);
  await act(() => expect(signIn()).rejects.toThrow('no service'));
  first.unmount();
  await openWindow();
  expect(shown()).toBe('nobody');
  // Lets the logout finish, so the next test doesn't begin in the middle of it.
  await pass(60_000);
});

test('a window that closes only after the next one has opened leaves that one everything', async () => {
  const first = await openWindow();
  await openWindow();
  first.unmount();
  // Had the closing window removed the handler of the newer one, the optional call would do
  // nothing and the session would still be there.
  await act(async () => sessionHandlers.authErrorHandler?.());
  expect(auth).toMatchObject({ isAuthenticated: false, isSessionEnded: true });
});
