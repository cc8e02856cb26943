/*
 * Runs the whole way from a dropped tunnel to a connect at the service's new servers, with the
 * subscription answers and the phone simulated. `connectToOldServer` fills the catalogue from one
 * offered line and brings the tunnel up on it; each test then offers another host, kills the old
 * one and drops the tunnel. What counts afterwards is the address that the native side is
 * connected to.
 */
import { apiService } from '@/api/apiService';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { deviceTimeout } from '@/platform/simulated/deviceTimeout';
import { simulated } from '@/platform/testing';
import { endConnection, pass, prepareConnection } from './testConnection';
import { vpnMachine } from './vpnMachine';

const { vpn, world } = simulated;
const lineOf = (host: string) =>
  `vless://11111111-1111-4111-8111-111111111111@${host}:443?type=tcp#${encodeURIComponent('Germany Berlin')}`;

function offer(host: string) {
  const data = { subscription_url: '', subscription_base64: btoa(lineOf(host)), configs: [] };
  return jest.spyOn(apiService, 'getVlessSubscription').mockResolvedValue({ success: true, data });
}

async function connectToOldServer(): Promise<void> {
  await prepareConnection([]);
  jest.spyOn(apiService, 'getLocations').mockResolvedValue({ success: true, data: [] });
  offer('old.example');
  const [berlin] = await Promise.all([subscriptionCache.refresh().then(([first]) => first!), pass(100)]);
  const connecting = vpnMachine.connect(berlin);
  await pass(10_000);
  await connecting;
  expect(vpn.connectedUri()).toBe(lineOf('old.example'));
}

test('a tunnel comes back where the service has moved its servers, whose list is read until it comes, and then only now and then', async () => {
  await connectToOldServer();

  // Only the first reading fails; later ones bring the new host. `mockClear` forgets the calls
  // made so far but keeps both answers.
  const reading = offer('new.example').mockResolvedValueOnce({ success: false });
  reading.mockClear();
  vpn.setHostDead('old.example');
  vpn.drop('serverFailure');
  await pass(60_000);
  expect(vpn.connectedUri()).toBe(lineOf('new.example'));

  vpn.setHostDead('new.example');
  vpn.drop('serverFailure');
  await pass(200_000);
  expect(vpnMachine.getSnapshot().state).toBe('error');
  // One reading failed and one brought the list. Only 260 seconds pass in all after the first
  // drop, less than the 300 that `readCatalogueAnew` keeps between readings, so the second failure
  // starts none.
  expect(reading).toHaveBeenCalledTimes(2);
  await endConnection();
});

test('out of sight no try waits for the list, and one that rests starts with it', async () => {
  await connectToOldServer();
  // Taken before the next line replaces it, since a second spy on the same method is the same
  // mock.
  const answer = offer('new.example').getMockImplementation()!;
  jest.spyOn(apiService, 'getVlessSubscription').mockImplementation(async () => {
    await new Promise<void>((resolve) => deviceTimeout(resolve, 3000));
    return answer();
  });
  void subscriptionCache.refresh();
  world.appState.set('background');
  vpn.refuseNext('CONNECTION_TIMEOUT');
  vpn.drop('serverFailure');
  await pass(1000);
  expect(vpn.connectedUri()).toBe(lineOf('old.example'));

  vpn.setHostDead('old.example');
  vpn.drop('serverFailure');
  // The list is due 3000 ms after the refresh began: at 2500 the tunnel is still down, at 3500 it
  // is up on the new host.
  await pass(1500);
  expect(vpn.connectedUri()).toBeNull();
  await pass(1000);
  expect(vpn.connectedUri()).toBe(lineOf('new.example'));
  await endConnection();
});
