/*
 * Checks that a gift code kept for one account stays hidden while another is signed in and shows
 * again on return, whereas a code without an owner is readable after a switch.
 */
import { saveOfflineSession } from './offlineSession';
import { keepGiftCode, readPendingGiftCode } from './pendingGift';

test('a code from a message waits for its account alone, one from a link for anybody', async () => {
  const signIn = (id: number) => saveOfflineSession({ user: { id } });
  await signIn(1);
  await keepGiftCode('G1', { isForAccount: true });
  await signIn(2);
  expect(await readPendingGiftCode()).toBeNull();
  await signIn(1);
  expect(await readPendingGiftCode()).toBe('G1');
  await keepGiftCode('G2', { isForAccount: false });
  await signIn(2);
  expect(await readPendingGiftCode()).toBe('G2');
});
