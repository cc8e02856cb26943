/*
 * Drives the whole Android TV application by button presses and the back key, and reads the result
 * from the screen. The VPN machine is the shared instance with its connect() mocked to succeed, so
 * a press on the connect button starts no tunnel unless a test lets the real method through. Time
 * is faked, so the tests move it on themselves. A session can be redrawn under a mounted panel,
 * which is how changes made on the phone arrive.
 */
import { act, fireEvent, screen } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { storage } from '@/core/storage';
import { automaticLocation } from '@/core/storedChoices';
import { allowVpn, place } from '@/core/testing';
import { simulated } from '@/platform/testing';
import type { AuthContextValue } from '@/session/types';
import { AuthContext } from '@/session/useAuth';
import * as manualBundle from '@/telemetry/manualBundle';
import { renderThemed, settle } from '@/ui/testing';
import { vpnMachine } from '@/vpn/vpnMachine';
import { VPNStateMachine } from '@/vpn/VPNStateMachine';
import { account } from '../testScreen';
import { AndroidTvApp } from './AndroidTvApp';

// Everything but isTV stays as it really is.
jest.mock('@/platform/deviceInfo', () => ({
  deviceInfo: { ...jest.requireActual('@/platform/deviceInfo').deviceInfo, isTV: true },
}));

/**
 * Two places in one country test the numbering of names, the LTE one its suffix, and the
 * unavailable one that it is left out of the list.
 */
const LOCATIONS = [
  place('de-1', 'DE'),
  place('de-2', 'DE'),
  place('fi-lte', 'FI', { isLte: true }),
  place('se-1', 'SE', { isAvailable: false }),
];

const connect = jest.spyOn(vpnMachine, 'connect').mockResolvedValue(true);
const getLocations = jest.spyOn(subscriptionCache, 'getLocations');

// Without a successful start the signed-out screen gets no challenge, yet its title is still
// drawn.
jest.spyOn(apiService, 'startTvPairing').mockResolvedValue({ success: false });

beforeEach(() => {
  jest.useFakeTimers();
  // Clears the recorded calls only; the mocked result `true` stays.
  connect.mockClear();
  getLocations.mockResolvedValue(LOCATIONS);
});
afterEach(() => jest.useRealTimers());

/**
 * Each drawing starts from the defaults, so overrides don't add up: redraw({}) after a redraw with
 * a blocker sets the blocker back to null.
 */
async function show(session: Partial<AuthContextValue> = {}) {
  const draw = (over: Partial<AuthContextValue>) => {
    const known = { userRole: 'child', deviceLimitBlocker: null, ...over } as const;
    return (
      <AuthContext.Provider value={account({ maxDevices: 5, deviceCount: 2 }, known)}>
        <AndroidTvApp />
      </AuthContext.Provider>
    );
  };
  const view = await renderThemed(draw(session));
  // The machine asks the tunnel whether it runs.
  await act(() => vpnMachine.syncWithNativeTunnelState());
  return { redraw: (over: Partial<AuthContextValue>) => act(async () => view.rerender(draw(over))) };
}

const RENEW = 'Check your subscription in Corvath on your phone, then refresh it under Account.';
const SLOTS_FULL = 'All device slots are in use. Free a slot in Devices on your phone and try again.';
const FAILED = 'Could not connect. Try again or choose another location.';

const press = async (name: string) => {
  await act(async () => fireEvent.press(screen.getByRole('button', { name })));
  await settle(50);
};
/**
 * Tells whether the application took the key; false means that it would be left.
 */
const back = async () => {
  let isTaken = false;
  await act(async () => {
    isTaken = simulated.pressBack();
  });
  return isTaken;
};
const isShown = (text: string) => screen.queryByText(text) !== null;

// The last case shows that the role decides: a child whose guest flag is still set gets the
// signed-in screen.
test.each<[Partial<AuthContextValue>, string]>([
  [{ isGuestMode: true, userRole: 'guest' }, 'Link this TV from your phone'],
  [{ isAuthenticated: false }, 'Link this TV from your phone'],
  [{ isGuestMode: true, userRole: 'child' }, 'Not protected'],
])('a session with %j sees "%s"', async (session, text) => {
  await show(session);
  expect(isShown(text)).toBe(true);
});

test('what keeps the account from connecting is told until it is mended on the phone', async () => {
  simulated.vpn.grant({ permission: true, dataConsent: true });
  // connect() only resolves to false; the reason is asked for separately, so both have to be
  // mocked.
  const refusal = jest.spyOn(vpnMachine, 'getRefusal').mockReturnValue('vpnErrors.accessNotActive');
  connect.mockResolvedValueOnce(false);
  const { redraw } = await show();
  await press('Connect VPN');
  expect(isShown(RENEW)).toBe(true);
  // No field is overridden; a redrawn session alone is expected to take the notice away.
  await redraw({});
  expect(isShown(RENEW)).toBe(false);

  // Puts time between the two attempts, since a press that follows too quickly may be ignored.
  await settle(1000);
  refusal.mockReturnValue('deviceLimit.title');
  connect.mockResolvedValueOnce(false);
  await press('Connect VPN');
  // The blocker has no content; what the test needs is that it isn't null.
  await redraw({ deviceLimitBlocker: {} as AuthContextValue['deviceLimitBlocker'] });
  expect([isShown(SLOTS_FULL), isShown(FAILED)]).toEqual([true, false]);
  // When the blocker goes, the message must disappear and not turn into the general failure.
  await redraw({});
  expect([isShown(SLOTS_FULL), isShown(FAILED)]).toEqual([false, false]);
  // The machine is shared, so a spy left in place would answer for the later tests too.
  refusal.mockRestore();
});

test('a tunnel that has ended for lack of access says so until the service has confirmed a plan', async () => {
  await allowVpn();
  await show();
  // The tunnel runs without a connect() from here, so the machine learns of it by the sync on the
  // next line.
  simulated.vpn.startFromOutside('vless://user@de-1.example:443');
  await act(() => vpnMachine.syncWithNativeTunnelState());
  expect(isShown('Protected')).toBe(true);
  simulated.vpn.dieSilently();
  // The cause comes with this notification; it selects the notice about the plan in place of the
  // general failure.
  await act(async () => vpnMachine.notifyNativeVpnStatus(false, { disconnectCause: 'subscription_expired' }));
  expect([isShown('Not protected'), isShown(RENEW), isShown(FAILED)]).toEqual([true, true, false]);
  await act(() => allowVpn());
  expect(isShown(RENEW)).toBe(false);
});

test('whose subscription it is, is asked at the start', async () => {
  const refreshSubscription = jest.fn(async () => true);
  await show({ refreshSubscription });
  // The one call is made on mounting; the timer that repeats it every minute isn't reached.
  expect(refreshSubscription).toHaveBeenCalledTimes(1);
});

test('the back key leads panel by panel to the first one, but not out of an action', async () => {
  let finish = () => {};
  // Each call replaces `finish`. Mounting already calls this once, so after the press `finish`
  // resolves the request of the button, not the first one.
  const refreshSubscription = () => new Promise<boolean>((resolve) => (finish = () => resolve(true)));
  await show({ refreshSubscription });
  expect(await back()).toBe(false);
  await press('Account');
  expect(isShown('2 of 5 slots used')).toBe(true);
  await press('Log out');
  expect([await back(), isShown('Refresh subscription')]).toEqual([true, true]);
  await press('Refresh subscription');
  // While the action runs the key is taken but the panel stays; after finish() the same key leads
  // home.
  expect([await back(), isShown('Please wait…')]).toEqual([true, true]);
  await act(async () => finish());
  expect([await back(), isShown('Not protected')]).toEqual([true, true]);
});

test('whoever leaves the account while logs are sent finds the number of the report there', async () => {
  // The upload is held by the session screen, not by the account panel, so its state survives
  // while that panel is unmounted.
  let finish = () => {};
  jest
    .spyOn(manualBundle, 'sendManualBundle')
    .mockReturnValue(new Promise((resolve) => (finish = () => resolve({ ok: true, shortId: '7f3a' }))));
  await show();
  await press('Account');
  await press('Send logs to developers');
  await back();
  await press('Account');
  expect(isShown('Sending logs…')).toBe(true);
  await back();
  await act(async () => finish());
  await press('Account');
  screen.getByText(/Report number: 7f3a/);
});

test('a subscription that the service does not confirm is not passed over in silence', async () => {
  // The refresh on mounting gets false as well but ignores it; only the one asked for by button
  // reports the failure.
  await show({ refreshSubscription: async () => false });
  await press('Account');
  await press('Refresh subscription');
  expect(isShown('Check your connection and try again.')).toBe(true);
});

test('a location is kept for the next connect; one that cannot be kept is not shown as chosen', async () => {
  // The stored location may just be that of the last connection, which nobody has chosen.
  await storage.setSelectedLocation(LOCATIONS[2]!);
  await show();
  expect(isShown('Automatic')).toBe(true);
  await press('Choose server');
  // Checks the order as well as the names: Sweden is missing, and the second German place is told
  // apart by its number.
  expect(screen.getAllByRole('button').map((button) => button.props.accessibilityLabel)).toEqual([
    'Back',
    'Automatic',
    'Germany',
    'Germany #2',
    'Finland · LTE',
  ]);
  // The first write fails, so the list stays open with an error and the same button can be pressed
  // again.
  simulated.keyValue.controls.failNext('setItem', new Error('disk full'));
  await press('Germany #2');
  expect(isShown('Try again later.')).toBe(true);
  await press('Germany #2');
  expect([isShown('Not protected'), isShown('Germany #2')]).toEqual([true, true]);
  // Choosing only stores the place; the connection waits for its own button.
  expect(connect).not.toHaveBeenCalled();
  expect((await storage.getSelectedLocation())?.id).toBe('de-2');

  simulated.vpn.grant({ permission: true, dataConsent: true });
  await press('Connect VPN');
  expect(connect).toHaveBeenCalledWith(expect.objectContaining({ id: 'de-2' }));
});

test('two quick presses connect once, also while the service is still asked about a known account', async () => {
  simulated.vpn.grant({ permission: true, dataConsent: true });
  // Taken from the prototype because connect on the instance is the spy, which would not reach the
  // real method.
  const realConnect = VPNStateMachine.prototype.connect;
  connect.mockImplementationOnce((location) => realConnect.call(vpnMachine, location));
  const disconnect = jest.spyOn(vpnMachine, 'disconnect');
  await allowVpn();
  await show({ initialSubscriptionSyncPending: true });
  await press('Connect VPN');
  await press('Disconnect VPN');
  // The second press finds the button already renamed, but comes too soon to count as a wish to
  // disconnect. Half a second later the same press is taken.
  expect([connect, disconnect].map(({ mock }) => mock.calls.length)).toEqual([1, 0]);
  await settle(500);
  await press('Disconnect VPN');
  expect(disconnect).toHaveBeenCalledTimes(1);
});

test('while the service is silent, the stored locations can be chosen', async () => {
  // A promise that never settles keeps the service silent, so the list can only come from the
  // stored one.
  getLocations.mockReturnValue(new Promise(() => undefined));
  const stored = jest.spyOn(subscriptionCache, 'getLocationsCachedSync').mockReturnValue(LOCATIONS);
  await show();
  await press('Choose server');
  await press('Germany');
  expect([isShown('Not protected'), isShown('Germany')]).toEqual([true, true]);
  stored.mockRestore();
});

test('a new list leaves the focus on its place and the tick on the chosen one, whose ids are new', async () => {
  let bring = (_list: typeof LOCATIONS) => {};
  // The executor runs at once, so `bring` holds the resolver before anything is drawn.
  getLocations.mockReturnValue(new Promise((resolve) => (bring = resolve)));
  const stored = jest.spyOn(subscriptionCache, 'getLocationsCachedSync').mockReturnValue(LOCATIONS);
  await storage.setSelectedLocation(LOCATIONS[1]!);
  // Marks the stored place as chosen by somebody; otherwise the screen would say “Automatic”.
  await automaticLocation.write(false);
  await show();
  await press('Choose server');
  const button = (name: string) => screen.getByRole('button', { name });
  const focused = button('Finland · LTE');
  const renewed = LOCATIONS.map((location) => ({ ...location, id: `${location.id}-renewed` }));
  // Austria moves each place down by one and the suffix changes each id, so neither position nor
  // id can find the old entries: de-2 is now de-2-renewed at index 2.
  await act(async () => bring([place('at-1', 'AT'), ...renewed]));
  expect(isShown('Austria')).toBe(true);
  // A view that is replaced loses the focus.
  expect(button('Finland · LTE') === focused).toBe(true);
  expect(screen.getAllByRole('button', { selected: true })).toEqual([button('Germany #2')]);
  await back();
  expect(isShown('Germany #2')).toBe(true);
  stored.mockRestore();
});

test('without a list there is a way to ask again; without the permission nothing is connected', async () => {
  getLocations.mockResolvedValue([]);
  await show();
  await press('Choose server');
  // Set only after the empty answer has been drawn, so that the list can come from the retry
  // alone.
  getLocations.mockResolvedValue(LOCATIONS);
  await press('Retry');
  expect(isShown('Germany')).toBe(true);
  await back();

  // The consent is given and the permission refused, so the permission alone stops the connect.
  simulated.vpn.configure({ askPermission: async () => false });
  simulated.vpn.grant({ dataConsent: true });
  await press('Connect VPN');
  expect(screen.queryByText(/^VPN permission is missing/)).not.toBeNull();
  expect(connect).not.toHaveBeenCalled();
});
