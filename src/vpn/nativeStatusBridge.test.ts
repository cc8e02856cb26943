/*
 * Follows the bridge between the native tunnel's status and `vpnMachine` from its registration to
 * its removal. The machine is shared by all the tests here, so what it knows of the tunnel carries
 * over from one to the next unless it is reset.
 */
import { apiService } from '@/api/apiService';
import { allowVpn } from '@/core/testing';
import { simulated } from '@/platform/testing';
import { installPhoneTimers } from '@/platform/testTimers';
import { registerVpnNativeStatusBridge } from './nativeStatusBridge';
import { vpnMachine } from './vpnMachine';

const { vpn } = simulated;
const state = () => vpnMachine.getSnapshot().state;

// The first test of this file: after it, the machine knows whether a tunnel runs.
it('asks until the native side has answered', async () => {
  jest.useFakeTimers();
  // The failures use up the questions at the start, after about 2800 ms and at 5000 ms. The
  // interval's next one, at 10,000 ms, gets the answer.
  for (let times = 0; times < 3; times++) vpn.controls.failNext('getStatus');
  await allowVpn(3_600_000);
  const remove = registerVpnNativeStatusBridge();
  await jest.advanceTimersByTimeAsync(9000);
  expect(vpnMachine.getSnapshot().isTunnelKnown).toBe(false);
  await jest.advanceTimersByTimeAsync(1000);
  expect(vpnMachine.getSnapshot().isTunnelKnown).toBe(true);
  const asked = vpn.controls.calls.length;
  await jest.advanceTimersByTimeAsync(60_000);
  // Once the tunnel is known, the interval clears itself at its next turn and asks nothing more.
  expect(vpn.controls.calls).toHaveLength(asked);
  remove();
  // The next test expects a machine that doesn't know yet whether a tunnel runs.
  vpnMachine['_isTunnelKnown'] = false;
  jest.useRealTimers();
});

it('takes over a running tunnel at once and follows it until removed', async () => {
  jest.useFakeTimers();
  jest.spyOn(apiService, 'touchCurrentDeviceActivity').mockResolvedValue({ success: true, data: null });
  jest.spyOn(apiService, 'getPulseToken').mockResolvedValue({ success: false, error: 'none' });
  await allowVpn(3_600_000);
  vpn.startFromOutside('vless://running');

  const remove = registerVpnNativeStatusBridge();
  expect(vpnMachine.getSnapshot().isTunnelKnown).toBe(false);
  await jest.advanceTimersByTimeAsync(10);
  expect(vpnMachine.getSnapshot().isTunnelKnown).toBe(true);
  expect(state()).toBe('connected');

  vpn.drop('user');
  expect(state()).toBe('idle');
  remove();
  vpn.startFromOutside('vless://running');
  await jest.advanceTimersByTimeAsync(10_000);
  expect(state()).toBe('idle');
  jest.useRealTimers();
});

it('ends the wait for a silent native side also out of sight, with the next change of the network', async () => {
  installPhoneTimers(Date.now());
  await allowVpn(3_600_000);
  vpn.startFromOutside('vless://running');
  const remove = registerVpnNativeStatusBridge();
  await jest.advanceTimersByTimeAsync(10);
  expect(state()).toBe('connected');

  simulated.world.appState.set('background');
  // The native call outlasts the test, so only the end of the wait can bring the machine out of
  // `disconnecting`.
  vpn.controls.delayNext('disconnect', 3_600_000);
  void vpnMachine.disconnect();
  await jest.advanceTimersByTimeAsync(60_000);
  expect(state()).toBe('disconnecting');
  vpn.dieSilently();
  // The bridge ends overdue waits on a change of network too, as no timer does so in the
  // background.
  simulated.setNetwork('cellular');
  await jest.advanceTimersByTimeAsync(10);
  expect(state()).toBe('idle');
  remove();
  jest.useRealTimers();
});
