import { renderHook } from '@testing-library/react-native';
import * as pushNotifications from '@/messaging/pushNotifications';
import * as pushPreference from '@/messaging/pushPreference';
import * as pushToken from '@/messaging/pushToken';
import { simulated } from '@/platform/testing';
import { usePushRegistration } from './pushRegistration';

jest.spyOn(pushPreference, 'syncPushPreferenceFromBackend').mockRejectedValue(new Error('disk'));
const register = jest.spyOn(pushToken, 'registerFcmTokenWithBackend');
const isEnabled = jest.spyOn(pushNotifications, 'isPushNotificationsEnabledForUser');

interface Session {
  isSignedIn: boolean;
  userId?: number;
}

const follow = (initialProps: Session) =>
  renderHook(({ isSignedIn, userId }: Session) => usePushRegistration(isSignedIn, userId), { initialProps });
const settle = () => jest.advanceTimersByTimeAsync(3000);

beforeEach(() => {
  jest.useFakeTimers();
  register.mockReset().mockResolvedValue(true);
  isEnabled.mockReset().mockResolvedValue(true);
  simulated.push.allow();
});
afterEach(() => jest.useRealTimers());

test('each user is registered once', async () => {
  const { rerender } = follow({ isSignedIn: true, userId: 1 });
  await settle();
  rerender({ isSignedIn: true });
  rerender({ isSignedIn: true, userId: 1 });
  await settle();
  expect(register).toHaveBeenCalledTimes(1);
  rerender({ isSignedIn: true, userId: 2 });
  await settle();
  expect(register).toHaveBeenCalledTimes(2);
});

test('a registration that ends after the sign-out does not count for the next account', async () => {
  let finish: (done: boolean) => void = () => undefined;
  register.mockReturnValueOnce(new Promise((resolve) => (finish = resolve)));
  const { rerender } = follow({ isSignedIn: true, userId: 1 });
  await settle();
  rerender({ isSignedIn: false });
  rerender({ isSignedIn: true, userId: 2 });
  finish(true);
  await settle();
  expect(register).toHaveBeenCalledTimes(2);
});

test('with notifications off nothing is registered; a failed registration is tried for the next sign-in', async () => {
  isEnabled.mockResolvedValueOnce(false);
  const { rerender } = follow({ isSignedIn: true, userId: 1 });
  await settle();
  expect(register).not.toHaveBeenCalled();
  rerender({ isSignedIn: false });
  rerender({ isSignedIn: true, userId: 1 });
  await settle();
  expect(register).toHaveBeenCalledTimes(1);
});

test('a new token of the push service is told while somebody is signed in and notifications are allowed', async () => {
  const { rerender } = follow({ isSignedIn: true, userId: 1 });
  await settle();
  simulated.push.renewToken();
  await settle();
  expect(register).toHaveBeenCalledTimes(2);
  rerender({ isSignedIn: false });
  simulated.push.renewToken();
  await settle();
  expect(register).toHaveBeenCalledTimes(2);
});
