import { isDeviceSlotBlocked } from './deviceSlot';
import { isVpnSessionAllowed } from './gates';

/** The text for a connect that a gate refused; null when the account is in order, so that the user may just try again. */
export async function connectRefusal(): Promise<'deviceLimit.title' | 'vpnErrors.accessNotActive' | null> {
  if (isDeviceSlotBlocked()) return 'deviceLimit.title';
  return (await isVpnSessionAllowed()) ? null : 'vpnErrors.accessNotActive';
}
