/*
 * Runs the push switch, the stored preference and the token registration together against a
 * simulated service and device. The tests change the service's account directly, call the public
 * functions and then compare three places: the service's preference, its token list and the
 * device's own token. Several hold back or fail one request to fix the order in which an answer
 * and a newer choice meet. Each test starts with a fresh guest account.
 */
import { apiService } from '@/api/apiService';
import { backendForTests, signInAsGuest, signInAsOwner } from '@/api/testBackend';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { deviceInfo } from '@/platform/deviceInfo';
import { simulated } from '@/platform/testing';
import { until } from '@/tools/testUntil';
import {
  disablePushNotifications,
  enablePushNotifications,
  isPushNotificationsEnabledForUser,
  requestPushBeforeFirstVpnConnect,
} from './pushNotifications';
import { syncPushPreferenceFromBackend } from './pushPreference';
import { giveUpUnwantedToken, registerFcmTokenWithBackend } from './pushToken';

const backend = backendForTests();
const { push } = simulated;
/**
 * Read anew at each use, because a sign-in within a test adds an account and the last one in the
 * map is then meant.
 */
const messaging = () => [...backend.state.accounts.values()].at(-1)!.messaging;
const cached = () => storage.getString(APP_STORAGE_KEYS.pushEnabled);

beforeEach(async () => {
  // Above 32, so that the system's permission has to be asked for; the last test goes below that.
  jest.replaceProperty(deviceInfo, 'apiLevel', 35);
  backend.state.accounts.clear();
  await signInAsGuest();
});
afterEach(() => jest.restoreAllMocks());

test('without an answer the last known preference counts, and with none a yes', async () => {
  // One sync has to use up both failures: were one left over, the second sync below would fall
  // back to yes instead of reading the service's no.
  const fail = () => backend.failNext({ path: '/user/push-preferences/', status: 500, times: 2 });
  fail();
  expect(await syncPushPreferenceFromBackend()).toBe(true);
  messaging().pushEnabled = false;
  expect(await syncPushPreferenceFromBackend()).toBe(false);
  fail();
  // This no comes from the cache, which the successful sync before it has written.
  expect(await syncPushPreferenceFromBackend()).toBe(false);
});

test('the switch turned on asks the system, then tells the service', async () => {
  messaging().pushEnabled = false;
  push.answerPermissionWith(async () => false);
  expect(await enablePushNotifications()).toBe(false);
  expect([messaging().pushEnabled, await isPushNotificationsEnabledForUser()]).toEqual([false, false]);

  push.answerPermissionWith(async () => true);
  expect(await enablePushNotifications()).toBe(true);
  expect(messaging()).toMatchObject({ pushEnabled: true, pushTokens: [{ token: 'push-token-1' }] });
  expect(await isPushNotificationsEnabledForUser()).toBe(true);
});

test('the switch turned off ends the messages even when the service does not hear of it', async () => {
  await enablePushNotifications();
  // Only the preference request fails. The refusal is then kept as unsent and cached as a no,
  // while the token is still removed from the service and deleted here, so pushEnabled alone stays
  // true.
  backend.failNext({ path: '/user/push-preferences/', status: 503 });
  expect(await disablePushNotifications()).toBe(true);
  expect([messaging().pushTokens, push.token(), messaging().pushEnabled]).toEqual([[], null, true]);
  expect(await isPushNotificationsEnabledForUser()).toBe(false);
  // It hears of it when it is asked next, and from then on it has the word again.
  expect([await syncPushPreferenceFromBackend(), messaging().pushEnabled]).toEqual([false, false]);
  // The resent no has cleared the unsent mark, so the service's answer counts again. With the mark
  // still set, the sync would send another no and return false.
  messaging().pushEnabled = true;
  expect(await syncPushPreferenceFromBackend()).toBe(true);

  await enablePushNotifications();
  // The failed write makes refusePushMessages reject, but the finally block in
  // disablePushNotifications still removes the token before the error reaches the caller.
  simulated.keyValue.controls.failNext('setItem');
  await expect(disablePushNotifications()).rejects.toThrow();
  expect([messaging().pushTokens, push.token()]).toEqual([[], null]);
});

// With 200 the service takes the no, with 503 it stays unsent. Both paths cache the no and so
// raise timesCached, which makes the held yes outdated.
test.each([200, 503])(
  'what was asked before the switch was turned off doesn’t turn it on again (%i)',
  async (status) => {
    await enablePushNotifications();
    let answer: (result: Awaited<ReturnType<typeof apiService.getPushPreferences>>) => void;
    jest
      .spyOn(apiService, 'getPushPreferences')
      .mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
    const asking = syncPushPreferenceFromBackend();
    // The sync notes timesCached just before it asks. Turning the switch off earlier would be
    // counted already, and the late answer would pass for current.
    await until(() => jest.mocked(apiService.getPushPreferences).mock.calls.length > 0);
    if (status !== 200) backend.failNext({ path: '/user/push-preferences/', status });
    await disablePushNotifications();
    // The promise's executor ran when the mock was set up, so answer is assigned by now.
    answer!({ success: true, data: { enabled: true } });
    expect([await asking, await isPushNotificationsEnabledForUser()]).toEqual([false, false]);
  },
);

test('a no whose answer hangs isn’t that of the account that signs in meanwhile', async () => {
  await enablePushNotifications();
  const answer = backend.holdNextAnswer({ path: '/user/push-preferences/' });
  const turningOff = disablePushNotifications();
  // The service has taken the no, but its response is still held, so disablePushNotifications
  // hangs in the middle while the account changes.
  await until(() => !messaging().pushEnabled);
  await storage.clearAccountEntries();
  await signInAsOwner();
  await enablePushNotifications();
  answer();
  // The old call resumes in another session, where its session check skips both the removal and
  // the deletion of the token.
  await turningOff;
  expect(await isPushNotificationsEnabledForUser()).toBe(true);
  expect(messaging().pushTokens).toMatchObject([{ token: push.token() }]);
});

test('a member chooses for this device only, and the next account anew', async () => {
  // The role sends the choice to a flag on the device. The service's pushEnabled is therefore set
  // to the opposite of each choice, to show that it is neither read nor changed.
  await storage.setUserRole('child');
  messaging().pushEnabled = false;
  expect(await enablePushNotifications()).toBe(true);
  expect(messaging()).toMatchObject({ pushEnabled: false, pushTokens: [{ token: 'push-token-1' }] });

  messaging().pushEnabled = true;
  await disablePushNotifications();
  // As each start does.
  expect(await registerFcmTokenWithBackend()).toBe(false);
  expect(await isPushNotificationsEnabledForUser()).toBe(false);
  expect(messaging()).toMatchObject({ pushEnabled: true, pushTokens: [] });

  await storage.clearAccountEntries();
  await signInAsGuest();
  expect(await isPushNotificationsEnabledForUser()).toBe(true);
});

test('a member who turns messages off without a network is rid of them at the next start, and may turn them on again', async () => {
  await storage.setUserRole('child');
  // Neither the service nor the device loses the token here. What remains is that pushTokenIsOwn
  // has been cleared, which tells giveUpUnwantedToken to delete later.
  const turnOffWithoutNetwork = async () => {
    backend.failNext({ path: '/user/fcm-token/remove/', status: 503 });
    simulated.setNetwork('none');
    await disablePushNotifications();
    simulated.setNetwork('wifi');
  };
  await enablePushNotifications();
  await turnOffWithoutNetwork();
  expect(push.token()).toBe('push-token-1');
  await giveUpUnwantedToken();
  expect(push.token()).toBeNull();

  await enablePushNotifications();
  await turnOffWithoutNetwork();
  // Registration first deletes the leftover push-token-2 and then fetches push-token-3, marked as
  // its own. The giveUpUnwantedToken that follows finds the mark and leaves it alone.
  expect(await enablePushNotifications()).toBe(true);
  await giveUpUnwantedToken();
  expect([push.token(), messaging().pushTokens]).toMatchObject(['push-token-3', [{ token: 'push-token-3' }]]);
});

test('the first connection asks once, whatever the answer', async () => {
  push.answerPermissionWith(async () => false);
  expect(await requestPushBeforeFirstVpnConnect()).toBe('denied');
  expect(await requestPushBeforeFirstVpnConnect()).toBe('skipped');
  // A denial is not cached as a preference: null means that the user has chosen nothing yet.
  expect([await cached(), await storage.getPermissionsRequested()]).toEqual([null, true]);
});

test('a yes before the first connection turns messages on', async () => {
  messaging().pushEnabled = false;
  expect(await requestPushBeforeFirstVpnConnect()).toBe('granted');
  // The preference and the token are sent without being awaited by the caller, so the test has to
  // wait for them.
  await until(() => messaging().pushTokens.length === 1);
  expect(messaging().pushEnabled).toBe(true);
});

test('before Android 13 nobody is asked', async () => {
  jest.replaceProperty(deviceInfo, 'apiLevel', 32);
  const ask = jest.fn(async () => false);
  push.answerPermissionWith(ask);
  expect(await requestPushBeforeFirstVpnConnect()).toBe('already_granted');
  await until(() => messaging().pushTokens.length === 1);
  expect(ask).not.toHaveBeenCalled();
});
