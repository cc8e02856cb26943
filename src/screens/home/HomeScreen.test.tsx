/*
 * Drives the home tab on top of a simulated native side and mocked service calls, and checks what
 * a user sees, what a screen reader announces and where a press leads. A test typically prepares
 * an account, a tunnel or a network, draws the screen with open, presses the toggle and moves the
 * fake clock on with wait before it reads the texts. The machine, the storage and the account
 * reader live outside the screen and outlast a test. So the setup brings them to a common start,
 * and the teardown ends the tunnel before it gives the real timers back.
 */
import { act, screen, userEvent } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import * as homeLayout from './useHomeConnectionLayout';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { getDeviceId } from '@/core/identity';
import type { Location } from '@/core/records';
import { appEvents } from '@/core/events';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { persistVpnSubscriptionAccess } from '@/core/subscription';
import { allowVpn, denyVpn } from '@/core/testing';
import { simulated } from '@/platform/testing';
import { setAccountReader } from '@/vpn/gates';
import { vpnMachine } from '@/vpn/vpnMachine';
import { account, renderScreen } from '../testScreen';
import { HomeScreen } from './HomeScreen';
import * as locationCard from './LocationCard';

/**
 * Its ping equals the one that the setup simulates for the host in URI, which is why the screen
 * reads "Sweden · 42 ms".
 */
const stockholm: Location = {
  id: 'se-1',
  name: 'Stockholm',
  country: 'Sweden',
  countryCode: 'SE',
  city: 'Stockholm',
  isAvailable: true,
  isLte: false,
  ping: 42,
};
/**
 * The setup stores this link under the id se-1, so a tunnel started from outside with it can be
 * matched to stockholm.
 */
const URI =
  'vless://11111111-2222-4333-8444-555555555555@se1.example.org:443?type=tcp&security=tls&sni=example.org#SE';

/**
 * user-event pauses between its steps with timers. Under fake timers a press would hang unless it
 * moves the clock itself.
 */
const user = userEvent.setup({ advanceTimers: jest.advanceTimersByTime });
/**
 * The async variant lets promises settle between timers, and act applies the React updates that
 * follow from them.
 */
const wait = (ms: number) => act(() => jest.advanceTimersByTimeAsync(ms));
const open = (session = account()) => renderScreen('Main', HomeScreen, session);
/**
 * Looked up anew at each use, so a press doesn't go to an element from an earlier draw.
 */
const toggle = () => screen.getByRole('switch');

beforeEach(async () => {
  // Date is faked along with the timers, so wait moves both, and setSystemTime can jump to another
  // day.
  jest.useFakeTimers({ doNotFake: ['performance'] });
  const unavailable = async () => ({ success: false as const, error: 'Network Error' });
  // These calls resolve with success: false and don't reject. A test that needs streak data puts
  // its own answer over this one.
  for (const method of ['getStreak', 'pingStreak', 'getServiceIncidents', 'getAppConfig'] as const) {
    jest.spyOn(apiService, method).mockImplementation(unavailable);
  }
  jest.spyOn(apiService, 'getGrowthOffers').mockImplementation(unavailable);
  // The async read here and the sync read below give the same list, so a location is there from
  // the first draw. The test of a late list empties the sync one.
  jest.spyOn(subscriptionCache, 'getLocations').mockResolvedValue([stockholm]);
  jest.spyOn(subscriptionCache, 'getLocationsCachedSync').mockReturnValue([stockholm]);
  await allowVpn();
  await getDeviceId();
  await storage.setCurrentDeviceId('7');
  await storage.setVlessUriById({ 'se-1': URI });
  simulated.vpn.setPing('se1.example.org', 42);
  simulated.vpn.grant({ permission: true, dataConsent: true });
  // Comes after access, links and permissions are in place, and lets the machine learn the
  // tunnel's state. Tests about the moment after a start undo this by setting _isTunnelKnown to
  // false.
  await vpnMachine.syncWithNativeTunnelState();
});
afterEach(async () => {
  // The promise is kept and awaited only after the clock has moved: a disconnect that waits on a
  // timer would never end if it were awaited first. For the same reason the real timers come back
  // last.
  const closed = vpnMachine.disconnect();
  await wait(1000);
  await closed;
  // The reader is set through a plain setter and not a Jest spy, so restoreAllMocks would leave it
  // in place for the next test.
  setAccountReader(null);
  jest.restoreAllMocks();
  jest.useRealTimers();
});

test('one press protects, the next one ends it; the seconds redraw the clock alone', async () => {
  // The spy still runs the real hook and just counts. HomeScreen calls it once in each draw, so no
  // call means no redraw of the screen.
  const drawHome = jest.spyOn(homeLayout, 'useHomeConnectionLayout');
  await open();
  await wait(2000);
  screen.getByText('Not protected');
  screen.getByText('Ready to connect');
  await user.press(toggle());
  await wait(100);
  screen.getByText('Protected');
  screen.getByText('Sweden · 42 ms');

  // Forgets the draws that the connect caused, so that the five seconds below are counted alone.
  drawHome.mockClear();
  await wait(5000);
  // A little more than five simulated seconds have passed since the press. The range from 4 to 9
  // leaves room for the time that the connect itself took.
  screen.getByText(/^00:00:0[4-9]$/);
  expect(drawHome).not.toHaveBeenCalled();

  await user.press(toggle());
  await wait(100);
  screen.getByText('Not protected');
  // Comparing the whole list also shows that the "Not protected" on screen at the opening was not
  // read out.
  expect(simulated.world.announced).toEqual(['Protected', 'Not protected']);
});

test('what changed while the tab was closed is read out, too', async () => {
  const { unmount } = await open();
  await wait(1000);
  unmount();
  // Connects while no screen is mounted, so the change can be announced only by the second open.
  void vpnMachine.connect(stockholm);
  await wait(1000);
  await open();
  await wait(1000);
  expect(simulated.world.announced).toEqual(['Protected']);
});

test('a double tap right after the start only finds the running tunnel', async () => {
  simulated.vpn.startFromOutside(URI);
  // Takes the machine back to the moment after a start, when it hasn't yet heard of the tunnel
  // that already runs. _emit then passes this on to its subscribers.
  vpnMachine['_isTunnelKnown'] = false;
  vpnMachine['_emit']();
  await open();
  // No wait stands between the two presses. The first finds the running tunnel, and the second
  // must not be taken for a wish to stop it.
  await user.press(toggle());
  await user.press(toggle());
  await wait(1000);
  screen.getByText('Protected');
});

test('the toggle doesn’t slide to what it shows first', async () => {
  simulated.vpn.startFromOutside(URI);
  vpnMachine['_isTunnelKnown'] = false;
  vpnMachine['_emit']();
  await open();
  // No time passes after the sync, so an animation would still be near its start. The label must
  // be fully opaque at once.
  await act(() => vpnMachine.syncWithNativeTunnelState());
  screen.getByText('Protected');
  // Climbs three levels from the text to the view that carries the opacity. A change in how the
  // toggle nests its views breaks this lookup.
  const fadingLabel = screen.getByText('ON', { includeHiddenElements: true }).parent?.parent?.parent;
  expect(fadingLabel?.props.style).toMatchObject({ opacity: 1 });
});

test('a native side that never tells of its tunnel can be switched on and off', async () => {
  // Right after a start, the machine doesn't know yet whether a tunnel runs.
  vpnMachine['_isTunnelKnown'] = false;
  vpnMachine['_emit']();
  // Queues many failures, because the status may be read again and again while the screen is open.
  // With a single one, the next read would find the state out.
  for (let times = 0; times < 50; times++) simulated.vpn.controls.failNext('getStatus');
  await open();
  await wait(2000);
  screen.getByText('Please wait…');
  // The look at the tunnel brings no answer here, so this press goes on to connect as usual.
  await user.press(toggle());
  await wait(500);
  screen.getByText('Protected');
  await user.press(toggle());
  await wait(100);
  screen.getByText('Not protected');
});

test('a card that fails to be drawn leaves the way to disconnect', async () => {
  // React reports an error caught by a boundary through console.error, which would fill the test's
  // output.
  jest.spyOn(console, 'error').mockImplementation(() => undefined);
  // The error is thrown while drawing, so it has to stop at the CrashBoundary that HomeScreen puts
  // around its cards.
  jest.spyOn(locationCard, 'LocationCard').mockImplementation(() => {
    throw new Error('no such field');
  });
  await open();
  await user.press(toggle());
  await wait(100);
  screen.getByText('Protected');
  // Shows that the card really failed. Without this check the test would also pass if the mock
  // were never drawn.
  expect(screen.queryByText('Location')).toBeNull();
});

test('a tunnel without a network under it says so and stops counting', async () => {
  await open();
  await user.press(toggle());
  await wait(100);
  act(() => simulated.setNetwork('none'));
  await wait(3000);
  screen.getByText('Offline — showing saved data');
  screen.getByText('VPN is connected and waiting for the network.');
  // A clock that went on counting would read about 00:00:03 by now and match this pattern.
  expect(screen.queryByText(/^00:00:0[1-9]$/)).toBeNull();
  act(() => simulated.setNetwork('wifi'));
  await wait(3000);
  screen.getByText('Protected');
});

test('without a network the tab says so instead of promising a connection', async () => {
  simulated.setNetwork('none');
  await open();
  await wait(5000);
  screen.getByText('No internet connection');
  screen.getByText('Check your connection and try again.');
  expect(screen.queryByText('Ready to connect')).toBeNull();
  expect(simulated.world.announced.at(-1)).toBe('Not protected. No internet connection');
  act(() => simulated.setNetwork('wifi'));
  // Read without a wait: the hint has to follow the network in the same update.
  screen.getByText('Ready to connect');
});

test('a slow connect can be called off by a tap', async () => {
  // Far slower than the second that passes before the next press, so that press falls into the
  // middle of the connect.
  simulated.vpn.configure({ latencyMs: 8000 });
  simulated.vpn.grant({ permission: true, dataConsent: true });
  await open();
  await user.press(toggle());
  await wait(1000);
  screen.getByText('Connecting…');
  screen.getByText('Tap to cancel');
  await user.press(toggle());
  // Goes past the eight seconds that the connect would have taken, to show that its late result
  // doesn't bring the tunnel up after all.
  await wait(9000);
  screen.getByText('Not protected');
  expect(screen.queryByRole('alert')).toBeNull();
  expect(simulated.vpn.connectedUri()).toBeNull();
});

test('a failed connect says why and can be tried again', async () => {
  // Refuses one attempt only, so the press on Retry meets a native side that agrees.
  simulated.vpn.refuseNext('VPN_PERMISSION_DENIED');
  await open();
  await user.press(toggle());
  await wait(500);
  screen.getByText(/^VPN permission is missing/);
  screen.getByRole('button', { name: 'Fix connection' });
  await user.press(screen.getByRole('button', { name: 'Retry' }));
  await wait(500);
  screen.getByText('Protected');
});

test('while it tries again by itself, a screen reader hears no failure', async () => {
  simulated.vpn.refuseNext('CONNECTION_TIMEOUT');
  await open();
  // Empties the list in place, which drops whatever the opening of the screen announced.
  simulated.world.announced.length = 0;
  await user.press(toggle());
  // The list of servers is read anew first, and gives no answer here.
  await wait(10_000);
  screen.getByText('Protected');
  // The timeout between the two attempts must leave no trace in this list.
  expect(simulated.world.announced).toEqual(['Reconnecting…', 'Protected']);
});

test('a tunnel that does not stop is not passed over in silence', async () => {
  await open();
  await user.press(toggle());
  await wait(500);
  simulated.vpn.controls.failNext('disconnect');
  await user.press(toggle());
  await wait(500);
  screen.getByText('Disconnection timeout');
});

test('a user whose access has ended reads what is wrong and what to do', async () => {
  await denyVpn();
  // The account given to open is merely what the device knows. A press asks the service as well,
  // and this reader lets it confirm that the access has ended.
  setAccountReader(denyVpn);
  const { route } = await open(
    account({ isActive: false, status: 'expired', expiresAt: '2025-01-01T00:00:00Z' }),
  );
  screen.getByText('No subscription');
  screen.getByText('Choose a plan');
  screen.getByText('Choose a plan to connect.');
  expect(screen.queryByText('Ready to connect')).toBeNull();
  await user.press(toggle());
  expect(route()?.name).toBe('Plans');
  // The press has to stop at the question of access, before the native side hears of a connect.
  expect(simulated.vpn.controls.calls.map(({ operation }) => operation)).not.toContain('connect');
});

test('the plans do not open over the screen that the user went on to while the account was read', async () => {
  await denyVpn();
  // Takes over the resolver of the pending read once the reader is called, so the test decides
  // when the answer comes: after the user has left for another screen.
  let answer = () => {};
  setAccountReader(() => new Promise<void>((resolve) => (answer = () => resolve(denyVpn()))));
  const { route, leaveFor } = await open(
    account({}, { subscription: null, initialSubscriptionSyncPending: true }),
  );
  await user.press(toggle());
  leaveFor('SupportChat');
  answer();
  await wait(100);
  // The home tab now lies beneath another screen, so its texts are found only when hidden elements
  // are included.
  screen.getByText('Choose a plan to connect.', { includeHiddenElements: true });
  expect(route()?.name).toBe('SupportChat');
});

// The second case changes nothing, since the account that the helper makes by default already has
// an active plan.
test.each([
  ['free traffic', { status: 'free', trafficLimitBytes: 3 * 1024 ** 3 }, 'Free traffic'],
  ['a plan', {}, 'Subscription active'],
])('what the device knows of %s shows while the service has not answered', async (_, plan, title) => {
  await open(account(plan, { initialSubscriptionSyncPending: true }));
  screen.getByText(title);
});

test('free traffic that is used up is told once for each period', async () => {
  // One object serves both openings, so the second one meets the same trafficResetAt and therefore
  // the same period.
  const usedUp = account({
    status: 'free',
    trafficLimitBytes: 3 * 1024 ** 3,
    trafficRemainingBytes: 0,
    trafficExhausted: true,
    trafficResetAt: '2027-02-01T00:00:00Z',
  });
  const { unmount } = await open(usedUp);
  await wait(100);
  screen.getByText('Unlimited access starts at 199 ₽ per month.');
  // Each dot before a B stands for the one character between number and unit, which may be a
  // non-breaking space. The limit of 3 * 1024 ** 3 bytes reads as 3 GB.
  screen.getByText(/^0.B of 3.GB left • renews February 1$/);
  await user.press(screen.getByRole('button', { name: 'Close' }));
  expect(screen.queryByText('Unlimited access starts at 199 ₽ per month.')).toBeNull();
  unmount();
  await open(usedUp);
  await wait(100);
  expect(screen.queryByText('Unlimited access starts at 199 ₽ per month.')).toBeNull();
});

test('traffic of a month that is over is not called used up', async () => {
  // The flags still say that the traffic is used up, but they describe the period that ended at
  // this reset date.
  const before = { trafficRemainingBytes: 0, trafficExhausted: true, trafficResetAt: '2026-01-01T00:00:00Z' };
  await open(account({ status: 'free', trafficLimitBytes: 3 * 1024 ** 3, ...before }));
  await wait(100);
  screen.getByText('Ready to connect');
  expect(screen.queryByText(/^0.B of 3.GB left/)).toBeNull();
  expect(screen.queryByText('Unlimited access starts at 199 ₽ per month.')).toBeNull();
});

test('traffic that is back when the application returns is not called used up, though the service is silent', async () => {
  // Lies a minute ahead, so the traffic still counts as used up at the first draw. The jump of a
  // day below puts it in the past.
  const trafficResetAt = new Date(Date.now() + 60_000).toISOString();
  await open(account({ status: 'free', trafficExhausted: true, trafficResetAt }));
  screen.getByText('Choose a plan to connect.');
  act(() => simulated.world.appState.set('background'));
  // This moves the date without firing timers, so it is the return to the front that has to bring
  // the new state.
  jest.setSystemTime(Date.now() + 86_400_000);
  act(() => simulated.world.appState.set('active'));
  screen.getByText('Ready to connect');
});

test('the end of the traffic is not told over another screen, but on the way back', async () => {
  // Hidden elements are included on purpose. Otherwise a sheet opened beneath the other screen
  // would go unnoticed, and the check for null would prove nothing.
  const sheet = () =>
    screen.queryByText('Unlimited access starts at 199 ₽ per month.', { includeHiddenElements: true });
  const { route, leaveFor, goBack } = await open(
    account({ status: 'free', trafficLimitBytes: 3 * 1024 ** 3, trafficExhausted: true }),
  );
  leaveFor('Plans');
  await wait(100);
  expect(route()?.name).toBe('Plans');
  expect(sheet()).toBeNull();
  goBack();
  await wait(100);
  expect(sheet()).toBeTruthy();
});

test('a free account stays in its country, whatever mode was chosen on a plan', async () => {
  // Leaves smart mode switched on, as after a time on a plan, while bestLocation offers de-1. A
  // connect to stockholm then shows that the mode was passed over.
  await storage.setString(APP_STORAGE_KEYS.smartLocationMode, 'true');
  jest.spyOn(subscriptionCache, 'bestLocation').mockResolvedValue({ ...stockholm, id: 'de-1' });
  await open(account({ status: 'free', isActive: false, canConnect: true }));
  await wait(100);
  await user.press(toggle());
  await wait(100);
  expect(vpnMachine.getSnapshot()).toMatchObject({ state: 'connected', context: { location: stockholm } });
});

test('a press before the locations have arrived waits for them, and says so', async () => {
  // The sync read is empty and the async one takes three seconds, so the press comes when there is
  // no location to connect to.
  jest.mocked(subscriptionCache.getLocationsCachedSync).mockReturnValue([]);
  jest.mocked(subscriptionCache.getLocations).mockImplementation(async () => {
    await new Promise((resolve) => setTimeout(resolve, 3000));
    return [stockholm];
  });
  await open();
  await user.press(toggle());
  screen.getByText('Connecting…');
  screen.getByText('Please wait…');
  // Outlasts the three seconds of the list, after which the same press goes on to connect without
  // another tap.
  await wait(4000);
  screen.getByText('Protected');
});

test('another account that signs in under the tab has a streak and a location of its own', async () => {
  const streak = { best: 12, lastUsedDate: null, state: 'active', protectedSince: null };
  const getStreak = jest.mocked(apiService.getStreak);
  getStreak.mockResolvedValue({ success: true, data: { ...streak, current: 3 } });
  const { redrawWith } = await open();
  await wait(1000);
  screen.getByText('3 days in a row');
  screen.getByText('Sweden');
  const vienna = { ...stockholm, id: 'at-1', countryCode: 'AT', name: 'Vienna', country: 'Austria' };
  jest.mocked(subscriptionCache.getLocationsCachedSync).mockReturnValue([vienna]);
  getStreak.mockResolvedValue({ success: true, data: { ...streak, current: 12 } });
  // Swaps the account under the mounted screen. Nothing is unmounted, so a streak or location kept
  // from the first user would still show.
  redrawWith(account({}, { user: { id: '2', name: 'Bob', email: 'bob@example.org', telegramId: null } }));
  await wait(1000);
  screen.getByText('12 days in a row');
  screen.getByText('Austria');
});

test('free traffic that was used up is there again once its month is over, though the service is silent', async () => {
  // Never settles, so the service neither answers nor fails. It stands in for the account reader
  // and for the refresh of the subscription.
  const silence = () => new Promise<never>(() => undefined);
  const trafficResetAt = new Date(Date.now() + 1000).toISOString();
  const usedUp = account(
    { status: 'free', trafficExhausted: true, trafficResetAt },
    { refreshSubscription: silence },
  );
  // Puts the used-up state into storage too, so both the screen and the check before a connect
  // start from outdated knowledge.
  await persistVpnSubscriptionAccess(usedUp.subscription);
  setAccountReader(silence);
  // Brings the clock to the reset time before the screen is opened.
  await wait(1000);
  await open(usedUp);
  screen.getByText('Ready to connect');
  await user.press(toggle());
  // Gives the connect time to stop waiting for the silent reader and go ahead with what the device
  // knows.
  await wait(7500);
  screen.getByText('Protected');
});

test('why the last tunnel has ended is not told again to whoever connects anew', async () => {
  simulated.vpn.startFromOutside(URI);
  await vpnMachine.syncWithNativeTunnelState();
  simulated.vpn.dieSilently();
  await denyVpn();
  await open(account({ isActive: false, status: 'expired', expiresAt: '2025-01-01T00:00:00Z' }));
  // Names the cause of the tunnel's end after the fact, which puts the old error on the screen.
  act(() => vpnMachine.notifyNativeVpnStatus(false, { disconnectCause: 'subscription_expired' }));
  screen.getByText(/^VPN access is not active/);
  simulated.world.announced.length = 0;
  setAccountReader(() => new Promise<never>(() => undefined));
  // Widens the gap between the answer about access and the connect itself, which is where the old
  // error could come up again.
  simulated.vpn.controls.delayNext('prepareVpnPermission', 300);
  await user.press(toggle());
  await wait(7100);
  await wait(500);
  screen.getByText('Protected');
  // The list is joined into one string, so the sentence is also found inside a longer
  // announcement.
  expect(simulated.world.announced.join()).not.toContain('VPN access is not active');
});

test('a tunnel that stays up counts on each day that the user looks at it', async () => {
  const streak = { best: 12, lastUsedDate: null, state: 'active', protectedSince: null };
  const ping = jest.mocked(apiService.pingStreak);
  ping.mockResolvedValue({ success: true, data: { ...streak, current: 3 } });
  await open();
  await wait(2000);
  await user.press(toggle());
  await wait(100);
  screen.getByText('3 days in a row');
  // getStreak still fails here, as the setup arranged, so "4 days" can only come from another ping
  // after the return.
  ping.mockResolvedValue({ success: true, data: { ...streak, current: 4 } });
  act(() => simulated.world.appState.set('background'));
  // Adds 86,400,000 ms, which is one day, while the tunnel stays up.
  jest.setSystemTime(Date.now() + 86_400_000);
  act(() => simulated.world.appState.set('active'));
  await wait(100);
  screen.getByText('4 days in a row');
});

test('a link that connects while the tab is in front shows its location', async () => {
  const vienna = { ...stockholm, id: 'at-1', countryCode: 'AT', name: 'Vienna', country: 'Austria' };
  // Only the async list knows at-1. The sync one still holds just stockholm, so the tab starts on
  // Sweden.
  jest.spyOn(subscriptionCache, 'getLocations').mockResolvedValue([stockholm, vienna]);
  await open();
  await wait(100);
  screen.getByText('Sweden');
  // The event carries an id and no location, so the tab has to look up at-1 in the list before it
  // can show Austria.
  act(() => appEvents.emit('ZavoruzAzuDeepLink', { action: 'connect', locationId: 'at-1' }));
  await wait(100);
  screen.getByText('Austria');
});

test('a guest on a trial is asked to save the account', async () => {
  // Has neither email nor telegramId. The name is that of a device, and the greeting below is a
  // bare "Hi!" without it.
  const guest = { id: '2', name: 'Pixel 9', email: null, telegramId: null };
  const { route } = await open(
    account({ status: 'trial', isTrial: true }, { user: guest, userRole: 'guest' }),
  );
  screen.getByText('Hi!');
  await user.press(screen.getByRole('button', { name: 'Save account' }));
  expect(route()).toMatchObject({ name: 'AccountAccess', params: { intent: 'save' } });
});
