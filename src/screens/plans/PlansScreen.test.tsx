/*
 * Drives the plans screen inside the whole application against a test backend and reads the
 * checkout's route parameters as the result. An account is signed in and the backend turned to its
 * state before the screen opens, so prices, discount and current plan come through the real
 * queries. The cases cover ordering, renewing, a failed list and a summary too tall for its dock.
 */
import { act, fireEvent, screen } from '@testing-library/react-native';
import { backendForTests, signInAsOwner } from '@/api/testBackend';
import { rootNavigationRef } from '@/navigation/navigate';
import type { RouteParams } from '@/navigation/routes';
import { openApplication, press } from '@/screens/signIn/testNavigator';
import { account } from '@/screens/testScreen';
import { analyticsService } from '@/telemetry/analyticsService';

jest.mock('@/screens/home/HomeScreen', () => ({ HomeScreen: () => null }));

const backend = backendForTests();

/**
 * One name picks both the account that signs in and the state of the backend, so the two can't
 * drift apart.
 */
async function openPlans(plan: string, params?: RouteParams['Plans']) {
  const application = await openApplication();
  await signInAsOwner(`${plan}@corvath.example`);
  backend.turn(plan);
  await act(async () => application.session.set({ ...account(), isAuthenticated: true }));
  await application.open('Plans', params);
}
/**
 * Terms and plans are both radios, so this one helper chooses either.
 */
const choose = (name: string | RegExp) =>
  act(async () => fireEvent.press(screen.getByRole('radio', { name })));
/**
 * A function, because the route must be read after the press that changes it.
 */
const order = () => rootNavigationRef.getCurrentRoute()?.params as RouteParams['Checkout'];

test('the checkout gets what was shown, with the discount of the first month and the price after it', async () => {
  const trackNow = jest.spyOn(analyticsService, 'trackNow');
  await openPlans('plan-free', { period: 'month', context: ' traffic ' });
  await screen.findByText(/Offer ends in 23:59:/);
  await choose(/Family/);
  // Once in the row of the plan and once in the summary.
  expect(screen.getAllByText('200 ₽')).toHaveLength(2);
  await press('Continue');
  expect(order()).toEqual({
    planId: 'month',
    devices: 5,
    amountRub: 200,
    rateId: 2,
    label: 'Family · 1 month',
    context: 'traffic',
    source: 'traffic',
    checkoutSessionId: expect.stringMatching(/^checkout_\d+_[a-z0-9]{1,8}$/),
    offerId: 'first_month',
    nextAmountRub: 399,
  });
  const viewed = trackNow.mock.calls.filter(([name]) => name === 'plans_viewed');
  // Views report the regular price of the selected plan: first 199 for the one selected at the
  // start, then 399 for Family, although 200 was shown as due.
  expect(viewed.map(([, details]) => details?.amount_rub)).toEqual([199, 399]);
  expect(trackNow.mock.calls.filter(([name]) => name === 'first_month_offer_exposure')).toHaveLength(1);

  await act(async () => rootNavigationRef.goBack());
  await choose('1 year');
  await press('Continue');
  expect(order()).toMatchObject({ planId: 'year', amountRub: 2990 });
  // The discount belongs to the first month, so for a year the key itself must be absent, not just
  // undefined.
  expect(order()).not.toHaveProperty('offerId');
});

test('who has a bigger plan is led to renew it first', async () => {
  await openPlans('plan-paid');
  await screen.findByText('Current plan · Family · 1 month');
  await choose(/Solo/);
  // This press only selects the current plan again, which is why a second one is needed to reach
  // the checkout.
  await press('Keep current plan');
  expect(screen.getByRole('radio', { name: /Family/ })).toBeChecked();
  await press('Continue');
  expect(order()).toMatchObject({ planId: 'month', rateId: 2, amountRub: 399 });
});

test('a list that cannot be had is asked for again', async () => {
  backend.failNext({ path: '/plans/', status: 500, times: 2 });
  await openPlans('plan-free');
  await screen.findByText("Couldn't load the plans. Try again later.");
  await press('Retry');
  await screen.findByText('1 device');
});

test('a summary that takes too much of the window goes to the end of the plans', async () => {
  await openPlans('plan-free');
  await screen.findByText('1 device');
  const dock = screen.getByTestId('dock');
  // 900 exceeds the 40% share of any window lower than 2250.
  act(() => void fireEvent(dock, 'layout', { nativeEvent: { layout: { height: 900 } } }));
  expect(screen.queryByTestId('dock')).toBeNull();
  screen.getByRole('button', { name: 'Continue' });
});
