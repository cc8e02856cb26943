/*
 * Tests the gift centre against mocked catalogue and order requests, for an owner, an invited
 * member, a guest and a role of 'unknown'. A test that needs other answers sets them before
 * opening the screen, or changes them before the press, pull or return that asks again. The two
 * spies are shared by the file, so beforeEach restores their defaults: two products and no orders.
 */
import { onlineManager } from '@tanstack/react-query';
import { act, fireEvent, screen } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import type { GiftOrder, GiftProduct } from '@/api/commerceRecords';
import type { ApiResult } from '@/api/result';
import type { SessionRole } from '@/core/records';
import { account, renderScreen } from '../testScreen';
import { GiftCenterScreen } from './GiftCenterScreen';

const MONTH = { id: 'month', title: 'A month', days: 30, amountRub: 199 };
/**
 * Dear enough for the price to need a separator: 1490 is expected on the button with a no-break
 * space after the 1.
 */
const YEAR = { id: 'year', title: 'A year', days: 365, amountRub: 1490 };

const catalog = jest.spyOn(apiService, 'getGiftCatalog');
const mine = jest.spyOn(apiService, 'getMyGiftOrders');
const answer = <T,>(data: T): ApiResult<T> => ({ success: true, data });
const open = (userRole: SessionRole) =>
  renderScreen('GiftCenter', GiftCenterScreen, account({}, { userRole }));
const button = (name: string) => screen.getByRole('button', { name });

// mockReset clears the recorded calls along with the answers, so the call counts below cover one
// test only.
beforeEach(() => {
  catalog.mockReset().mockResolvedValue(answer<GiftProduct[]>([MONTH, YEAR]));
  mine.mockReset().mockResolvedValue(answer<GiftOrder[]>([]));
});

// The chosen year vanishes from the catalogue, so the button must go from 1490 back to 199, the
// price of the first product left.
test('the first gift is chosen until another one is, and again when that one has gone', async () => {
  const { UNSAFE_root } = await open('owner');
  await screen.findByText('A year');
  button('Continue · 199 ₽');
  fireEvent.press(screen.getByRole('radio', { name: /A year/ }));
  button('Continue · 1\u00a0490 ₽');
  catalog.mockResolvedValue(answer<GiftProduct[]>([MONTH]));
  await act(async () => UNSAFE_root.findByProps({ refreshing: false }).props.onRefresh());
  button('Continue · 199 ₽');
  // One call for opening and one for the pull. The refetch on focus adds none, because it joins
  // the load already under way.
  expect(mine).toHaveBeenCalledTimes(2);
});

// The child role turns off both the section and its query, so the orders must not even be
// requested.
test('a member of somebody else’s subscription may look, but not buy', async () => {
  await open('child');
  await screen.findByText(/^You are using invited access/);
  expect(button('Continue · 199 ₽').props.accessibilityState).toMatchObject({ disabled: true });
  expect(screen.queryByText('My gifts')).toBeNull();
  expect(mine).not.toHaveBeenCalled();
});

test('a guest is asked once, and again on the way back from saving the account', async () => {
  catalog.mockResolvedValue({ success: false, errorCode: 'identity_required' });
  const { route, goBack } = await open('guest');
  await screen.findByText('Gifts are sent from a saved account');
  // The first focus must not ask twice: the query is still pending then, and only a failed one is
  // refetched.
  expect(catalog).toHaveBeenCalledTimes(1);
  expect(screen.queryByRole('button', { name: /^Continue/ })).toBeNull();
  fireEvent.press(button('Save account'));
  expect(route()).toMatchObject({ name: 'AccountAccess', params: { intent: 'save' } });
  // Set before going back, since regaining focus is what sends the second request.
  catalog.mockResolvedValue(answer<GiftProduct[]>([MONTH]));
  await goBack();
  await screen.findByText('A month');
});

test('an empty shop says so and can be asked again', async () => {
  // Holds for one call; the retry gets the two products from beforeEach.
  catalog.mockResolvedValueOnce(answer<GiftProduct[]>([]));
  mine.mockResolvedValue({ success: false, error: 'Network Error' });
  await open('unknown');
  await screen.findByText('Could not load gift options');
  expect(button('Continue').props.accessibilityState).toMatchObject({ disabled: true });
  fireEvent.press(button('Retry'));
  await screen.findByText('A month');
});

test('bought gifts that could not be loaded do not look like none', async () => {
  mine.mockResolvedValue({ success: false, error: 'Network Error' });
  await open('owner');
  await screen.findByText("Couldn't reach the service.", {}, { timeout: 3000 });
  expect(screen.queryByText(/^Purchased gifts/)).toBeNull();
  // The cast allows a partial order: id, days and status are what a row of the list reads.
  mine.mockResolvedValue(answer([{ id: 'one', days: 30, status: 'ready' } as GiftOrder]));
  fireEvent.press(button('Retry'));
  await screen.findByText('30-day gift');
});

test('nor do they without a network', async () => {
  mine.mockResolvedValue(answer([{ id: 'one', days: 30, status: 'ready' } as GiftOrder]));
  // Offline queries pause instead of failing, so the failure text must be there at once, without a
  // wait.
  onlineManager.setOnline(false);
  const { UNSAFE_root } = await open('owner');
  screen.getByText("Couldn't reach the service.");
  await act(async () => UNSAFE_root.findByProps({ refreshing: false }).props.onRefresh());
  // The refetch is still pending here, yet the spinner must stay hidden while the network is away.
  UNSAFE_root.findByProps({ refreshing: false });
  // Lets the paused queries go on, and puts the shared manager back for whatever runs next.
  act(() => onlineManager.setOnline(true));
  await screen.findByText('30-day gift');
});
