/*
 * Checks that the push token follows the signed-in account: registered for it, removed at sign-out
 * and never handed to the next one. The simulated messaging records its calls and can delay or
 * fail a step, which lets a sign-out overtake a registration. The token's number shows whether it
 * was replaced or kept.
 */
import { backendForTests, signInAsGuest, signInAsOwner } from '@/api/testBackend';
import { storage } from '@/core/storage';
import { simulated } from '@/platform/testing';
import { registerFcmTokenWithBackend, unregisterPushOnLogout } from './pushToken';

const backend = backendForTests();
const { push } = simulated;

const tokensOf = () =>
  [...backend.state.accounts.values()].at(-1)!.messaging.pushTokens.map(({ token }) => token);

beforeEach(async () => {
  backend.state.accounts.clear();
  // The token module remembers the epoch of the last logout across tests; a new session keeps it
  // from blocking this one.
  storage.invalidateSession();
  await signInAsGuest();
});

test('the service gets the token of a device that wants messages, and loses it with the sign-out', async () => {
  expect(await registerFcmTokenWithBackend()).toBe(true);
  expect(tokensOf()).toEqual(['push-token-1']);
  storage.invalidateSession();
  await unregisterPushOnLogout();
  // The account is signed in until the service has ended its session.
  expect(await registerFcmTokenWithBackend()).toBe(false);
  expect(tokensOf()).toEqual([]);
  expect(push.token()).toBeNull();
});

test('no token is asked for while messages are off or nobody is signed in', async () => {
  [...backend.state.accounts.values()][0]!.messaging.pushEnabled = false;
  expect(await registerFcmTokenWithBackend()).toBe(false);
  await storage.clearAuth();
  expect(await registerFcmTokenWithBackend()).toBe(false);
  await unregisterPushOnLogout();
  // Both registrations stop before they touch messaging. The sign-out has no account to remove the
  // token from, yet still deletes it locally.
  expect(push.controls.calls.map(({ operation }) => operation)).toEqual(['deleteToken']);
});

test.each(['enableAutoInit', 'getToken'])(
  'a registration that a sign-out overtakes in %s gives no token to the account that leaves',
  async (step) => {
    push.controls.delayNext(step, 50);
    const registration = registerFcmTokenWithBackend();
    // Waits until the delayed step is under way, so that the sign-out lands in the middle of it.
    while (!push.controls.calls.some(({ operation }) => operation === step)) {
      await new Promise((resolve) => setTimeout(resolve, 1));
    }
    storage.invalidateSession();
    await unregisterPushOnLogout();
    expect(await registration).toBe(false);
    expect(tokensOf()).toEqual([]);
    expect(push.token()).toBeNull();
  },
);

test('a sign-out waits four seconds at most, and what comes later leaves the next token alone', async () => {
  await registerFcmTokenWithBackend();
  // The removal gives up on the hanging getToken after 2500 ms, and the deletion queued behind it
  // after another 1500 ms, 4000 in all. When the queue moves on, the session has changed and the
  // deletion is skipped.
  push.controls.delayNext('getToken', 60_000);
  jest.useFakeTimers({ doNotFake: ['nextTick', 'setImmediate'] });
  let isOut = false;
  void unregisterPushOnLogout().then(() => (isOut = true));
  await jest.advanceTimersByTimeAsync(4000);
  expect(isOut).toBe(true);
  storage.invalidateSession();
  await jest.advanceTimersByTimeAsync(60_000);
  jest.useRealTimers();
  expect(push.token()).toBe('push-token-1');
});

test('the next account never has the token of the one before it', async () => {
  await registerFcmTokenWithBackend();
  // As after a sign-out that reached nobody, or another account's sign-in over this one.
  await storage.clearAccountEntries();
  await signInAsOwner();
  // The failed deletion ends the first registration before the token is marked as own. The second
  // deletes and gets push-token-2; the third finds the mark and keeps it.
  push.controls.failNext('deleteToken');
  expect(await registerFcmTokenWithBackend()).toBe(false);
  expect(await registerFcmTokenWithBackend()).toBe(true);
  expect(await registerFcmTokenWithBackend()).toBe(true);
  expect(tokensOf()).toEqual(['push-token-2']);
});
