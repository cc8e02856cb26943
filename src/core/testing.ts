import type { Location } from './records';
import { storage } from './storage';
import { persistVpnSubscriptionAccess } from './subscription';

/** A location for tests. */
export function place(id: string, countryCode: string, more: Partial<Location> = {}): Location {
  return { id, name: id, country: '', countryCode, city: '', isAvailable: true, isLte: false, ...more };
}

/** Signs the device of a test in to an account that may use the VPN for so long. */
export async function allowVpn(forMs = 86_400_000): Promise<void> {
  await storage.setAuthToken('token');
  await persistVpnSubscriptionAccess({ id: '1', isActive: true, expiresAt: Date.now() + forMs });
}

/** The service says that the account of a test has no access. */
export function denyVpn(): Promise<void> {
  return persistVpnSubscriptionAccess({ id: '1', status: 'expired', isActive: false });
}

/** Nothing may connect, as while the account of a test changes. */
export function shutVpn(): Promise<void> {
  return persistVpnSubscriptionAccess(null);
}
