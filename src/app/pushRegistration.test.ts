import { renderHook } from '@testing-library/react-native';
import { connectPush, usePushRegistration, type PushPort } from './pushRegistration';

const push = {
  syncPushPreferenceFromBackend: jest.fn(async () => Promise.reject(new Error('offline'))),
  isPushNotificationsEnabledForUser: jest.fn(async (): Promise<boolean> => true),
  isPushSystemPermissionGranted: jest.fn(async (): Promise<boolean> => true),
  registerFcmTokenWithBackend: jest.fn(async (): Promise<boolean> => true),
  onTokenRefresh: jest.fn(() => () => undefined),
} satisfies PushPort;

interface Session {
  isSignedIn: boolean;
  userId?: number;
}

const follow = (initialProps: Session) =>
  renderHook(({ isSignedIn, userId }: Session) => usePushRegistration(isSignedIn, userId), { initialProps });
const settle = () => jest.advanceTimersByTimeAsync(3000);

beforeEach(() => {
  jest.useFakeTimers();
  jest.clearAllMocks();
  connectPush(push);
});
afterEach(() => {
  jest.useRealTimers();
  connectPush(null);
});

test('each user is registered once', async () => {
  const { rerender } = follow({ isSignedIn: true, userId: 1 });
  await settle();
  rerender({ isSignedIn: true });
  rerender({ isSignedIn: true, userId: 1 });
  await settle();
  expect(push.registerFcmTokenWithBackend).toHaveBeenCalledTimes(1);
  rerender({ isSignedIn: true, userId: 2 });
  await settle();
  expect(push.registerFcmTokenWithBackend).toHaveBeenCalledTimes(2);
});

test('a registration that ends after the sign-out does not count for the next account', async () => {
  let finish: (done: boolean) => void = () => undefined;
  push.registerFcmTokenWithBackend.mockReturnValueOnce(new Promise((resolve) => (finish = resolve)));
  const { rerender } = follow({ isSignedIn: true, userId: 1 });
  await settle();
  rerender({ isSignedIn: false });
  rerender({ isSignedIn: true, userId: 2 });
  finish(true);
  await settle();
  expect(push.registerFcmTokenWithBackend).toHaveBeenCalledTimes(2);
});

test('with notifications off nothing is registered; a failed registration is tried for the next sign-in', async () => {
  push.isPushNotificationsEnabledForUser.mockResolvedValueOnce(false);
  const { rerender } = follow({ isSignedIn: true, userId: 1 });
  await settle();
  expect(push.registerFcmTokenWithBackend).not.toHaveBeenCalled();
  rerender({ isSignedIn: false });
  rerender({ isSignedIn: true, userId: 1 });
  await settle();
  expect(push.registerFcmTokenWithBackend).toHaveBeenCalledTimes(1);
});
