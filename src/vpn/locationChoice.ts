import { changeIdLists, readIdList, withRecentId } from '@/core/idLists';
import type { Location } from '@/core/records';
import { APP_STORAGE_KEYS, type storage } from '@/core/storage';
import { automaticLocation } from '@/core/storedChoices';
import { grantSecondTry, trust } from './destination';
import { isUnderWay } from './rules';
import type { VPNStateMachine } from './VPNStateMachine';

interface ChoiceServices {
  storage: Pick<typeof storage, 'setString' | 'remove' | 'setSelectedLocation'>;
  vpn: Pick<VPNStateMachine, 'getSnapshot' | 'switchLocation' | 'reset'>;
}

/** Puts the user's choice into effect: kept for the next connect, and at once for a tunnel that is up. */
export function createLocationChoice({ storage, vpn }: ChoiceServices) {
  let isMade = false;

  /** `leave` closes the screen. False when the choice could not be kept; the screen then stays. */
  async function choose(
    location: Location | null,
    { wasAutomatic, leave }: { wasAutomatic: boolean; leave: () => void },
  ): Promise<boolean> {
    // The choice closes the screen, and a second tap would close the one below too.
    if (isMade) return true;
    isMade = true;
    try {
      await keep(location);
    } catch {
      isMade = false;
      return false;
    }
    leave();
    // A machine that waits to reconnect is under way too, and would return to the old place.
    if (!isUnderWay(vpn.getSnapshot())) {
      // Clears an earlier failure, which offers to try the old place again.
      vpn.reset();
    } else if (location ? !isCurrent(location) : !wasAutomatic) {
      vpn.switchLocation(location).catch(() => undefined);
    }
    return true;
  }

  async function keep(location: Location | null): Promise<void> {
    // A location from an earlier link would otherwise replace this choice at the next connect.
    await storage.remove(APP_STORAGE_KEYS.deepLinkConnectLocationId);
    // Nor must the tunnel return to the location that it had before the network changed.
    await storage.remove(APP_STORAGE_KEYS.networkSwitchOriginLocationId);
    await automaticLocation.write(location === null);
    if (!location) return;
    trust(location);
    grantSecondTry();
    await storage.setSelectedLocation(location);
    const key = APP_STORAGE_KEYS.recentLocationIds;
    await changeIdLists(async () => {
      const recentIds = await readIdList(key).catch(() => []);
      await storage.setString(key, JSON.stringify(withRecentId(recentIds, location.id)));
    });
  }

  /** Before a connect or the next try, the machine still names the place of the one before. */
  function isCurrent({ id }: Location): boolean {
    const { isStarting, reconnectScheduledAt, context } = vpn.getSnapshot();
    return !isStarting && reconnectScheduledAt === null && context.location?.id === id;
  }

  return { choose };
}
