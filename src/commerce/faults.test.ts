/*
 * Checks that a purchase is charged once and that the buyer learns of it, whichever request or
 * storage call goes wrong. Axios requests and the methods of both simulated stores go through
 * `meet`, which counts them and applies one fault at the chosen turn. `buy` plays a user who goes
 * on tapping and checking until told of the success. The test replays the whole purchase with the
 * fault one call later each time; `turn` carries the count and the fault between the wrappers, the
 * user and the loop.
 */
import axios, { AxiosError } from 'axios';
import { api } from '@/api/transport';
import { simulated } from '@/platform/testing';
import { analyticsService } from '@/telemetry/analyticsService';
import { createExtraDeviceCheckout } from './extraDeviceCheckout';
import { createYooKassaCheckout } from './hostedCheckout';
import { pollPaymentStatus, settleOpenPayments } from './paymentStatus';
import type { CheckoutResult } from './checkoutResult';
import { enterAs, ORDER, shopForTests } from './testPurchase';

// Retries needn't wait here.
jest.mock('@/platform/appState/inTime', () => ({
  ...jest.requireActual('@/platform/appState/inTime'),
  pause: () => Promise.resolve(),
}));
jest.mock('@/tools/withTimeout', () => ({
  ...jest.requireActual('@/tools/withTimeout'),
  delay: () => Promise.resolve(),
}));

const shop = shopForTests();

/** What can happen to a request or a storage call. Those that go on do so until the user's next step. */
const FAULTS = {
  'fails once': { acts: false, goesOn: false },
  'acts, then fails': { acts: true, goesOn: false },
  'loses the network': { acts: false, goesOn: 'requests' },
  'loses every answer from here on': { acts: true, goesOn: 'requests' },
  'ends the application': { acts: false, goesOn: 'everything' },
  'acts and ends the application': { acts: true, goesOn: 'everything' },
} as const;
type Fault = (typeof FAULTS)[keyof typeof FAULTS];

/** The calls are counted; the fault meets the one whose turn it is. */
let turn = { calls: 0, at: 0, fault: FAULTS['fails once'] as Fault, active: false };

async function meet<T>(
  kind: 'requests' | 'storage',
  act: () => Promise<T>,
  failure: () => Error,
): Promise<T> {
  // Counting starts at 1, so with `at: 0` no call is ever hit.
  const isFirst = ++turn.calls === turn.at;
  if (isFirst) turn.active = turn.fault.goesOn !== false;
  // The chosen call is hit whatever its kind. If the network is lost at call 5, a storage call 6
  // still works and a request 7 fails; if the application ends there, both fail.
  const isHit = isFirst || (turn.active && (kind === 'requests' || turn.fault.goesOn === 'everything'));
  if (!isHit) return act();
  // Once the application has ended, nothing of it acts any more.
  if (turn.fault.acts && (isFirst || turn.fault.goesOn === 'requests')) await act();
  throw failure();
}

beforeAll(() => {
  jest.spyOn(analyticsService, 'trackNow').mockImplementation(() => undefined);
  // Bound before the spy takes its place, or `meet` would end up calling itself.
  const request = axios.request.bind(axios);
  jest.spyOn(axios, 'request').mockImplementation((config) =>
    meet(
      'requests',
      () => request(config),
      () => new AxiosError('timeout of 1 ms exceeded', 'ECONNABORTED'),
    ),
  );
  for (const store of [simulated.keychain.api, simulated.keyValue.api] as Record<string, any>[]) {
    for (const name of Object.keys(store)) {
      const call = store[name];
      if (typeof call !== 'function') continue;
      store[name] = (...args: unknown[]) =>
        meet(
          'storage',
          async () => call(...args),
          () => new Error(`${name} failed`),
        );
    }
  }
});

const hosted = () => createYooKassaCheckout(ORDER);
const slot = (checkoutMode: 'hosted' | 'saved') => () =>
  createExtraDeviceCheckout({ checkoutMode, savedMethodRevision: planNow().paymentMethod?.revision });
const planNow = () => [...shop.state.accounts.values()][0]!.plan;

/** A user who wants to buy one thing, and goes on until told that it is paid. The result is how that was told. */
async function buy(tap: () => Promise<CheckoutResult>, extraDevice: boolean): Promise<string> {
  const step = async <T>(work: () => Promise<T>): Promise<T | undefined> => {
    const result = await work().catch(() => undefined);
    // Has to be read before `active` is reset in the next line.
    const hasEnded = turn.active && turn.fault.goesOn === 'everything';
    turn.active = false;
    api.stickyBaseURL = null;
    if (!hasEnded) return result;
    // Whatever the screen would have said, nobody saw it. The next start asks and shows the account.
    if (await settleOpenPayments()) throw 'told at the start';
    if (hasWhatWasBought()) throw 'shown at the start';
    return undefined;
  };
  // A bought slot shows as a larger number than this one.
  const before = planNow().maxDevices;
  const hasWhatWasBought = () => (extraDevice ? planNow().maxDevices > before : planNow().status === 'paid');
  try {
    for (let taps = 0; taps < 6; taps++) {
      const result = await step(tap);
      if (!result) continue;
      if (!result.ok) {
        // The only failure that tells of a success. After the others the user taps again.
        if (result.code === 'PREVIOUS_SUCCEEDED') return 'told of the earlier one';
        continue;
      }
      if (result.status === 'succeeded') return 'told at once';
      await shop.pay(result.paymentId);
      // The fault spoils one step at most, so a second check can still bring the answer.
      for (let checks = 0; checks < 2; checks++) {
        const outcome = await step(() => pollPaymentStatus(result.paymentId, { extraDevice }));
        if (outcome === 'succeeded') return 'told on the page';
      }
    }
    return 'never told';
  } catch (told) {
    // A string is how `step` leaves both loops once the user knows. Anything else is a real error
    // and fails the test.
    if (typeof told === 'string') return told;
    throw told;
  }
}

describe.each([
  ['a plan', 'plan-free', hosted, false],
  ['a slot on the page', 'plan-paid', slot('hosted'), true],
  ['a slot with the saved card', 'plan-paid', slot('saved'), true],
] as const)('%s', (_name, plan, tap, extraDevice) => {
  test.each(Object.entries(FAULTS))('is charged once and told, when any call %s', async (_fault, fault) => {
    await enterAs('buyer@corvath.example');
    // The keychain as it is right after the sign-in. Each round starts from it, without the
    // entries that the round before left there.
    const entries = new Map(simulated.keychain.entries);
    let reached = true;
    // If an undisturbed purchase makes 12 calls, rounds 1 to 12 hit one call each. Round 13 never
    // reaches its turn, runs without a fault and ends the loop.
    for (let at = 1; reached; at++) {
      simulated.keychain.entries.clear();
      entries.forEach((value, key) => simulated.keychain.entries.set(key, value));
      shop.state.commerce.payments.clear();
      shop.turn(plan);
      turn = { calls: 0, at, fault, active: false };
      const told = await buy(tap, extraDevice);
      reached = turn.calls >= at;
      // Keeps the fault away from whatever runs before the next round sets its own turn.
      turn.at = 0;
      // `at` is compared with itself only so that a failure shows which call was hit.
      expect({ at, told, payments: shop.payments().length, charges: shop.charges().length }).toEqual({
        at,
        told: expect.not.stringContaining('never'),
        payments: 1,
        charges: 1,
      });
    }
    // Without calls passing through `meet`, the loop would end after one round and prove nothing.
    // The last round gives the count of an undisturbed purchase.
    expect(turn.calls).toBeGreaterThan(5);
  });
});
