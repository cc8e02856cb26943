/*
 * Tests joining an account with an invite code, from typing it to the new session, and what a
 * refusal leaves on the screen. Requests go to the simulated backend, and analytics calls are
 * caught by a spy that is cleared before each test, so that each sees only its own events.
 */
import { act, screen, waitFor } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import { backendForTests, signInAsOwner } from '@/api/testBackend';
import { rootNavigationRef } from '@/navigation/navigate';
import { analyticsService } from '@/telemetry/analyticsService';
import { snapshotOf } from '@/telemetry/testSnapshot';
import { vpnMachine } from '@/vpn/vpnMachine';
import { openApplication, press, typeInto } from './testNavigator';

jest.mock('@/screens/home/HomeScreen', () => require('@/screens/testStandIn').standIn('HomeScreen'));

const backend = backendForTests();
const trackNow = jest.spyOn(analyticsService, 'trackNow').mockImplementation(() => undefined);
beforeEach(() => trackNow.mockClear());

const input = () => screen.getByLabelText('Verification code');
const type = (text: string) => typeInto('Verification code', text);
const link = () => press('Link device');

test('a device joins the account whose owner made the code', async () => {
  await signInAsOwner('family@example.org');
  const invite = await apiService.createDeviceInvite();
  const { session, services, open, routes } = await openApplication();
  const stop = jest.spyOn(vpnMachine, 'disconnect');
  // The tunnel reads as connected until disconnect has been called and as idle afterwards, so that
  // code waiting for it to go down can proceed.
  services.vpn.getSnapshot.mockImplementation(() =>
    snapshotOf(stop.mock.calls.length ? 'idle' : 'connected'),
  );
  await open('InviteCode');
  // Typed as people copy it: code 123456 becomes "123-456 99". The separators must be dropped and
  // the digits after the sixth cut off.
  await type(`${invite.data!.code.slice(0, 3)}-${invite.data!.code.slice(3)} 99`);
  await link();
  await screen.findByText('HomeScreen');
  expect(routes()).toEqual(['Main']);
  expect(session.getValue()).toMatchObject({ userRole: 'child', user: { email: 'family@example.org' } });
  // A tunnel that was up comes back under the new account.
  expect(services.comeBackTo).toHaveBeenCalledTimes(1);
  const event = ['invite_code_claimed', { source: 'mobile_invite_code' }, { status: 'success' }];
  expect(trackNow.mock.calls).toContainEqual(event);
});

// The reported errorCode is the same in each row; the message is what differs. The name
// "constructor" is one that plain objects inherit, so a careless lookup of messages would find
// something there instead of falling back to the general text.
test.each([
  [{ code: 'invite_code_unavailable' }, /^The code has expired, was already used/, 'INVITE_CODE_REJECTED'],
  [{ code: 'invite_rate_limited' }, 'Too many attempts. Try again later.', 'INVITE_CODE_REJECTED'],
  [{ code: 'invite_owner_inactive' }, "The owner's subscription has ended.", 'INVITE_CODE_REJECTED'],
  [{ code: 'device_limit_exceeded' }, 'Device limit reached', 'INVITE_CODE_REJECTED'],
  [{ code: 'constructor', error: 'owner_locked' }, 'Could not accept code', 'INVITE_CODE_REJECTED'],
  [{ status: 502, body: 'Bad gateway', times: 2 }, 'Could not accept code', 'INVITE_CODE_REJECTED'],
  [{ loseAnswer: true, times: 2 }, "Couldn't reach the service.", 'INVITE_CODE_REJECTED'],
])('a refusal %j is told, and the code stays', async (refusal, message, errorCode) => {
  const { open } = await openApplication();
  await open('InviteCode');
  await type('123456');
  // The row is spread last, so its own status, such as 502, replaces 409.
  backend.failNext({ path: '/device-invites/claim/', status: 409, ...refusal });
  await link();
  await screen.findByText(message);
  expect(input().props.value).toBe('123456');
  expect(trackNow).toHaveBeenCalledWith(
    'invite_code_claim_failed',
    { source: 'mobile_invite_code' },
    { status: 'failed', errorCode },
  );
  // Any edit takes the old message away, and five digits are too few to send.
  await type('12345');
  expect(screen.queryByText(message)).toBeNull();
  expect(screen.getByRole('button', { name: 'Link device', disabled: true })).toBeTruthy();
});

test('whoever comes back to the screen finds it empty', async () => {
  const { open } = await openApplication();
  await open('InviteCode');
  await type('123456');
  await open('Register');
  // InviteCode stays in the stack below Register, so it is the return that must empty the field.
  await act(async () => rootNavigationRef.goBack());
  await waitFor(() => expect(input().props.value).toBe(''));
});
