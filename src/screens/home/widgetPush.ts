import { getLocationTitle } from '@/servers/countries';
import type { Location } from '@/core/records';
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

/** Brings the home-screen widget in line with the home tab, ahead of its own slower following. */
export async function pushSnapshot(shown: ShownOnHome): Promise<void> {
  const { isConnected, isAutomatic, streakDays } = shown;
  const { connectedAt } = vpnMachine.getSnapshot().context;
  const location = isAutomatic ? null : shown.location;
  await syncWidgetSnapshot({
    isConnected,
    locationId: isAutomatic ? 'auto' : (location?.id ?? null),
    locationLabel: isAutomatic ? i18n.t('common.auto') : location && getLocationTitle(location),
    streakDays,
    sessionStartedAt: isConnected ? await resolveAuthoritativeSessionStartedAt(connectedAt) : null,
    widgetLocations: buildWidgetLocations(await offeredLocations(), location?.id ?? null),
  });
}
