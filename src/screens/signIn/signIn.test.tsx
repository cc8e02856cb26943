import { act, screen, waitFor } from '@testing-library/react-native';
import { Alert } from 'react-native';
import { confirmInTelegram } from '../../../backend/endpoints/signIn';
import { backendForTests } from '@/api/testBackend';
import { SUPPORT_TELEGRAM_URL } from '@/core/config';
import { storage } from '@/core/storage';
import { simulated } from '@/platform/testing';
import * as vpn from '@/vpn/useVpn';
import { openApplication, press, typeInto } from './testNavigator';

jest.mock('@/screens/home/HomeScreen', () => require('@/screens/testStandIn').standIn('HomeScreen'));
jest.mock('@/screens/devices/DeviceLimitScreen', () =>
  require('@/screens/testStandIn').standIn('DeviceLimitScreen'),
);
jest.mock('@/screens/plans/PlansScreen', () => require('@/screens/testStandIn').standIn('PlansScreen'));

const backend = backendForTests();
const type = (text: string) => typeInto('Email', text);
const typeCode = (text: string) => typeInto('Verification code', text);
/**
 * Throws when there is no such button, so a false result means that the button is there and can be
 * pressed.
 */
const isDisabled = (name: string) => screen.getByRole('button', { name }).props.accessibilityState?.disabled;

/**
 * Returns only once the code field is on the screen, so callers can type a code straight away.
 */
async function askForCode(address = 'ann@example.org') {
  await type(address);
  await press('Get code');
  await screen.findByLabelText('Verification code');
}

describe('welcome', () => {
  test('says that the service ended the session, and stops the tunnel that still runs', async () => {
    const { session } = await openApplication({ isAuthenticated: true });
    const disconnect = jest.fn(async () => undefined);
    // The hook is replaced on the module object, which is why the module is imported as a
    // namespace. It reports a running tunnel although the session is gone.
    jest.spyOn(vpn, 'useVpnSession').mockReturnValue({ isConnected: true, disconnect } as never);
    await act(() => session.signOutLocally());
    await screen.findByText(/signed out by the service/);
    await press('Disconnect VPN');
    expect(disconnect).toHaveBeenCalled();
    jest.mocked(vpn.useVpnSession).mockReturnValue({ isConnected: false } as never);
    // Changing the mock's return value draws nothing by itself. Any change to the session renders
    // the screen again, and the hook then reports the tunnel as down.
    act(() => session.set({ trialDaysLeft: 1 }));
    screen.getByText('Not protected');
    jest.restoreAllMocks();
  });

  test('signs in with a code that is sent to the address', async () => {
    const { session, routes } = await openApplication();
    // Spaces alone count as no address: the notice appears and the backend sees no request.
    await type('   ');
    await press('Get code');
    await screen.findByText('Enter your email');
    expect(backend.state.requests).toEqual([]);

    // The code step shows the normalized address, while the field keeps the text as typed, which
    // the step back below checks.
    await askForCode('  Ann@Example.ORG ');
    await screen.findByText('Code sent to your email');
    screen.getByText('ann@example.org');
    await typeCode('12345');
    expect(isDisabled('Sign in')).toBe(true);
    // The system's back button leaves the code step for the address, not the screen.
    await act(async () => void simulated.pressBack());
    expect(screen.getByLabelText('Email').props.value).toBe('  Ann@Example.ORG ');

    await press('Get code');
    await screen.findByLabelText('Verification code');
    await typeCode('000000');
    await press('Sign in');
    await screen.findByText('Invalid code');
    // The right code is read from the backend's state. The field and the sent address must have
    // survived the refusal, as no new code is asked for.
    await typeCode(backend.state.control.emailCode);
    await press('Sign in');
    await screen.findByText('HomeScreen');
    expect(routes()).toEqual(['Main']);
    expect(session.getValue()).toMatchObject({ userRole: 'owner', user: { email: 'ann@example.org' } });
  });

  test('after a restart asks for the code that is on its way, unless the user wanted another address', async () => {
    const { restart, routes } = await openApplication();
    await askForCode();
    await restart();
    await screen.findByText('ann@example.org');
    // Gives up the awaited sign-in but not the address, so the second restart must not open the
    // code step.
    await press('Change email');
    expect(screen.getByLabelText('Email').props.value).toBe('ann@example.org');
    await restart();
    // Gives a wrongly resumed code step time to appear. Checked at once, its absence would prove
    // nothing.
    await act(() => new Promise((resolve) => setTimeout(resolve, 50)));
    expect(screen.queryByLabelText('Verification code')).toBeNull();

    // The other half of the rule: a code not given up is asked for again after a restart, and can
    // still complete the sign-in.
    await askForCode();
    await restart();
    await screen.findByLabelText('Verification code');
    await typeCode('424242');
    await press('Sign in');
    await screen.findByText('HomeScreen');
    expect(routes()).toEqual(['Main']);
  });

  test.each([
    [{ path: '/auth/email/start/', status: 503, times: 9 }, 'Failed to send'],
    [
      { path: '/auth/email/start/', loseAnswer: true, times: 9 },
      'No connection. Check your internet and try again.',
    ],
    [
      { path: '/auth/email/verify/', status: 429, code: 'rate_limited' },
      'Too many attempts. Request a new code and try again in a few minutes.',
    ],
    [
      { path: '/auth/email/verify/', body: { success: true, data: { user: { id: 9 } } } },
      "Couldn't sign in. Please try again.",
    ],
  ])('tells what is wrong after %j', async (fault, message) => {
    const { session } = await openApplication();
    // The path of the fault decides how far to go first: a row for verify needs the code step, a
    // row for start only an address.
    if (fault.path.includes('verify')) {
      await askForCode();
      await typeCode('424242');
    } else await type('ann@example.org');
    // Queued after the steps above, so that it hits the request of the next press and not the
    // preparation.
    backend.failNext(fault);
    await press(fault.path.includes('verify') ? 'Sign in' : 'Get code');
    await screen.findByText(message);
    expect(session.getValue().isAuthenticated).toBe(false);
    // A refused sign-in must leave no token behind, or the next start could take it for a session.
    expect(await storage.getAuthToken()).toBeNull();
  });

  test('a sign-in that this device could not finish is told too', async () => {
    const { session, services } = await openApplication();
    await askForCode();
    await typeCode('424242');
    // The service accepts the code here and the failure happens on the device, while the session
    // is being entered. The user gets the same text as for an answer without a token.
    services.catalogue.clearCache.mockRejectedValue(new Error('The disk is full'));
    await press('Sign in');
    await screen.findByText("Couldn't sign in. Please try again.");
    expect(session.getValue().isAuthenticated).toBe(false);
  });

  test('an address of several accounts leads to the support', async () => {
    // The dialog is replaced by a mock, so its title and buttons can be read from the recorded
    // call.
    const alert = jest.spyOn(Alert, 'alert').mockImplementation(() => undefined);
    await openApplication();
    await askForCode();
    await typeCode('424242');
    backend.failNext({ path: '/auth/email/verify/', status: 409, code: 'EMAIL_CONFLICT' });
    await press('Sign in');
    await waitFor(() => expect(alert).toHaveBeenCalledTimes(1));
    const [title, , buttons] = alert.mock.calls[0]!;
    expect(title).toBe('Support will help with this email');
    // Pressing the second button by hand shows where it leads: the support link is opened.
    buttons![1]!.onPress!();
    expect(simulated.world.openedLinks).toEqual([SUPPORT_TELEGRAM_URL]);
    alert.mockRestore();
  });

  test('while Telegram waits for an answer, the other ways stay open', async () => {
    const { session } = await openApplication();
    await press(/^Sign in and restore/);
    await screen.findByText('Telegram is open. Tap Start in the bot.');
    await waitFor(() => expect(simulated.world.openedLinks).toHaveLength(1));
    // Waiting for Telegram must not lock the e-mail form, and the test goes on to the code step
    // with that wait still running.
    expect(isDisabled('Get code')).toBe(false);
    await askForCode();

    // The link the application opened carries the value that ties the bot's answer to this
    // attempt. Handing it to the backend plays the part of the user tapping Start.
    const start = new URL(simulated.world.openedLinks[0]!).searchParams.get('start')!;
    confirmInTelegram(backend.state, start, '777');
    // Going to the background and back imitates the return from Telegram. The confirmation is then
    // picked up although the e-mail code step is showing.
    act(() => {
      simulated.world.appState.set('background');
      simulated.world.appState.set('active');
    });
    await screen.findByText('HomeScreen');
    expect(session.getValue().user).toMatchObject({ telegramId: '777' });
  });

  test('free access that found no network begins when there is one, but never under the user’s hands', async () => {
    const { session } = await openApplication();
    act(() => simulated.setNetwork('none'));
    // The first try at free access fails for want of a connection, which leaves the guest account
    // awaited rather than refused.
    backend.failNext({ path: '/devices/register/', loseAnswer: true, times: 2 });
    await press('Free — 3 GB');
    await screen.findByText(/Free access starts by itself/);
    // Text in the address field means that the user is busy signing in, so the automatic start has
    // to hold off.
    await type('a');
    act(() => simulated.setNetwork('wifi'));
    // The network is back for 2.5 seconds and still nothing may start, because the field isn't
    // empty.
    await act(() => new Promise((resolve) => setTimeout(resolve, 2500)));
    expect(session.getValue().isAuthenticated).toBe(false);
    // An empty field releases the automatic start. It may take several seconds, hence the longer
    // timeout on the search below.
    await type('');
    await screen.findByText('HomeScreen', {}, { timeout: 10_000 });
    expect(session.getValue().isGuestMode).toBe(true);
  });

  test('free access starts a guest account, or says that it could not', async () => {
    const { session } = await openApplication();
    backend.failNext({ path: '/devices/register/', status: 500, times: 2 });
    await press('Free — 3 GB');
    await screen.findByText("Couldn't start free access. Try again.");
    // Drops any fault still queued, so the second press meets a working service.
    backend.state.control.faults = [];
    await press('Free — 3 GB');
    await screen.findByText('HomeScreen');
    expect(session.getValue().isGuestMode).toBe(true);
  });

  test.each([
    ['the tabs', {}],
    ['a device limit', { deviceSlotChecking: true }],
  ])(
    'a checkout above %s opens it for one address alone, and it leads to the tabs',
    async (_where, state) => {
      const { services, open, routes } = await openApplication({
        isAuthenticated: true,
        userRole: 'guest',
        ...state,
      });
      // The promise's executor runs at once and puts its resolve function here. The slot check
      // then stays open until the test calls endCheck.
      let endCheck = (_result: unknown) => {};
      services.deviceSlots.checkDeviceSlot.mockReturnValueOnce(
        new Promise((resolve) => (endCheck = resolve)),
      );
      await open('Plans');
      await open('CheckoutEmailSignIn', { email: 'payer@example.org' });
      expect(screen.getByLabelText('Email').props.value).toBe('payer@example.org');
      // Opened from a checkout, the screen offers the payer's address alone, without free access
      // or the other ways.
      expect(screen.queryByText('Free — 3 GB')).toBeNull();
      await press('Get code');
      await screen.findByLabelText('Verification code');
      await typeCode('424242');
      await press('Sign in');
      // Signing in starts a slot check for the new account, so the stack holds DeviceLimit alone.
      // The plans and the checkout sign-in are gone from it.
      await waitFor(() => expect(routes()).toEqual(['DeviceLimit']));
      await act(async () => endCheck({ status: 'ok', deviceId: null }));
      await waitFor(() => expect(routes()).toEqual(['Main']));
    },
  );
});

// The role matters because an owner and a child are both signed in, and neither has a use for the
// code any more.
test.each([
  ['CheckoutEmailSignIn', 'owner'],
  ['CheckoutEmailSignIn', 'child'],
  ['Register', 'child'],
] as const)('%s asks for no code any more when a link has signed in as %s', async (name, role) => {
  const { session, open, routes } = await openApplication({ isAuthenticated: true, userRole: 'guest' });
  await open(name);
  await askForCode();
  const user = { id: '9', name: 'Ann', email: 'ann@example.org' };
  // Plays the link: a session begins from outside while the code step is open, and the screen has
  // to leave by itself.
  await act(() => session.signInWithBackendSession('token', user, null, { role }));
  await waitFor(() => expect(routes()).toEqual(['Main']));
});

describe('registration', () => {
  test('shows the plans above the tabs once the slots of the account are checked', async () => {
    const { services, open, routes } = await openApplication();
    let endCheck = (_result: unknown) => {};
    // Only the first check is held back. While it is pending, the tabs aren't part of the stack
    // and the plans have nothing to lie above.
    services.deviceSlots.checkDeviceSlot.mockReturnValueOnce(new Promise((resolve) => (endCheck = resolve)));
    await open('Register');
    await askForCode('new@example.org');
    await typeCode('424242');
    await press('Register');
    await screen.findByText('DeviceLimitScreen');
    // openPlansAboveMain looks for the tabs every 220 ms, so 300 ms lets at least one look pass
    // and shows that it doesn't open the plans too early.
    await act(() => new Promise((resolve) => setTimeout(resolve, 300)));
    expect(routes()).toEqual(['DeviceLimit']);
    await act(async () => endCheck({ status: 'ok', deviceId: null }));
    await screen.findByText('PlansScreen');
    // The order matters: going back from the plans must lead to the tabs.
    expect(routes()).toEqual(['Main', 'Plans']);
  });

  // Without a session the row goes back to Welcome and Register leaves the stack. With one,
  // AccountAccess opens above Register.
  test.each([
    [false, ['Welcome']],
    [true, ['Main', 'Register', 'AccountAccess']],
  ])('leads who has an account to a sign-in (signed in: %p)', async (isAuthenticated, expected) => {
    const { open, routes } = await openApplication({ isAuthenticated });
    await open('Register');
    // Typing also stores the address in givenEmail, beyond the life of this form, which lets the
    // next screen start with it.
    await typeInto('Email', 'ann@example.org');
    await press(/Already have an account/);
    expect(routes()).toEqual(expected);
    // The address need not be typed twice.
    if (isAuthenticated) expect(screen.getByLabelText('Email').props.value).toBe('ann@example.org');
  });
});
