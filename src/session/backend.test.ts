/*
 * Runs the session and the API service against a test backend, on a simulated device whose stores,
 * network and tunnel the tests can set and inspect. Starting the application again stops the
 * earlier session and empties the query cache but leaves the stores alone, which is how a restart
 * is imitated. The backend is shared by the whole run, while the stored data is cleared before
 * each test. Faults queued in the backend's control state replace or delay single answers, so that
 * a test can fix the order in which overlapping requests finish.
 */
import { confirmInTelegram } from '../../backend/endpoints/signIn';
import type { RunningBackend } from '../../backend/server';
import { expireAccessTokens } from '../../backend/sessions';
import { apiService } from '@/api/apiService';
import { connectTestBackend } from '@/api/testBackend';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { loadOfflineSession } from '@/core/offlineSession';
import { queryClient } from '@/queries/queryClient';
import { storage } from '@/core/storage';
import { simulated } from '@/platform/testing';
import { until } from '@/tools/testUntil';
import type { Session } from './session';
import type { SessionState } from './types';
import { testSession } from './testSession';

let backend: RunningBackend;
/**
 * Stop functions of the sessions started so far. Both users empty the list with splice while
 * calling them, so none is called twice.
 */
const stops: (() => void)[] = [];

beforeAll(async () => {
  backend = await connectTestBackend();
});

// The token that is kept in memory outlives the stores of the simulated device.
beforeEach(() => storage.clearAll());

afterEach(() => {
  for (const stop of stops.splice(0)) stop();
  queryClient.clear();
});

afterAll(() => backend.close());

/** The application as it is after a start: memory is new, the device's stores are as they were left. */
function startApplication(api = apiService) {
  for (const stop of stops.splice(0)) stop();
  queryClient.clear();
  const { session } = testSession({ api, catalogue: subscriptionCache });
  stops.push(session.start());
  return session;
}

async function stateWith(
  { store }: Pick<Session, 'store'>,
  condition: (state: SessionState) => unknown,
): Promise<SessionState> {
  // The condition may return anything truthy. The state is read again after the wait, so callers
  // get it as it is once the condition has held.
  await until(() => condition(store.get()));
  return store.get();
}

test('a device from its first start to a logout', async () => {
  let session = startApplication();
  const guest = await stateWith(session, (state) => state.isAuthenticated);
  expect(guest).toMatchObject({ isGuestMode: true, userRole: 'guest', user: { name: 'Гость' } });
  const guestToken = await storage.getAuthToken();

  await apiService.authEmailStart('ann@example.org');
  expect(await session.loginWithEmail('ann@example.org', '000000')).toMatchObject({
    ok: false,
    errorCode: 'code_invalid',
  });
  // Reports success but carries no access token. The sign-in has to fail, with the guest's access
  // token kept and the stray refresh token not stored.
  backend.state.control.faults.push({
    path: '/auth/email/verify/',
    body: { success: true, data: { refreshToken: 'of nobody', user: { id: '9' } } },
  });
  expect(await session.loginWithEmail('ann@example.org', '000000')).toMatchObject({ ok: false });
  expect(await storage.getAuthToken()).toBe(guestToken);
  expect(await storage.getRefreshToken()).not.toBe('of nobody');
  expect(await session.loginWithEmail('ann@example.org', backend.state.control.emailCode)).toEqual({
    ok: true,
  });
  expect(session.getValue()).toMatchObject({
    isGuestMode: false,
    userRole: 'owner',
    user: { email: 'ann@example.org' },
  });
  expect((await loadOfflineSession())?.user?.email).toBe('ann@example.org');

  // With no network, the user can come only from what the sign-in above has stored on the device.
  simulated.setNetwork('none');
  session = startApplication();
  const offline = await stateWith(session, (state) => !state.initialSubscriptionSyncPending);
  expect(offline).toMatchObject({ isAuthenticated: true, user: { email: 'ann@example.org' } });
  simulated.setNetwork('wifi');

  const login = session.startTelegramLinking();
  await until(() => simulated.world.openedLinks.length > 0);
  const start = new URL(simulated.world.openedLinks[0]!).searchParams.get('start')!;
  expect(confirmInTelegram(backend.state, start, '777')).toBe(true);
  // Imitates the user coming back from the other application after confirming there; the login is
  // awaited only after that.
  simulated.world.appState.set('background');
  simulated.world.appState.set('active');
  expect(await login).toBe(true);
  expect(session.getValue().user).toMatchObject({ telegramId: '777', email: null });

  // A difference of exactly one shows that logout ends its own session on the backend and leaves
  // the others in place.
  const sessionsBefore = backend.state.sessions.size;
  await session.logout();
  expect(backend.state.sessions.size).toBe(sessionsBefore - 1);
  expect(session.getValue()).toMatchObject({ isAuthenticated: false, user: null });
  const left = JSON.stringify([...simulated.keyValue.entries, ...simulated.keychain.entries]);
  expect(left).not.toMatch(/777|ann@example|vless:|eyJ/);
  // Logout marks onboarding as completed, so this start shows the signed-out state instead of
  // entering as a guest again, as the very first one did.
  session = startApplication();
  expect(await stateWith(session, (state) => !state.authHydrating)).toMatchObject({ isAuthenticated: false });
});

test('servers that are fetched again while a logout tells the backend do not stay', async () => {
  // Stands in for the backend call, which logout makes after its first removal of account data.
  // What is fetched here can therefore be removed only by the second one.
  const logoutCurrentSession = async () => {
    // As the home-screen widget does when the tunnel ends.
    const [first] = await subscriptionCache.getLocations();
    await subscriptionCache.syncNativeFailoverPool(first!);
    // Without this check the empty pool expected at the end would prove nothing.
    expect(simulated.vpn.received().failoverPool).not.toEqual([]);
    await apiService.logoutCurrentSession();
  };
  const session = startApplication({ ...apiService, logoutCurrentSession });
  await stateWith(session, (state) => state.isAuthenticated && !state.isLoading);
  await session.logout();
  const left = [...simulated.keyValue.entries, ...simulated.keychain.entries];
  // Keeps only the keys, so a failure names the entries that were left behind.
  expect(left.filter(([, value]) => /vless:|eyJ/.test(value)).map(([key]) => key)).toEqual([]);
  expect(simulated.vpn.received().failoverPool).toEqual([]);
});

test('tokens of the previous account that are renewed during a sign-in do not replace the new ones', async () => {
  const session = startApplication();
  await stateWith(session, (state) => state.isAuthenticated && !state.isLoading);
  expireAccessTokens(backend.state);
  const { faults } = backend.state.control;
  let renew = () => {};
  // The promise's executor runs at once, so renew already holds the resolver here, and the refresh
  // answer waits until it is called.
  faults.push({ path: '/auth/refresh/', answerAfter: new Promise<void>((resolve) => (renew = resolve)) });
  let read: Promise<unknown> | undefined;
  // Sign-in disconnects before it drops the old tokens, so this request still starts with the
  // previous account's. Waiting for the fault to be used up makes sure the renewal is under way
  // before sign-in goes on.
  jest.spyOn(session.services.vpn, 'disconnect').mockImplementationOnce(async () => {
    read = apiService.getDevices();
    await until(() => faults.length === 0);
  });
  await session.signInWithBackendSession('token of Bob', { id: '2', email: 'bob@example.org' }, null);
  renew();
  // Lets the late renewal run its course first; otherwise the token could be checked before
  // anything had a chance to overwrite it.
  await read;
  expect(await storage.getAuthToken()).toBe('token of Bob');
});

test('a session that the backend refuses to renew ends on this device', async () => {
  const session = startApplication();
  await stateWith(session, (state) => state.isAuthenticated && !state.isLoading);
  expireAccessTokens(backend.state);
  backend.state.control.refuseRefresh = true;
  // Any request that needs a token would do: the expired one forces a renewal, and its refusal
  // signs the device out without a call to logout.
  await apiService.getSubscriptionQuickLink();
  expect(session.getValue()).toMatchObject({ isAuthenticated: false, user: null });
  expect(await storage.getAuthToken()).toBeNull();
});
