/*
 * Plays the adding of a card through the dialog against a simulated shop and a simulated device.
 * Links that would open are recorded, and leaving and returning to the app is imitated by app
 * state changes. The cases cover a declined and then a confirmed card, answers that must not open
 * a page, and a session that ends halfway.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import { enterAs, shopForTests } from '@/commerce/testPurchase';
import { storage } from '@/core/storage';
import { simulated } from '@/platform/testing';
import { account, renderScreen } from '@/screens/testScreen';
import { PaymentMethodDialog } from './PaymentMethodDialog';

const shop = shopForTests();
/**
 * `clearAllMocks` forgets the calls but keeps implementations, so `refreshSubscription` goes on
 * answering true in every test.
 */
const session = { applySubscriptionUpdate: jest.fn(), refreshSubscription: jest.fn(async () => true) };

const Host = () => (
  <PaymentMethodDialog
    currentMethod="MIR •••• 4242"
    hasSavedMethod={false}
    onClose={() => undefined}
    onSupport={() => undefined}
  />
);
const open = () => renderScreen('Support', Host, account({}, session));
/**
 * Asks for a button that is not busy, so a press waits for the previous step to finish.
 */
const press = async (name: string) =>
  fireEvent.press(await screen.findByRole('button', { name, busy: false }));
/**
 * Passes through the background first, because a return needs a change of state to be noticed.
 */
const comeBack = () =>
  act(async () => {
    simulated.world.appState.set('background');
    simulated.world.appState.set('active');
  });

// The shop and the device are shared by the tests, so payments and links are emptied before
// signing in. The link array is emptied in place, which keeps it the one the device writes to.
beforeEach(async () => {
  jest.clearAllMocks();
  simulated.world.openedLinks.length = 0;
  shop.state.commerce.payments.clear();
  await enterAs('card@corvath.example');
  shop.turn('plan-paid');
});

test('a card that is confirmed outside is found on the way back; a declined one can be followed by another', async () => {
  await open();
  await press('Add card');
  await screen.findByText('Check card status');
  const [declined] = shop.payments();
  expect(simulated.world.openedLinks).toEqual([expect.stringContaining(declined!.id)]);
  // The payment is still undecided on this first return, so the dialog has to go on offering the
  // check.
  await comeBack();
  await screen.findByText('Check card status');
  declined!.status = 'canceled';
  await comeBack();
  await screen.findByText(/did not confirm the card/);

  await press('Add card');
  await waitFor(() => expect(simulated.world.openedLinks).toHaveLength(2));
  // The second attempt made a payment of its own, at index 1; the declined one stays at index 0.
  await shop.pay(shop.payments()[1]!.id);
  await comeBack();
  await screen.findByText('Your card for future payments has been updated.');
  expect(session.applySubscriptionUpdate).toHaveBeenCalledTimes(1);
  expect(screen.getAllByRole('button')).toHaveLength(1);
});

// The first address merely begins like the expected host and belongs to another domain; the second
// has a fitting host but lacks the token. Either flaw alone must be enough to refuse.
test.each([
  ['https://yookassa.ru.example/', 'token'],
  ['https://pay.yookassa.ru/pay/1', undefined],
])('%s with token %s is not a page to confirm a card on', async (confirmation_url, binding_token) => {
  jest
    .spyOn(apiService, 'bindPaymentMethod')
    .mockResolvedValueOnce({ success: true, data: { status: 'pending', confirmation_url, binding_token } });
  await open();
  await press('Add card');
  await screen.findByText('Could not confirm your card. Try again.');
  screen.getByText('Add card');
  expect(simulated.world.openedLinks).toEqual([]);
});

test('what was begun for one account does nothing for the next', async () => {
  await open();
  await screen.findByRole('button', { name: 'Add card', busy: false });
  // Holds the answer back, so the session can end after the shop has recorded the payment and
  // before the dialog hears of it.
  const release = shop.holdNextAnswer({ path: '/subscription/payment-method/' });
  await press('Add card');
  await waitFor(() => expect(shop.payments()).toHaveLength(1));
  await act(async () => storage.invalidateSession());
  release();
  // An empty act lets the released answer run through its promises; without it the checks below
  // could pass too early.
  await act(async () => undefined);
  expect(simulated.world.openedLinks).toEqual([]);
  expect(screen.queryByText(/Check card status|Could not/)).toBeNull();
});
