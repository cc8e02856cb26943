/*
 * Opens the offer screen inside the whole application and checks where each way out of it leads:
 * to the checkout, to the plans, or back to the main screen. The offers come from a mocked request
 * that reads a shared variable, so a test fills it before it opens the screen. Routes and their
 * parameters are read from the real navigation, which shows what the next screen would receive.
 * The last table checks the choice of words without drawing anything.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import { normalizeGrowthOffer, type GrowthOfferItem } from '@/api/commerceRecords';
import { storage } from '@/core/storage';
import { rootNavigationRef } from '@/navigation/navigate';
import type { RouteParams } from '@/navigation/routes';
import { openApplication, press } from '@/screens/signIn/testNavigator';
import { account } from '@/screens/testScreen';
import { offerCopy } from './offerCopy';

// The stack starts at Main, so an empty home screen there keeps its own texts and effects out of
// these tests.
jest.mock('@/screens/home/HomeScreen', () => ({ HomeScreen: () => null }));

/**
 * Going through normalizeGrowthOffer gives the tests records of the shape the application works
 * with. The overrides are spread last, so they win over the defaults.
 */
const offer = (id: string, over: object = {}): GrowthOfferItem =>
  normalizeGrowthOffer({ id, period_id: 'year', rate_id: 2, devices: 5, amount_rub: 1188, ...over })!;
const ADDON = offer('addon_3gb', { kind: 'traffic_addon', amount_rub: 79, devices: 1, rate_id: null });
/**
 * Counted from the clock at the moment of the call: with fake timers they must be switched on
 * first, or the end would belong to another clock.
 */
const endingIn = (ms: number) => new Date(Date.now() + ms).toISOString();

/**
 * The mock reads this when the request is made, not when the mock is set up.
 */
let offers: GrowthOfferItem[];
beforeEach(() => {
  jest.spyOn(apiService, 'getGrowthOffers').mockImplementation(async () => ({
    success: true,
    data: { offers, hasFirstConnected: true, experiments: {} as never },
  }));
});
// Runs after a failed test too, so fake timers don't leak into the next one.
afterEach(() => jest.useRealTimers());

/**
 * The token is stored and the session signed in before the screen opens, so its first request
 * already belongs to a user on the free plan.
 */
async function openOffer(params?: RouteParams['GrowthOffer']) {
  const application = await openApplication();
  await storage.setAuthToken('token');
  await act(async () => application.session.set({ ...account({ status: 'free' }), isAuthenticated: true }));
  await application.open('GrowthOffer', params);
  return application;
}
const route = () => rootNavigationRef.getCurrentRoute();

test('the offer goes to the checkout with its own price, once', async () => {
  offers = [
    offer('annual', { old_amount_rub: 2400, discount_percent: 50, expires_at: endingIn(90_000_000) }),
  ];
  const { routes } = await openOffer({ context: 'locked_location' });
  await screen.findByText('Unlock all locations');
  // 90,000,000 ms are 25 hours. The first second may already have passed, so both 25:00:00 and
  // 24:59:59 must match.
  screen.getByText(/^2[45]:\d\d:\d\d remaining$/);
  screen.getByText('−50%');
  const activate = screen.getByRole('button', { name: /^Activate for/ });
  // Both presses fall into one act, before a new render could take the button away, so only the
  // screen's own guard can stop the second.
  await act(async () => {
    fireEvent.press(activate);
    fireEvent.press(activate);
  });
  expect(routes()).toEqual(['Main', 'Checkout']);
  expect(route()?.params).toEqual({
    planId: 'year',
    amountRub: 1188,
    devices: 5,
    rateId: 2,
    offerId: 'annual',
    label: 'Annual Premium\u00a0· 5 devices',
    context: 'locked_location',
    source: 'locked_location',
  });
});

test('more traffic promises nothing else, and names what a year without limits costs', async () => {
  offers = [ADDON, offer('annual')];
  await openOffer({ offerId: 'addon_3gb', context: 'traffic_limit' });
  // The yearly 1188 ₽ over twelve months make 99 ₽.
  await screen.findByText('Annual access starts at 99 ₽ per month.');
  expect(screen.queryByText('Unlimited traffic')).toBeNull();
  await press('Buy for 79 ₽');
  expect(route()).toMatchObject({ name: 'Checkout', params: { planId: 'addon', amountRub: 79 } });
});

test('an offer that is not there gives way to the plans', async () => {
  offers = [ADDON];
  const { routes } = await openOffer({ offerId: 'gone', source: 'push' });
  await waitFor(() => expect(routes()).toEqual(['Main', 'Plans']));
  // No context was given, so the screen's own default stands there, while the source is passed on
  // unchanged.
  expect(route()?.params).toEqual({ context: 'growth_offer', source: 'push' });
});

test('an offer that ends before the eyes of the user can no longer be bought', async () => {
  jest.useFakeTimers();
  offers = [offer('annual', { expires_at: endingIn(1500) })];
  await openOffer();
  await screen.findByRole('button', { name: /^Activate for/ });
  // Two seconds take the clock past the end at 1.5 seconds. The async form also lets pending
  // promises settle between the timers.
  await act(() => jest.advanceTimersByTimeAsync(2000));
  screen.getByText('Offer ended');
  expect(screen.queryByRole('button', { name: /^Activate for/ })).toBeNull();
  await press('Choose plan');
  expect(route()?.name).toBe('Plans');
});

test('it stays for the seconds it was given, unless the user takes the offer', async () => {
  offers = [offer('annual')];
  jest.useFakeTimers();
  const { routes } = await openOffer({ closeDelaySeconds: 5 });
  const back = () => act(async () => rootNavigationRef.goBack());
  await back();
  expect(routes()).toEqual(['Main', 'GrowthOffer']);
  expect(screen.queryByText('Stay on the free plan')).toBeNull();
  await act(() => jest.advanceTimersByTimeAsync(5000));
  await press('Stay on the free plan');
  expect(routes()).toEqual(['Main']);

  // A new opening starts its own five seconds. Taking the offer must work within them, although
  // going back doesn't.
  await act(async () => rootNavigationRef.navigate('GrowthOffer', { closeDelaySeconds: 5 }));
  await press(/^Activate for/);
  expect(routes()).toEqual(['Main', 'Checkout']);
});

// The id can outweigh the context: the same locked_location gives one title for intro_year and
// another for annual.
test.each([
  ['intro_year', 'locked_location', 'growth.introTitle'],
  ['post_trial_7', '', 'growth.returnTitle'],
  ['annual', 'locked_location', 'growth.locationTitle'],
  ['annual', 'traffic_card', 'growth.unlimitedTitle'],
  ['annual', 'session_cap', 'growth.sessionTitle'],
  ['annual', 'growth_offer', 'growth.annualTitle'],
])('the words for %s after "%s"', (id, context, title) => expect(offerCopy(id, context).title).toBe(title));
