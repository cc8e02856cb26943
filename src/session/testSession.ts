/*
 * Builds a session with `createSession` over recorded mocks, and makes the subscription, account
 * and token values that tests feed to it. Apart from the logout, backend calls answer as if
 * offline until a test sets another answer. Steps of cleaning up and loading append their names to
 * one `steps` list, so a test can check their order across services. A new call of `testSession`
 * makes new mocks and a new list.
 */
import type { ApiResult } from '@/api/result';
import type { MobileMe, Subscription, User } from '@/core/records';
import { normalizeSubscription } from '@/core/subscriptionRecord';
import { snapshotOf } from '@/telemetry/testSnapshot';
import type { SessionServices } from './services';
import { createSession, type Session } from './session';

const DAY_MS = 86_400_000;

/** A session over the simulated device. Its neighbours are stand-ins that a test tells what to answer, or real. */
export function testSession(real: Partial<SessionServices> = {}) {
  const steps: string[] = [];
  // Makes an async mock that logs its step at the call, not when somebody awaits it. Without an
  // `answer` it resolves to undefined, which the cast hides from the type.
  const note =
    <T>(step: string, answer?: T) =>
    async () => {
      steps.push(step);
      return answer as T;
    };
  // Resolves instead of rejecting: a request without an answer reaches the session as a result
  // with `success: false`, not as an exception.
  const offline = async (): Promise<ApiResult<never>> => ({
    success: false,
    error: 'Network Error (/)',
    unanswered: true,
  });
  const api = {
    getMobileMe: jest.fn<Promise<ApiResult<MobileMe>>, []>(offline),
    getUser: jest.fn<Promise<ApiResult<User>>, []>(offline),
    getSubscriptionQuickLink: jest.fn(offline),
    registerAppUser: jest.fn(offline as (...args: unknown[]) => Promise<ApiResult<unknown>>),
    authEmailVerify: jest.fn(offline as (...args: unknown[]) => Promise<ApiResult<unknown>>),
    authenticateWithToken: jest.fn(offline as (...args: unknown[]) => Promise<ApiResult<unknown>>),
    convertAppUser: jest.fn(offline as (...args: unknown[]) => Promise<ApiResult<unknown>>),
    getTelegramLinkToken: jest.fn(offline as () => Promise<ApiResult<unknown>>),
    getTelegramLoginStatus: jest.fn(offline as () => Promise<ApiResult<unknown>>),
    createTelegramLink: jest.fn(offline as () => Promise<ApiResult<unknown>>),
    getTelegramLinkStatus: jest.fn(offline as () => Promise<ApiResult<unknown>>),
    deleteDevice: jest.fn(offline as (...args: unknown[]) => Promise<ApiResult<unknown>>),
    touchCurrentDeviceActivity: jest.fn(offline),
    logoutCurrentSession: jest.fn(note('backend logout')),
  };
  const trackNow = jest.fn<void, [string, Record<string, unknown>?, Record<string, unknown>?]>();
  // Serves both `vpn.getSnapshot` and `lookAtTunnel`, so one changed answer changes what both
  // report.
  const getSnapshot = jest.fn(() => snapshotOf('idle'));
  const services = {
    api,
    analytics: { trackNow, setUser: jest.fn(), setUserStatus: jest.fn() },
    setCrashUser: jest.fn(),
    catalogue: {
      clearCache: jest.fn(note('clear locations')),
      primeDiskCache: jest.fn(note('prime locations')),
      refresh: jest.fn(note('refresh locations', [])),
      syncFromRemote: jest.fn(note('sync locations', [])),
    },
    vpn: { disconnect: jest.fn(note('disconnect')), getSnapshot },
    lookAtTunnel: async () => getSnapshot(),
    readServersThroughTunnel: async () => null,
    comeBackTo: jest.fn(async (_place: unknown) => undefined),
    clearPresencePulse: jest.fn(note('stop pulse')),
    scheduleSubscriptionRefresh: jest.fn(),
    unregisterPushOnLogout: jest.fn(note('unregister push')),
    deviceSlots: {
      checkDeviceSlot: jest.fn(async (): Promise<unknown> => ({ status: 'ok', deviceId: null })),
      buildDeviceLimitInfo: jest.fn(async () => ({ limit: 1, used: 1, devices: [], extraDevice: null })),
      onDeviceLimitReported: jest.fn((_listener: (data: unknown) => void) => () => undefined),
      setDeviceSlotBlocked: jest.fn(),
    },
  };
  // `real` is spread last and replaces a service as a whole, not field by field. The returned
  // `services` still holds the mocks, so after passing a real `vpn`, changing `services.vpn` has
  // no effect on the session.
  const session: Session = createSession({ ...services, ...real } as unknown as SessionServices);
  // Counts from the mock at each call, so it must be called after the action under test; the names
  // come in the order they were tracked.
  const events = () => trackNow.mock.calls.map(([name]) => name);
  return { session, api, services, steps, events, trackNow };
}

export function subscription(over: Record<string, unknown> = {}): Subscription {
  // `over` is spread last and wins over these defaults. The end lies 30 × 86,400,000 ms after the
  // clock at the time of the call, which under fake timers is the simulated clock.
  return normalizeSubscription({
    id: '7',
    isActive: true,
    status: 'paid',
    expiresAt: new Date(Date.now() + 30 * DAY_MS).toISOString(),
    maxDevices: 3,
    ...over,
  })!;
}

export function me(over: Partial<MobileMe> = {}): ApiResult<MobileMe> {
  const user: User = { id: '1', name: 'Ann', email: 'ann@example.org', telegramId: null };
  // Replaces whole top-level fields: `{ subscription: null }` gives an account without a
  // subscription, while the user stays.
  return { success: true, data: { user, subscription: subscription(), role: 'owner', ...over } };
}

/** A token as the backend issues it, good for an hour unless said otherwise. */
export function jwt(expiresInSeconds = 3600, name = 'token'): string {
  // `exp` counts whole seconds, not milliseconds. A negative `expiresInSeconds` gives a token that
  // has already expired, and `name` keeps two tokens of the same second apart.
  const payload = { exp: Math.floor(Date.now() / 1000) + expiresInSeconds, name };
  // `parseJWT` demands three parts and reads the middle one; the base64url text has no padding,
  // which it adds back itself.
  return `head.${Buffer.from(JSON.stringify(payload)).toString('base64url')}.signature`;
}
