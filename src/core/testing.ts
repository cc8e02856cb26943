import type { Location } from './records';
import { storage } from './storage';
import { VPN_ACCESS_VALID_UNTIL_KEY, VPN_SUBSCRIPTION_ACCESS_KEY } from './subscription';

/** A location for tests. */
export function place(id: string, countryCode: string, more: Partial<Location> = {}): Location {
  return { id, name: id, country: '', countryCode, city: '', isAvailable: true, isLte: false, ...more };
}

/** Signs the device of a test in to an account that may use the VPN for so long. */
export async function allowVpn(forMs = 86_400_000): Promise<void> {
  await storage.setAuthToken('token');
  await storage.setString(VPN_SUBSCRIPTION_ACCESS_KEY, 'true');
  await storage.setString(VPN_ACCESS_VALID_UNTIL_KEY, String(Date.now() + forMs));
}
