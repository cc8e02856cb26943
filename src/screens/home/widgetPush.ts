import { getLocationTitle } from '@/servers/countries';
import type { Location } from '@/core/records';
import { storage } from '@/core/storage';
import { i18n } from '@/i18n/i18n';
import { resolveAuthoritativeSessionStartedAt } from '@/vpn/sessionClock';
import { vpnMachine } from '@/vpn/vpnMachine';
import { buildWidgetLocations, offeredLocations, syncWidgetSnapshot } from '@/vpn/widget';

interface ShownOnHome {
  isConnected: boolean;
  isAutomatic: boolean;
  location: Location | null;
  streakDays: number;
}

let newest = 0;

/** Brings the home-screen widget in line with the home tab, ahead of its own slower following. */
export async function pushSnapshot(shown: ShownOnHome): Promise<void> {
  newest += 1;
  const mine = newest;
  const isSameSession = storage.sameSession();
  const { isConnected, isAutomatic, streakDays } = shown;
  const { connectedAt } = vpnMachine.getSnapshot().context;
  const location = isAutomatic ? null : shown.location;
  const sessionStartedAt = isConnected ? await resolveAuthoritativeSessionStartedAt(connectedAt) : null;
  const locations = await offeredLocations();
  // Reading all that can take long: the widget must not show again what has ended meanwhile.
  const isStillConnected = vpnMachine.getSnapshot().state === 'connected';
  if (mine !== newest || isConnected !== isStillConnected || !isSameSession()) return;
  await syncWidgetSnapshot({
    isConnected,
    locationId: isAutomatic ? 'auto' : (location?.id ?? null),
    locationLabel: isAutomatic ? i18n.t('common.auto') : location && getLocationTitle(location),
    streakDays,
    sessionStartedAt,
    widgetLocations: buildWidgetLocations(locations, location?.id ?? null),
  });
}
