/*
 * Runs the TV's pairing loop against a scripted service on Jest's fake clock. The helper show
 * starts the pairing and lets the first answer arrive; a test then moves the clock past the 2500
 * ms poll interval and reads the store or counts the calls. Scripted answers are used up in order,
 * one for each poll, so the clock decides how far the script has got.
 */
import { storage } from '@/core/storage';
import { createQrPairing } from './qrPairing';

const CHALLENGE = 'a'.repeat(32);
const STARTED = { success: true, data: { challenge: CHALLENGE, secret: 'b'.repeat(64), expires_in: 600 } };
const GRANT = { accessToken: 'access', refreshToken: 'refresh', role: 'child' };

// Fake timers replace Date too, so the code's deadline moves with the same clock as the delay
// between polls.
beforeEach(() => jest.useFakeTimers());
afterEach(() => jest.useRealTimers());

/** The service answers polls from the list, then keeps the TV waiting. */
async function show({ started = STARTED as object, polls = [] as object[], entry = 'entered' } = {}) {
  const api = {
    startTvPairing: jest.fn(async (..._args: unknown[]) => started),
    pollTvPairing: jest.fn(async (..._args: unknown[]) => polls.shift() ?? { success: true, data: {} }),
  };
  const enter = jest.fn(async (_grant: unknown) => entry);
  // An object, because the pairing asks for this value before each poll and a test flips it
  // midway.
  const world = { isInForeground: true };
  const pairing = createQrPairing({
    api,
    enter,
    identity: { getDeviceId: async () => 'tv-1', getDeviceName: async () => 'Bedroom' },
    isInForeground: () => world.isInForeground,
  } as unknown as Parameters<typeof createQrPairing>[0]);
  const stop = pairing.start();
  // No time passes, but the promises for the device's identity and the first code settle; the
  // first poll is still 2500 ms away.
  await wait(0);
  return { pairing, stop, api, enter, world };
}

const wait = (ms: number) => jest.advanceTimersByTimeAsync(ms);

test('asks until the owner has approved, then enters the session that was granted', async () => {
  // The first five answers leave the code standing: no accessToken, a 503, a 429, no HTTP status.
  // The sixth, at 15 000 ms, holds the grant.
  const polls = [
    { success: true, data: { status: 'pending' } },
    { success: true, data: 'pending' },
    { success: false, httpStatus: 503 },
    { success: false, httpStatus: 429 },
    { success: false, error: 'timeout' },
    { success: true, data: GRANT },
  ];
  const { pairing, api, enter } = await show({ polls });
  expect(pairing.get()).toEqual({ challenge: CHALLENGE, errorKey: null, isSigningIn: false });
  await wait(5 * 2500);
  expect(enter).not.toHaveBeenCalled();
  await wait(2500);
  expect(enter).toHaveBeenCalledWith(GRANT);
  expect(pairing.get()).toEqual({ challenge: null, errorKey: null, isSigningIn: true });
  await wait(60_000);
  expect(api.pollTvPairing).toHaveBeenCalledTimes(6);
});

test.each([
  [{ httpStatus: 410, errorCode: 'pairing_expired' }, 'tv.pairingExpired'],
  [{ httpStatus: 409, errorCode: 'subscription_inactive' }, 'tv.paidSubscriptionRequired'],
  [{ httpStatus: 404 }, 'tv.qrUnavailable'],
])('the refusal %j ends the attempt', async (refusal, errorKey) => {
  const { pairing, api } = await show({ polls: [{ success: false, ...refusal }] });
  await wait(10_000);
  expect(pairing.get()).toEqual({ challenge: null, errorKey, isSigningIn: false });
  expect(api.pollTvPairing).toHaveBeenCalledTimes(1);
});

test('a code lasts three minutes at most, also while nobody looks; a new one is another attempt', async () => {
  const { pairing, api, world } = await show();
  world.isInForeground = false;
  await wait(179_000);
  expect(pairing.get().challenge).toBe(CHALLENGE);
  // Of the 600 seconds offered, 180 are kept. The loop wakes at 177.5 s, then at 180 s, where the
  // deadline is checked before the foreground, so the code expires without a poll.
  await wait(2500);
  expect(pairing.get().errorKey).toBe('tv.pairingExpired');
  expect(api.pollTvPairing).not.toHaveBeenCalled();
  pairing.renew();
  await wait(0);
  expect(pairing.get().challenge).toBe(CHALLENGE);
  expect(api.startTvPairing).toHaveBeenCalledTimes(2);
});

test.each([
  { ...STARTED.data, challenge: 'A'.repeat(32) },
  { ...STARTED.data, secret: 'b'.repeat(63) },
  { ...STARTED.data, expires_in: 0 },
  { ...STARTED.data, expires_in: undefined },
  undefined,
])('no code is shown for the answer %j', async (data) => {
  const { pairing } = await show({ started: { success: true, data } });
  expect(pairing.get()).toEqual({ challenge: null, errorKey: 'tv.qrUnavailable', isSigningIn: false });
});

test('another session meanwhile, such as a new guest, gets a code of its own', async () => {
  const { api, stop } = await show();
  storage.invalidateSession();
  await wait(0);
  expect(api.startTvPairing).toHaveBeenCalledTimes(2);
  // The aborted attempt's delay also runs out here, but it returns before polling; the one call is
  // the new attempt's.
  await wait(2500);
  expect(api.pollTvPairing).toHaveBeenCalledTimes(1);
  stop();
  await wait(60_000);
  expect(api.pollTvPairing).toHaveBeenCalledTimes(1);
});

test('a session that could not be entered is told', async () => {
  const { pairing } = await show({ polls: [{ success: true, data: GRANT }], entry: 'failed' });
  await wait(2500);
  expect(pairing.get()).toEqual({ challenge: null, errorKey: 'tv.qrUnavailable', isSigningIn: false });
});
