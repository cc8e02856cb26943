import type { Location } from '@/core/records';
import type { ConnectRefusal } from './types';
import { vpnMachine } from './vpnMachine';

/**
 * Connects, and says why a gate refused that. Null where the connect took its way, or a newer request its place: the
 * connection itself tells what becomes of those.
 */
export async function connectOrExplain(location: Location | null): Promise<ConnectRefusal | null> {
  const connecting = vpnMachine.connect(location);
  const intent = vpnMachine.getConnectionIntentVersion();
  const isRefused = !(await connecting) && vpnMachine.getConnectionIntentVersion() === intent;
  return isRefused ? vpnMachine.getRefusal() : null;
}
