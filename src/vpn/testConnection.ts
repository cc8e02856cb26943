import { apiService } from '@/api/apiService';
import { getDeviceId } from '@/core/identity';
import type { Location } from '@/core/records';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { allowVpn, place } from '@/core/testing';
import { simulated } from '@/platform/testing';
import { installPhoneTimers } from '@/platform/testTimers';
import { subscribeVpnStatus } from '@/platform/vpnModule';
import { grantSecondTry } from './destination';
import { vpnMachine } from './vpnMachine';

export const NOW = new Date('2026-03-01T12:00:00Z').getTime();

export const pass = (ms = 0) => jest.advanceTimersByTimeAsync(ms);

export { place };

export const hostOf = ({ id }: Location) => `${id}.example`;
export const uriOf = (location: Location) =>
  `vless://11111111-1111-4111-8111-111111111111@${hostOf(location)}:443?type=tcp`;

/** A signed-in owner on a device that may connect to these locations; the machine follows the native tunnel. */
export async function prepareConnection(locations: Location[]): Promise<void> {
  installPhoneTimers(NOW);
  grantSecondTry();
  simulated.vpn.grant({ permission: true, dataConsent: true });
  await allowVpn();
  // The installation's id is made before the backend's is stored, which would otherwise pass for it.
  await getDeviceId();
  await storage.setCurrentDeviceId('7');
  await storage.setString(APP_STORAGE_KEYS.locationsCache, JSON.stringify(locations));
  await storage.setString(APP_STORAGE_KEYS.locationsCacheTime, String(NOW));
  await storage.setSubscriptionParsedMeta({ parsedAt: NOW, profileUpdateIntervalH: 24 });
  await storage.setSubscriptionRoutingOverlay('{}');
  await storage.setVlessUriById(Object.fromEntries(locations.map((each) => [each.id, uriOf(each)])));
  jest.spyOn(apiService, 'touchCurrentDeviceActivity').mockResolvedValue({ success: true, data: null });
  jest.spyOn(apiService, 'getPulseToken').mockResolvedValue({ success: false });
  jest.spyOn(apiService, 'ingestUserEvent').mockResolvedValue({ success: true, data: null });
  unfollow = subscribeVpnStatus(({ isConnected, ...details }) =>
    vpnMachine.notifyNativeVpnStatus(Boolean(isConnected), details),
  );
}

/** Waits for a request of the machine, whose steps take timers of their own. */
export async function done<T>(request: Promise<T>): Promise<T> {
  await pass(10);
  return request;
}

export async function endConnection(): Promise<void> {
  await done(vpnMachine.disconnect());
  // What follows a connection comes to its end, and the next test's tunnel isn't taken for the echo of this one.
  await pass(30_000);
  unfollow();
  jest.restoreAllMocks();
  jest.useRealTimers();
}

let unfollow = () => {};
