/*
 * Renders the list of devices with made-up sessions and a stubbed API, and checks who may add
 * devices, when the list is read again and when a slot is offered for sale. The session helper
 * describes an account with one slot and no right to invite; tests override the fields they are
 * about. Changes of the service's data are played by giving getDevices a new answer before the
 * event that should cause another read.
 */
import { act, screen } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import type { ExtraDeviceOffer } from '@/api/commerceRecords';
import { EXTRA_DEVICE_PAID_EVENT } from '@/commerce/subscriptionChange';
import { appEvents } from '@/core/events';
import { clearOfflineSession } from '@/core/offlineSession';
import type { Device } from '@/core/records';
import { simulated } from '@/platform/testing';
import { press } from '@/screens/signIn/testNavigator';
import { account, renderScreen } from '@/screens/testScreen';
import type { AuthContextValue } from '@/session/types';
import { DevicesScreen } from './DevicesScreen';

/**
 * Only the fields these tests need; the cast stands in for the rest of the record.
 */
const PHONE = { id: '1', name: 'Phone', kind: 'app', clientDeviceId: 'x' } as Device;
const getDevices = jest.spyOn(apiService, 'getDevices');
// Set anew before each test, because the answers that tests put in its place would otherwise last
// into the next one.
beforeEach(() => getDevices.mockResolvedValue({ success: true, data: [PHONE] }));

/**
 * The given fields replace whole values, so a test that passes permissions replaces the entire
 * object.
 */
const session = (fields: Partial<AuthContextValue> = {}) =>
  account({ maxDevices: 1 }, { permissions: { canInvite: false } as never, ...fields });
const open = (value = session()) => renderScreen('Support', DevicesScreen, value);

const ended = { subscription: null };
const owner = { id: '1', is_self: false, display_name: 'Ann' };
// Each row holds the session's fields, the text expected and the buttons that must be there. An
// empty list of buttons asks for none but doesn't prove that there are none; the missing "Add
// device" button is checked for every row.
test.each<[Partial<AuthContextValue>, string, string[]]>([
  [
    { isGuestMode: true, ...ended },
    'Have an invite code?',
    ['Connect with a code', 'Get your own subscription'],
  ],
  [{ userRole: 'guest' }, 'You are using a guest profile', ['Save account']],
  [{ userRole: 'child', subscriptionOwner: owner }, 'Subscription owner: Ann', []],
  [{ userRole: 'unknown' }, 'Adding devices unavailable', ['Choose plan']],
  [{ userRole: 'unknown', ...ended }, 'No active subscription', ['Choose plan']],
])('whoever may not add devices is told why: %j', async (fields, text, buttons) => {
  await open(session(fields));
  screen.getByText(text);
  for (const name of buttons) screen.getByRole('button', { name });
  expect(screen.queryByRole('button', { name: 'Add device' })).toBeNull();
});

test('until the account has been read nothing says that it has ended', async () => {
  // The same session as the last row of the table, apart from the pending first sync, which has to
  // hold the message back.
  await open(session({ userRole: 'unknown', ...ended, initialSubscriptionSyncPending: true }));
  expect(screen.queryByText('No active subscription')).toBeNull();
});

test("the next account sees nothing of this one's devices", async () => {
  const { redrawWith } = await open();
  await screen.findByText('Phone');
  // As every change of account does.
  await clearOfflineSession();
  // This answer never comes, so the screen has to show what it does while waiting, and "Phone"
  // could only be a leftover of the first account.
  getDevices.mockReturnValue(new Promise(() => undefined));
  await act(async () => redrawWith(session({ user: { id: '2' } })));
  expect(screen.queryByText('Phone')).toBeNull();
  screen.getByText('Loading devices...');
});

test('a return to the front and a paid slot bring the list up to date', async () => {
  const refreshSubscription = jest.fn(async () => true);
  await open(session({ refreshSubscription }));
  await screen.findByText('Phone');
  // Set before the return to the front, so the new name can only come from a second read.
  getDevices.mockResolvedValue({ success: true, data: [{ ...PHONE, name: 'Renamed' }] });
  // Going to the background first makes "active" a real change of state.
  act(() => simulated.world.appState.set('background'));
  act(() => simulated.world.appState.set('active'));
  await screen.findByText('Renamed');

  // The old name is put back, so finding "Phone" again proves one more read after the payment
  // event.
  getDevices.mockResolvedValue({ success: true, data: [PHONE] });
  act(() => appEvents.emit(EXTRA_DEVICE_PAID_EVENT, { paymentId: '1' }));
  screen.getByText('Slot added');
  expect(refreshSubscription).toHaveBeenCalledWith({ force: true });
  await screen.findByText('Phone');
});

test('a slot that another device of the account has bought is counted before one more is sold', async () => {
  const refreshSubscription = jest.fn(async () => true);
  // The offer counts 2 devices in total while the session still allows 1. That gap has to force a
  // refresh of the subscription.
  const offer = { available: true, priceNow: 99, devicesTotal: 2 } as ExtraDeviceOffer;
  jest.spyOn(apiService, 'getExtraDeviceOffer').mockResolvedValue({ success: true, data: offer });
  await open(session({ permissions: { canInvite: true } as never, refreshSubscription }));
  await screen.findByText(/^Buy a slot/);
  expect(refreshSubscription).toHaveBeenCalledWith({ force: true });
});

test('where a bought slot has run out, it is sold for the devices that are there, not for one more', async () => {
  // Four devices, each with ids of its own, against a limit of 3.
  const devices = ['1', '2', '3', '4'].map((id) => ({ ...PHONE, id, clientDeviceId: id }));
  getDevices.mockResolvedValue({ success: true, data: devices });
  const offer = { available: true, priceNow: 99, devicesTotal: 3, used: 4 } as ExtraDeviceOffer;
  jest.spyOn(apiService, 'getExtraDeviceOffer').mockResolvedValue({ success: true, data: offer });
  await open({ ...account({ maxDevices: 3 }), permissions: { canInvite: true } as never });
  await screen.findByText('Buy a slot for ₽99');
  // The slot on sale would bring the limit from 3 to 4, which the four devices already fill.
  // Adding a fifth must therefore say that all slots are taken and not offer that purchase.
  await press('Add device');
  await screen.findByText('All slots are taken');
  expect(screen.queryByText('Buy a slot for ₽99')).toBeNull();
});
