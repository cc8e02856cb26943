import { isDeviceSlotBlocked } from './deviceSlot';
import { readVpnAccess } from './gates';

/** The text for a connect that a gate refused; null when nothing speaks against the account: another try may do. */
export async function connectRefusal(): Promise<'deviceLimit.title' | 'vpnErrors.accessNotActive' | null> {
  if (isDeviceSlotBlocked()) return 'deviceLimit.title';
  const access = await readVpnAccess();
  return access === 'ended' || access === 'refused' ? 'vpnErrors.accessNotActive' : null;
}
