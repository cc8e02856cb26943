/*
 * Starts with a tunnel that only the native side knows of, takes it down as a change of account
 * does, and brings it back to the same place.
 */
import { simulated } from '@/platform/testing';
import { comeBackTo, lookAtTunnel } from './comeBack';
import { done, endConnection, pass, place, prepareConnection, uriOf } from './testConnection';
import { vpnMachine } from './vpnMachine';

const { vpn } = simulated;
const berlin = place('berlin', 'DE', { ping: 40 });

test('a sign-in right after the start knows which tunnel it takes down, and brings it back', async () => {
  await prepareConnection([berlin]);
  const kept = { uri: uriOf(berlin), startedAt: 1, permission: true, dataConsent: true };
  vpn.configure({ load: () => JSON.stringify(kept) });
  vpn.controls.delayNext('getStatus', 800);
  // The native status comes after 800 ms, so the look must wait for it: 1000 ms cover that.
  const looking = lookAtTunnel();
  await pass(1000);
  const { state, context } = await looking;
  expect([state, context.location?.id]).toEqual(['connected', 'berlin']);

  // Not counted as the user's switch-off, after which comeBackTo would return without connecting.
  await done(vpnMachine.disconnect({ isSwitchOff: false }));
  expect(vpn.connectedUri()).toBeNull();
  await done(comeBackTo(context.location));
  await pass(100);
  expect(vpn.connectedUri()).toBe(uriOf(berlin));
  await endConnection();
});
