/*
 * Tests the settings screen as a whole: its switches, the server row, support replies, updates,
 * the battery and store rows, the account card and the streak. Each test prepares storage, spies
 * or the simulated platform before it opens the screen, since much is read on opening. Several
 * tests unmount and open again to show that a value comes from storage and not from the mounted
 * screen.
 */
import { act, screen, userEvent } from '@testing-library/react-native';
import { Alert, type AlertButton } from 'react-native';
import { apiService } from '@/api/apiService';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { APP_STORE_URL } from '@/core/config';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import type { Location } from '@/core/records';
import { place } from '@/core/testing';
import * as navigate from '@/navigation/navigate';
import { simulated } from '@/platform/testing';
import { analyticsService } from '@/telemetry/analyticsService';
import { vpnMachine } from '@/vpn/vpnMachine';
import { account, renderScreen } from '../testScreen';
import * as liveActivity from './liveActivity';
import { SettingsScreen } from './SettingsScreen';

const user = userEvent.setup();
const open = (session = account()) => renderScreen('Trust', SettingsScreen, session);
const pressSwitch = (name: string) => user.press(screen.getByRole('switch', { name }));

// Defaults for the two requests: no streak and no tickets. A test that needs other answers sets
// them afterwards, and the later one counts.
beforeEach(() => {
  jest.spyOn(apiService, 'getStreak').mockResolvedValue({ success: false, error: 'offline' });
  jest.spyOn(apiService, 'getSupportTickets').mockResolvedValue({ success: true, data: [] });
});
// Puts the real methods back, so that a pretended connection or a failing fetch does not reach the
// next test.
afterEach(() => jest.restoreAllMocks());

// The last column is what the native side is told. Reconnecting on a network change sends it no
// flag, hence the empty object.
test.each([
  ['Local network access', APP_STORAGE_KEYS.localNetworkAccessEnabled, { localNetworkAccess: false }],
  ['Automatic server switching', APP_STORAGE_KEYS.autoFailoverEnabled, { autoFailover: false }],
  ['Reconnect on network change', APP_STORAGE_KEYS.networkSwitchEnabled, {}],
])('"%s" is on until it is switched off, and then stays off', async (name, key, told) => {
  const alert = jest.spyOn(Alert, 'alert').mockImplementation(() => undefined);
  // A stored value that is neither 'true' nor 'false' has to read as on.
  await storage.setString(key, 'damaged');
  const first = await open();
  expect(screen.getByRole('switch', { name })).toBeChecked();
  await pressSwitch(name);
  expect(simulated.vpn.received().flags).toEqual(told);
  // No tunnel is running here, so there is no reconnect to ask about.
  expect(alert).not.toHaveBeenCalled();
  first.unmount();
  await open();
  expect(screen.getByRole('switch', { name })).not.toBeChecked();
});

test('a running tunnel takes local devices after a reconnect to the same place; a failure shows on the home tab', async () => {
  const alert = jest.spyOn(Alert, 'alert').mockImplementation(() => undefined);
  const showTab = jest.spyOn(navigate, 'navigateMainTab').mockImplementation(() => undefined);
  const sweden = place('se-1', 'SE');
  const { getSnapshot } = vpnMachine;
  // Taken before the spy is set, so it is the real idle snapshot; call keeps the machine as this.
  // The fake then changes only the state and the location.
  const idle = getSnapshot.call(vpnMachine);
  jest
    .spyOn(vpnMachine, 'getSnapshot')
    .mockReturnValue({ ...idle, state: 'connected', context: { ...idle.context, location: sweden } });
  const reconnect = jest.spyOn(vpnMachine, 'switchLocation').mockResolvedValue(true);
  await open();
  // The alert is a mock that nobody can press, so the button is looked up in its third argument
  // and its handler run by hand, inside act because it starts asynchronous work.
  const agree = async () => {
    await pressSwitch('Local network access');
    const buttons = alert.mock.lastCall![2] as AlertButton[];
    await act(async () => buttons.find(({ text }) => text === 'Reconnect')!.onPress!());
  };
  await agree();
  expect(reconnect).toHaveBeenCalledWith(sweden);
  expect(showTab).not.toHaveBeenCalled();
  // The second round turns the switch back, and the question comes in that direction too.
  reconnect.mockResolvedValue(false);
  await agree();
  expect(showTab).toHaveBeenCalledWith('Home');
});

// The two sides of the limit: 99 is the last number shown exactly.
test.each([
  [99, '99'],
  [100, '99+'],
])('%d unread replies show as %s', async (unreadForUser, shown) => {
  jest
    .spyOn(apiService, 'getSupportTickets')
    .mockResolvedValue({ success: true, data: [{ id: 7, unreadForUser }] });
  await open();
  await screen.findByText(shown);
  screen.getByText('New reply — open the chat');
});

test('the server row names the choice, or what stands in for it; without one it asks for it', async () => {
  const first = await open();
  screen.getByText('Choose server');
  first.unmount();
  // The name is empty, so the row falls back to the country of the code: NL gives Netherlands.
  await storage.setSelectedLocation(place('nl-1', 'NL', { name: '' }));
  const byHand = await open();
  screen.getByText('Netherlands');
  byHand.unmount();
  // The next connect goes where home says, too.
  jest
    .spyOn(subscriptionCache, 'getLocationsCachedSync')
    .mockReturnValue([place('se-1', 'SE', { name: '' })]);
  // The list now holds only se-1, so the stored nl-1 can not be found in it and the row names the
  // Swedish server instead.
  const whileGone = await open();
  screen.getByText('Sweden');
  whileGone.unmount();
  // The automatic mode outranks the stored choice, but only with a plan: the free, inactive
  // account below has the same stored mode and still gets Sweden.
  await storage.setString(APP_STORAGE_KEYS.smartLocationMode, 'true');
  const onPlan = await open();
  screen.getByText('Automatic (fastest)');
  onPlan.unmount();
  await open(account({ status: 'free', isActive: false }));
  screen.getByText('Sweden');
});

test('right after the first start the server row follows the list that is still on its way', async () => {
  let arrive: (list: Location[]) => void = () => undefined;
  // Keeps the listener that the screen registers, so that the test decides when the list arrives.
  jest.spyOn(subscriptionCache, 'subscribeLocations').mockImplementation((listener) => {
    arrive = listener;
    return () => undefined;
  });
  await open();
  screen.getByText('Choose server');
  const list = [place('se-1', 'SE', { name: '' })];
  // The cache is filled before the listener is called: whichever of the two the row reads, it
  // finds the same list.
  jest.spyOn(subscriptionCache, 'getLocationsCachedSync').mockReturnValue(list);
  await act(async () => arrive(list));
  screen.getByText('Sweden');
});

test('a look for updates that fails says so to whoever asked for it', async () => {
  jest.spyOn(globalThis, 'fetch').mockRejectedValue(new Error('offline'));
  await open();
  // Nothing about a failure may be on the screen before the press; the text belongs to the answer
  // to it.
  expect(screen.queryByText('Try again later.')).toBeNull();
  await user.press(screen.getByRole('button', { name: /^App update/ }));
  await screen.findByText('Try again later.');
});

test('a choice about analytics that can not be stored shows what is in force', async () => {
  // The rejected call must not leave the switch showing the wish of the user as if it were stored.
  jest.spyOn(analyticsService, 'setEnabled').mockRejectedValue(new Error('disk'));
  await open();
  await pressSwitch('Analytics & error reports');
  expect(screen.getByRole('switch', { name: 'Analytics & error reports' })).not.toBeChecked();
});

test('the battery row is there until the system has agreed, and the store has a second address', async () => {
  const first = await open();
  await user.press(screen.getByRole('button', { name: /^Background activity/ }));
  // The system's question comes over the application.
  await act(async () => simulated.world.appState.set('background'));
  // The row is expected to go when the application becomes active again, without a new opening of
  // the screen.
  await act(async () => simulated.world.appState.set('active'));
  expect(screen.queryByText('Background activity')).toBeNull();
  // Without other applications the first link can not be opened. Both attempts are recorded in
  // order: the market address first, then the web address.
  simulated.world.foreignApps = false;
  await user.press(screen.getByRole('button', { name: 'Rate the app' }));
  expect(simulated.world.openedLinks).toEqual(['market://details?id=com.corvath.vpn', APP_STORE_URL]);
  first.unmount();
  await open();
  expect(screen.queryByText('Background activity')).toBeNull();
});

test('where the system shows the connection on its lock screen, it can be told not to', async () => {
  // Supported, so the row is there, but not allowed by the system: switching on gives back the
  // same status, so the switch stays off and an alert explains why.
  const status = { enabled: false, systemAllowed: false, supported: true };
  jest.spyOn(liveActivity, 'getLiveActivityStatus').mockResolvedValue(status);
  jest.spyOn(liveActivity, 'setLiveActivityEnabled').mockResolvedValue(status);
  const alert = jest.spyOn(Alert, 'alert').mockImplementation(() => undefined);
  await open();
  await pressSwitch('Dynamic Island');
  expect(screen.getByRole('switch', { name: 'Dynamic Island' })).not.toBeChecked();
  expect(alert.mock.calls[0]![0]).toBe('Live Activities are unavailable');
});

// Without an address "Pixel 8" is shown as "Pixel", and on a trial any of the two names gives way
// to "Guest access". The last pattern permits a zero-width space before the @, where a long
// address may break.
test.each([
  [{ name: 'Pixel 8', email: null }, {}, 'Pixel', 'VPN profile'],
  [{ name: 'Pixel 8', email: null }, { status: 'trial', isTrial: true }, 'Guest access', /^Trial access/],
  [{ name: 'Гость', email: null }, { status: 'trial', isTrial: true }, 'Guest access', /^Trial access/],
  [{ name: 'Ann Lee', email: 'ann@example.org' }, {}, 'Ann Lee', /^ann\u200b?@example\.org$/],
])('the account card of %j with %j', async (over, plan, name, line) => {
  await open(account(plan, { user: { id: '1', telegramId: null, ...over } }));
  screen.getByText(name);
  screen.getByText(line);
});

test('a streak that grew on the home tab is the same here', async () => {
  const streak = { best: 12, lastUsedDate: null, state: 'active', protectedSince: null };
  const getStreak = jest.mocked(apiService.getStreak);
  getStreak.mockResolvedValue({ success: true, data: { ...streak, current: 3 } });
  const { leaveFor, goBack } = await open();
  await screen.findByText('3 days in a row');
  leaveFor('Plans');
  // Changed while another screen is in front, so the 4 can only come from a request made after the
  // return; the screen is not opened anew.
  getStreak.mockResolvedValue({ success: true, data: { ...streak, current: 4 } });
  goBack();
  await screen.findByText('4 days in a row');
});
