/*
 * Runs the deletion screen inside the whole application against a test backend, from the question
 * to the receipt. Each test opens the screen through openDeletion as a newly signed-in guest,
 * presses the request button, and then answers the captured alert with confirm. What counts is
 * both the text on the screen and the list of requests that the backend received, since a deletion
 * must be sent once or not at all.
 */
import { onlineManager } from '@tanstack/react-query';
import { act, screen, waitFor } from '@testing-library/react-native';
import { backendForTests, signInAsGuest } from '@/api/testBackend';
import * as alerts from '@/platform/alerts';
import { links } from '@/platform/links';
import { storage } from '@/core/storage';
import { queryClient } from '@/queries/queryClient';
import { openApplication, press } from '@/screens/signIn/testNavigator';
import type { SessionState } from '@/session/types';
import { subscription } from '@/session/testSession';

jest.mock('@/screens/home/HomeScreen', () => ({ HomeScreen: () => null }));

const backend = backendForTests();

/**
 * The given state is laid over the guest's session before the screen opens, so a test can turn the
 * guest into a member of another plan.
 */
async function openDeletion(state: Partial<SessionState> = {}) {
  const application = await openApplication({ isAuthenticated: true });
  const guest = await signInAsGuest();
  if (!guest.success) throw new Error(guest.error);
  await act(async () =>
    application.session.set({ user: { id: guest.data.guest_id, name: 'Pixel' }, ...state }),
  );
  // The alert is only recorded, never shown; nothing is answered until a test calls confirm.
  const asked = jest.spyOn(alerts, 'showAlert').mockImplementation(() => undefined);
  await application.open('AccountDeletion');
  const confirm = () =>
    act(async () => {
      // Takes the last button of the latest alert, so confirm works only after the request button
      // was pressed. The handler is read once and called twice in the same act, before the screen
      // can render in between.
      const { onPress } = asked.mock.lastCall![2]!.at(-1)!;
      // A second touch changes nothing.
      onPress!();
      onPress!();
    });
  return { ...application, confirm };
}
/**
 * Counts only the POST requests, as the screen also reads the deletion state from a path with the
 * same word.
 */
const sent = () =>
  backend.state.requests.filter(({ path, method }) => path.includes('deletion') && method === 'POST');

test('a guest asks for the deletion once, and follows it with the receipt', async () => {
  // The failure is set up before the screen opens and for more calls than one, so that repeated
  // attempts don't hide it. Clearing the faults below ends it early.
  backend.failNext({ path: '/account/deletion/', status: 503, times: 9 });
  const { confirm } = await openDeletion();
  await screen.findByText(/^Could not reach/);
  backend.state.control.faults = [];
  await press('Retry');
  await screen.findByText('We process requests within 30 days.');
  await press('Request account deletion');
  // Pressing the button only asks the question; nothing may be sent before the answer.
  expect(sent()).toEqual([]);
  await confirm();
  await screen.findByText(/^Request accepted. Expected completion by \d{4}-\d\d-\d\d\.$/);
  expect(sent()).toHaveLength(1);

  // The opening fails on purpose: one press then shows both the address that was asked for and the
  // message for a link that doesn't open.
  const openURL = jest.spyOn(links, 'openURL').mockRejectedValueOnce(new Error('no browser'));
  await press('Check status on the website');
  const [account] = [...backend.state.accounts.values()].filter(({ deletion }) => deletion);
  // The receipt is expected behind "#", in the part of a URL that a browser doesn't send to the
  // server.
  expect(openURL).toHaveBeenCalledWith(
    expect.stringContaining(`/account/delete/status#receipt=${account!.deletion!.receipt}`),
  );
  await screen.findByText(/^Could not reach/);
});

test('without a network it says so, and goes on by itself when there is one', async () => {
  // The online state is shared by the tests of this module, so switching it on below also restores
  // it for the next ones.
  onlineManager.setOnline(false);
  await openDeletion();
  await screen.findByText(/^Could not reach/);
  screen.getByRole('button', { name: 'Retry' });
  await act(async () => onlineManager.setOnline(true));
  await screen.findByText('We process requests within 30 days.');
});

test('a request whose answer was lost is no failure once it is shown', async () => {
  const { confirm } = await openDeletion();
  await screen.findByText('We process requests within 30 days.');
  // The request has to take effect with only its answer lost, or the refetch below would find
  // nothing accepted.
  backend.failNext({ path: '/account/deletion/', method: 'POST', loseAnswer: true, times: 2 });
  await press('Request account deletion');
  await confirm();
  await screen.findByText(/^Could not reach/);
  // As when the screen is shown again.
  await act(() => queryClient.refetchQueries({ queryKey: ['account-deletion'] }));
  await screen.findByText(/^Request accepted/);
  // The error of the sending must give way once the state that was read shows the request.
  expect(screen.queryByText(/^Could not reach/)).toBeNull();
});

test('a request without a date is shown all the same', async () => {
  const { confirm } = await openDeletion();
  await waitFor(() => screen.getByText('Request account deletion'));
  // A Map keeps the order of insertion, so the last account is the guest of this test.
  const account = [...backend.state.accounts.values()].at(-1)!;
  // The cast lets the test leave out the date that the type demands.
  account.deletion = { status: 'scheduled', receipt: 'a&b' } as never;
  await press('Request account deletion');
  await confirm();
  await screen.findByText('Request accepted.');
  account.deletion = null;
});

test('a question from before a change of account does not delete the new account', async () => {
  const { confirm } = await openDeletion();
  await screen.findByText('We process requests within 30 days.');
  await press('Request account deletion');
  // The session ends while the question is still open, so the answer below comes from a handler
  // that belongs to the earlier account.
  await act(async () => storage.invalidateSession());
  await confirm();
  await screen.findByText('We process requests within 30 days.');
  // The screen offers the deletion as before, and the late answer has sent nothing.
  expect(sent()).toEqual([]);
});

test('a member of another plan is told that its owner decides', async () => {
  await openDeletion({ userRole: 'child', subscription: subscription() });
  screen.getByText('Managed by the subscription owner');
  expect(screen.queryByRole('button', { name: 'Request account deletion' })).toBeNull();
  // For such a member not even the deletion state is read.
  expect(backend.state.requests.filter(({ path }) => path.includes('deletion'))).toEqual([]);
});
