/*
 * Follows message targets through `navigateToScreen` down to the action that reaches the
 * navigator. Only `dispatch` and `isReady` are replaced, so the table of targets, the cleaning of
 * parameters and the look at the guest's account run as they are.
 */
import { simulated } from '@/platform/testing';
import { rootNavigationRef } from './navigate';
import { navigateToScreen } from './navigateToScreen';

const dispatch = jest.spyOn(rootNavigationRef, 'dispatch');
const payload = () => (dispatch.mock.calls[0]?.[0] as { payload: object } | undefined)?.payload;

beforeEach(() => {
  jest.useFakeTimers();
  dispatch.mockReset();
  jest.spyOn(rootNavigationRef, 'isReady').mockReturnValue(true);
});
afterEach(() => jest.useRealTimers());

// The checkout case shows three rules at once: " year " is trimmed, it wins over `plan_id`, and
// the blank source disappears. Names must match exactly, so "home" opens nothing, and
// "constructor", which any object inherits, is no target either.
test.each<[string, Record<string, unknown>, object | undefined]>([
  ['ConnectionSuccess', {}, { name: 'Main', params: { screen: 'Home' } }],
  ['PaySuccess', { planId: 'year' }, { name: 'PayHistory' }],
  [
    'Checkout',
    { planId: ' year ', plan_id: 'month', source: '  ' },
    { name: 'Checkout', params: { planId: 'year' } },
  ],
  ['Plans', { context: 7 }, { name: 'Plans', params: undefined }],
  ['SupportChat', {}, { name: 'SupportChat', params: { ticketId: '' } }],
  ['SupportChat', { ticket_id: 12 }, { name: 'SupportChat', params: { ticketId: '12' } }],
  ['Login', {}, { name: 'AccountAccess', params: { intent: 'login' } }],
  ['home', {}, undefined],
  ['constructor', {}, undefined],
])('the target %s with %j', async (target, data, expected) => {
  navigateToScreen(target, data);
  // Who may leave an account behind is looked up first.
  await jest.advanceTimersByTimeAsync(0);
  // Only the listed properties are compared; the action may carry more.
  if (expected) expect(payload()).toMatchObject(expected);
  else expect(dispatch).not.toHaveBeenCalled();
});

test('a gift code from a message is kept until it is redeemed', async () => {
  navigateToScreen('Gift', { token: '   ' });
  await jest.advanceTimersByTimeAsync(0);
  // A blank token counts as none, so nothing is stored.
  expect(simulated.keyValue.entries.size).toBe(0);
  navigateToScreen('Gift', { token: ' G1 ' });
  await jest.advanceTimersByTimeAsync(0);
  expect(simulated.keyValue.entries.get('@corvath:pending_gift_code')).toBe('G1');
});
