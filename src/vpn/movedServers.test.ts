import { apiService } from '@/api/apiService';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { simulated } from '@/platform/testing';
import { endConnection, pass, prepareConnection } from './testConnection';
import { vpnMachine } from './vpnMachine';

const { vpn } = simulated;
const lineOf = (host: string) =>
  `vless://11111111-1111-4111-8111-111111111111@${host}:443?type=tcp#${encodeURIComponent('Germany Berlin')}`;

function offer(host: string) {
  const data = { subscription_url: '', subscription_base64: btoa(lineOf(host)), configs: [] };
  return jest.spyOn(apiService, 'getVlessSubscription').mockResolvedValue({ success: true, data });
}

test('a tunnel comes back where the service has moved its servers, whose list is read anew only now and then', async () => {
  await prepareConnection([]);
  jest.spyOn(apiService, 'getLocations').mockResolvedValue({ success: true, data: [] });
  offer('old.example');
  const [berlin] = await Promise.all([subscriptionCache.refresh().then(([first]) => first!), pass(100)]);
  const connecting = vpnMachine.connect(berlin);
  await pass(10_000);
  await connecting;
  expect(vpn.connectedUri()).toBe(lineOf('old.example'));

  const reading = offer('new.example');
  reading.mockClear();
  vpn.setHostDead('old.example');
  vpn.drop('serverFailure');
  await pass(60_000);
  expect(vpn.connectedUri()).toBe(lineOf('new.example'));

  vpn.setHostDead('new.example');
  vpn.drop('serverFailure');
  await pass(200_000);
  expect(vpnMachine.getSnapshot().state).toBe('error');
  expect(reading).toHaveBeenCalledTimes(1);
  await endConnection();
});
