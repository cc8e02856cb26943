/*
 * Drives the account access screen through a real navigator against a simulated backend, from the
 * ways it offers to the routes that remain after a sign-in. The module-wide backend records
 * requests and can fail or hold an answer, while the simulated platform records opened links and
 * plays the application's state. A test usually opens the application in a given role, signs in on
 * the backend, opens the screen and then types and presses as a user would. The email helpers have
 * an order: the code can be typed only after the request for it has brought up the second step.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react-native';
import { confirmInTelegram } from '../../../backend/endpoints/signIn';
import { backendForTests, signInAsGuest, signInAsOwner } from '@/api/testBackend';
import type { User } from '@/core/records';
import { storage } from '@/core/storage';
import * as alerts from '@/platform/alerts';
import { simulated } from '@/platform/testing';
import { openApplication, press, typeInto } from './testNavigator';

jest.mock('@/screens/home/HomeScreen', () => require('@/screens/testStandIn').standIn('HomeScreen'));
jest.mock('@/screens/gifts/GiftCenterScreen', () =>
  require('@/screens/testStandIn').standIn('GiftCenterScreen'),
);
jest.mock('@/screens/devices/DeviceLimitScreen', () =>
  require('@/screens/testStandIn').standIn('DeviceLimitScreen'),
);

const backend = backendForTests();
/**
 * Finds the code field by its being empty, so it fails once digits are in it or when a second
 * empty field is on the screen.
 */
const typeCode = (text: string) => act(async () => fireEvent.changeText(screen.getByDisplayValue(''), text));
/**
 * Lists the paths in order of sending. Comparing the whole list also catches a request that was
 * sent twice.
 */
const sentTo = () => backend.state.requests.map(({ path }) => path).filter((path) => path.includes('email'));

/**
 * Works only from the address step. It waits for the code step, without which typeCode would find
 * no field to fill.
 */
async function askForCode(address: string) {
  await typeInto('Email', address);
  await press('Get code');
  await screen.findByText('Verification code');
}

const GUEST: User = { id: '1', name: 'Pixel' };
const BY_EMAIL: User = { ...GUEST, email: 'ann@example.org', emailVerified: true };
const BY_TELEGRAM: User = { ...GUEST, telegramId: '7' };

// The ways are the button names in order of appearance. An owner with a verified email gets only
// "Link Telegram", but a child with both linked is still offered both, because a child signs in
// here instead of binding.
test.each([
  ['login', 'owner', BY_EMAIL, 'Sign in to use your subscription', ['Get code', 'Continue with Telegram']],
  ['save', 'guest', GUEST, 'Link an email or Telegram', ['Get code', 'Link Telegram']],
  ['save', 'owner', BY_EMAIL, 'Link an email or Telegram', ['Link Telegram']],
  ['save', 'owner', BY_TELEGRAM, 'Link an email or Telegram', ['Get code']],
  ['save', 'owner', { ...BY_EMAIL, ...BY_TELEGRAM }, 'Email and Telegram are linked', []],
  [
    'save',
    'child',
    { ...BY_EMAIL, ...BY_TELEGRAM },
    'Link an email or Telegram',
    ['Get code', 'Continue with Telegram'],
  ],
] as const)('to %s as %s with %j', async (intent, userRole, user, title, ways) => {
  const { open } = await openApplication({ isAuthenticated: true, userRole, user });
  await open('AccountAccess', { intent });
  screen.getByText(title);
  // A button may carry its name under either property, so both are looked at.
  const shown = screen
    .getAllByRole('button')
    .map((button) => button.props.accessibilityLabel ?? button.props['aria-label']);
  expect(shown.filter((name) => name !== 'Back')).toEqual(ways);
});

// Covers the checks before sending and the refusals after it. A child takes the sign-in endpoints,
// not the binding ones, even though the intent defaults to saving.
test('refuses what is no address, and what is no code', async () => {
  const { open } = await openApplication({ isAuthenticated: true, userRole: 'child' });
  await open('AccountAccess');
  await press('Get code');
  screen.getByText('Enter your email');
  // This address has no dot after the at sign, so it is refused, but typing it already clears the
  // message about the empty field.
  await typeInto('Email', 'ann@example');
  expect(screen.queryByText('Enter your email')).toBeNull();
  await press('Get code');
  screen.getByText('Enter a valid email');
  // Both presses were stopped on the device: no request went out.
  expect(sentTo()).toEqual([]);

  await askForCode('ann@example.org');
  expect(sentTo()).toEqual(['/auth/email/start/']);
  await typeCode('000000');
  await press('Save account');
  await screen.findByText('The code is wrong or has expired.');
  // The refused code stays in the field, so the next press sends it again without typing and meets
  // this conflict.
  backend.failNext({ path: '/auth/email/verify/', status: 409, code: 'email_conflict' });
  await press('Save account');
  await screen.findByRole('button', { name: 'Contact support' });
  await press('Change email');
  // Going back to the first step keeps the address, ready to be corrected.
  expect(screen.getByLabelText('Email').props.value).toBe('ann@example.org');
});

test('a guest saves the account with an address, and becomes its owner', async () => {
  const { session, open, routes } = await openApplication({
    isAuthenticated: true,
    userRole: 'guest',
    user: GUEST,
  });
  await signInAsGuest();
  await open('AccountAccess', { intent: 'save' });
  await askForCode('saved@example.org');
  await typeCode('424242');
  await press('Save account');
  // Only Main is left, so the access screen has closed by itself.
  await waitFor(() => expect(routes()).toEqual(['Main']));
  expect(session.getValue()).toMatchObject({ userRole: 'owner', user: { email: 'saved@example.org' } });
});

test('without an answer, the code is not called wrong', async () => {
  const { open } = await openApplication({ isAuthenticated: true, userRole: 'guest', user: GUEST });
  await signInAsGuest();
  await open('AccountAccess', { intent: 'save' });
  await askForCode('silent@example.org');
  await typeCode('424242');
  // Two answers are lost, so that a single repeat of the request would be lost as well. A guest's
  // code goes to the binding endpoint.
  backend.failNext({ path: '/auth/email-bind/verify/', loseAnswer: true, times: 2 });
  await press('Save account');
  await screen.findByText('No connection. Check your internet and try again.');
});

// Four runs: each way, with and without a restart between asking and confirming. All must end on
// the gifts, one step back, and not on Main.
test.each([
  ['an address', false],
  ['an address', true],
  ['Telegram', false],
  ['Telegram', true],
])(
  'a guest who saves the account with %s is back at the gifts (restart on the way: %p)',
  async (way, ends) => {
    const { session, services, open, routes, restart } = await openApplication({
      isAuthenticated: true,
      userRole: 'guest',
      isGuestMode: true,
    });
    await signInAsGuest();
    await act(() => session.refreshSubscription({ force: true }));
    // The promise runs its callback at once, which TypeScript can't see; hence the exclamation
    // mark.
    let answerCheck!: (answer: { status: 'ok' }) => void;
    // The check stays open until the test answers it. On the email path DeviceLimitScreen has to
    // appear first, and must be gone from the routes after the answer.
    services.deviceSlots.checkDeviceSlot.mockReturnValue(
      new Promise((resolve) => {
        answerCheck = resolve;
      }),
    );
    const unwatch = session.watchDeviceSlot();
    await open('GiftCenter');
    await open('AccountAccess', { intent: 'save' });
    if (way === 'Telegram') {
      await press('Link Telegram');
      await waitFor(() => expect(simulated.world.openedLinks).toHaveLength(1));
      // Confirms on the backend as the bot would, with the token that follows "start=" in the
      // opened link. The flag becomes 0 or 1 in the account number and in the address, as in back0
      // and back1, which keeps the runs apart.
      confirmInTelegram(
        backend.state,
        simulated.world.openedLinks[0]!.split('start=')[1]!,
        `70030${Number(ends)}`,
      );
    } else await askForCode(`back${Number(ends)}@example.org`);
    if (ends) await restart();
    // After a restart the same three screens must be there again, since the rest of the test goes
    // on from the access screen.
    await waitFor(() => expect(routes()).toEqual(['Main', 'GiftCenter', 'AccountAccess']));
    if (way === 'Telegram') {
      // Leaving comes before returning, each in its own act, so that the application sees two
      // changes of state and not just the last.
      act(() => simulated.world.appState.set('background'));
      act(() => simulated.world.appState.set('active'));
    } else {
      // The address is shown on the code step only, so this waits until that step is there, also
      // after a restart.
      await screen.findByText(/back.@example.org/);
      await typeCode('424242');
      await press('Save account');
      await screen.findByText('DeviceLimitScreen');
      answerCheck({ status: 'ok' });
    }
    await waitFor(() => expect(session.getValue().userRole).toBe('owner'));
    await waitFor(() => expect(routes()).toEqual(['Main', 'GiftCenter']));
    unwatch();
  },
);

test("a guest who has paid isn't led away to the account that has the address", async () => {
  // Gives the address an account first, so that the guest's attempt to bind it meets a conflict.
  await signInAsOwner('held@example.org');
  const { open } = await openApplication({ isAuthenticated: true, userRole: 'guest', user: GUEST });
  await signInAsGuest();
  backend.turn('plan-paid');
  await open('AccountAccess', { intent: 'save' });
  await askForCode('held@example.org');
  await typeCode('424242');
  await press('Save account');
  await screen.findByText('This email is linked to another account.');
});

test('an owner adds an address without leaving the session; one that is taken is refused', async () => {
  await signInAsOwner('taken@example.org');
  const { session, open, routes } = await openApplication({
    isAuthenticated: true,
    userRole: 'owner',
    user: GUEST,
  });
  const owner = await signInAsOwner('owner-2@example.org');
  await storage.setAuthToken(owner.accessToken!);
  // Read after the token is stored, so that only a change made by the binding itself would show
  // below.
  const epoch = storage.getSessionEpoch();

  await open('AccountAccess');
  await askForCode('taken@example.org');
  await typeCode('424242');
  await press('Save account');
  await screen.findByText('This email is linked to another account.');
  await press('Change email');
  await askForCode('second@example.org');
  await typeCode('424242');
  await press('Save account');
  await waitFor(() => expect(routes()).toEqual(['Main']));
  expect(session.getValue().user).toMatchObject({
    id: '1',
    email: 'second@example.org',
    emailVerified: true,
  });
  // The same epoch means that the address was added to the running session, with no new sign-in.
  expect(storage.getSessionEpoch()).toBe(epoch);
});

test('a second press sends no second code; who leaves during the sign-in is not led further back', async () => {
  const { session, open, routes } = await openApplication({ isAuthenticated: true, userRole: 'guest' });
  await open('AccountAccess', { intent: 'login' });
  await typeInto('Email', 'ann@example.org');
  const field = screen.getByLabelText('Email');
  // Both submits share one act, so the second comes before the screen is drawn as busy. A guard
  // that relied on the drawn state alone would let it through.
  await act(async () => {
    fireEvent(field, 'submitEditing');
    fireEvent(field, 'submitEditing');
  });
  await screen.findByText('Verification code');
  expect(sentTo()).toEqual(['/auth/email/start/']);

  await typeCode('424242');
  // Holds the answer until the user has gone elsewhere. The session must still take the sign-in,
  // but the routes must stay as the user left them.
  const answerSignIn = backend.holdNextAnswer({ path: '/auth/email/verify/' });
  await press('Sign in');
  await press('Back');
  await open('Locations');
  answerSignIn();
  await waitFor(() => expect(session.getValue().user?.email).toBe('ann@example.org'));
  // Lets pending work finish, so that a late step back would show in the routes.
  await act(async () => undefined);
  expect(routes()).toEqual(['Main', 'Locations']);
});

// The button stays enabled during the wait, and a second press opens a second link.
test('who closed the Telegram bot opens it again', async () => {
  const { open } = await openApplication({ isAuthenticated: true, userRole: 'guest' });
  await open('AccountAccess', { intent: 'login' });
  await press('Continue with Telegram');
  await waitFor(() => expect(simulated.world.openedLinks).toHaveLength(1));
  await press('Continue with Telegram');
  await waitFor(() => expect(simulated.world.openedLinks).toHaveLength(2));
});

test('a Telegram account that is taken leads to the sign-in with it', async () => {
  // The alert is replaced, so the test can read its buttons and press one by itself.
  const alert = jest.spyOn(alerts, 'showAlert').mockImplementation(() => undefined);
  const { open } = await openApplication({ isAuthenticated: true, userRole: 'guest', user: GUEST });
  await signInAsGuest();
  await open('AccountAccess', { intent: 'save' });
  backend.failNext({
    path: '/web/telegram-link/status/',
    body: { success: true, data: { status: 'conflict' } },
  });
  await press('Link Telegram');
  await waitFor(() => expect(simulated.world.openedLinks).toHaveLength(1));
  act(() => simulated.world.appState.set('background'));
  act(() => simulated.world.appState.set('active'));
  await waitFor(() => expect(alert).toHaveBeenCalledTimes(1));
  const [title, , buttons] = alert.mock.calls[0]!;
  expect(title).toBe('This Telegram is linked to another account');
  // The second button is the one that signs in; the first cancels.
  await act(async () => buttons![1]!.onPress!());
  await screen.findByText('Sign in to use your subscription');
  // The alert has already told what happened, so no error line may repeat it.
  expect(screen.queryByText(/^Telegram wasn't linked/)).toBeNull();
});

test('an answer that comes after a change of account is dropped', async () => {
  const { open } = await openApplication({ isAuthenticated: true, userRole: 'child' });
  await open('AccountAccess');
  const answer = backend.holdNextAnswer({ path: '/auth/email/start/' });
  await typeInto('Email', 'ann@example.org');
  await press('Get code');
  act(() => storage.invalidateSession());
  answer();
  // Waits until the button is no longer busy. Checked earlier, the two absences below would prove
  // nothing.
  await waitFor(() => expect(screen.getByRole('button', { name: 'Get code', busy: false })).toBeTruthy());
  expect(screen.queryByText(/^Couldn't send the code/)).toBeNull();
  expect(screen.queryByText('Verification code')).toBeNull();
});
