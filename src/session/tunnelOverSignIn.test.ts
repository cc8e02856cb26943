import { apiService } from '@/api/apiService';
import type { Device } from '@/core/records';
import { simulated } from '@/platform/testing';
import { comeBackTo, lookAtTunnel } from '@/vpn/comeBack';
import { endConnection, pass, place, prepareConnection, uriOf } from '@/vpn/testConnection';
import { vpnMachine } from '@/vpn/vpnMachine';
import { executeWidgetVpnAction } from '@/vpn/widgetActions';
import { subscription, testSession } from './testSession';

const { vpn } = simulated;
const berlin = place('berlin', 'DE', { ping: 40 });

test.each<[string, number | null]>([
  ['comes back under the new account', null],
  ['stays down when the user switches off as it begins', 0],
  ['stays down when the user switches off in the middle of it', 300],
])('the tunnel of who signs in anew %s', async (_what, offAfterMs) => {
  await prepareConnection([berlin]);
  const connecting = vpnMachine.connect(berlin);
  await pass(100);
  await connecting;
  const { session } = testSession({ vpn: vpnMachine, comeBackTo, lookAtTunnel });
  jest.spyOn(apiService, 'getVlessConfig').mockResolvedValue({ success: true, data: uriOf(berlin) });
  jest.spyOn(apiService, 'getVlessSubscription').mockResolvedValue({ success: false });
  const devices = [{ id: '7', isCurrent: true }] as Device[];
  jest.spyOn(apiService, 'getDevices').mockResolvedValue({ success: true, data: devices });
  vpn.controls.delayNext('disconnect', 500);

  const signingIn = session.signInWithBackendSession('new token', { id: '2', name: 'Bob' }, subscription());
  if (offAfterMs !== null) {
    await pass(offAfterMs);
    void executeWidgetVpnAction('disconnect');
  }
  await pass(2000);
  await signingIn;
  await pass(5000);
  expect(vpn.connectedUri()).toBe(offAfterMs === null ? uriOf(berlin) : null);
  await endConnection();
});
