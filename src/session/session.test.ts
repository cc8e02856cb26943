/*
 * Drives whole sessions over simulated stores, a simulated network and doubles of the services,
 * and checks what is left in the state, the storage and the query cache. Most tests store a
 * session, start one, let the fake clock run with settle and then enter, leave or refresh an
 * account while something is slow or fails. Delays are written as timers, so the order of
 * overlapping answers follows from their milliseconds. The hooks empty the stores before a test
 * and stop the session after it. The groups go from entering and leaving to starting, reading the
 * account, the device slot and Telegram.
 */
import { persistMobileSessionTokens } from '@/api/accountRecords';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { getDeviceId } from '@/core/identity';
import { persistVpnSubscriptionAccess } from '@/core/subscription';
import { loadOfflineSession, saveOfflineSession } from '@/core/offlineSession';
import { queryClient } from '@/queries/queryClient';
import { storage } from '@/core/storage';
import { ACCOUNT_KEYS, DEVICE_KEYS } from '@/core/storageKeys';
import { place, shutVpn } from '@/core/testing';
import { simulated } from '@/platform/testing';
import { snapshotOf } from '@/telemetry/testSnapshot';
import { confirmVpnAccess, isVpnSessionAllowed, readVpnAccess } from '@/vpn/gates';
import type { VPNSnapshot } from '@/vpn/types';
import type { Session } from './session';
import { jwt, me, subscription, testSession } from './testSession';

const ANN = { id: '1', name: 'Ann', email: 'ann@example.org' };
/**
 * Both users have an e-mail address, which makes them bound accounts and no guests.
 */
const BOB = { id: '2', name: 'Bob', email: 'bob@example.org' };
/**
 * Stands for the device id of the previous account, so a test can see whether requests would still
 * go out under it.
 */
const PREVIOUS_DEVICE = 'backend-device-of-ann';

/**
 * Holds what session.start() returned, so that afterEach can end a session a test left running; it
 * stays null where nothing was started.
 */
let stop: (() => void) | null = null;

function start(session: Session): void {
  stop = session.start();
}

/** Long enough for everything that doesn't wait for a timer of its own. */
async function settle(ms = 10): Promise<void> {
  // The asynchronous form also lets promises run between the timers, so chains of storage calls
  // get through.
  await jest.advanceTimersByTimeAsync(ms);
}

async function storeSession(over: Record<string, string> = {}): Promise<void> {
  await getDeviceId();
  await storage.setAuthToken(jwt());
  await storage.setRefreshToken('refresh');
  await saveOfflineSession({ user: ANN, subscription: subscription() });
  // The extra entries come last and can thus replace the owner's flags or add others.
  const flags = { '@corvath:guest_mode': 'false', '@corvath:user_role': 'owner', ...over };
  for (const [key, value] of Object.entries(flags)) await storage.setString(key, value);
  await storage.setCurrentDeviceId(PREVIOUS_DEVICE);
  queryClient.setQueryData(['devices'], ['old device']);
  // Written past the storage module, to find out whether a change of account also removes the
  // persisted query cache.
  simulated.keyValue.entries.set('corvath:rq_cache', 'old cache');
}

/** From now on the device has no room for anything. */
function fillUp(): void {
  const { keyValue, keychain } = simulated;
  const refuse = async () => {
    throw new Error('disk full');
  };
  // Reads go on working; writing and removing are what fails from here on.
  for (const write of ['setItem', 'multiSet', 'removeItem', 'multiRemove'] as const) {
    jest.spyOn(keyValue.api, write).mockImplementation(refuse);
  }
  jest.spyOn(keychain.api, 'setGenericPassword').mockImplementation(refuse);
}

beforeEach(async () => {
  jest.useFakeTimers();
  await storage.clearAll();
  queryClient.clear();
});

afterEach(() => {
  // A session stopped after its timers turned real could leave work running into the next test.
  stop?.();
  stop = null;
  queryClient.clear();
  jest.useRealTimers();
  jest.restoreAllMocks();
});

describe('entering a session', () => {
  // The doubles look at the epoch and the token at the moment they are called, because the order
  // of the steps can't be seen from the final state.
  test('raises the epoch first, wipes the previous account, then stores the new one', async () => {
    await storeSession();
    const { session, services, steps } = testSession();
    start(session);
    await settle();
    const epoch = storage.getSessionEpoch();
    let epochAtDisconnect = 0;
    // The text tells a double that was never called from a token that was already gone, which
    // reads as null.
    let tokenAtClear: unknown = 'not asked';
    services.vpn.disconnect.mockImplementation(async () => {
      epochAtDisconnect = storage.getSessionEpoch();
      steps.push('disconnect');
    });
    services.catalogue.clearCache.mockImplementation(async () => {
      tokenAtClear = await storage.getAuthToken();
      steps.push('clear locations');
    });
    // Emptied in place, since the doubles go on pushing into this same array.
    steps.length = 0;

    await session.signInWithBackendSession('new token', BOB, subscription({ id: '8' }), { role: 'child' });

    // The epoch has to be up before the slow stop of the tunnel, or answers for the old account
    // arriving meanwhile would still look current.
    expect(epochAtDisconnect).toBe(epoch + 1);
    expect(steps).toEqual(['disconnect', 'stop pulse', 'clear locations']);
    // The old token is gone and the new one not yet stored while the locations are cleared, so the
    // two accounts don't meet in the store.
    expect(tokenAtClear).toBeNull();
    expect(session.getValue()).toMatchObject({
      user: BOB,
      subscription: { id: '8' },
      userRole: 'child',
      isAuthenticated: true,
      isGuestMode: false,
      permissions: { canInvite: false },
    });
    expect(await storage.getAuthToken()).toBe('new token');
    // The sign-in brought no refresh token. The old one must not stay, or it could renew the
    // previous account's session under the new user.
    expect(await storage.getRefreshToken()).toBeNull();
    expect(await loadOfflineSession()).toMatchObject({ user: BOB, subscription: { id: '8' } });
    expect(queryClient.getQueryData(['devices'])).toBeUndefined();
    expect(simulated.keyValue.entries.has('corvath:rq_cache')).toBe(false);
    // Requests must not go out under the previous account's device.
    expect(await storage.getCurrentDeviceId()).toBe(await getDeviceId());
    expect(await getDeviceId()).not.toBe(PREVIOUS_DEVICE);
  });

  // The draft survives when a guest becomes an account or when the same user returns, and goes
  // when another user follows an owner. The difficulty is that the second try must still know who
  // typed it after the first has wiped the account's entries.
  test.each([
    ['a guest', { '@corvath:guest_mode': 'true', '@corvath:user_role': 'guest' }, BOB, 'It says "blocked"'],
    ['an owner', {}, BOB, null],
    ['an owner who signs in again', {}, ANN, 'It says "blocked"'],
  ])('what %s typed to support goes on only with the one who typed it', async (_who, stored, next, draft) => {
    await storeSession({ ...stored, '@corvath:support_draft': 'It says "blocked"' });
    const { session, services } = testSession();
    // As with a link that starts the application.
    start(session);
    // The first try hangs when everything is wiped, and in the second one the store fails once.
    services.catalogue.clearCache.mockImplementationOnce(async () => {
      await storage.clearAccountEntries();
      // As an open chat does.
      await storage.setString('@corvath:support_sent', '[]');
      return new Promise<never>(() => undefined);
    });
    // Not awaited, because this try hangs in the catalogue for good; the second one has to get
    // past it.
    void session.signInWithBackendSession('new token', next, null);
    await settle();
    services.clearPresencePulse.mockImplementationOnce(async () =>
      simulated.keyValue.controls.failNext('getItem'),
    );
    await session.signInWithBackendSession('new token', next, null);
    expect(await storage.getString('@corvath:support_draft')).toBe(draft);
  });

  // A blank token is refused like a missing one, before the epoch is raised, so the old session
  // loses neither its tunnel nor its tokens.
  test.each([
    ['no token', undefined],
    ['a blank token', ' '],
  ])('an answer with %s is a failed sign-in and leaves the old session alone', async (_name, accessToken) => {
    await storeSession();
    const { session, api, steps } = testSession();
    start(session);
    await settle();
    const token = await storage.getAuthToken();
    api.authEmailVerify.mockResolvedValue({
      success: true,
      data: { accessToken, user: BOB, subscription: null, role: 'owner' },
    });
    const epoch = storage.getSessionEpoch();

    expect(await session.loginWithEmail('bob@example.org', '123456')).toEqual({
      ok: false,
      errorCode: 'unknown',
    });
    // An unchanged epoch shows that the refusal came before the change of account had begun.
    expect(storage.getSessionEpoch()).toBe(epoch);
    expect(steps).not.toContain('disconnect');
    expect(session.getValue().user).toMatchObject(ANN);
    expect(await storage.getAuthToken()).toBe(token);
  });

  // A waiting reconnection counts as a tunnel the user wants, although its state is 'error'.
  test.each<[string, Partial<VPNSnapshot>, boolean]>([
    ['that was up comes back', { state: 'connected' }, true],
    ['that was being connected comes up', { state: 'connecting' }, true],
    ['that waited to reconnect comes up', { state: 'error', reconnectScheduledAt: 5000 }, true],
    ['that was down stays down', { state: 'idle' }, false],
  ])('a tunnel %s under the new account', async (_what, snapshot, comesBack) => {
    const { session, services } = testSession();
    const location = place('berlin', 'DE');
    // Given once, so the wanted state is seen by a single reading, as it would be before the
    // tunnel is stopped; later readings get the double's own answer.
    services.vpn.getSnapshot.mockReturnValueOnce({ ...snapshotOf('idle', { location }), ...snapshot });
    await session.signInWithBackendSession('b', BOB, subscription());
    expect(services.comeBackTo.mock.calls).toEqual(comesBack ? [[location]] : []);
  });

  // The first sign-in sees a connected tunnel and fails before it can bring it back. The logout
  // has to drop that intention, or the next sign-in would connect on behalf of an account that is
  // gone.
  test('a tunnel that a failed sign-in took down stays down after a logout', async () => {
    const { session, services } = testSession();
    services.vpn.getSnapshot.mockReturnValueOnce(snapshotOf('connected'));
    services.catalogue.clearCache.mockRejectedValue(new Error('disk full'));
    await expect(session.signInWithBackendSession('b', BOB, null)).rejects.toThrow('disk full');
    // Removes the lasting rejection, so the logout and the second sign-in run without a fault.
    services.catalogue.clearCache.mockReset();
    await session.logout();
    await session.signInWithBackendSession('b', BOB, null);
    expect(services.comeBackTo).not.toHaveBeenCalled();
  });

  test('a bound user is no guest, an unbound one only when entered as a guest', async () => {
    const { session } = testSession();
    // The guest flag is overruled by the user's e-mail address, and the given role 'child' stays.
    await session.signInWithBackendSession('t', BOB, null, { guestMode: true, role: 'child' });
    expect(session.getValue()).toMatchObject({ isGuestMode: false, userRole: 'child' });

    // With just an id the user is unbound, so the guest flag holds, and entryRole turns the given
    // 'owner' into 'guest'.
    await session.signInWithBackendSession('t', { id: '9' }, null, { guestMode: true, role: 'owner' });
    expect(session.getValue()).toMatchObject({ isGuestMode: true, userRole: 'guest' });
  });

  // Each row breaks one operation of the key-value store a single time; the sign-in must carry on
  // and still store its token.
  test.each(['multiRemove', 'getAllKeys', 'removeItem', 'setItem'])(
    'a store whose %s fails once costs nobody the sign-in',
    async (operation) => {
      await storeSession();
      const { session } = testSession();
      start(session);
      await settle();
      // Set after the start has settled, so the failure hits the sign-in and isn't used up by the
      // start.
      simulated.keyValue.controls.failNext(operation);
      await session.signInWithBackendSession('t', BOB, null, { refreshToken: 'r' });
      expect(session.getValue()).toMatchObject({ user: BOB, isAuthenticated: true });
      expect(await storage.getAuthToken()).toBe('t');
    },
  );

  // Here the catalogue fails on each call, after the old tokens have been removed. Going back to
  // the previous user would show a name whose requests can't be authorised, so the session ends
  // signed out.
  test('a failure after the wipe ends signed out, not under the old name without a token', async () => {
    await storeSession();
    const { session, services } = testSession();
    start(session);
    await settle();
    services.catalogue.clearCache.mockRejectedValue(new Error('disk full'));

    await expect(session.signInWithBackendSession('t', BOB, null)).rejects.toThrow('disk full');
    expect(session.getValue()).toMatchObject({ user: null, isAuthenticated: false });
  });

  // The role is written after the tokens, so failing on its key leaves a half-stored account that
  // has to be undone.
  test('a failure after the new tokens were stored takes them away again, and the access too', async () => {
    await storeSession();
    const { session } = testSession();
    start(session);
    await settle();
    // Kept from before the spy, so the other keys are still written through the real method.
    const { setString } = storage;
    const failing = jest.spyOn(storage, 'setString').mockImplementation(async (key, value) => {
      if (key !== '@corvath:user_role') return setString(key, value);
      // The pause gives writes that run beside this one, such as the access for the tunnel, time
      // to finish before the failure.
      await settle();
      throw new Error('disk full');
    });
    await expect(session.signInWithBackendSession('t', BOB, subscription())).rejects.toThrow('disk full');
    // Gives the storage its real method back before the checks.
    failing.mockRestore();
    expect(session.getValue()).toMatchObject({ user: null, isAuthenticated: false });
    expect(await storage.getAuthToken()).toBeNull();
    // The background part holds its own copy of the access, which must be withdrawn along with the
    // tokens.
    expect(simulated.background.accessState()?.allowed).toBe(false);
  });

  // What decides is whose token is in the store when the sign-in breaks off: with 'old' the
  // previous account still works, with 'new' its token has already been replaced.
  test.each([
    ['goes on with its own tokens', 'old', ANN],
    ['ends when the answer has taken their place', 'new', null],
  ])('when the tunnel refuses to stop, the previous session %s', async (_name, stored, user) => {
    await storeSession();
    const { session, services } = testSession();
    start(session);
    await settle();
    // Placed after the start, so the running session doesn't notice; 'new' equals the token of the
    // sign-in below and plays an answer that was stored early.
    await storage.setAuthToken(stored);
    services.vpn.disconnect.mockRejectedValueOnce(new Error('no service'));
    await expect(session.signInWithBackendSession('new', BOB, null)).rejects.toThrow('no service');
    expect(session.getValue()).toMatchObject({ user, isAuthenticated: user !== null });
    // For the ended session the expression is null, so no token may be left; otherwise it is the
    // old one.
    expect(await storage.getAuthToken()).toBe(user && stored);
  });

  // Both ways must name the user again after the epoch has moved, the failed sign-in included,
  // although its user is the same as before.
  test.each([
    ['has signed in again', undefined],
    ['goes on after a failed sign-in', new Error('no service')],
  ])('telemetry names a user who %s', async (_who, fault) => {
    await storeSession();
    const { session, services } = testSession();
    start(session);
    await settle();
    // As the analytics do, which forget the user with the session epoch.
    services.analytics.setUser.mockClear();
    if (fault) services.vpn.disconnect.mockRejectedValueOnce(fault);
    await session.signInWithBackendSession('new', ANN, subscription()).catch(() => undefined);
    expect(services.analytics.setUser).toHaveBeenLastCalledWith('1', 'account', '1');
  });

  // The sign-in waits 1000 ms for the tunnel. The reading starts at 500 ms and answers at 3500 ms,
  // long after the new account has been entered.
  test('an answer that was asked for under the old tokens does not reach the new account', async () => {
    await storeSession();
    const { session, api, services } = testSession();
    start(session);
    await settle();
    services.vpn.disconnect.mockImplementationOnce(() => new Promise((done) => setTimeout(done, 1000)));
    const signIn = session.signInWithBackendSession('t', BOB, null, { role: 'child' });
    await settle(500);
    api.getMobileMe.mockImplementationOnce(async () => {
      await new Promise((resolve) => setTimeout(resolve, 3000));
      return me();
    });
    const refresh = session.refreshSubscription({ force: true });
    await settle(1000);
    await signIn;
    await settle(5000);
    await refresh;
    // The late answer would have changed the role and brought a subscription; 'child' and null
    // show that it was dropped whole.
    expect(session.getValue()).toMatchObject({ user: BOB, userRole: 'child', subscription: null });
    expect((await loadOfflineSession())?.user).toEqual(BOB);
  });

  // With no session before it, a one-time token needs no wipe, so no step is recorded. The second
  // half has the answer come 1000 ms after the request, when a logout has already gone by.
  test('a one-time token enters in place, and not after a logout', async () => {
    const { session, api, steps } = testSession();
    const answer = {
      success: true as const,
      data: { accessToken: 't', user: BOB, subscription: subscription(), role: 'owner' },
    };
    api.authenticateWithToken.mockResolvedValueOnce(answer);
    expect(await session.login('0123456789')).toBe(true);
    expect(steps).toEqual([]);
    expect(session.getValue()).toMatchObject({ user: BOB, userRole: 'owner', deviceSlotChecking: true });

    await session.logout();
    api.authenticateWithToken.mockImplementationOnce(async () => {
      await new Promise((resolve) => setTimeout(resolve, 1000));
      return answer;
    });
    const late = session.login('0123456789');
    await session.logout();
    await settle(1000);
    // A token that was overtaken gives false and no rejection, so the caller sees a login that
    // didn't take place.
    expect(await late).toBe(false);
    expect(session.getValue()).toMatchObject({ user: null, isAuthenticated: false });
  });

  test('of two sign-ins the later one wins, whole', async () => {
    const { session, services } = testSession();
    // Just the first sign-in is held for 500 ms; the second gets the double's normal answer and
    // finishes in between.
    services.catalogue.clearCache.mockImplementationOnce(
      () => new Promise((resolve) => setTimeout(resolve, 500)),
    );
    // The rejection is turned into its message at once, so it is handled although the test awaits
    // it much later.
    const first = session
      .signInWithBackendSession('of Ann', ANN, null)
      .catch((error: Error) => error.message);
    await settle();
    await session.signInWithBackendSession('of Bob', BOB, null);
    await settle(1000);
    // The earlier sign-in wakes up, finds another epoch and breaks off instead of storing its
    // tokens over the newer ones.
    expect(await first).toBe('Session changed');
    expect(await storage.getAuthToken()).toBe('of Bob');
    expect((await loadOfflineSession())?.user).toEqual(BOB);
    expect(queryClient.getQueryData(['user'])).toEqual(BOB);
  });

  test('a guest whose registration begins during a sign-in does not get into it', async () => {
    const { session, services, api } = testSession();
    const user = { id: '5', name: 'Гость', telegramId: null };
    api.registerAppUser.mockImplementation(async () => {
      await new Promise((resolve) => setTimeout(resolve, 1000));
      return { success: true, data: { guest_id: '5', token: jwt(), me: { user, role: 'guest' } } };
    });
    // Starts the registration in the middle of the sign-in's wipe. Its answer comes a second
    // later, when the sign-in is already through.
    services.catalogue.clearCache.mockImplementationOnce(async () => void session.startGuestTrial());
    // Somebody who was invited may have no address.
    const invited = { id: '2', name: 'Bob', email: null, telegramId: null };
    // A user with neither address nor Telegram id is still no guest, because this sign-in doesn't
    // ask for guest mode.
    await session.signInWithBackendSession('of Bob', invited, null, { role: 'child' });
    await settle(5000);
    expect(await storage.getAuthToken()).toBe('of Bob');
    expect(session.getValue()).toMatchObject({ user: invited, isGuestMode: false });
  });

  // The logout starts while the sign-in is held in the catalogue for 500 ms. When the sign-in goes
  // on it must break off, or it would store a token after the user had left.
  test('a logout that begins during a sign-in wins', async () => {
    const { session, services } = testSession();
    services.catalogue.clearCache.mockImplementationOnce(
      () => new Promise((resolve) => setTimeout(resolve, 500)),
    );
    const signIn = session.signInWithBackendSession('t', BOB, null).catch((error: Error) => error.message);
    await settle();
    const logout = session.logout();
    await settle(1000);
    await logout;
    expect(await signIn).toBe('Session changed');
    expect(await storage.getAuthToken()).toBeNull();
    expect(session.getValue().isAuthenticated).toBe(false);
  });
});

// At 50 ms a screen asks for the subscription while the start's own reading, 200 ms long, is still
// out. The two have to share one request.
test.each([
  ['a guest', { '@corvath:guest_mode': 'true', '@corvath:user_role': 'guest' }],
  ['an owner', {}],
])('%s is asked about once at a start, whoever needs it', async (_who, stored) => {
  await storeSession(stored);
  const { session, api } = testSession();
  const after = async <T>(ms: number, answer: T) => {
    await new Promise((resolve) => setTimeout(resolve, ms));
    return answer;
  };
  api.getMobileMe.mockImplementation(() => after(200, me()));
  api.getUser.mockImplementation(() => after(280, { success: true, data: BOB }));
  // A quick link that succeeds sends the owner through the longer path, in which the role is read
  // from the account answer as well.
  api.getSubscriptionQuickLink.mockImplementation(() => after(280, { success: true, data: {} } as never));
  start(session);
  await settle(50);
  void session.refreshSubscription();
  await settle(600);
  // The window ends at 650 ms, before the follow-up reading that comes 1200 ms after the quick
  // link.
  expect(api.getMobileMe).toHaveBeenCalledTimes(1);
  expect(session.getValue().userRole).toBe('owner');
});

describe('logout', () => {
  // The backend needs the old token to know which session ends, so the wipe has to wait for its
  // answer, here 4000 ms.
  test('runs once, tells the backend with the old token, and leaves nothing of the account', async () => {
    await storeSession();
    const { session, api, events } = testSession();
    start(session);
    await settle();
    const token = await storage.getAuthToken();
    let told: unknown;
    api.logoutCurrentSession.mockImplementation(async () => {
      told = await storage.getAuthToken();
      await new Promise((resolve) => setTimeout(resolve, 4000));
    });

    const first = session.logout();
    let secondIsBack = false;
    // A second logout returns at once instead of waiting for the first one.
    void session.logout().then(() => (secondIsBack = true));
    await settle(100);
    expect(secondIsBack).toBe(true);
    // While the backend is being told, the session is still shown as signed in.
    expect(session.getValue().isAuthenticated).toBe(true);
    await settle(4000);
    await first;

    expect(api.logoutCurrentSession).toHaveBeenCalledTimes(1);
    expect(told).toBe(token);
    expect(events()).toContain('logout_succeeded');
    expect(session.getValue()).toMatchObject({ user: null, subscription: null, isAuthenticated: false });
    await settle(2000);
    expect(await loadOfflineSession()).toBeNull();
    // Both simulated stores are put into one text, so a remainder is found whatever key it hides
    // under.
    const left = JSON.stringify([...simulated.keyValue.entries, ...simulated.keychain.entries]);
    // The quotation mark after "refresh" limits the match to the stored token's value; keys that
    // contain the word don't count.
    expect(left).not.toMatch(/Ann|ann@|refresh"|old cache/);
    // The onboarding belongs to the device and outlives the account.
    expect(await storage.getOnboardingCompleted()).toBe(true);
  });

  // The two lists of storage keys are the contract here: each entry under an account key must go,
  // whichever way the account changes. A key put into the wrong list would fail this test.
  test.each(['a logout', 'another sign-in'])(
    '%s removes what is the account’s, not what is the device’s',
    async (way) => {
      await storeSession();
      const { session } = testSession();
      start(session);
      await settle();
      const { entries } = simulated.keyValue;
      const fill = (keys: object, text: string) =>
        Object.values(keys).forEach((key) => entries.set(/[:_]$/.test(key) ? `${key}7` : key, text));
      // Written straight into the simulated store, since the text needn't be valid for its key.
      fill(DEVICE_KEYS, 'of the device');
      fill(ACCOUNT_KEYS, 'of Ann');
      const change =
        way === 'a logout' ? session.logout() : session.signInWithBackendSession('of Bob', BOB, null);
      await settle(5000);
      await change;
      const texts = [...entries.values()];
      // Compared by text and not by key, because the sign-in writes some of the same keys again
      // with its own values.
      expect(texts.filter((text) => text === 'of Ann')).toEqual([]);
      // The onboarding and the device's id are written anew.
      expect(texts.filter((text) => text === 'of the device').length).toBeGreaterThan(
        Object.keys(DEVICE_KEYS).length - 4,
      );
    },
  );

  // These choices return although the logout wipes the account's entries. A smart mode that was
  // switched off is not carried over and reads as null.
  test.each([
    ['smart_location_mode', 'true', 'true'],
    ['smart_location_mode', 'false', null],
    ['favorite_location_ids', '["nl-1"]', '["nl-1"]'],
    ['recent_location_ids', '["nl-1"]', '["nl-1"]'],
    ['traffic_limit_interstitial_seen', 'traffic_limit:current', 'traffic_limit:current'],
    ['growth:traffic:100:current', 'true', 'true'],
    ['growth:seen:annual:1', 'true', 'true'],
  ])('after a logout and a sign-in, %s of %j is %j', async (name, before, after) => {
    await storeSession({ [`@corvath:${name}`]: before });
    const { session } = testSession();
    const logout = session.logout();
    await settle(5000);
    await logout;
    // The same user signs in again; the sign-in goes through its own wipe, which must spare these
    // entries as well.
    await session.signInWithBackendSession('t', ANN, null);
    expect(await storage.getString(`@corvath:${name}`)).toBe(after);
  });

  // Stopping the tunnel takes time, and a screen may read the account meanwhile. That successful
  // answer would normally renew the access, which would let the tunnel come up again in the middle
  // of the change.
  test.each(['a logout', 'another sign-in'])(
    '%s lets nothing connect while it stops the tunnel, though a screen reads the account once more',
    async (way) => {
      await storeSession();
      const { session, services, api } = testSession();
      start(session);
      await settle();
      await persistVpnSubscriptionAccess(subscription());
      // The first entry proves that access existed, so the later false comes from the change and
      // not from a missing setup.
      const allowed: boolean[] = [await isVpnSessionAllowed()];
      services.vpn.disconnect.mockImplementationOnce(async () => {
        api.getMobileMe.mockResolvedValueOnce(me());
        await session.refreshSubscription({ force: true });
        // Asked from within the stop of the tunnel, the moment at which the access must already be
        // closed.
        allowed.push(await isVpnSessionAllowed());
        return undefined as never;
      });
      const change =
        way === 'a logout' ? session.logout() : session.signInWithBackendSession('of Bob', BOB, null);
      await settle(5000);
      await change;
      expect(allowed).toEqual([true, false]);
    },
  );

  // Two readings overlap the 4000 ms for which the backend is being told. One answers at once
  // after a second; the other starts at about 2 s, answers 6 s later and so lands after the logout
  // is over.
  test('what a screen reads again while the backend is being told goes too', async () => {
    await storeSession();
    const { session, api } = testSession();
    start(session);
    await settle();
    api.logoutCurrentSession.mockImplementation(() => new Promise((resolve) => setTimeout(resolve, 4000)));
    const logout = session.logout();
    await settle(1000);
    api.getMobileMe.mockResolvedValueOnce(me());
    void session.refreshSubscription({ force: true });
    await settle(1000);
    api.getMobileMe.mockImplementationOnce(async () => {
      await new Promise((resolve) => setTimeout(resolve, 6000));
      return me();
    });
    void session.refreshSubscription({ force: true });
    await settle(10_000);
    await logout;
    expect(session.getValue()).toMatchObject({ user: null, isAuthenticated: false });
    expect(await loadOfflineSession()).toBeNull();
    expect(await storage.getString('@corvath:user_role')).toBeNull();
    // Zero as the end of the access keeps the tunnel shut, where a time from the screen's reading
    // would have opened it again.
    expect(await storage.getString('@corvath:vpn_access_valid_until')).toBe('0');
  });

  // The first session never hears back from the backend and is stopped, as if the application had
  // been closed. A second session over the same stores must find the note and finish the job.
  test('that the end of the application cut short is finished by the next start', async () => {
    await storeSession();
    const closed = testSession();
    start(closed.session);
    await settle();
    closed.api.logoutCurrentSession.mockReturnValue(new Promise(() => undefined));
    void closed.session.logout();
    await settle(1000);
    // Ends the first session's listeners and timers, so that whatever happens from here on is the
    // second one's work.
    stop?.();

    const token = await storage.getAuthToken();
    const { session, api } = testSession();
    let told: unknown;
    api.logoutCurrentSession.mockImplementation(async () => {
      told = await storage.getAuthToken();
      // Nothing can be pressed that would go on with the old tokens.
      expect(session.getValue()).toMatchObject({ isAuthenticated: false, authHydrating: true });
    });
    start(session);
    await settle(5000);
    // Written this way so that two missing tokens don't pass as equal: a null token makes the left
    // side null and the expected value fails the match.
    expect(token && told).toBe(token);
    expect(session.getValue()).toMatchObject({
      isAuthenticated: false,
      authHydrating: false,
      initialSubscriptionSyncPending: false,
    });
    expect(await storage.getAuthToken()).toBeNull();
    // The note goes once the logout is complete, or each later start would log out again.
    expect(simulated.keyValue.entries.has('@corvath:unfinished_logout')).toBe(false);
  });

  test('that a keychain does not carry out is finished by the next start', async () => {
    await storeSession();
    const { session } = testSession();
    start(session);
    await settle();
    // With both operations refused, the token can be neither deleted nor overwritten.
    for (const operation of ['resetGenericPassword', 'setGenericPassword'] as const) {
      jest.spyOn(simulated.keychain.api, operation).mockRejectedValue(new Error('busy'));
    }
    await session.logout();
    expect(session.getValue()).toMatchObject({ user: null, isAuthenticated: false });
    // The screens are signed out already, but the note stays, since a token is still in the
    // keychain and would otherwise restore the account at the next start.
    expect(await storage.getString('@corvath:unfinished_logout')).toBe('true');
  });

  // The first stop of the tunnel hangs and holds the logout; later stops are refused and break the
  // sign-in. Elsewhere a failed sign-in lets the previous session go on, but here the user had
  // already asked to leave.
  test('holds although a sign-in comes in between and fails', async () => {
    await storeSession();
    const { session, services } = testSession();
    start(session);
    await settle();
    services.vpn.disconnect
      .mockReturnValueOnce(new Promise(() => undefined))
      .mockRejectedValue(new Error('no service'));
    void session.logout();
    await settle();
    await expect(session.signInWithBackendSession('new token', BOB, null)).rejects.toThrow('no service');
    expect(session.getValue()).toMatchObject({ user: null, isAuthenticated: false });
    expect(await storage.getAuthToken()).toBeNull();
  });

  // Neither a tunnel that won't stop nor a catalogue that can't be cleared may keep the user
  // signed in.
  test('reaches the signed-out state when a store fails on the way', async () => {
    await storeSession();
    const { session, services, events } = testSession();
    start(session);
    await settle();
    services.vpn.disconnect.mockRejectedValue(new Error('no service'));
    services.catalogue.clearCache.mockRejectedValue(new Error('disk full'));

    // Resolves in spite of both faults; they are reported as events and not thrown to the screen
    // that called it.
    await session.logout();
    expect(events()).toEqual(expect.arrayContaining(['logout_vpn_disconnect_failed', 'logout_failed']));
    expect(session.getValue()).toMatchObject({ user: null, isAuthenticated: false });
    expect(await storage.getAuthToken()).toBeNull();
    expect(await loadOfflineSession()).toBeNull();
  });

  // The reading is asked for just before the logout and answers 3000 ms later. It must bring back
  // neither the user nor the stored role or snapshot.
  test('an answer about the old account that comes later changes nothing', async () => {
    await storeSession();
    const { session, api } = testSession();
    api.getMobileMe.mockImplementation(async () => {
      await new Promise((resolve) => setTimeout(resolve, 3000));
      return me();
    });
    start(session);
    await settle();
    const refresh = session.refreshSubscription({ force: true });
    await session.logout();
    // Far longer than the answer takes, so delayed writes of the session have had their turn, too.
    await settle(20_000);
    await refresh;
    expect(session.getValue()).toMatchObject({ user: null, isAuthenticated: false });
    expect(await loadOfflineSession()).toBeNull();
    expect(await storage.getString('@corvath:user_role')).toBeNull();
  });
});

describe('start', () => {
  // A start without tokens registers a guest by itself. The screen's own request joins that
  // registration, so the backend creates one guest and not two.
  test('without a session registers a guest, once for all who ask', async () => {
    const { session, api } = testSession();
    const user = { id: '5', name: 'Гость', telegramId: null };
    api.registerAppUser.mockResolvedValue({
      success: true,
      data: {
        guest_id: '5',
        token: jwt(),
        me: { user, subscription: subscription({ id: '5' }), role: 'guest' },
      },
    });
    start(session);
    const second = session.startGuestTrial();
    await settle();
    expect(await second).toBe(true);
    expect(api.registerAppUser).toHaveBeenCalledTimes(1);
    expect(session.getValue()).toMatchObject({
      user,
      isGuestMode: true,
      userRole: 'guest',
      authHydrating: false,
      initialSubscriptionSyncPending: false,
      isLoading: false,
    });
  });

  // The first registration answers at 12 s. The sign-in comes at 1 s, then a logout, then a second
  // registration that finishes well before the first one's answer arrives.
  test('a sign-in during the first registration leaves nothing of it, and a later one is not held up by it', async () => {
    const { session, api, events } = testSession();
    const guest = { id: '5', name: 'Гость', telegramId: null };
    const registered = {
      success: true as const,
      data: { guest_id: '5', token: jwt(), me: { user: guest, subscription: subscription(), role: 'guest' } },
    };
    api.registerAppUser.mockImplementationOnce(async () => {
      await new Promise((resolve) => setTimeout(resolve, 12_000));
      return registered;
    });
    start(session);
    await settle(1000);
    await session.signInWithBackendSession('t', BOB, null);
    // The sign-in also clears the loading flags of the start it has interrupted, as the overtaken
    // registration no longer does so.
    expect(session.getValue()).toMatchObject({ authHydrating: false, initialSubscriptionSyncPending: false });
    await session.logout();
    api.registerAppUser.mockResolvedValueOnce(registered);
    const second = session.startGuestTrial();
    await settle(1000);
    expect(await second).toBe(true);
    expect(session.getValue().user).toEqual(guest);
    await settle(15_000);
    // One success event shows that the late answer of the first registration was not counted as
    // another guest.
    expect(events().filter((name) => name === 'anonymous_registration_succeeded')).toHaveLength(1);
    expect(session.getValue()).toMatchObject({ user: guest, isAuthenticated: true });
  });

  // No pause between start and sign-in: the start is still reading its stores when the account
  // changes.
  test('a sign-in that comes before the stores were read ends the start as well', async () => {
    await storeSession();
    const { session } = testSession();
    start(session);
    await session.signInWithBackendSession('t', BOB, null);
    // Long enough for the start's waits and retries to end; none of them may bring the stored
    // account back.
    await settle(20_000);
    expect(session.getValue()).toMatchObject({
      user: BOB,
      authHydrating: false,
      initialSubscriptionSyncPending: false,
    });
  });

  // A local sign-out just changes the state: the snapshot, the tunnel and the epoch stay. The
  // cleaning up falls to the next account that enters, here a guest.
  test('after a refused token refresh, a new guest inherits nothing', async () => {
    await storeSession({ '@corvath:device_registered': 'true' });
    await storage.setVlessUriById({ de: 'vless://secret-of-ann' });
    const { session, api, services } = testSession();
    start(session);
    await settle();
    // Keeps the present epoch, to show that the local sign-out leaves it as it is and the
    // registration raises it.
    const isSameSession = storage.sameSession();
    await session.signOutLocally();
    expect(session.getValue()).toMatchObject({ user: null, isAuthenticated: false });
    expect(api.logoutCurrentSession).not.toHaveBeenCalled();
    expect(services.vpn.disconnect).not.toHaveBeenCalled();
    expect(await loadOfflineSession()).not.toBeNull();
    expect(isSameSession()).toBe(true);

    const guest = { id: '5', name: 'Гость', telegramId: null };
    api.registerAppUser.mockResolvedValue({
      success: true,
      data: { guest_id: '5', token: jwt(), me: { user: guest, subscription: subscription(), role: 'guest' } },
    });
    const location = place('berlin', 'DE');
    services.vpn.getSnapshot.mockReturnValue(snapshotOf('connected', { location }));
    // Two screens ask at the same moment; both get true from the one registration.
    const registrations = await Promise.all([session.startGuestTrial(), session.startGuestTrial()]);
    expect(registrations).toEqual([true, true]);
    expect(api.registerAppUser).toHaveBeenCalledTimes(1);
    // Typed texts and late answers are told apart by it.
    expect(isSameSession()).toBe(false);
    // The tunnel of the previous account runs with that account's key.
    expect(services.vpn.disconnect).toHaveBeenCalledTimes(1);
    expect(services.comeBackTo.mock.calls).toEqual([[location]]);
    expect(services.catalogue.clearCache).toHaveBeenCalled();
    // Connection addresses carry the account's secrets, so they must not pass to the guest.
    expect(await storage.getVlessUriById()).toEqual({});
    expect(queryClient.getQueryData(['devices'])).toBeUndefined();
    expect((await loadOfflineSession())?.user).toEqual(guest);
    expect(await storage.getCurrentDeviceId()).not.toBe(PREVIOUS_DEVICE);
  });

  // What the guest waits for follows from the failure: no answer without a network is 'network',
  // no answer with one is 'service', and so are 503 and 429. A 403 is a decision that waiting
  // won't change, hence null. A failure with neither a status nor a missing answer lies on the
  // device.
  test.each([
    [{ unanswered: true }, 'none', 'network'],
    [{ unanswered: true }, 'wifi', 'service'],
    [{ httpStatus: 503 }, 'wifi', 'service'],
    [{ httpStatus: 429 }, 'wifi', 'service'],
    [{ httpStatus: 403 }, 'wifi', null],
    [{ error: 'disk full' }, 'wifi', 'device'],
  ] as const)('after %j over %s a guest awaits: %s', async (failure, network, guestAwaits) => {
    simulated.setNetwork(network);
    const { session, api } = testSession();
    api.registerAppUser.mockResolvedValue({ success: false, ...failure });
    start(session);
    await settle();
    expect(session.getValue()).toMatchObject({ isAuthenticated: false, guestAwaits });
  });

  // The store fills up after the service has answered, so the registration itself works and
  // keeping its result is what fails.
  test('a guest whom a full phone can’t keep is awaited, too', async () => {
    const { session, api } = testSession();
    api.registerAppUser.mockImplementation(async () => {
      fillUp();
      return { success: true, data: { guest_id: '5', token: jwt(), me: me().data } };
    });
    start(session);
    await settle(5000);
    expect(session.getValue()).toMatchObject({ isAuthenticated: false, guestAwaits: 'device' });
  });

  // Collects each value that reaches the screens during the second try. A passing null would make
  // the waiting notice flicker.
  test('a guest who is awaited stays so through another try that fails', async () => {
    const { session, api } = testSession();
    api.registerAppUser.mockResolvedValue({ success: false, unanswered: true });
    start(session);
    await settle();
    const seen: unknown[] = [];
    session.store.subscribe(() => seen.push(session.getValue().guestAwaits));
    expect(await session.startGuestTrial()).toBe(false);
    expect(new Set(seen)).toEqual(new Set(['service']));
  });

  // The plan on show after the failure is a placeholder. It may stand in the state, but must not
  // reach the snapshot, where the next start would take it for a real one.
  test('a failed registration shows the sign-in screens and stores no placeholder', async () => {
    const { session, events } = testSession();
    start(session);
    await settle();
    expect(session.getValue()).toMatchObject({
      isAuthenticated: false,
      authHydrating: false,
      user: null,
      subscription: { id: 'guest-trial-unavailable', maxDevices: 1 },
    });
    expect(events()).toContain('anonymous_registration_failed');
    // Waits beyond the session's delayed writes, so a missing snapshot means that none was
    // written.
    await settle(5000);
    expect(await loadOfflineSession()).toBeNull();
  });

  // A guest is registered on a device's first start; after the onboarding, or with an expired
  // session, the user has to choose how to go on. The expired token is removed as well.
  test.each([
    ['no token after onboarding', null, null],
    ['an expired token that nothing can renew', jwt(-60), null],
  ])('%s shows the sign-in screens and registers nobody', async (_name, token, refreshToken) => {
    await storage.setOnboardingCompleted(true);
    if (token) await storage.setAuthToken(token);
    if (refreshToken) await storage.setRefreshToken(refreshToken);
    const { session, api } = testSession();
    start(session);
    await settle();
    expect(session.getValue()).toMatchObject({ isAuthenticated: false, authHydrating: false });
    expect(api.registerAppUser).not.toHaveBeenCalled();
    expect(await storage.getAuthToken()).toBeNull();
  });

  // An unreadable keychain is not the same as an empty one. Taking it for empty would register a
  // guest over an account that still exists.
  test.each([
    [1000, true],
    [60_000, false],
  ])('with a keychain that can’t be read for %i ms nobody is registered', async (ms, isAuthenticated) => {
    await storeSession();
    // Expired, but the refresh token stored beside it still makes the session one that can be
    // restored.
    await storage.setAuthToken(jwt(-60));
    // The fake clock moves Date as well, so the keychain becomes readable as settle advances.
    const readable = Date.now() + ms;
    const read = simulated.keychain.api.getGenericPassword;
    jest.spyOn(simulated.keychain.api, 'getGenericPassword').mockImplementation(async (options) => {
      if (Date.now() < readable) throw new Error('The keystore is not ready');
      return read(options);
    });
    const { session, api } = testSession();
    start(session);
    await settle(900);
    // At 900 ms the keychain is still closed in both rows, and the start keeps waiting instead of
    // deciding.
    expect(session.getValue().authHydrating).toBe(true);
    await settle(4500);
    // By 5400 ms the keychain that opened at 1000 ms has given the session back, while the one
    // closed for a minute has been given up.
    expect(session.getValue()).toMatchObject({ isAuthenticated, authHydrating: false });
    expect(api.registerAppUser).not.toHaveBeenCalled();
  });

  test.each([
    ['cut short', 'of Bob'],
    ['cut short between its tokens', undefined],
  ])('a sign-in that was %s is not mixed with the account before it', async (_when, refreshToken) => {
    await storeSession();
    await storage.setVlessUriById({ de: 'vless://secret-of-ann' });
    // Stores the new tokens and nothing else, as if the application had ended right after that:
    // the user, the plan and the flags still belong to the account before.
    await persistMobileSessionTokens({ accessToken: jwt(3600, 'of Bob'), refreshToken });
    const { session, services } = testSession();
    services.vpn.getSnapshot.mockReturnValue(snapshotOf('connected'));
    start(session);
    await settle();
    // The running tunnel was built with the previous account's key, so it is stopped and then
    // brought back for the new one.
    expect(services.vpn.disconnect).toHaveBeenCalledTimes(1);
    expect(services.comeBackTo).toHaveBeenCalledTimes(1);
    // Without a refresh token in the answer there must be none in the store; the previous
    // account's must not be left in its place.
    expect(await storage.getRefreshToken()).toBe(refreshToken ?? null);
    expect(session.getValue().isAuthenticated).toBe(true);
    expect(session.getValue().user).not.toMatchObject(ANN);
    expect(await storage.getVlessUriById()).toEqual({});
  });

  // Each row makes the first reading of one note throw. Taking the failed reading for "no note"
  // would mix the new token with the old user, so it has to be read again.
  test.each(['@corvath:unfinished_logout', '@corvath:unfinished_sign_in'])(
    'a sign-in that was cut short is not mixed either where the store fails once: %s',
    async (note) => {
      await storeSession();
      await persistMobileSessionTokens({ accessToken: jwt(3600, 'of Bob'), refreshToken: 'of Bob' });
      const { getItem } = simulated.keyValue.api;
      let isBusy = true;
      jest.spyOn(simulated.keyValue.api, 'getItem').mockImplementation(async (key) => {
        if (key !== note || !isBusy) return getItem(key);
        // Cleared before the throw, so the second reading goes through.
        isBusy = false;
        throw new Error('The store is busy');
      });
      const { session } = testSession();
      start(session);
      await settle(300);
      expect(session.getValue().isAuthenticated).toBe(true);
      expect(session.getValue().user).not.toMatchObject(ANN);
    },
  );

  test('a sign-in that was cut short takes along what the guest typed to support', async () => {
    // The guest flag still describes the one who typed the draft; the start must look at it before
    // it wipes the interrupted account.
    await storeSession({ '@corvath:guest_mode': 'true', '@corvath:support_draft': 'It says "blocked"' });
    await persistMobileSessionTokens({ accessToken: jwt(3600, 'of Bob'), refreshToken: 'of Bob' });
    start(testSession().session);
    await settle();
    expect(await storage.getString('@corvath:support_draft')).toBe('It says "blocked"');
  });

  test('a sign-in that a silent store has ended leaves the account before it whole', async () => {
    await storeSession();
    const refreshToken = await storage.getRefreshToken();
    // The value is stored but the promise stays open: the store did the work and never said so.
    jest.spyOn(simulated.keyValue.api, 'setItem').mockImplementationOnce((key, value) => {
      simulated.keyValue.entries.set(key, value);
      return new Promise(() => undefined);
    });
    // The expectation is attached before the clock moves, so the rejection is already handled when
    // the time limit strikes.
    const failed = expect(persistMobileSessionTokens({ accessToken: 'of Bob' })).rejects.toThrow('no answer');
    await settle(10_000);
    await failed;
    const { session } = testSession();
    start(session);
    await settle();
    // The sign-in was reported as failed, so its note must not make the next start treat the
    // stored account as half replaced.
    expect(session.getValue().user).toMatchObject(ANN);
    expect(await storage.getRefreshToken()).toBe(refreshToken);
  });

  test('a sign-in that was cut short on a phone without free space shows nobody the account before it', async () => {
    await storeSession();
    await persistMobileSessionTokens({ accessToken: jwt(3600, 'of Bob'), refreshToken: 'of Bob' });
    // Called after the new tokens were stored: from now on the previous account can no longer be
    // wiped.
    fillUp();
    // The real catalogue cache is used here so that its clearing, too, meets the full store.
    const { session } = testSession({ catalogue: subscriptionCache });
    start(session);
    await settle(20_000);
    // When the old entries can't be removed, being signed out is preferred to showing them under
    // the new token.
    expect(session.getValue()).toMatchObject({ isAuthenticated: false, user: null });
  });

  // The account answer would take 6 s to fail, yet the screens must have everything within 10 ms:
  // the role is asked for in the background and not waited for.
  test('offline, the account comes from the device', async () => {
    await storeSession();
    simulated.setNetwork('none');
    const { session, api } = testSession();
    api.getMobileMe.mockImplementation(async () => {
      await new Promise((resolve) => setTimeout(resolve, 6000));
      return { success: false, error: 'Network Error (/me/)' };
    });
    start(session);
    await settle();
    expect(session.getValue()).toMatchObject({
      user: ANN,
      subscription: { id: '7', isActive: true },
      userRole: 'owner',
      isAuthenticated: true,
      initialSubscriptionSyncPending: false,
    });
    // askAboutAccount looks at the network first and goes straight to keepAccount, so the user
    // request isn't even tried.
    expect(api.getUser).not.toHaveBeenCalled();
  });

  test.each([
    [
      'a guest whom the service answers',
      { '@corvath:guest_mode': 'true', '@corvath:user_role': 'guest' },
      true,
    ],
    ['an owner whom the service doesn’t answer', {}, false],
  ])('a phone without free space keeps %s', async (_who, stored, isAnswered) => {
    await storeSession(stored);
    // An expired access token with a refresh token beside it: the session is restored, though
    // nothing new can be written on a full phone.
    await storage.setAuthToken(jwt(-60));
    const renewed = me({ subscription: subscription({ id: 'renewed' }) });
    fillUp();
    const { session, api } = testSession();
    if (isAnswered) api.getMobileMe.mockResolvedValue(renewed);
    start(session);
    await settle(20_000);
    expect(session.getValue()).toMatchObject({
      isAuthenticated: true,
      user: ANN,
      subscription: { id: isAnswered ? 'renewed' : '7' },
    });
    // Only what the service says lets the tunnel run unasked.
    expect(await isVpnSessionAllowed()).toBe(isAnswered);
    // The next account doesn't inherit the access.
    storage.invalidateSession();
    expect(await isVpnSessionAllowed()).toBe(false);
  });

  // The access was shut as a sign-in does it, and one failing read hides why. The answer is
  // 'unsure', neither a plain yes nor a final no.
  test('an account that a broken-off sign-in left in its place may ask for a tunnel though a store fails', async () => {
    await storeSession();
    await shutVpn();
    simulated.keyValue.controls.failNext('getItem');
    start(testSession().session);
    await settle(300);
    expect(await readVpnAccess()).toBe('unsure');
  });

  // There is a token but neither a snapshot nor a network, so the session stands with a
  // placeholder user and a pending plan. Stored or cached, these would later pass for real data.
  test('offline without a snapshot, placeholders are shown but never stored', async () => {
    await storage.setAuthToken(jwt());
    simulated.setNetwork('none');
    const { session, services } = testSession();
    start(session);
    await settle(5000);
    expect(session.getValue()).toMatchObject({ user: { name: 'Пользователь' }, isAuthenticated: true });
    expect(session.getValue().subscription?.id).toBe('pending');
    expect(await loadOfflineSession()).toBeNull();
    expect(queryClient.getQueryData(['user'])).toBeUndefined();
    expect(queryClient.getQueryData(['subscription'])).toBeUndefined();
    // The placeholder is no user to telemetry either, so events are filed under the device.
    expect(services.analytics.setUser).toHaveBeenLastCalledWith(null, 'device');
  });

  // None of these answers proves that the service has ended the session. That is decided by a
  // refused token refresh, which calls signOutLocally.
  test.each([
    ['a server fault', 'Request failed with status code 503 (/me/)'],
    ['a lost connection', 'Network Error (/me/)'],
    ['a 401 of something in between', 'Request failed with status code 401 (/me/)'],
  ])('%s while the account is asked about ends no session', async (_name, error) => {
    await storeSession();
    const token = jwt();
    // Leaves no refresh token behind, so the session rests on this one access token.
    await storage.clearAuth();
    await storage.setAuthToken(token);
    const { session, api } = testSession();
    const failure = { success: false as const, error };
    api.getMobileMe.mockResolvedValue(failure);
    api.getUser.mockResolvedValue(failure);
    api.getSubscriptionQuickLink.mockResolvedValue(failure);
    start(session);
    await settle(100);
    expect(session.getValue().isAuthenticated).toBe(true);
    expect(await storage.getAuthToken()).toBe(token);
  });

  // The sign-out happens inside the user request. When askAboutAccount goes on, its same() check
  // has to stop it, or it would set isAuthenticated to true again.
  test('a token refresh that is refused while the account is asked about ends signed out', async () => {
    await storeSession();
    const { session, api } = testSession();
    api.getUser.mockImplementation(async () => {
      await session.signOutLocally();
      return { success: false, error: 'Request failed with status code 401 (/user/me/)' };
    });
    start(session);
    await settle(20_000);
    expect(session.getValue()).toMatchObject({ isAuthenticated: false, user: null });
  });

  // The failing read makes applying the answer throw, so settle falls back to keepGuest with
  // 'guest'. The stored role 'odd' is not a known one, and the fallback takes its place.
  test('a guest stays a guest when a store fails while it is asked about', async () => {
    await storeSession({ '@corvath:guest_mode': 'true', '@corvath:user_role': 'odd' });
    const { session, api } = testSession();
    api.getMobileMe.mockImplementation(async () => {
      jest.spyOn(storage, 'getString').mockRejectedValueOnce(new Error('The store is busy'));
      return me();
    });
    start(session);
    await settle();
    expect(session.getValue()).toMatchObject({ userRole: 'guest', isAuthenticated: true });
  });
});

describe('the account', () => {
  // Three calls in all: one unforced reading, whose repetition is skipped, and two forced ones.
  // The slower forced one says 'child' but was asked earlier, so the quick 'owner' stays.
  test('is read at most once in ten seconds unless forced, and only the newest answer counts', async () => {
    const { session, api } = testSession();
    api.getMobileMe.mockResolvedValue(me());
    await session.refreshSubscription();
    await session.refreshSubscription();
    expect(api.getMobileMe).toHaveBeenCalledTimes(1);

    api.getMobileMe.mockImplementationOnce(async () => {
      await new Promise((resolve) => setTimeout(resolve, 1000));
      return me({ role: 'child' });
    });
    const slow = session.refreshSubscription({ force: true });
    await session.refreshSubscription({ force: true });
    await settle(1000);
    await slow;
    expect(api.getMobileMe).toHaveBeenCalledTimes(3);
    // The slow answer came last and still lost: the order of asking counts, not the order of
    // arrival.
    expect(session.getValue().userRole).toBe('owner');

    // Whoever is overtaken has the newer answer, too.
    api.getMobileMe.mockResolvedValueOnce(me()).mockImplementationOnce(async () => {
      await new Promise((resolve) => setTimeout(resolve, 1000));
      return me({ role: 'child' });
    });
    // Reads the role at the moment the overtaken call resolves, to show that it waited for the
    // newer answer instead of returning early with the old state.
    const overtaken = session.refreshSubscription({ force: true }).then(() => session.getValue().userRole);
    void session.refreshSubscription({ force: true });
    await settle(1000);
    expect(await overtaken).toBe('child');
  });

  // Before a connection, a 403 ends the access, while silence of the service leaves it standing.
  // An ordinary refresh is milder: there a 404 or a 403 doesn't take away a plan that is known.
  test('that the service refuses to speak about may not connect; one that it says nothing about may', async () => {
    await storeSession();
    const { session, api } = testSession();
    start(session);
    await settle();
    api.getMobileMe.mockResolvedValueOnce({ success: false, httpStatus: 403 });
    expect(await confirmVpnAccess()).toBe('ended');
    api.getMobileMe.mockResolvedValueOnce({ success: false, unanswered: true });
    expect(await confirmVpnAccess()).toBe('allowed');

    // What is known of a plan outlives a fault of the service, also where the store fails once beside it.
    api.getMobileMe.mockResolvedValueOnce(me());
    // A good answer opens the access again after the 403 above, so the loop starts from 'allowed'.
    await session.refreshSubscription({ force: true });
    for (const httpStatus of [404, 403]) {
      api.getMobileMe.mockImplementationOnce(async () => {
        simulated.keyValue.controls.failNext('getItem');
        return { success: false, httpStatus };
      });
      await session.refreshSubscription({ force: true });
      // Withdraws a planned failure that was not used up, so it can't hit the check below.
      simulated.keyValue.controls.reset();
      expect(await readVpnAccess()).toBe('allowed');
    }
  });

  test('takes renewal settings from a server answer', () => {
    const { session } = testSession();
    // The result follows the setting in the answer: false here, although there is no subscription
    // to change, true below, and undefined for the text 'yes', which is no boolean.
    expect(session.applySubscriptionUpdate({ auto_renew: false })).toBe(false);
    expect(session.getValue().subscription).toBeNull();

    session.set({ subscription: subscription() });
    // Both spellings of the field are understood. An unknown status is ignored, so 'paid' stays.
    expect(session.applySubscriptionUpdate({ autoRenew: true, status: 'odd' })).toBe(true);
    expect(session.getValue().subscription).toMatchObject({ autoRenew: true, status: 'paid' });
    expect(session.applySubscriptionUpdate({ autoRenew: 'yes' })).toBeUndefined();
  });

  // Two screens report the same payment and share one reading of 1000 ms. The sign-in at 500 ms
  // makes its answer obsolete, so neither the state nor the success event may follow from it.
  test('a payment refreshes it once, and a sign-in meanwhile ends that refresh', async () => {
    const { session, api, events } = testSession();
    api.getMobileMe.mockImplementation(async () => {
      await new Promise((resolve) => setTimeout(resolve, 1000));
      return me();
    });
    const both = Promise.all([session.refreshSessionAfterPurchase(), session.refreshSessionAfterPurchase()]);
    await settle(500);
    await session.signInWithBackendSession('t', BOB, null);
    await settle(5000);
    await both;
    expect(api.getMobileMe).toHaveBeenCalledTimes(1);
    expect(session.getValue().user).toEqual(BOB);
    expect(events()).not.toContain('purchase_session_refreshed');
  });
});

describe('the device slot', () => {
  // A full plan: one slot, taken by another installation. The device has two ids, and a removal
  // needs both.
  const FULL = {
    status: 'limit',
    info: {
      limit: 1,
      used: 1,
      devices: [{ id: 'tv', clientDeviceId: 'tv-installation', kind: 'app' }],
      extraDevice: null,
    },
  };

  // At a start the stored session is shown at once and the check runs unseen. After a sign-in the
  // screens wait for it, because the account is new on this device.
  test('is checked behind the screens at a start, and before them after a sign-in', async () => {
    await storeSession();
    const { session, services, api } = testSession();
    api.getMobileMe.mockResolvedValue(me());
    services.deviceSlots.checkDeviceSlot.mockImplementation(async () => {
      await new Promise((resolve) => setTimeout(resolve, 1000));
      return FULL;
    });
    start(session);
    await settle(500);
    // The check takes 1000 ms and is still running at 500 ms, yet the flag that holds the screens
    // is down.
    expect(session.getValue().deviceSlotChecking).toBe(false);
    await settle(1000);
    expect(session.getValue().deviceLimitBlocker).toMatchObject({ limit: 1, used: 1 });
    expect(services.deviceSlots.setDeviceSlotBlocked).toHaveBeenLastCalledWith(true);

    services.deviceSlots.checkDeviceSlot.mockClear();
    await session.signInWithBackendSession('t', BOB, subscription(), { role: 'owner' });
    // The blocker of the previous account is gone at once, before the new check has an answer.
    expect(session.getValue()).toMatchObject({ deviceSlotChecking: true, deviceLimitBlocker: null });
    await settle(1500);
    expect(services.deviceSlots.checkDeviceSlot).toHaveBeenCalledTimes(1);
    expect(session.getValue().deviceSlotChecking).toBe(false);
  });

  // The snapshot and the account answer hold no plan, so there is nothing to check at first.
  // Setting a subscription is what sets off the check, behind the screens.
  test('is checked behind the screens when the access comes back', async () => {
    await storeSession();
    await saveOfflineSession({ user: ANN, subscription: null });
    const { session, services, api } = testSession();
    api.getMobileMe.mockResolvedValue(me({ subscription: undefined }));
    start(session);
    await settle(5000);
    session.set({ subscription: subscription() });
    expect(services.deviceSlots.checkDeviceSlot).toHaveBeenCalled();
    expect(session.getValue().deviceSlotChecking).toBe(false);
  });

  // The flag belongs to the request and not to the check: the second call raises it while the
  // check that began unseen goes on, and no second check is sent.
  test('a request that makes the screens wait does so even when it joins a running check', async () => {
    const { session, services } = testSession();
    session.set({ user: ANN, subscription: subscription(), isAuthenticated: true, userRole: 'owner' });
    services.deviceSlots.checkDeviceSlot.mockImplementation(async () => {
      await new Promise((resolve) => setTimeout(resolve, 1000));
      return { status: 'ok', deviceId: null };
    });
    void session.ensureDeviceSlot();
    expect(session.getValue().deviceSlotChecking).toBe(false);
    void session.ensureDeviceSlot({ blocking: true });
    expect(session.getValue().deviceSlotChecking).toBe(true);
    await settle(1000);
    expect(session.getValue().deviceSlotChecking).toBe(false);
    expect(services.deviceSlots.checkDeviceSlot).toHaveBeenCalledTimes(1);
  });

  // After a payment the service may need a while to raise the limit, so a full answer is asked for
  // again: four checks within these ten seconds, and then 'limit' is accepted.
  test('is asked for again after a payment, and freed by removing a device', async () => {
    const { session, services, api } = testSession();
    start(session);
    await settle();
    services.deviceSlots.checkDeviceSlot.mockResolvedValue(FULL);
    session.set({ user: ANN, subscription: subscription(), isAuthenticated: true, userRole: 'owner' });
    await settle();
    services.deviceSlots.checkDeviceSlot.mockClear();
    const refresh = session.getValue().deviceLimitBlocker!.refresh({ afterPayment: true });
    await settle(10_000);
    expect(await refresh).toBe('limit');
    expect(services.deviceSlots.checkDeviceSlot).toHaveBeenCalledTimes(4);

    api.deleteDevice.mockResolvedValue({ success: true, data: null });
    // By the time the check runs, the removed device has already left the list and the count has
    // gone from 1 to 0, so the screen doesn't wait for the answer.
    services.deviceSlots.checkDeviceSlot.mockImplementation(async () => {
      expect(session.getValue().deviceLimitBlocker).toMatchObject({ used: 0, devices: [] });
      return { status: 'ok', deviceId: null };
    });
    expect(await session.getValue().deviceLimitBlocker!.removeDevice('tv')).toEqual({ ok: true });
    // The backend's id comes first and the installation's own id second.
    expect(api.deleteDevice).toHaveBeenCalledWith('tv', 'tv-installation');
    expect(session.getValue().deviceLimitBlocker).toBeNull();
  });

  test('is asked for again once the plan allows another number of devices', async () => {
    const { session, services } = testSession();
    start(session);
    await settle();
    services.deviceSlots.checkDeviceSlot.mockResolvedValue(FULL);
    session.set({ user: ANN, subscription: subscription(), isAuthenticated: true, userRole: 'owner' });
    await settle();
    expect(session.getValue().deviceLimitBlocker).not.toBeNull();
    services.deviceSlots.checkDeviceSlot.mockResolvedValue({ status: 'ok', deviceId: null });
    // A new number of devices is enough to ask again; neither a payment nor a restart is needed.
    session.set({ subscription: subscription({ maxDevices: 10 }) });
    await settle();
    expect(session.getValue().deviceLimitBlocker).toBeNull();
  });

  // The slots are still full but taken by another device, so 'tv' is really gone and its removal
  // counts as done.
  const OTHERS = { status: 'limit', info: { ...FULL.info, devices: [{ id: 'other' }] } };
  // A lost answer says nothing about whether the device was removed, so the check that follows has
  // to decide.
  const NO_ANSWER = { success: false, unanswered: true } as const;
  // A 403 is a clear answer: it is reported with its own text even though the check would find a
  // free slot. For the others the check decides, and a failed check counts as a failed removal.
  test.each([
    ['free slot', NO_ANSWER, { status: 'ok' }, { ok: true }],
    ['limit without the device', { success: false, httpStatus: 404 } as const, OTHERS, { ok: true }],
    ['limit with the device', NO_ANSWER, FULL, { ok: false, error: null }],
    ['failed check', NO_ANSWER, { status: 'error', error: null }, { ok: false, error: null }],
    [
      'refusal',
      { success: false, httpStatus: 403, errorCode: 'owner_required' } as const,
      { status: 'ok' },
      { ok: false, error: 'Only the subscription owner can manage devices.' },
    ],
  ])(
    'after a removal without a clear answer the check decides: %s',
    async (_name, answer, check, expected) => {
      const { session, services, api } = testSession();
      start(session);
      await settle();
      services.deviceSlots.checkDeviceSlot.mockResolvedValue(FULL);
      session.set({ user: ANN, subscription: subscription(), isAuthenticated: true, userRole: 'owner' });
      await settle();
      api.deleteDevice.mockResolvedValue(answer);
      services.deviceSlots.checkDeviceSlot.mockResolvedValue(check);
      expect(await session.getValue().deviceLimitBlocker!.removeDevice('tv')).toEqual(expected);
    },
  );
});

describe('Telegram', () => {
  // Serves the status request as well as the one-time token, as both can bring the tokens and the
  // user of the new session.
  const linked = {
    success: true as const,
    data: { status: 'linked', accessToken: 'telegram token', user: BOB, subscription: null, role: 'owner' },
  };

  // The bot opens outside the application. Its return to the foreground makes the session ask for
  // the status at once, without waiting for the next turn of the timer.
  test('signs in as soon as the user comes back from the bot', async () => {
    const { session, api, events } = testSession();
    api.getTelegramLinkToken.mockResolvedValue({ success: true, data: { link_token: 'abc' } });
    api.getTelegramLoginStatus.mockResolvedValue(linked);
    const login = session.startTelegramLinking();
    await settle(300);
    expect(simulated.world.openedLinks).toEqual([expect.stringMatching(/\?start=auth_abc$/)]);
    // At 300 ms the link is open, but nobody can have confirmed it yet, so no status has been
    // asked for.
    expect(api.getTelegramLoginStatus).not.toHaveBeenCalled();
    simulated.world.appState.set('background');
    simulated.world.appState.set('active');
    await settle();
    // Its own sign-in raised the session epoch, and must not look to it like somebody else's.
    expect(await login).toBe(true);
    expect(session.getValue().user).toEqual(BOB);
    expect(events()).toContain('auth_succeeded');
    // The mode is kept for a deep link that may come back from the bot; after a finished login it
    // would mislead a later one.
    expect(await storage.getString('@corvath:telegram_auth_mode')).toBeNull();
  });

  // Both attempts end with false, but just one failure may be reported: the older attempt was
  // replaced by the user, not refused.
  test('gives up silently for a newer attempt, and loudly after two minutes', async () => {
    const { session, api, trackNow } = testSession();
    api.getTelegramLinkToken.mockResolvedValue({ success: true, data: { link_token: 'abc' } });
    const older = session.startTelegramLinking();
    await settle(100);
    const newer = session.startTelegramLinking();
    await settle(3000);
    expect(await older).toBe(false);
    // Together with the 3000 ms before, this is beyond the two minutes the newer attempt may take.
    await settle(125_000);
    expect(await newer).toBe(false);
    const failures = trackNow.mock.calls.filter(([name]) => name === 'auth_failed');
    expect(failures.map(([, , meta]) => meta?.errorCode)).toEqual(['TELEGRAM_LOGIN_TIMEOUT']);
  });

  // A successful answer can still lack the token; opening the bot without it would start a login
  // that can't be matched to this device.
  test('an answer without a link token opens nothing', async () => {
    const { session, api, trackNow } = testSession();
    api.getTelegramLinkToken.mockResolvedValue({ success: true, data: {} });
    expect(await session.startTelegramLinking()).toBe(false);
    expect(simulated.world.openedLinks).toEqual([]);
    expect(trackNow.mock.calls.at(-1)?.[2]?.errorCode).toBe('TELEGRAM_LINK_TOKEN_FAILED');
  });

  // Linking adds Telegram to the account that is signed in, so the token is replaced in place: the
  // epoch stays, and neither the tunnel nor the locations are touched.
  test('linking keeps the session and changes its tokens', async () => {
    await storage.setAuthToken('guest token');
    const { session, api, steps } = testSession();
    const epoch = storage.getSessionEpoch();
    api.createTelegramLink.mockResolvedValue({
      success: true,
      data: { status: 'pending', token: 'abc', url: 'https://t.me/bot?start=link_abc' },
    });
    api.getTelegramLinkStatus.mockResolvedValue({
      success: true,
      data: { status: 'linked', accessToken: 'linked token' },
    });
    api.getMobileMe.mockResolvedValue(me());
    const linking = session.startTelegramLinking('link');
    // Long enough for the timer to ask for the status without a return to the foreground.
    await settle(2600);
    expect(await linking).toBe(true);
    expect(await storage.getAuthToken()).toBe('linked token');
    // With a raised epoch, answers already on their way for this same account would be thrown
    // away.
    expect(storage.getSessionEpoch()).toBe(epoch);
    expect(steps).toEqual([]);
    expect(session.getValue().user).toMatchObject(ANN);
  });

  // The stored mode says 'link', but the token decides: with one the guest is converted, without
  // one there is nobody to convert and the link signs in.
  test.each([
    ['converts a guest', 'guest token', 'convertAppUser'],
    ['signs in when the guest is gone', null, 'authenticateWithToken'],
  ] as const)('a deep link after linking %s', async (_name, token, method) => {
    await storage.setString('@corvath:telegram_auth_mode', 'link');
    if (token) await storage.setAuthToken(token);
    const { session, api } = testSession();
    api[method].mockResolvedValue(linked);
    // Refused for its length before a request is made, which is why the method below is counted
    // once for two calls.
    expect(await session.linkTelegramAccount('short')).toBe(false);
    expect(await session.linkTelegramAccount('0123456789')).toBe(true);
    expect(api[method]).toHaveBeenCalledTimes(1);
    expect(session.getValue().user).toEqual(BOB);
  });

  // False would be shown as a link that is no longer valid. Here the backend accepted the token
  // and the device failed, so the error is passed on to the caller.
  test('a deep link whose session this device could not enter is no link that has expired', async () => {
    const { session, api, services } = testSession();
    api.authenticateWithToken.mockResolvedValue(linked);
    services.vpn.disconnect.mockRejectedValueOnce(new Error('no service'));
    await expect(session.linkTelegramAccount('0123456789')).rejects.toThrow('no service');
  });
});
