/*
 * Follows a mounted usePushRegistration through sign-ins, sign-outs, new tokens and returns to the
 * front, and counts how often the backend is told of the device's token. Permission, token and
 * network are simulated, and the API calls are spies that succeed unless a test says otherwise.
 * The hook registers after a delay, so the tests let time pass with settle before they count.
 */
import { renderHook } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import { storage } from '@/core/storage';
import { disablePushNotifications, enablePushNotifications } from '@/messaging/pushNotifications';
import * as pushPreference from '@/messaging/pushPreference';
import { deviceInfo } from '@/platform/deviceInfo';
import { simulated } from '@/platform/testing';
import { usePushRegistration } from './pushRegistration';

const { push, setNetwork, world } = simulated;
const register = jest.spyOn(apiService, 'saveFCMToken');

interface Session {
  isSignedIn: boolean;
  userId?: number;
}

const follow = (initialProps: Session) =>
  renderHook(({ isSignedIn, userId }: Session) => usePushRegistration(isSignedIn, userId), { initialProps });
/**
 * Longer than the hook's delay of 2500 ms, so a registration that is due has been sent by the end
 * of it.
 */
const settle = () => jest.advanceTimersByTimeAsync(3000);

const comeBack = () => {
  world.appState.set('background');
  world.appState.set('active');
  return settle();
};

beforeEach(async () => {
  jest.useFakeTimers();
  jest.replaceProperty(deviceInfo, 'apiLevel', 35);
  const done = { success: true as const, data: undefined };
  // The spy is made once for the file, so the calls and one-time answers of the previous test must
  // go first.
  register.mockReset().mockResolvedValue(done);
  jest.spyOn(apiService, 'removeFCMToken').mockResolvedValue(done);
  for (const call of ['getPushPreferences', 'setPushPreferences'] as const) {
    jest.spyOn(apiService, call).mockResolvedValue({ success: true, data: { enabled: true } });
  }
  storage.invalidateSession();
  await storage.setAuthToken('token');
  push.allow();
});
afterEach(() => jest.useRealTimers());

test('each user is registered once', async () => {
  jest.spyOn(pushPreference, 'syncPushPreferenceFromBackend').mockRejectedValueOnce(new Error('disk'));
  const { rerender } = follow({ isSignedIn: true, userId: 1 });
  await settle();
  // A user id that is missing for a moment is taken for the same user, so the finished record of
  // user 1 stays and nothing is sent again.
  rerender({ isSignedIn: true });
  rerender({ isSignedIn: true, userId: 1 });
  await settle();
  expect(register).toHaveBeenCalledTimes(1);
  rerender({ isSignedIn: true, userId: 2 });
  await settle();
  expect(register).toHaveBeenCalledTimes(2);
});

test('a registration that ends after the sign-out does not count for the next account', async () => {
  let finish: (answer: { success: true; data: undefined }) => void = () => undefined;
  register.mockReturnValueOnce(new Promise((resolve) => (finish = resolve)));
  const { rerender } = follow({ isSignedIn: true, userId: 1 });
  await settle();
  rerender({ isSignedIn: false });
  rerender({ isSignedIn: true, userId: 2 });
  // The answer for user 1 comes when user 2 already has a record; it marks only the old one as
  // done, so user 2 is still registered.
  finish({ success: true, data: undefined });
  await settle();
  expect(register).toHaveBeenCalledTimes(2);
});

test('with notifications off nothing is registered; a failed registration is tried for the next sign-in', async () => {
  push.allow(false);
  const { rerender } = follow({ isSignedIn: true, userId: 1 });
  await settle();
  expect(register).not.toHaveBeenCalled();
  push.allow();
  // A run with notifications off counts as done, so user 1 is tried again only because the
  // sign-out drops that record.
  rerender({ isSignedIn: false });
  rerender({ isSignedIn: true, userId: 1 });
  await settle();
  expect(register).toHaveBeenCalledTimes(1);
});

test('a new token of the push service is told while somebody is signed in and notifications are allowed', async () => {
  const { rerender } = follow({ isSignedIn: true, userId: 1 });
  await settle();
  push.renewToken();
  await settle();
  expect(register).toHaveBeenCalledTimes(2);
  rerender({ isSignedIn: false });
  push.renewToken();
  await settle();
  expect(register).toHaveBeenCalledTimes(2);
});

test('notifications that the phone’s settings allow later are registered on the way back, once', async () => {
  push.allow(false);
  follow({ isSignedIn: true, userId: 1 });
  await settle();
  push.allow();
  await comeBack();
  await comeBack();
  expect(register).toHaveBeenCalledTimes(1);
  push.allow(false);
  // Without permission the new token is noted but not sent, which leaves it for the next return.
  push.renewToken();
  await settle();
  push.allow();
  await comeBack();
  expect(register).toHaveBeenCalledTimes(2);
});

test('what the push service refuses as notifications are turned on again is done on the way back', async () => {
  follow({ isSignedIn: true, userId: 1 });
  await settle();
  await disablePushNotifications();
  push.controls.failNext('getToken');
  expect(await enablePushNotifications()).toBe(false);
  // Counts from zero after the refused attempt, so the one call expected is that of the return.
  register.mockClear();
  await comeBack();
  expect(register).toHaveBeenCalledTimes(1);
});

test('a device that the service has signed out gives its token up, without a network on the next way back', async () => {
  const { rerender } = follow({ isSignedIn: true, userId: 1 });
  await settle();
  expect(push.token()).not.toBeNull();
  setNetwork('none');
  // Without a network the token outlives the sign-out; the hook tries to delete it again at each
  // return while nobody is signed in.
  rerender({ isSignedIn: false });
  await settle();
  setNetwork('wifi');
  await comeBack();
  expect(push.token()).toBeNull();
});
