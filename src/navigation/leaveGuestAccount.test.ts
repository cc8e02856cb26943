/*
 * Checks which visitors get a question before another account takes the place of theirs. A case
 * stores a token, a role and an offline session, and for one visitor an open purchase as well,
 * then calls `leaveGuestAccount` twice in parallel. Either one alert appears and `leave` waits for
 * a button, or `leave` runs once without an alert.
 */
import { purchaseJournal } from '@/commerce/paymentJournals';
import { saveOfflineSession } from '@/core/offlineSession';
import type { Subscription, User } from '@/core/records';
import { storage } from '@/core/storage';
import * as alerts from '@/platform/alerts';
import { leaveGuestAccount } from './leaveGuestAccount';
import * as navigate from './navigate';

jest.mock('@/platform/alerts', () => ({ showAlert: jest.fn() }));
const { showAlert } = jest.mocked(alerts);
const goTo = jest.spyOn(navigate, 'navigateRoot').mockImplementation(() => undefined);

const PAID = { id: '1', status: 'paid', isActive: true } as Subscription;
const FREE = { id: '1', status: 'free', isActive: true } as Subscription;

interface Visitor {
  role: string;
  user: User;
  subscription: Subscription;
  hasOpenPayment?: boolean;
}

test.each<[string, Visitor, boolean]>([
  ['a guest who has paid', { role: 'guest', user: { id: 1 }, subscription: PAID }, true],
  [
    'a guest who may just have paid',
    { role: 'guest', user: { id: 1 }, subscription: FREE, hasOpenPayment: true },
    true,
  ],
  ['a guest with free access', { role: 'guest', user: { id: 1 }, subscription: FREE }, false],
  ['an owner', { role: 'owner', user: { id: 1, email: 'ann@example.org' }, subscription: PAID }, false],
  ['a member of a paid subscription', { role: 'child', user: { id: 1 }, subscription: PAID }, false],
])('%s is asked before another account comes: %j', async (_who, visitor, isAsked) => {
  // The mock is shared by the cases, so calls left from an earlier one would spoil the count
  // below.
  showAlert.mockClear();
  await storage.setAuthToken('token');
  await storage.setUserRole(visitor.role);
  await saveOfflineSession(visitor);
  // The subscription of this visitor is a free one, so the open payment alone has to bring up the
  // question.
  if (visitor.hasOpenPayment) {
    const request = { tariffId: 'month', amountRub: 399 };
    await purchaseJournal('1').write({ ownerId: '1', key: 'pay:1', request });
  }
  const leave = jest.fn();
  // A quick finger presses twice.
  await Promise.all([leaveGuestAccount(leave), leaveGuestAccount(leave)]);
  // Two calls give one outcome, because the second replaces `latest` before the first has finished
  // looking.
  expect(leave).toHaveBeenCalledTimes(isAsked ? 0 : 1);
  expect(showAlert).toHaveBeenCalledTimes(isAsked ? 1 : 0);
  if (!isAsked) return;
  const buttons = showAlert.mock.calls[0]![2]!;
  expect(buttons.map(({ text }) => text)).toEqual(['Cancel', 'Continue', 'Save account']);
  // Choosing to save opens the account screen and must not leave the account.
  buttons[2]!.onPress!();
  expect(goTo).toHaveBeenCalledWith('AccountAccess', { intent: 'save' });
  expect(leave).not.toHaveBeenCalled();
});
