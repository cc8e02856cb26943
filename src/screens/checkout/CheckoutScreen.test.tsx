/*
 * Drives the whole application through the checkout against a simulated shop, then checks what the
 * user is told, which payments the shop holds and where navigation ends. Each test goes through
 * openCheckout, which clears earlier payments, alerts and events, signs in a new buyer and opens
 * the route. Helpers press the pay button, leave the payment page or settle open payments, and
 * between those steps a test changes the shop to play a lost answer, an expired offer or a
 * purchase made elsewhere. The shop and the two spies are shared by the module, so a change that
 * openCheckout doesn't reset reaches the next test.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react-native';
import { pollPaymentStatus, settleOpenPayments } from '@/commerce/paymentStatus';
import { enterAs, shopForTests } from '@/commerce/testPurchase';
import { storage } from '@/core/storage';
import { rootNavigationRef } from '@/navigation/navigate';
import type { RouteParams } from '@/navigation/routes';
import * as alerts from '@/platform/alerts';
import { queryClient } from '@/queries/queryClient';
import { openApplication, press, typeInto } from '@/screens/signIn/testNavigator';
import { account } from '@/screens/testScreen';
import type { AuthContextValue } from '@/session/types';
import { analyticsService } from '@/telemetry/analyticsService';

// Both routes still exist but draw nothing, so a test recognises the payment page by route name
// and params, and has to do itself what that page would do.
jest.mock('@/screens/home/HomeScreen', () => ({ HomeScreen: () => null }));
jest.mock('./PaymentWebViewScreen', () => ({ PaymentWebViewScreen: () => null }));

const shop = shopForTests();
/**
 * The replacement keeps dialogs from opening, and its recorded calls are what told() reads. The
 * spy on trackNow below only listens; the real method still runs.
 */
const alert = jest.spyOn(alerts, 'showAlert').mockImplementation(() => undefined);
const trackNow = jest.spyOn(analyticsService, 'trackNow');
/**
 * The amount is also part of the button's name, so a test that overrides it has to press the
 * matching button, as the one with 200 does.
 */
const MONTH: RouteParams['Checkout'] = { planId: 'month', amountRub: 399, rateId: 2, devices: 5 };
const FIELD = 'Email for the receipt';

/**
 * Grows through the whole file and is never reset, so no two calls of openCheckout share an
 * address.
 */
let buyers = 0;
/**
 * The shop's id of the buyer signed in last. It stays the key to the shop's records even where the
 * session shows another user, as for the guest.
 */
let ownerId: string;

/** The checkout of an account that never paid; it has an address of its own unless told otherwise. */
async function openCheckout(params: RouteParams['Checkout'], over: Partial<AuthContextValue> = {}) {
  // Payments outlive a test in the shared shop; without this, checks such as "exactly one payment"
  // would count those of earlier tests.
  shop.state.commerce.payments.clear();
  alert.mockClear();
  trackNow.mockClear();
  const application = await openApplication();
  const email = `buyer${++buyers}@corvath.example`;
  ownerId = await enterAs(email);
  shop.turn('plan-free');
  const user = { id: ownerId, name: 'Ann', email, emailVerified: true };
  // The overrides come last, so they can replace even the user built above. The user that is
  // returned is still the one with an address.
  await act(async () => application.session.set({ ...account({}, { user, ...over }) }));
  await application.open('Checkout', params);
  // Lets the first reads finish, so that what a test changes in the shop next doesn't race with
  // them.
  await waitFor(() => expect(queryClient.isFetching()).toBe(0));
  return { ...application, user };
}
/**
 * Read anew at each call, because the route changes between the steps of a test.
 */
const route = () => rootNavigationRef.getCurrentRoute();
const back = () => act(async () => rootNavigationRef.goBack());
/** As soon as the service has told how plans renew. */
async function pay(amount: string) {
  const name = `Pay ${amount} ₽`;
  // A press on a button that is still busy or disabled would be lost, and the test would fail
  // later at a place that doesn't tell why.
  await waitFor(() => expect(screen.getByRole('button', { name })).toBeEnabled());
  await press(name);
}
/** Comes back from the provider's page unpaid; the payment goes through when the checkout has just asked for it. */
async function payBehindTheCheckout() {
  await pay('399');
  await waitFor(() => expect(route()?.name).toBe('PaymentWebView'));
  await back();
  await screen.findByText('Return to payment');
  // Settling while the payment is still unpaid leaves it open on the device. The payment after it
  // changes only the shop, so the checkout goes on showing a purchase that is in fact paid.
  // Swapping the two steps would remove the situation the tests need.
  await act(() => settleOpenPayments());
  await shop.pay(shop.payments()[0]!.id);
}
/**
 * One string for each alert: its text, or its title when it has no text.
 */
const told = () => alert.mock.calls.map(([title, text]) => text ?? title);
/**
 * Keeps the full argument lists, name first, which is why the last test compares a list of three
 * values.
 */
const tracked = (name: string) => trackNow.mock.calls.filter(([event]) => event === name);

test('what is shown is what is paid; renewal is only what the user chose', async () => {
  const { routes } = await openCheckout({ ...MONTH, context: 'trial', checkoutSessionId: 's1' });
  await waitFor(() => expect(screen.getByRole('button', { name: 'Pay 399 ₽' })).toBeEnabled());
  screen.getByText('Payment 399 ₽ for 1 month · charged immediately after confirmation');
  expect(screen.queryByLabelText(FIELD)).toBeNull();
  const renewal = screen.getByRole('switch', { name: 'Auto-renewal' });
  expect(renewal).not.toBeChecked();
  // Hides the helper of the same name within this test, since the helper presses once and waits.
  const pay = screen.getByRole('button', { name: 'Pay 399 ₽' });
  // Both presses share one act, so the second arrives before the screen is drawn again with a busy
  // button. A single payment afterwards means that the double press is caught by more than the
  // button's look.
  await act(async () => {
    fireEvent.press(pay);
    fireEvent.press(pay);
  });
  await waitFor(() => expect(route()?.name).toBe('PaymentWebView'));
  const [payment, ...others] = shop.payments();
  expect(others).toEqual([]);
  expect(payment).toMatchObject({ amountRub: 399, plan: { id: 'month', rateId: 2, autoRenew: false } });
  // The checkout was given a context but no source, yet the payment page gets "trial" for both;
  // the session id is passed on unchanged.
  expect(route()?.params).toMatchObject({
    paymentId: payment!.id,
    amountRub: 399,
    context: 'trial',
    source: 'trial',
    checkoutSessionId: 's1',
  });

  await back();
  await screen.findByText(/^You have an unfinished payment/);
  await press('Return to payment');
  await waitFor(() =>
    expect(route()).toMatchObject({ name: 'PaymentWebView', params: { paymentId: payment!.id } }),
  );
  // The first step leaves the payment page, the second the checkout. Leaving with a payment still
  // open isn't counted as abandoning; the last test shows the event for a checkout that closes
  // without one.
  await back();
  await back();
  expect(routes()).toEqual(['Main']);
  expect(tracked('checkout_abandoned')).toEqual([]);
});

test('renewal that was chosen for one order is not taken over by the next, which a message opens over it', async () => {
  const { open, routes } = await openCheckout(MONTH);
  const renewal = () => screen.getByRole('switch', { name: 'Auto-renewal' });
  await waitFor(() => expect(renewal()).toBeEnabled());
  await act(async () => fireEvent.press(renewal()));
  expect(renewal()).toBeChecked();
  // The route stays the same and only its params change. The key in CheckoutScreen differs, so the
  // inner component starts over with renewal off, while the stack still holds a single checkout.
  await open('Checkout', { planId: 'year' });
  await screen.findAllByText(/for 1 year/);
  expect(renewal()).not.toBeChecked();
  expect(routes()).toEqual(['Main', 'Checkout']);
});

test('a purchase that waits is named, and its renewal holds for the same order only', async () => {
  const { open } = await openCheckout(MONTH);
  const renewal = () => screen.getByRole('switch', { name: 'Auto-renewal' });
  await waitFor(() => expect(renewal()).toBeEnabled());
  await act(async () => fireEvent.press(renewal()));
  await pay('399');
  await waitFor(() => expect(route()?.name).toBe('PaymentWebView'));
  const [payment] = shop.payments();
  await back();
  await back();

  // The same order as the one that waits, so its renewal is shown as agreed and can't be changed;
  // paying leads to the existing payment instead of a new one.
  await open('Checkout', MONTH);
  await screen.findByText('Family · 1 month · 399 ₽');
  screen.getByText('Auto-renewal: On');
  expect(renewal()).toBeChecked();
  expect(renewal()).toBeDisabled();
  await pay('399');
  await waitFor(() => expect(route()).toMatchObject({ params: { paymentId: payment!.id } }));
  await back();

  // Another order: the waiting month is still named, but its renewal neither presets nor locks the
  // switch.
  await open('Checkout', { planId: 'year', rateId: 1, devices: 1, amountRub: 1490 });
  await screen.findByText('Family · 1 month · 399 ₽');
  expect(renewal()).not.toBeChecked();
  expect(renewal()).toBeEnabled();
  await back();

  // No price can be found for this id, yet the unfinished purchase has to stay within reach.
  await open('Checkout', { planId: 'sold out' });
  screen.getByText('Plan not found');
  await screen.findByText('Family · 1 month · 399 ₽');
  await back();

  await open('Checkout', MONTH);
  shop.turn('payments-run-out');
  // Going away and coming back makes the checkout look at its purchase again. The lapsed payment
  // then no longer locks the switch or lends it its choice, although the shop keeps the record,
  // hence still one payment.
  await open('About');
  await back();
  await waitFor(() => expect(renewal()).toBeEnabled());
  expect(renewal()).not.toBeChecked();
  expect(shop.payments()).toHaveLength(1);
});

test('an offer is for one payment: the price beside the renewal is the listed one', async () => {
  const offer = { planId: 'year', amountRub: 1495, rateId: 2, devices: 5, offerId: 'intro_year' };
  // Enough failures to hold the price list back until the faults are emptied below. The order
  // brings its own amount, so it can be paid without the list, but the renewal price is unknown
  // and the switch gives way to a retry.
  shop.failNext({ path: '/plans/', status: 500, times: 9 });
  await openCheckout(offer);
  await waitFor(() => expect(screen.queryByRole('switch')).not.toBeOnTheScreen());
  shop.state.control.faults = [];
  await press('Retry');
  // The offer charges 1495 now, while the list names 2990 for the renewal. The dot in both
  // patterns accepts whichever space parts the thousands.
  await screen.findByText(/^Renewal price: 2.990 ₽ for 1 year$/);
  screen.getByRole('button', { name: /^Pay 1.495 ₽$/ });
});

test('who comes back from the receipt does not stand before the pay button again', async () => {
  const { routes } = await openCheckout(MONTH);
  await pay('399');
  await waitFor(() => expect(route()?.name).toBe('PaymentWebView'));
  const [payment] = shop.payments();
  // This changes only the shop. The poll below lets the device learn of it, which the payment page
  // can't do here because it is replaced.
  await shop.pay(payment!.id);
  await act(async () => {
    await pollPaymentStatus(payment!.id);
  });
  await back();
  expect(routes()).toEqual(['Main']);
});

test('an answer that got lost is looked for, not paid again', async () => {
  await openCheckout(MONTH);
  shop.turn('next-payment-lost');
  await pay('399');
  await waitFor(() => expect(told()).toEqual([expect.stringMatching(/Don't pay/)]));
  // The shop had made the payment although its answer was lost, so the check finds it and opens
  // its page; a second payment would show in the count.
  await press('Check and continue');
  await waitFor(() => expect(route()?.name).toBe('PaymentWebView'));
  expect(shop.payments()).toHaveLength(1);
});

test('an attempt that never arrived, and whose price has moved since, leads to the new prices', async () => {
  const { routes } = await openCheckout({
    ...MONTH,
    amountRub: 200,
    offerId: 'first_month',
    nextAmountRub: 399,
  });
  // These attempts fail without leaving a payment in the shop, so the later check has nothing to
  // find, unlike in the test above.
  shop.failNext({ path: '/payments/yookassa/create/', status: 500, times: 2 });
  await pay('200');
  await waitFor(() => expect(told()).toEqual([expect.stringMatching(/Don't pay/)]));
  shop.state.control.faults = [];
  // The start of 1970 puts the end of the discount in the past, so the 200 of this order no longer
  // holds when the check goes on.
  shop.state.commerce.firstMonthEnds.set(ownerId, new Date(0).toISOString());
  alert.mockClear();
  await press('Check and continue');
  await waitFor(() => expect(routes()).toEqual(['Main', 'Plans']));
  expect(told()).toEqual(['The price changed. Review the new price before paying.']);
  expect(shop.payments()).toHaveLength(0);
});

test('a payment that was made meanwhile is told of when the user comes back, a declined one makes room', async () => {
  const { open } = await openCheckout(MONTH);
  await pay('399');
  await waitFor(() => expect(route()?.name).toBe('PaymentWebView'));
  shop.turn('payments-run-out');
  await back();
  await screen.findByRole('button', { name: 'Pay 399 ₽' });
  await waitFor(() => expect(screen.queryByText(/^You have an unfinished payment/)).not.toBeOnTheScreen());

  await pay('399');
  await waitFor(() => expect(route()?.name).toBe('PaymentWebView'));
  // The lapsed attempt is still in the list, so the newest payment has to be taken from its end.
  // Only this one is paid, which leaves one charge for two attempts.
  await shop.pay(shop.payments().at(-1)!.id);
  await back();
  await waitFor(() => expect(told()).toEqual([expect.stringMatching(/previous payment went/)]));
  expect(screen.queryByText(/^You have an unfinished payment/)).toBeNull();
  await open('About');
  expect(shop.charges()).toHaveLength(1);
});

test.each([
  ['the button', () => pay('399')],
  ['the way back to an open payment', () => press('Return to payment')],
])('a plan that another device has bought meanwhile is not paid for again by %s', async (_name, goOn) => {
  const { open, routes } = await openCheckout(MONTH, { subscription: null });
  await pay('399');
  await waitFor(() => expect(route()?.name).toBe('PaymentWebView'));
  await back();
  await back();
  await open('Checkout', MONTH);
  await screen.findByText('Return to payment');
  // Only the shop changes; the session still says that there is no subscription. Both ways on have
  // to find out about the purchase before the payment page opens.
  shop.turn('plan-paid');
  await goOn();
  await waitFor(() => expect(told()).toEqual([expect.stringMatching(/^Your previous payment went through/)]));
  await waitFor(() => expect(routes()).toEqual(['Main']));
  expect(shop.payments()).toHaveLength(1);
  expect(tracked('checkout_abandoned')).toEqual([]);
});

test('a payment that is found out while the checkout is in view no longer waits there', async () => {
  await openCheckout(MONTH);
  await payBehindTheCheckout();
  // Nothing is pressed and the screen isn't left: settling alone has to take the card away.
  await act(() => settleOpenPayments());
  await waitFor(() => expect(screen.queryByText('Return to payment')).not.toBeOnTheScreen());
});

test('a payment that goes through just before the next press is told of once, and no longer waits', async () => {
  await openCheckout(MONTH, { subscription: null });
  await payBehindTheCheckout();
  await pay('399');
  await waitFor(() => expect(screen.queryByText('Return to payment')).not.toBeOnTheScreen());
  // The press has already settled the payment, so there is nothing left to report, and the message
  // isn't shown twice.
  expect(await settleOpenPayments()).toBe(false);
  expect(told()).toEqual([expect.stringMatching(/^Your previous payment went through/)]);
});

test('a discount that ran out on the way leads back to the prices of now', async () => {
  // Used only to sign the buyer in. The checkout is left at once and reached again from the plans,
  // so the discounted price is the one the application itself hands over.
  const { routes, open } = await openCheckout(undefined);
  await back();
  await open('Plans', { period: 'month' });
  await screen.findByText(/Offer ends in/);
  await press('Continue');
  // Ends the discount after the plans have passed their price on and before it is paid, the gap in
  // which a shown price can grow old.
  shop.state.commerce.firstMonthEnds.set(ownerId, new Date(0).toISOString());
  await pay('100');
  await waitFor(() => expect(routes()).toEqual(['Main', 'Plans']));
  expect(told()).toEqual(['The price changed. Review the new price before paying.']);
  await waitFor(() => expect(screen.queryByText(/Offer ends in/)).not.toBeOnTheScreen());
  expect(shop.payments()).toHaveLength(0);
});

describe('an account without an address', () => {
  // Without an address in the session the checkout asks for one, while the shop still knows the
  // buyer by ownerId.
  const guest = { user: { id: 'guest', name: 'Pixel' }, userRole: 'guest' as const };

  test('gives one for the receipt before anything is paid, and only once', async () => {
    const { open } = await openCheckout(MONTH, guest);
    await pay('399');
    screen.getByText('Enter an email to get the receipt and pay.');
    await typeInto(FIELD, 'ann@example');
    await pay('399');
    screen.getByText('Enter a valid email');
    // Refuses one request only, so the same text is accepted when the buyer comes back from
    // signing in and pays again.
    shop.failNext({ path: '/auth/checkout-email/', status: 409, code: 'email_conflict' });
    await typeInto(FIELD, ' Ann@Example.org ');
    await pay('399');
    await screen.findByText(/linked to another account/);
    await act(async () => fireEvent.press(screen.getByRole('link', { name: 'Sign in' })));
    await waitFor(() => expect(route()?.name).toBe('CheckoutEmailSignIn'));
    expect(route()?.params).toEqual({ email: 'ann@example.org' });
    expect(shop.payments()).toHaveLength(0);
    await back();
    await pay('399');
    await waitFor(() => expect(route()?.name).toBe('PaymentWebView'));
    expect(shop.state.accounts.get(ownerId)?.checkoutEmail).toBe('ann@example.org');

    // The payment page, then the checkout.
    await back();
    await back();
    await open('Checkout', MONTH);
    // The field keeps the spaces and capitals as typed, while the shop and the sign-in route got
    // the trimmed, lower-case form.
    expect(screen.getByLabelText(FIELD).props.value).toBe(' Ann@Example.org ');
  });

  test('pays nothing when somebody else signs in meanwhile', async () => {
    await openCheckout(MONTH, guest);
    const answer = shop.holdNextAnswer({ path: '/auth/checkout-email/' });
    await typeInto(FIELD, 'ann@example.org');
    await pay('399');
    // The session has to end while the answer is still held back. Once released, the answer
    // belongs to a session that is gone, so it may lead neither to a payment nor to a message.
    storage.invalidateSession();
    await act(async () => answer());
    await waitFor(() => expect(screen.getByRole('button', { name: 'Pay 399 ₽' })).toBeEnabled());
    expect(shop.payments()).toHaveLength(0);
    expect(alert).not.toHaveBeenCalled();
  });
});

test('a member of another plan is told who pays', async () => {
  await openCheckout(MONTH, { userRole: 'child' });
  screen.getByText('Managed by the subscription owner');
  expect(screen.queryByRole('button', { name: /Pay/ })).toBeNull();
});

test('while nobody can tell whether a plan would renew, nothing is sold', async () => {
  const { feature_flags } = shop.state.control.appConfig;
  // Changes the shared configuration in place. It is set back before the retry, which also leaves
  // it as found for a test added later.
  feature_flags.mobile_explicit_auto_renew_v1 = false;
  await openCheckout(MONTH);
  await screen.findByText(/Couldn't confirm the auto-renewal setting/);
  expect(screen.getByRole('button', { name: 'Pay 399 ₽' })).toBeDisabled();
  feature_flags.mobile_explicit_auto_renew_v1 = true;
  await press('Retry');
  await waitFor(() => expect(screen.getByRole('button', { name: 'Pay 399 ₽' })).toBeEnabled());
  await back();
  // Closed without any payment made, so the event is recorded exactly once with the order's plan
  // and amount.
  expect(tracked('checkout_abandoned')).toMatchObject([
    ['checkout_abandoned', { plan_id: 'month', amount_rub: 399, reason: 'checkout_screen_closed' }, {}],
  ]);
});
