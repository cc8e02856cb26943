/*
 * Drives the renewal controller through its public methods against a small imitation of the
 * account and the service. A test changes the world object to decide what the account holds, what
 * a change answers and whether the session still lasts. It then looks at the requests sent, the
 * messages shown and the state of the dialog. Requests that fail are as important here as those
 * that succeed, since the controller judges them by the account it reads afterwards.
 */
import type { Subscription } from '@/core/records';
import { subscription } from '@/session/testSession';
import { createRenewal } from './renewal';

const OLD = 'a'.repeat(64);
const NEW = 'b'.repeat(64);
const summary = (revision: string, enabled = true) => ({
  enabled,
  payment_method_available: true,
  currency: 'RUB',
  revision,
  amount_minor: 29_900,
  period_days: 30,
  next_charge_at: '2027-01-22T12:00:00Z',
});
const renewing = subscription({ autoRenew: true, renewalSummary: summary(OLD) });
const stopped = subscription({ autoRenew: false, renewalSummary: summary(NEW, false) });
/**
 * Tied to the OLD revision, so it fits the renewing account and no longer fits once the account
 * moves to NEW.
 */
const offer = { offer_id: 'offer-1', source_revision: OLD };

type Answer = { success: boolean; data?: unknown };

/** The controller over an account that a test changes; `answer` is what comes back for a change. */
function setUp({ account = renewing as Subscription, offered = null as unknown } = {}) {
  // By default a change fails and leaves the account as it was; a test replaces the answer or the
  // account to get anything else.
  const world = {
    account,
    isSame: true,
    answer: async (): Promise<Answer> => ({ success: false }),
    sent: [] as unknown[],
    said: [] as string[],
    tracked: [] as unknown[],
  };
  // Follows world.account only when the controller refreshes. A test can thus change the account
  // during a request, and the controller learns of it as it would from the service.
  let lastRead = account;
  const renewal = createRenewal({
    api: {
      // Awaiting lets a test pass either a ready offer or a promise that never settles.
      getRenewalRetentionOffer: async () => ({ success: true, data: await offered }) as never,
      updateSubscription: async (...sent: unknown[]) => {
        world.sent.push(sent);
        return (await world.answer()) as never;
      },
    },
    // Returns the flag that the controller compares with the wish, undefined if the answer has
    // none.
    applySubscriptionUpdate: (patch) => (patch as { autoRenew?: boolean }).autoRenew,
    refreshSubscription: async () => {
      lastRead = world.account;
      return true;
    },
    lastRead: () => lastRead,
    // The session is looked up at each check, not when the check is made, so a test can end it
    // halfway through a request.
    sameSession: () => () => world.isSame,
    track: (name, payload) => void world.tracked.push([name, payload]),
    say: (_type, key) => void world.said.push(key),
  });
  return { world, renewal };
}
const accepts = (autoRenew?: boolean) => async () => ({ success: true, data: { autoRenew } });

// A successful answer isn't enough: with a flag of false, or none, the user is told that the state
// has changed. In the last row the account still has renewal off after the refresh, so the failure
// stands, and as no dialog is open it is said in a message.
test.each([
  [accepts(true), ['profile.autoRenewEnabledToast']],
  [accepts(false), ['profile.renewalStateChanged']],
  [accepts(), ['profile.renewalStateChanged']],
  [async () => ({ success: false }), ['profile.autoRenewUpdateFailed']],
])('switched on from the row, without a dialog (%#)', async (answer, said) => {
  const { world, renewal } = setUp({ account: stopped });
  world.answer = answer;
  await renewal.toggle(stopped);
  expect(world.sent).toEqual([[true, { expectedRenewalRevision: NEW }]]);
  expect(world.said).toEqual(said);
  expect(renewal.get()).toMatchObject({ visible: false, saving: false });
});

test('the dialog takes a reason, and keeping sends nothing', async () => {
  const { world, renewal } = setUp();
  await renewal.toggle(renewing);
  expect(renewal.get()).toMatchObject({ visible: true, offer: null, saving: false });
  renewal.chooseReason('speed');
  renewal.keep();
  expect(renewal.get()).toMatchObject({ visible: false, reason: null });
  expect(world.sent).toEqual([]);
  // The reason must be tracked before the state is cleared, which is why it is speed here though
  // the state already holds null.
  expect(world.tracked.at(-1)).toEqual(['auto_renew_cancel_kept', { reason: 'speed' }]);
});

test('a service that keeps silent about an offer does not keep anybody from cancelling', async () => {
  jest.useFakeTimers();
  const { renewal } = setUp({ offered: new Promise(() => {}) });
  // Not awaited, because it can't finish before the clock is moved.
  void renewal.toggle(renewing);
  // Equals the controller's waiting time for an offer; if that grows, this must grow with it.
  await jest.advanceTimersByTimeAsync(8000);
  jest.useRealTimers();
  expect(renewal.get()).toMatchObject({ visible: true, offer: null, saving: false });
});

test('the offer is accepted with the revision that it was made for', async () => {
  const { world, renewal } = setUp({ offered: offer });
  await renewal.toggle(renewing);
  renewal.chooseReason('expensive');
  world.answer = accepts(true);
  await renewal.accept();
  const sent = { retentionOfferId: 'offer-1', retentionReason: 'expensive', expectedRenewalRevision: OLD };
  expect(world.sent).toEqual([[true, sent]]);
  expect(world.said).toEqual(['profile.autoRenewEnabledToast']);
});

test('a change whose answer was lost counts by what the account says', async () => {
  const { world, renewal } = setUp({ offered: offer });
  await renewal.toggle(renewing);
  // The change takes effect, but its answer reports a failure. After the refresh the account has
  // renewal off, as was wished, so the user hears of a success.
  world.answer = async () => {
    world.account = stopped;
    return { success: false };
  };
  await renewal.disable(renewing);
  expect(world.sent).toEqual([[false, { expectedRenewalRevision: OLD }]]);
  expect(world.said).toEqual(['profile.autoRenewDisabledToast']);
  expect(renewal.get().visible).toBe(false);
});

// Renewal was on before, so its being on proves nothing about the offer. Acceptance needs both a
// new revision and a discount: the first try has neither, the second only the revision, and the
// third, in a fresh setup, has both.
test('a lost answer to the offer is no acceptance unless the discount is there', async () => {
  const { world, renewal } = setUp({ offered: offer });
  await renewal.toggle(renewing);
  await renewal.accept();
  // The revision is still OLD, so the offer stays open for another try.
  expect(renewal.get()).toMatchObject({ visible: true, offer, errorKey: 'profile.autoRenewUpdateFailed' });
  world.account = subscription({ autoRenew: true, renewalSummary: summary(NEW) });
  await renewal.accept();
  // The subscription that the offer was made for has changed, so the service would refuse it.
  expect(renewal.get()).toMatchObject({ visible: true, offer: null });

  const again = setUp({ offered: offer });
  await again.renewal.toggle(renewing);
  again.world.account = subscription({
    autoRenew: true,
    renewalSummary: summary(NEW),
    retentionDiscountPercent: 20,
  });
  await again.renewal.accept();
  expect(again.world.said).toEqual(['profile.autoRenewEnabledToast']);
});

test('nothing is closed or sent twice while a change runs, and a late answer says nothing', async () => {
  const { world, renewal } = setUp();
  await renewal.toggle(renewing);
  let finish = (_: Answer) => {};
  // The request starts before disable returns, so finish already holds the real resolver when it
  // is called below.
  world.answer = () => new Promise((resolve) => (finish = resolve));
  const running = renewal.disable(renewing);
  void renewal.disable(renewing);
  // Ignored while saving, so the dialog stays to show how the change went.
  renewal.close();
  expect(renewal.get()).toMatchObject({ visible: true, saving: true });
  expect(world.sent).toHaveLength(1);
  // The session must end before the answer arrives; otherwise the controller would report the
  // result.
  world.isSame = false;
  finish({ success: true, data: { autoRenew: false } });
  await running;
  expect(world.said).toEqual([]);
});
