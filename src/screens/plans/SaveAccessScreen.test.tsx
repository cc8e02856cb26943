/*
 * Runs the real screen inside a test navigator with a made-up account and mocked tariffs, and
 * checks where each way out leads. The account decides the case: traffic() and trial() build the
 * subscription, open() renders it and waits for the prices, and redrawWith() swaps the account
 * while the navigation stack stays. The reminder tests also read the stored keys, and one test
 * calls offerAccess directly.
 */
import { act, fireEvent, screen } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import type { Plan, PlanPeriod } from '@/api/commerceRecords';
import { storage } from '@/core/storage';
import { account, renderScreen } from '@/screens/testScreen';
import { offerAccess } from './saveAccess';
import { SaveAccessScreen } from './SaveAccessScreen';

/**
 * The cast lets a test period carry just these fields. Any id but 'year' counts as one month here,
 * '3m' too, which does no harm as that period isn't among the offered prices.
 */
const period = (id: string, amountRub: number, perMonthRub = 0) =>
  ({ id, amountRub, perMonthRub, months: id === 'year' ? 12 : 1 }) as PlanPeriod;
const FAMILY = {
  rateId: 2,
  title: 'Семья',
  devices: 5,
  featured: true,
  periods: [period('month', 299, 299), period('3m', 800), period('year', 2388, 199)],
} as Plan;
const SOLO = { ...FAMILY, rateId: 1, featured: false, periods: [period('month', 199)] };

const HOUR = 3_600_000;
const traffic = (ratio: number) => ({
  status: 'free',
  isActive: false,
  canConnect: ratio < 1,
  trafficUsedRatio: ratio,
  trafficExhausted: ratio >= 1,
});
/**
 * Ends an hour short of the full days: trial(2) has 47 hours left, which is expected to count as 2
 * days, and trial(0) ended an hour ago.
 */
const trial = (days: number) => ({
  status: 'trial',
  isTrial: true,
  expiresAt: new Date(Date.now() + days * 24 * HOUR - HOUR).toISOString(),
});

beforeEach(() => {
  jest.spyOn(apiService, 'getTariffs').mockResolvedValue({ success: true, data: [SOLO, FAMILY] } as never);
});

async function open(plan: Record<string, unknown>) {
  const application = await renderScreen('SaveAccess', SaveAccessScreen, account(plan));
  // This amount is the featured plan's year, so finding it proves that the tariffs have arrived
  // and the default term is chosen.
  await screen.findByText('Pay 2,388 ₽');
  return application;
}

test('the place of the prices says that they are being loaded', async () => {
  // A promise that never settles holds the query in its loading state; open() would wait in vain
  // for the price here.
  jest.spyOn(apiService, 'getTariffs').mockReturnValue(new Promise(() => undefined));
  await renderScreen('SaveAccess', SaveAccessScreen, account(trial(2)));
  screen.getByText('Loading plans…');
});

test('without access only the own buttons lead out, and the checkout takes the place of the screen', async () => {
  const first = await open(traffic(1));
  // Refused by the screen's beforeRemove listener, so the route stays the same.
  first.goBack();
  expect(first.route()?.name).toBe('SaveAccess');
  fireEvent.press(screen.getByText('Stay on the free plan'));
  expect(first.route()?.name).toBe('About');
  first.unmount();

  const second = await open(traffic(1));
  fireEvent.press(screen.getByText('Pay 2,388 ₽'));
  expect(second.route()).toMatchObject({ name: 'Checkout', params: { context: 'traffic_limit' } });
  second.goBack();
  expect(second.route()?.name).toBe('About');
});

test.each([
  ['without access', traffic(1)],
  ['with some traffic left', traffic(0.85)],
  ['during the trial', trial(2)],
])('whoever has paid %s does not meet the screen again on the way back', async (_name, plan) => {
  const { leaveFor, redrawWith, goBack, route } = await open(plan);
  leaveFor('Plans');
  // The payment arrives while Plans lies on top. The screen below must not navigate until it has
  // the focus again, and then it goes back by itself, so one goBack() ends at About.
  redrawWith(account());
  expect(route()?.name).toBe('Plans');
  goBack();
  expect(route()?.name).toBe('About');
});

test.each([
  ['the traffic comes back', account(traffic(1)), account(traffic(0))],
  [
    'the first reading of the account finds a paid plan',
    account(trial(0), { initialSubscriptionSyncPending: true }),
    account(),
  ],
])('the screen stays under the finger when %s', async (_name, before, after) => {
  // Neither change is a payment made from here: in the first nobody has paid, in the second the
  // unpaid state came from an account that was still being read.
  const { redrawWith, route } = await renderScreen('SaveAccess', SaveAccessScreen, before);
  redrawWith(after);
  expect(route()?.name).toBe('SaveAccess');
});

test.each([
  ['2 days of the trial', trial(2), '@corvath:save_access_milestone_2', 24],
  ['1 day of the trial', trial(1), '@corvath:save_access_milestone_1', 12],
  ['some traffic', traffic(0.85), '@corvath:save_access_traffic:80:current', 12],
])('with %s left the reminder is noted, and can be put off', async (_name, plan, key, hours) => {
  const { route } = await open(plan);
  expect(await storage.getString(key)).toBe('true');
  await act(async () => fireEvent.press(screen.getByText('Remind me later')));
  expect(route()?.name).toBe('About');
  // Putting off takes back the mark that opening the screen has set, and stores the end of the
  // pause under a key of its own.
  expect(await storage.getString(key)).toBeNull();
  const until = Date.parse((await storage.getString(`@corvath:save_access_snooze:${key}`))!);
  expect(Math.round((until - Date.now()) / HOUR)).toBe(hours);
});

test('the featured plan is offered for a year, with what that saves, or for a month', async () => {
  // A year at 2388 against 12 × 299 = 3588 saves 33 %; the month is the measure and saves 0.
  expect(offerAccess([SOLO, FAMILY]).prices.map(({ saving }) => saving)).toEqual([33, 0]);
  const withoutYear = { ...SOLO, periods: [...SOLO.periods, period('year', 0)] };
  // A year priced at 0 is not offered, and a plan that isn't featured serves when it is the only
  // one.
  expect(offerAccess([withoutYear]).prices.map(({ period: { id } }) => id)).toEqual(['month']);
  expect(offerAccess([])).toEqual({ plan: undefined, prices: [] });

  const { route } = await open(trial(2));
  // The title shows a no-break space after the 1; the query's default normalizer turns it into a
  // plain one, so this text matches.
  fireEvent.press(screen.getByText('Family · 1 month'));
  fireEvent.press(screen.getByText('Pay 299 ₽'));
  expect(route()).toMatchObject({
    name: 'Checkout',
    params: { planId: 'month', amountRub: 299, devices: 5, rateId: 2, context: 'trial_ending' },
  });
});
