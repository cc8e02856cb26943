import { apiService } from '@/api/apiService';
import { allowVpn } from '@/core/testing';
import { simulated } from '@/platform/testing';
import { registerVpnNativeStatusBridge } from './nativeStatusBridge';
import { vpnMachine } from './vpnMachine';

const { vpn } = simulated;
const state = () => vpnMachine.getSnapshot().state;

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
