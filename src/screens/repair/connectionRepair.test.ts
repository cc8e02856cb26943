/*
 * Runs whole repairs against a simulated platform, where the network, the pings and the answers of
 * the servers can be set, and asserts on the outcome and on the server the tunnel ends up with.
 * Each test gets a fresh controller and a prepared connection that offers two locations. A repair
 * is started through one helper that also moves the fake clock, as the repair waits on time
 * limits.
 */
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { denyVpn } from '@/core/testing';
import { simulated } from '@/platform/testing';
import { analyticsService } from '@/telemetry/analyticsService';
import { apiService } from '@/api/apiService';
import { done, endConnection, hostOf, place, prepareConnection, uriOf } from '@/vpn/testConnection';
import { setAccountReader } from '@/vpn/gates';
import { vpnMachine } from '@/vpn/vpnMachine';
import { createConnectionRepair, type ConnectionRepair } from './connectionRepair';

const SWEDEN = place('se-1', 'SE');
const GERMANY = place('de-1', 'DE');
/**
 * Is never among the offered locations, so it can stand for a stored choice that has since
 * disappeared.
 */
const GONE = place('nl-1', 'NL');

let repair: ConnectionRepair;
beforeEach(async () => {
  await prepareConnection([SWEDEN, GERMANY]);
  jest.spyOn(apiService, 'getLocations').mockResolvedValue({ success: true, data: [SWEDEN, GERMANY] });
  jest.spyOn(subscriptionCache, 'refresh').mockResolvedValue([SWEDEN, GERMANY]);
  jest.spyOn(analyticsService, 'trackNow').mockReturnValue(undefined);
  repair = createConnectionRepair();
});
afterEach(async () => {
  // The last test sets a reader that denies access; left in place, it would reach into whatever
  // runs next.
  setAccountReader(null);
  await endConnection();
});

/**
 * The promise can't be awaited right away, since the clock moves only when told to. The 20 seconds
 * cover the longest wait for the servers, 10 for the refresh and 8 for the pings, with some left
 * for the connecting.
 */
const run = async () => {
  const repairing = repair.repairConnection();
  await jest.advanceTimersByTimeAsync(20_000);
  await repairing;
  return repair.store.get().outcome;
};

test('a network that is back since the check is no reason to give up; one that is still gone is', async () => {
  simulated.setNetwork('none');
  await done(repair.check());
  expect(await run()).toEqual({ kind: 'offline' });
  // The repair must give up before it touches the tunnel, not after a vain attempt.
  expect(simulated.vpn.controls.calls.some(({ operation }) => operation === 'connect')).toBe(false);

  // No check is run in between: the stored result still says offline, and the repair has to look
  // again by itself.
  simulated.setNetwork('wifi');
  expect(await run()).toEqual({ kind: 'success' });
  expect(simulated.vpn.connectedUri()).not.toBeNull();
});

test('a network that has gone since the check is what the repair fails for', async () => {
  // Here the stored result has a working network, so the repair doesn't stop early. Only the
  // diagnosis after the attempt finds the network gone, and turns 'failed' into 'offline'.
  await done(repair.check());
  simulated.setNetwork('none');
  expect(await run()).toEqual({ kind: 'offline' });
});

// The columns are the stored location, whether automatic mode is on, the best location and the
// expected one. In the second row the best differs from the chosen one, which shows that it must
// not override the choice.
test.each([
  ['the best location in automatic mode', SWEDEN, 'true', GERMANY, GERMANY],
  ['the chosen location', SWEDEN, 'false', GERMANY, SWEDEN],
  ['the best one when the chosen one is no longer offered', GONE, 'false', GERMANY, GERMANY],
])('reconnects to %s', async (_, chosen, mode, best, target) => {
  await storage.setSelectedLocation(chosen);
  await storage.setString(APP_STORAGE_KEYS.smartLocationMode, mode);
  jest.spyOn(subscriptionCache, 'bestLocation').mockResolvedValue(best);
  expect(await run()).toEqual({ kind: 'success' });
  expect(simulated.vpn.connectedUri()).toBe(uriOf(target));
});

test('a first attempt that fails is no failed repair when the next one connects', async () => {
  await storage.setSelectedLocation(SWEDEN);
  // Refuses one attempt only. The repair waits until the machine's own tries are over before it
  // judges the result, so the later success counts.
  simulated.vpn.refuseNext('CONNECTION_FAILED');
  expect(await run()).toEqual({ kind: 'success' });
});

test('a service that does not answer neither holds up the repair nor moves the user elsewhere', async () => {
  await storage.setSelectedLocation(SWEDEN);
  // This promise never settles, so only the time limit on the refresh lets the repair go on.
  jest.spyOn(subscriptionCache, 'refresh').mockReturnValue(new Promise(() => undefined));
  // Makes the other location the tempting one: a repair that simply picked the fastest server
  // would end up there.
  simulated.vpn.setPing(hostOf(GERMANY), 1);
  expect(await run()).toEqual({ kind: 'success' });
  expect(simulated.vpn.connectedUri()).toBe(uriOf(SWEDEN));
});

test('a repair that fails says why: the connection, or what keeps the account from connecting', async () => {
  simulated.vpn.setHostDead(hostOf(SWEDEN));
  simulated.vpn.setHostDead(hostOf(GERMANY));
  // Any text of at least one character will do, as the wording belongs to the connection.
  expect(await run()).toEqual({ kind: 'failed', reason: expect.stringMatching(/./) });
  await done(vpnMachine.disconnect());

  await denyVpn();
  setAccountReader(denyVpn);
  // The reason is the connection's own error message if there is one, and otherwise the translated
  // refusal.
  expect(await run()).toEqual({
    kind: 'failed',
    reason: 'VPN access is not active. Check your subscription or choose a plan.',
  });
});
