/*
 * Opens the device-limit screen with a made-up session and checks its counts, its purchase offer
 * and how it recovers from failures. Small builders supply a device, a blocker and a session, and
 * a test overrides just the fields it is about. The blocker's functions are mocks, so a test
 * decides when and how a removal, refresh or sign-out ends.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import type { ExtraDeviceOffer } from '@/api/commerceRecords';
import { EXTRA_DEVICE_PAID_EVENT } from '@/commerce/subscriptionChange';
import { appEvents } from '@/core/events';
import type { Device } from '@/core/records';
import { getDeviceId } from '@/core/identity';
import { account, renderScreen } from '@/screens/testScreen';
import { press } from '@/screens/signIn/testNavigator';
import type { DeviceLimitBlocker } from '@/session/types';
import { DeviceLimitScreen } from './DeviceLimitScreen';

/**
 * One string serves as id, name and client id, so a test can find the row by name and expect the
 * same string in the calls.
 */
const device = (id: string, fields: Partial<Device> = {}) =>
  ({ id, name: id, clientDeviceId: id, kind: 'app', ...fields }) as Device;

/**
 * Full by default, with 5 of 5 in use although two devices are listed: the count comes from
 * `used`, not from the length of the list.
 */
const blocker = (fields: Partial<DeviceLimitBlocker>): DeviceLimitBlocker => ({
  limit: 5,
  used: 5,
  devices: [device('Pixel'), device('TV', { kind: 'subscription' })],
  extraDevice: null,
  removeDevice: jest.fn(),
  refresh: jest.fn(async () => 'limit' as const),
  cancel: jest.fn(),
  ...fields,
});
const sessionWith = (fields: Partial<DeviceLimitBlocker>) =>
  account({}, { deviceLimitBlocker: blocker(fields), deviceSlotChecking: false });
const open = (fields: Partial<DeviceLimitBlocker>) =>
  renderScreen('DeviceLimit', DeviceLimitScreen, sessionWith(fields));

/** Presses the button of the sheet or dialog, which comes after the page's. */
const pressLast = (name: string) =>
  act(async () => fireEvent.press(screen.getAllByRole('button', { name }).at(-1)!));

// A phone not yet listed needs a slot of its own: 5 − 5 + 1 = 1 and 6 − 5 + 1 = 2. A listed one
// needs none: 7 − 5 = 2. With 3 of 5 the difference is negative, and the text still asks for one.
test.each([
  [5, 5, false, '5 of 5 in use. Remove 1 device to continue on this phone.'],
  [5, 6, false, '6 of 5 in use. Remove 2 devices to continue on this phone.'],
  [5, 7, true, '7 of 5 in use. Remove 2 devices to continue on this phone.'],
  [5, 3, true, '3 of 5 in use. Remove 1 device to continue on this phone.'],
])('with %i slots and %i devices, this phone among them: %s', async (limit, used, isListed, text) => {
  // The phone's real identifier is what makes this entry its own; the screen then marks it and
  // offers no removal for it.
  const own = device('Mine', { clientDeviceId: await getDeviceId() });
  await open({ limit, used, devices: isListed ? [own, device('Pixel')] : [device('Pixel')] });
  screen.getByText(text);
  expect(screen.queryAllByText('This phone')).toHaveLength(isListed ? 1 : 0);
  screen.getByRole('button', { name: 'Remove Pixel' });
  expect(screen.queryByRole('button', { name: 'Remove Mine' })).toBeNull();
});

// One slot is sold only where one is enough. For a listed phone 4 − 3 = 1 is, and 5 − 3 = 2 isn't;
// for an unlisted one 3 − 3 + 1 = 1 is, and 4 − 3 + 1 = 2 isn't.
test.each([
  [3, 4, true, true],
  [3, 5, true, false],
  [3, 3, false, true],
  [3, 4, false, false],
])(
  'with %i slots and %i devices, this phone among them: %s, a single slot is sold: %s',
  async (limit, used, isListed, isSold) => {
    const extraDevice = { available: true, priceNow: 99, devicesTotal: limit, used } as ExtraDeviceOffer;
    const offers = jest.spyOn(apiService, 'getExtraDeviceOffer');
    // The service answers with the same offer as the blocker, so asking again can't change what is
    // on sale.
    offers.mockResolvedValue({ success: true, data: extraDevice });
    // Here the flag `isCurrent` marks the phone, without a matching client id.
    const devices = [device('Mine', { isCurrent: isListed }), device('Pixel')];
    await open({ limit, used, devices, extraDevice });
    expect(screen.queryAllByText('Buy a slot for ₽99')).toHaveLength(isSold ? 1 : 0);
    offers.mockRestore();
  },
);

test('a removal that failed is told in the sheet, which closes once the device is gone', async () => {
  // Three presses meet three outcomes: a refusal with its own text, a thrown error that gets the
  // general text, and success.
  const removeDevice = jest
    .fn()
    .mockResolvedValueOnce({ ok: false, error: 'Not today' })
    .mockRejectedValueOnce(new Error('broken'))
    .mockResolvedValueOnce({ ok: true });
  await open({ removeDevice });
  await press('Remove TV');
  screen.getByText('The link will stop working in Happ/INCY and its slot will be freed.');
  await pressLast('Remove');
  screen.getByText('Not today');
  await pressLast('Remove');
  screen.getByText("Couldn't remove it. Check your connection and try again.");
  await pressLast('Remove');
  await waitFor(() => expect(screen.queryByText('Keep link')).not.toBeOnTheScreen());
  // Each retry names the same device, so a failure didn't lose the selection.
  expect(removeDevice.mock.calls).toEqual([['TV'], ['TV'], ['TV']]);
});

test('a paid slot that the account does not show yet is waited for', async () => {
  // Starts as an empty function; calling `refresh` replaces it with the promise's resolver, which
  // lets the test end the wait when it likes.
  let finish = (_status: 'limit') => {};
  const refresh = jest.fn(() => new Promise<'limit'>((resolve) => (finish = resolve)));
  const { redrawWith } = await open({ refresh });
  act(() => appEvents.emit(EXTRA_DEVICE_PAID_EVENT, { paymentId: '1' }));
  screen.getByText('Payment received. Adding a slot…');
  // The flag tells this refresh apart from an ordinary one, since the account may lag behind the
  // payment.
  expect(refresh).toHaveBeenCalledWith({ afterPayment: true });
  // The account still reports the limit, so the note changes from adding the slot to promising it
  // soon.
  await act(async () => finish('limit'));
  screen.getByText(/^Payment received, the slot will appear shortly/);
  // The slot has come, and another device was quicker.
  redrawWith(sessionWith({ refresh, limit: 6, used: 6 }));
  // The limit grew from 5 to 6, which proves that the slot arrived. The note goes even though 6 of
  // 6 is full again.
  expect(screen.queryByText(/^Payment received/)).toBeNull();
});

test('a sign-out that failed can be tried again', async () => {
  // The first attempt rejects and the second succeeds, so the dialog has to survive the failure
  // and allow another press.
  const cancel = jest.fn().mockRejectedValueOnce(new Error('keychain')).mockResolvedValueOnce(undefined);
  await open({ cancel, devices: [] });
  screen.getByText("Couldn't load the device list.");
  await press('Sign out');
  // The page and the dialog both have a button of this name, and the last one is the dialog's.
  await pressLast('Sign out');
  screen.getByText('Try again later.');
  await pressLast('Sign out');
  await waitFor(() => expect(screen.queryByText('Sign out?')).not.toBeOnTheScreen());
});
