import type { Location } from '@/core/records';
import { isDeviceSlotBlocked } from './deviceSlot';
import { readVpnAccess } from './gates';
import { vpnMachine } from './vpnMachine';

type Refusal = 'deviceLimit.title' | 'vpnErrors.accessNotActive';

/**
 * Connects, and says why a gate refused that. Null where the connect took its way, or a newer request its place: the
 * connection itself tells what becomes of those.
 */
export async function connectOrExplain(
  location: Location | null,
): Promise<Refusal | 'common.tryLater' | null> {
  const connecting = vpnMachine.connect(location);
  const intent = vpnMachine.getConnectionIntentVersion();
  if ((await connecting) || vpnMachine.getConnectionIntentVersion() !== intent) return null;
  return (await connectRefusal()) ?? 'common.tryLater';
}

/** Why a connect was refused a moment ago; null when nothing speaks against the account: another try may do. */
export async function connectRefusal(): Promise<Refusal | null> {
  if (isDeviceSlotBlocked()) return 'deviceLimit.title';
  const access = await readVpnAccess();
  return access === 'unsure' || access === 'refused' ? 'vpnErrors.accessNotActive' : null;
}
