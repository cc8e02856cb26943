/*
 * Drives the account tab the way a user would and checks what each kind of account sees and may
 * do. Most tests start the whole application at the Profile tab through openProfile, with a
 * session state set by hand, or through openAsOwner, which adds a sign-in against the test
 * backend. They then press, type or change the session store, and look at the screen, the routes
 * or the recorded requests. One test renders IdentityCard alone, to hold back the answer of a
 * request.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import type { ApiResult } from '@/api/result';
import { backendForTests, signInAsOwner } from '@/api/testBackend';
import { storage } from '@/core/storage';
import { navigateMainTab } from '@/navigation/navigate';
import { openApplication, press, typeInto } from '@/screens/signIn/testNavigator';
import { account } from '@/screens/testScreen';
import type { SessionState } from '@/session/types';
import { LOADING_USER, loadingSubscription } from '@/session/placeholders';
import { subscription } from '@/session/testSession';
import { AuthContext } from '@/session/useAuth';
import { ThemeProvider } from '@/ui/theme';
import { IdentityCard } from './IdentityCard';

// Jest hoists this call above the imports, so the navigator already gets the empty home screen
// when it loads.
jest.mock('@/screens/home/HomeScreen', () => ({ HomeScreen: () => null }));

/**
 * Shared by the tests here: one makes a request fail through it, another reads the requests it has
 * recorded.
 */
const backend = backendForTests();

/**
 * Waits for the heading, so a test can go on with getBy queries that don't wait.
 */
async function openProfile(state: Partial<SessionState>) {
  // The given state is spread last and can therefore override isAuthenticated too.
  const application = await openApplication({ isAuthenticated: true, ...state });
  await act(async () => navigateMainTab('Profile'));
  await screen.findByRole('heading', { name: 'Account' });
  return application;
}

/** The session as the account's owner has it after a sign-in. */
async function openAsOwner() {
  // The application opens before the sign-in, so the owner's data arrives in a tab that is already
  // on screen.
  const application = await openProfile({});
  await act(async () => {
    const { user, accessToken, subscription: raw, role } = await signInAsOwner();
    await application.session.signInWithBackendSession(accessToken, user, raw, { role });
  });
  // The role row shows this text once the new session has rendered.
  await screen.findByText('Owner');
  return application;
}

test('an owner takes another name; a failure keeps what was typed', async () => {
  const { session } = await openAsOwner();
  await press('Edit name');
  // Three characters as typed but one after trimming, so the minimum of 2 must be checked on the
  // trimmed name.
  await typeInto('Enter your name', ' A ');
  await press('Save');
  screen.getByText('Enter at least 2 characters');
  await typeInto('Enter your name', ' Ann Lee ');
  // Fails one request, so the second press on Save gets through without typing again.
  backend.failNext({ path: '/user/update_name/', status: 500 });
  await press('Save');
  await screen.findByText('Could not save name');
  // The field still holds the spaces as typed, while the name stored in the end is the trimmed
  // "Ann Lee".
  screen.getByDisplayValue(' Ann Lee ');
  await press('Save');
  await screen.findByText('Ann Lee');
  expect(session.store.get().user).toMatchObject({ name: 'Ann Lee', email: 'owner@corvath.example' });
});

test('the devices of another account are counted anew, also when a sign-in method brought it', async () => {
  const { session } = await openAsOwner();
  const counts = () =>
    backend.state.requests.filter(({ method, path }) => `${method} ${path}` === 'GET /devices/');
  // The first count must have happened before the account changes, or the second one couldn't be
  // told from it.
  await waitFor(() => expect(counts()).toHaveLength(1));
  // Only the user is replaced, with no new sign-in, so the changed id alone has to cause the
  // second count.
  await act(async () => session.set({ user: { id: '77', name: 'Ann' } }));
  await waitFor(() => expect(counts()).toHaveLength(2));
});

test('a name saved for one account never reaches the next', async () => {
  const { user, updateUser } = account({}, { updateUser: jest.fn() });
  // A placeholder until the promise below is made. Its executor runs at once, so answer is the
  // real resolve before Save is pressed.
  let answer = (_: ApiResult) => {};
  jest.spyOn(apiService, 'updateUserName').mockReturnValue(new Promise((resolve) => (answer = resolve)));
  render(
    <ThemeProvider>
      <AuthContext.Provider value={account({}, { updateUser })}>
        <IdentityCard user={user} isGuestView={false} canRename />
      </AuthContext.Provider>
    </ThemeProvider>,
  );
  await press('Edit name');
  await press('Save');
  // The session ends between the request and its answer. The answer is a success, and still
  // updateUser must not run.
  storage.invalidateSession();
  await act(async () => answer({ success: true, data: { name: 'Ann Lee' } }));
  expect(updateUser).not.toHaveBeenCalled();
  // Gives the tests that follow the real updateUserName again.
  jest.restoreAllMocks();
});

test('a member of another plan is told who manages it, and offered nothing that only the owner may do', async () => {
  const { session } = await openProfile({
    userRole: 'child',
    user: { id: '5', name: 'Ann', email: null },
    subscription: subscription({ autoRenew: true }),
    subscriptionOwner: { id: '5', is_self: false, display_name: 'Ann' },
  });
  screen.getByText('Member');
  screen.getByText('Subscription owner: Ann');
  // Buttons without a label drop out in the filter, so the check is about the labelled ones.
  const offered = screen.getAllByRole('button').map((one) => one.props.accessibilityLabel);
  expect(offered.filter(Boolean)).toEqual([]);
  expect(screen.queryByText('Payment method')).toBeNull();
  expect(screen.queryByText('Change sign-in method')).toBeNull();
  // The access ends within the same session, and a member must still get the note about the owner
  // and no mention of a plan.
  await act(async () => session.set({ subscription: subscription({ isActive: false, status: 'expired' }) }));
  screen.getByText('Managed by the subscription owner');
  expect(screen.queryByText(/plan/)).toBeNull();
});

test('while the account is being read nothing says that its access has ended', async () => {
  const { session } = await openProfile({
    user: LOADING_USER,
    subscription: loadingSubscription(true),
    initialSubscriptionSyncPending: true,
  });
  // The placeholder subscription could read as ended access, which must stay hidden while the
  // first sync is pending.
  expect(screen.queryByText(/ended|No active access/)).toBeNull();
  expect(screen.queryByText(LOADING_USER.name!)).toBeNull();
  screen.getByText('...'); // devices
  // Once the sync is over, a null subscription is a real answer and may be shown as one.
  await act(async () => session.set({ initialSubscriptionSyncPending: false, subscription: null }));
  screen.getByText('No active access');
});

test('a guest is asked to save the account, also when about to log out', async () => {
  const { routes } = await openProfile({
    userRole: 'guest',
    isGuestMode: true,
    user: { id: '5', name: 'Pixel' },
    subscription: subscription({ status: 'free', isActive: false }),
  });
  screen.getByText('You are using a guest profile');
  await press('Log out');
  // The guest card on the page has a button of the same name, so the last match is taken for the
  // one in the logout dialog.
  fireEvent.press(screen.getAllByRole('button', { name: 'Save account' }).at(-1)!);
  await waitFor(() => expect(routes()).toEqual(['Main', 'AccountAccess']));
});

test('a guest whose plan renews can become the owner who may switch that off, and reach the plans', async () => {
  const { routes } = await openProfile({
    userRole: 'guest',
    user: { id: '5', name: 'Pixel' },
    subscription: subscription({ autoRenew: true }),
  });
  // A pattern for the start of the name, as the row's value and note may follow its label.
  await press(/^Auto-renewal/);
  expect(routes()).toEqual(['Main', 'AccountAccess']);
  // The press before led away from the tab, so the test goes back to it before the next row.
  await act(async () => navigateMainTab('Profile'));
  await press(/^Plan/);
  expect(routes()?.at(-1)).toBe('Plans');
});
