import { subscriptionCache } from '@/catalogue/subscriptionCache';
import type { ServersAhead } from '@/catalogue/subscriptionSource';
import type { Location } from '@/core/records';
import { storage } from '@/core/storage';
import { pause } from '@/platform/appState/inTime';
import { delay } from '@/tools/withTimeout';
import { isDeviceSlotBlocked } from './deviceSlot';
import { settled } from './steps';
import type { VPNSnapshot } from './types';
import { vpnMachine } from './vpnMachine';

const LOOK_EVERY_MS = 500;
const MAX_LOOKS = 60;
const READ_AHEAD_LIMIT_MS = 6000;

/** The connection's snapshot. Right after a start the native side is asked first: only it knows of a tunnel then. */
export async function lookAtTunnel(): Promise<VPNSnapshot> {
  if (!vpnMachine.getSnapshot().isTunnelKnown) await settled(vpnMachine.syncWithNativeTunnelState());
  return vpnMachine.getSnapshot();
}

/**
 * A change of account takes the tunnel down, and without one the service may be out of reach: the new account's
 * servers are read through the old tunnel. Null without a tunnel, and when that takes too long. Never fails.
 */
export async function readServersThroughTunnel(accessToken: string): Promise<ServersAhead | null> {
  if ((await lookAtTunnel()).state !== 'connected') return null;
  return Promise.race([
    subscriptionCache.readAhead(accessToken),
    pause(READ_AHEAD_LIMIT_MS).then(() => null),
  ]);
}

/**
 * A change of account takes the tunnel down. This brings it back under the new account, to the same place where
 * it has that, unless the user has switched off meanwhile, or another request or change of account comes first.
 * Never fails.
 */
export async function comeBackTo(place: Location | null): Promise<void> {
  if (vpnMachine.isSwitchedOff()) return;
  const isSameSession = storage.sameSession();
  const intent = vpnMachine.getConnectionIntentVersion();
  const isOvertaken = () => !isSameSession() || vpnMachine.getConnectionIntentVersion() !== intent;
  try {
    // The session still looks for a device slot.
    for (let looks = 0; isDeviceSlotBlocked(); looks++) {
      if (looks === MAX_LOOKS || isOvertaken()) return;
      await delay(LOOK_EVERY_MS);
    }
    await subscriptionCache.getLocations();
    if (!isOvertaken()) await vpnMachine.connect(place);
  } catch {
    // The home tab says that the tunnel is down.
  }
}
