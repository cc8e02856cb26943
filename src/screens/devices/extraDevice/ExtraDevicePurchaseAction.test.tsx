/*
 * Drives the sale of one more device slot from the button to the payment page, with the hook and
 * the component mounted in a small host and a test shop behind the requests. A test opens the
 * host, presses what the user would read, and then checks the route, the shop's payments or
 * charges, and the calls of onPaid. The module's shop, spy and counter are shared, so they are
 * reset before each test. Tests about timing hold an answer back and let it go once the screen has
 * changed.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react-native';
import { Text } from 'react-native';
import { paymentAccount } from '@/commerce/paymentAccount';
import { settleOpenPayments } from '@/commerce/paymentStatus';
import { EXTRA_DEVICE_PAID_EVENT } from '@/commerce/subscriptionChange';
import { enterAs, shopForTests } from '@/commerce/testPurchase';
import { appEvents } from '@/core/events';
import { createSecureValueStore, keychainService } from '@/core/secureStore';
import * as alerts from '@/platform/alerts';
import { account, renderScreen } from '@/screens/testScreen';
import { ExtraDevicePurchaseAction } from './ExtraDevicePurchaseAction';
import { useExtraDevicePurchase } from './useExtraDevicePurchase';

const shop = shopForTests();
const onPaid = jest.fn();

/**
 * Host reads this while it renders, so a test has to set it before open().
 */
let used = 0;

/**
 * With a limit of 5 and nobody joining, up to 6 used slots keep the sale on: 6 + 0 <= 5 + 1. The
 * extra text pays with the saved card straight through the hook, because the component's own
 * button asks for the hosted checkout.
 */
function Host() {
  const slots = { used, limit: 5, joining: 0 };
  const purchase = useExtraDevicePurchase({ enabled: true, slots, source: 'devices', onPaid });
  return (
    <>
      <ExtraDevicePurchaseAction purchase={purchase} />
      <Text onPress={() => void purchase.buy({ checkoutMode: 'saved' })}>Saved card</Text>
    </>
  );
}

beforeEach(async () => {
  used = 0;
  onPaid.mockClear();
  shop.state.commerce.payments.clear();
  await enterAs('slots@corvath.example');
  shop.turn('plan-paid');
});

const open = (plan = {}) => renderScreen('Support', Host, account(plan));
const press = async (text: string | RegExp) => fireEvent.press(await screen.findByText(text));

test('the second tap buys, on the page of the provider; what was paid is told and offered anew', async () => {
  const { route } = await open();
  await press(/^Buy a slot for ₽\d+$/);
  expect(
    screen.getByText(/until your current subscription ends\. Your current subscription ends on/),
  ).toBeTruthy();
  // The first press has stored just the consent, so cancelling leaves the shop without a payment.
  await press('Cancel');
  expect(shop.payments()).toHaveLength(0);
  await press(/^Buy a slot/);
  await press('Continue to payment');
  await waitFor(() => expect(route()?.name).toBe('PaymentWebView'));
  const [payment] = shop.payments();
  expect(route()?.params).toMatchObject({
    paymentId: payment!.id,
    amountRub: payment!.amountRub,
    planId: 'extra_device',
    paymentKind: 'extra_device',
    context: 'devices',
  });
  // Emitted by hand, as nobody pays on the page here. The hook still hears it under that page,
  // because its listener depends on mounting and not on focus.
  act(() => appEvents.emit(EXTRA_DEVICE_PAID_EVENT, { paymentId: payment!.id }));
  expect(onPaid).toHaveBeenCalledTimes(1);
});

test('a lost answer is asked about with the next tap, and stays one payment', async () => {
  const { route } = await open();
  shop.failNext({ path: '/devices/extra-checkout/', loseAnswer: true, times: 2 });
  await press(/^Buy a slot/);
  await press('Continue to payment');
  await screen.findByText(/^We don't know yet/);
  // PAYMENT_UNKNOWN replaces the price with this title, and the press goes to buy at once, without
  // a second consent.
  await press('Check and continue');
  await waitFor(() => expect(route()?.name).toBe('PaymentWebView'));
  expect(shop.payments()).toHaveLength(1);
});

test('a slot that was paid for late is told of when the screen comes to the front, and the press buys no other', async () => {
  const tell = jest.spyOn(alerts, 'showAlert').mockImplementation(() => undefined);
  const { route, goBack } = await open();
  await press(/^Buy a slot/);
  await press('Continue to payment');
  await waitFor(() => expect(route()?.name).toBe('PaymentWebView'));
  await shop.pay(shop.payments()[0]!.id);
  // Held from before goBack, since coming back into focus starts settling open payments straight
  // away. The press below then waits in isPaidMeanwhile, which ends buy before a checkout is made.
  const answer = shop.holdNextAnswer({ path: '/payments/yookassa/' });
  goBack();
  // The price is read anew.
  await waitFor(() => expect(screen.getByLabelText(/^Buy a slot/)).toBeEnabled());
  await press(/^Buy a slot/);
  await press('Continue to payment');
  await act(async () => answer());
  await waitFor(() => expect(tell).toHaveBeenCalledTimes(1));
  expect(tell.mock.calls[0]![0]).toMatch(/^Your previous payment went through/);
  await waitFor(() => expect(screen.getByLabelText(/^Buy a slot/)).not.toBeBusy());
  expect(route()?.name).toBe('Support');
  expect(shop.payments()).toHaveLength(1);
});

test.each(['the screen', 'the service'])(
  'where %s knows that several slots are missing, a single one is not sold',
  async (who) => {
    // 7 + 0 is more than 5 + 1, so the hook takes the slot off sale whatever the offer says.
    if (who === 'the screen') used = 7;
    shop.turn('slots-full');
    // The host still counts 0 of 5 here, so the offer's own numbers must stop the sale: with 5
    // used of 3, 5 > 3 + 1.
    if (who === 'the service') [...shop.state.accounts.values()].at(-1)!.plan.maxDevices -= 2;
    await open();
    await waitFor(() => expect(screen.queryByText(/slot/)).not.toBeOnTheScreen());
  },
);

test('the page of the provider does not open over the screen that the user went on to', async () => {
  const { route, leaveFor } = await open();
  const answer = shop.holdNextAnswer({ path: '/devices/extra-checkout/' });
  await press(/^Buy a slot/);
  await press('Continue to payment');
  leaveFor('Plans');
  const button = screen.getByLabelText(/^Buy a slot/, { includeHiddenElements: true });
  expect(button).toBeBusy();
  answer();
  // An idle button shows that the answer has been dealt with; checking the route sooner would
  // prove nothing.
  await waitFor(() => expect(button).not.toBeBusy());
  expect(route()?.name).toBe('Plans');
});

test('a price that has moved is never charged: the new one asks for a new consent', async () => {
  await open();
  const before = (await screen.findByText(/^Buy a slot/)).props.children as string;
  await press(before);
  const plan = [...shop.state.accounts.values()].at(-1)!.plan;
  // The term moves by 60 days after the user has seen the price, so the expectedSubEnd sent with
  // the checkout no longer fits.
  plan.endsAt = new Date(Date.parse(plan.endsAt!) + 60 * 86_400_000).toISOString();
  await press('Continue to payment');
  await screen.findByText('The price changed. Review the new price before paying.');
  await waitFor(() => expect(screen.queryByText(before)).not.toBeOnTheScreen());
  expect(screen.getByText(/^Buy a slot/)).toBeTruthy();
  expect(shop.payments()).toHaveLength(0);
});

test('an account without an address is asked for one, and then buys', async () => {
  const { route } = await open();
  [...shop.state.accounts.values()].at(-1)!.email = null;
  await press(/^Buy a slot/);
  await press('Continue to payment');
  fireEvent.changeText(await screen.findByLabelText('Email for the receipt'), 'Receipt@corvath.example ');
  await press('Save email');
  // Saving the address doesn't resume the purchase. The earlier press has already cleared the
  // consent, so both steps are needed again.
  await press(/^Buy a slot/);
  await press('Continue to payment');
  await waitFor(() => expect(route()?.name).toBe('PaymentWebView'));
  expect(shop.payments()).toHaveLength(1);
});

test('the saved card pays at once, without a page', async () => {
  const { route } = await open();
  // buy returns without doing anything while there is no offer to buy, so the press has to wait
  // for the price.
  await screen.findByText(/^Buy a slot/);
  await press('Saved card');
  await waitFor(() => expect(onPaid).toHaveBeenCalledTimes(1));
  expect(route()?.name).toBe('Support');
  expect(shop.charges()).toHaveLength(1);
});

test('a slot that turns out to be paid when its screen has closed is told of to the others', async () => {
  const { unmount } = await open();
  await screen.findByText(/^Buy a slot/);
  const heard = jest.fn();
  // The hook's own listener goes with the screen, so the test listens for itself.
  const stop = appEvents.on(EXTRA_DEVICE_PAID_EVENT, heard);
  await press('Saved card');
  unmount();
  await waitFor(() => expect(heard).toHaveBeenCalledTimes(1));
  stop();
});

test('a slot that turns out to have been paid before is told of when its screen has closed', async () => {
  // spyOn returns a spy that is still in place together with its calls, so those of an earlier
  // test are wiped first.
  const tell = jest.spyOn(alerts, 'showAlert').mockReset();
  const { unmount } = await open();
  await screen.findByText(/^Buy a slot/);
  await act(settleOpenPayments);
  // An earlier start of the application has left this note.
  const { ownerId } = (await paymentAccount())!;
  const service = keychainService(`pending-extra-device.${ownerId}`);
  const note = { key: 'earlier', body: { device_id: '7' }, isPaid: true };
  await createSecureValueStore(service).set(JSON.stringify(note));
  await press('Saved card');
  unmount();
  await waitFor(() => expect(tell).toHaveBeenCalledTimes(1));
  expect(tell.mock.calls[0]![0]).toMatch(/^Your previous payment went through/);
  expect(shop.charges()).toHaveLength(0);
});

test('a price that cannot be read can be asked for again; with an App Store subscription none is offered', async () => {
  shop.failNext({ path: '/devices/extra-offer/', status: 500, times: 20 });
  const { unmount } = await open();
  await screen.findByText(/^Couldn’t load the price/);
  // Drops the failures that are left of the 20, so that the retry gets through.
  shop.state.control.faults = [];
  await press('Retry');
  await screen.findByText(/^Buy a slot/);
  unmount();

  await open({ appleSubscriptionActive: true });
  // Nothing is expected to appear, so there is no text to wait for; the empty act lets pending
  // work finish before the check.
  await act(async () => undefined);
  expect(screen.queryByText(/slot/)).toBeNull();
});
