/*
 * Times thirty connects through `vpnMachine` on the simulated VPN module and reports their median
 * in milliseconds. Backend calls are replaced with immediate answers, and storage is filled
 * beforehand with a token, a device, access and the locations. A status listener notes when the
 * tunnel is up, and each round disconnects again before the next one starts.
 */
import { apiService } from '../src/api/apiService';
import { subscriptionCache } from '../src/catalogue/subscriptionCache';
import { getDeviceId } from '../src/core/identity';
import type { Location } from '../src/core/records';
import { storage } from '../src/core/storage';
import { VPN_ACCESS_VALID_UNTIL_KEY, VPN_SUBSCRIPTION_ACCESS_KEY } from '../src/core/subscription';
import { simulated } from '../src/platform/testing';
import { subscribeVpnStatus } from '../src/platform/vpnModule';
import { vpnMachine } from '../src/vpn/vpnMachine';

const ROUNDS = 30;
const LOCATIONS = 300;

const locations: Location[] = Array.from({ length: LOCATIONS }, (_, index) => ({
  id: `location-${index}`,
  name: `Server ${index}`,
  country: 'Germany',
  countryCode: 'DE',
  city: '',
  isAvailable: true,
  isLte: false,
}));
const uriOf = (id: string) =>
  `vless://11111111-1111-4111-8111-111111111111@${id}.example:443?type=tcp&security=reality&pbk=key`;

/** What the application itself needs from the user's tap to the native connect: everything else answers at once. */
export async function run(): Promise<{ name: string; value: number; limit: number }[]> {
  Object.assign(apiService, {
    touchCurrentDeviceActivity: async () => ({ success: true, data: null }),
    getPulseToken: async () => ({ success: false }),
    getVlessConfig: async (_device: string, id: string) => ({ success: true, data: uriOf(id) }),
  });
  simulated.vpn.grant({ permission: true, dataConsent: true });
  await getDeviceId();
  await storage.setAuthToken('token');
  await storage.setCurrentDeviceId('7');
  await storage.setString(VPN_SUBSCRIPTION_ACCESS_KEY, 'true');
  // One hour ahead, so that access doesn't run out during the rounds.
  await storage.setString(VPN_ACCESS_VALID_UNTIL_KEY, String(Date.now() + 3_600_000));
  await storage.setString('@corvath:locations_cache', JSON.stringify(locations));
  // Every second location is known, the others are asked of the backend.
  const known = locations.filter((_, index) => index % 2 === 0);
  // Even indexes are stored, so of the thirty rounds fifteen find their address here and fifteen
  // don't.
  await storage.setVlessUriById(Object.fromEntries(known.map(({ id }) => [id, uriOf(id)])));
  await subscriptionCache.primeDiskCache();

  let tunnelUpAt = 0;
  const unsubscribe = subscribeVpnStatus(({ isConnected }) => {
    if (isConnected) tunnelUpAt = performance.now();
  });
  const times: number[] = [];
  for (const location of locations.slice(0, ROUNDS)) {
    // Cleared so that a round can't pick up the time of the one before.
    tunnelUpAt = 0;
    const tappedAt = performance.now();
    await vpnMachine.connect(location);
    // A connect that gave up early would look fast; comparing the address also catches a tunnel to
    // another location.
    if (simulated.vpn.connectedUri() !== uriOf(location.id)) throw new Error('No tunnel was started');
    times.push(tunnelUpAt - tappedAt);
    await vpnMachine.disconnect();
  }
  unsubscribe();
  // Without the comparator numbers would be sorted as text, 10 before 9.
  times.sort((a, b) => a - b);
  // Index 15 of thirty sorted times, the upper of the two middle ones. An odd `ROUNDS` would give
  // a fractional index and no value.
  return [{ name: 'tap to native connect, ms', value: times[ROUNDS / 2]!, limit: 20 }];
}
