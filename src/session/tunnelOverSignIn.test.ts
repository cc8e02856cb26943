/*
 * Checks what becomes of a running tunnel when another account signs in over it. Both tests first
 * connect the simulated device, then sign in through a session that has the real `vpnMachine`,
 * while `apiService` is mocked. Work that waits for the clock is started first, then `pass` moves
 * the time, and then the promise is awaited; awaiting it earlier could block the test.
 */
import { apiService } from '@/api/apiService';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import type { Device } from '@/core/records';
import { simulated } from '@/platform/testing';
import { comeBackTo, lookAtTunnel, readServersThroughTunnel } from '@/vpn/comeBack';
import { endConnection, pass, place, prepareConnection, uriOf } from '@/vpn/testConnection';
import { vpnMachine } from '@/vpn/vpnMachine';
import { executeWidgetVpnAction } from '@/vpn/widgetActions';
import { subscription, testSession } from './testSession';

const { vpn } = simulated;
const berlin = place('berlin', 'DE', { ping: 40 });

test('the tunnel comes back also where the service can be reached through it only', async () => {
  await prepareConnection([berlin]);
  const connecting = vpnMachine.connect(berlin);
  await pass(100);
  await connecting;
  const catalogue = subscriptionCache;
  const { session, services } = testSession({
    vpn: vpnMachine,
    catalogue,
    comeBackTo,
    lookAtTunnel,
    readServersThroughTunnel,
  });
  // Differs from the first account's link in its digits and in the name after `#`, so the check at
  // the end can tell whose link the tunnel runs with.
  const ofBob = `${uriOf(berlin).replace('1111', '2222')}#Germany`;
  // Looks at the tunnel once, at the call. A request begun while it is down never settles, even if
  // the tunnel comes up later, so whoever waits for it needs a limit of their own or a new
  // request.
  const throughTunnel = async <T>(answer: T) =>
    vpn.connectedUri() ? answer : new Promise<never>(() => undefined);
  jest.spyOn(apiService, 'getVlessSubscription').mockImplementation((token) => {
    // The link depends on the token that is asked with, so the old account's token can't bring up
    // Bob's tunnel.
    const line = token === 'new token' ? ofBob : uriOf(berlin);
    const data = { subscription_url: '', subscription_base64: btoa(line), configs: [] };
    return throughTunnel({ success: true, data });
  });
  jest.spyOn(apiService, 'getLocations').mockImplementation(() => throughTunnel({ success: false }));
  jest.spyOn(apiService, 'getDevices').mockImplementation(() => throughTunnel({ success: false }));
  services.deviceSlots.checkDeviceSlot.mockImplementation(() => throughTunnel({ status: 'ok' }));

  const options = { role: 'owner' };
  const bob = { id: '2', name: 'Bob' };
  const signingIn = session.signInWithBackendSession('new token', bob, subscription(), options);
  await pass(2000);
  await signingIn;
  // `signingIn` has settled while the slot check still runs: entering the session doesn't wait for
  // that check.
  expect(session.getValue().deviceSlotChecking).toBe(true);
  await pass(10_000);
  expect(vpn.connectedUri()).toBe(ofBob);
  expect(session.getValue().deviceSlotChecking).toBe(false);
  // The next test's servers are others.
  await subscriptionCache.clearCache();
  await endConnection();
});

// The number is the delay in milliseconds before the user switches off, or null when they don't.
// The last text says what an earlier sign-in did, and is empty when there was none.
test.each<[string, number | null, string?]>([
  ['comes back under the new account', null],
  ['comes back also after a sign-in that hangs and is begun again', null, 'hangs'],
  ['comes back also when the next sign-in follows at once', null, 'has ended'],
  ['stays down when the user switches off as it begins', 0],
  ['stays down when the user switches off in the middle of it', 300],
])('the tunnel of who signs in anew %s', async (_what, offAfterMs, earlierOne = '') => {
  await prepareConnection([berlin]);
  const connecting = vpnMachine.connect(berlin);
  await pass(100);
  await connecting;
  const { session } = testSession({ vpn: vpnMachine, comeBackTo, lookAtTunnel });
  jest.spyOn(apiService, 'getVlessConfig').mockResolvedValue({ success: true, data: uriOf(berlin) });
  jest.spyOn(apiService, 'getVlessSubscription').mockResolvedValue({ success: false });
  const devices = [{ id: '7', isCurrent: true }] as Device[];
  jest.spyOn(apiService, 'getDevices').mockResolvedValue({ success: true, data: devices });
  // Stretches the next stop of the tunnel to 500 ms, so that switching off after 300 ms falls in
  // the middle of the change.
  vpn.controls.delayNext('disconnect', 500);
  const signIn = () =>
    session.signInWithBackendSession('new token', { id: '2', name: 'Bob' }, subscription());

  if (earlierOne === 'hangs') {
    // Holds up one keychain write for 1500 ms. The second sign-in begins after 1000 ms, while the
    // first still hangs, and the first one's rejection is swallowed because it doesn't decide the
    // test.
    simulated.keychain.controls.delayNext('setGenericPassword', 1500);
    signIn().catch(() => undefined);
    await pass(1000);
  }
  // Chained with `then`, the second sign-in starts as soon as the first resolves, which leaves no
  // pause for the tunnel to come back in between.
  const signingIn = earlierOne === 'has ended' ? signIn().then(signIn) : signIn();
  // Compared with null because 0 is a real delay: the user switches off right as the sign-in
  // begins.
  if (offAfterMs !== null) {
    await pass(offAfterMs);
    void executeWidgetVpnAction('disconnect');
  }
  await pass(2000);
  await signingIn;
  await pass(5000);
  // Checked well after the sign-in has ended, so a tunnel that came back late against the user's
  // wish would be caught too.
  expect(vpn.connectedUri()).toBe(offAfterMs === null ? uriOf(berlin) : null);
  await endConnection();
});
