/*
 * Lets two widget pushes overlap on a simulated tunnel and checks that the older, slower one
 * doesn't overwrite the newer.
 */
import { simulated } from '@/platform/testing';
import { done, endConnection, pass, place, prepareConnection } from '@/vpn/testConnection';
import { vpnMachine } from '@/vpn/vpnMachine';
import { pushSnapshot } from './widgetPush';

const berlin = place('berlin', 'DE');
const shown = { isAutomatic: false, location: berlin, streakDays: 1 };

beforeEach(() => prepareConnection([berlin]));
afterEach(() => endConnection());

test('a picture that took long does not bring a tunnel back to the widget', async () => {
  await done(vpnMachine.connect(berlin));
  simulated.vpn.controls.delayNext('getStatus', 900);
  // Not awaited yet: it has to be still under way while the tunnel goes down and the second push
  // runs.
  const slow = pushSnapshot({ ...shown, isConnected: true });
  await done(vpnMachine.disconnect());
  await done(pushSnapshot({ ...shown, isConnected: false }));
  // Gives the late push time to do its harm before the widget is read.
  await pass(1000);
  await slow;
  expect(simulated.background.widget()).toMatchObject({ isConnected: false, sessionStartedAt: null });
});
