/*
 * Checks what the log-out dialog says to each kind of account and what its buttons call. `ask`
 * draws the dialog inside a hand-made auth context and returns the two callbacks as mocks; each
 * test then reads the text or presses a button. Storage and the support outbox are the real
 * modules, which the last test relies on.
 */
import { fireEvent, screen, waitFor } from '@testing-library/react-native';
import type { Subscription } from '@/core/records';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { renderThemed } from '@/ui/testing';
import { AccountLogoutDialog } from './LogoutConfirmation';
import type { AuthContextValue } from '@/session/types';
import { AuthContext } from '@/session/useAuth';

jest.useFakeTimers();

/**
 * The account used when a test names none: it has an email, so saving the account isn't offered.
 */
const OWNER: Partial<AuthContextValue> = { user: { id: 1, email: 'ann@example.org' }, userRole: 'owner' };

/**
 * The context holds just the fields given here; the cast hides that the others are absent.
 */
async function ask(logout: () => Promise<void>, account: Partial<AuthContextValue> = OWNER) {
  const [onClose, onSaveAccount] = [jest.fn(), jest.fn()];
  await renderThemed(
    <AuthContext.Provider value={{ logout, ...account } as AuthContextValue}>
      <AccountLogoutDialog onClose={onClose} onSaveAccount={onSaveAccount} />
    </AuthContext.Provider>,
  );
  return { onClose, onSaveAccount };
}
const press = (name: string) => fireEvent.press(screen.getByRole('button', { name }));

test('two quick presses sign out once; a failure keeps the question open', async () => {
  // The first call rejects and later ones resolve, so one mock serves both the failure and the
  // retry.
  const logout = jest.fn(async () => undefined as void).mockRejectedValueOnce(new Error('disk full'));
  const { onClose } = await ask(logout);
  screen.getByText('The VPN will disconnect. You can sign in to your account again.');
  expect(screen.queryByText('Save account')).toBeNull();
  const button = screen.getByRole('button', { name: 'Log out' });
  fireEvent.press(button);
  // Pressed before the first sign-out has settled, so this one has to be ignored.
  fireEvent.press(button);
  await screen.findByText('Try again later.');
  expect(logout).toHaveBeenCalledTimes(1);
  expect(onClose).not.toHaveBeenCalled();
  press('Log out');
  await waitFor(() => expect(onClose).toHaveBeenCalledTimes(1));
});

test('a guest can save the account instead, also one who has paid', async () => {
  const logout = jest.fn();
  // An active paid subscription must not take the offer to save away from a guest.
  const subscription = { isActive: true, status: 'paid' } as Subscription;
  const { onClose, onSaveAccount } = await ask(logout, { user: { id: 2 }, userRole: 'guest', subscription });
  screen.getByText(/^VPN will disconnect. Link an email or Telegram/);
  press('Save account');
  expect(onClose).toHaveBeenCalledTimes(1);
  expect(onSaveAccount).toHaveBeenCalledTimes(1);
  expect(logout).not.toHaveBeenCalled();
});

test('a member learns that only a new code leads back', async () => {
  await ask(jest.fn(), { user: { id: 3 }, userRole: 'child' });
  // The `$` also proves that no sentence about an unsent message follows.
  screen.getByText(/ you need a new invite code from the subscription owner\.$/);
  expect(screen.queryByText('Save account')).toBeNull();
});

test('whoever has written to support and not sent it learns that the text goes, too', async () => {
  storage.invalidateSession(); // as after a restart
  await storage.setString(APP_STORAGE_KEYS.supportDraft, 'It says "blocked" since');
  await ask(jest.fn());
  // Needs `find`, since the draft is read from storage after the first drawing.
  await screen.findByText(/ Your unsent message to support will be deleted\.$/);
});
