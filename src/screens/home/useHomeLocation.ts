import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useEffect, useEffectEvent } from 'react';
import { apiService } from '@/api/apiService';
import { getLocationTitle } from '@/servers/countries';
import { areOthersLocked, defaultPlaceOf } from '@/catalogue/defaultPlace';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { appEvents } from '@/core/events';
import type { Location } from '@/core/records';
import { storage } from '@/core/storage';
import { useStore } from '@/tools/store';
import { useTranslation } from '@/i18n/useTranslation';
import { useAuth } from '@/session/useAuth';
import { useForAccount } from '@/session/useForAccount';
import { useUpsellState } from '@/session/upsell';
import { hasFollowedNetworkTo } from '@/vpn/networkMoves';
import type { VpnViewState } from '@/vpn/useVpn';
import { createLocationSelection, presentedLocation, shownLocation } from './locationSelection';

/** The location that the home tab presents, in step with what other screens, links and the tunnel choose. */
export function useHomeLocation(
  { isConnected, location }: VpnViewState,
  showToast: (message: string) => void,
) {
  const { t, language } = useTranslation();
  const defaultPlace = defaultPlaceOf(useAuth().subscription);
  const othersLocked = areOthersLocked(useUpsellState().access);
  const selection = useForAccount(newSelection);

  const reportUnavailable = useEffectEvent(() => showToast(t('home.serversUnavailable')));
  useEffect(
    () => selection.start({ defaultPlace, areOthersLocked: othersLocked }, () => reportUnavailable()),
    [selection, defaultPlace, othersLocked, language],
  );

  useFocusEffect(
    useCallback(() => {
      let drop = selection.takeUp();
      const unsubscribe = appEvents.on('ZavoruzAzuDeepLink', ({ action, locationId }) => {
        if (action !== 'connect') return;
        drop();
        drop = selection.takeUp(locationId);
      });
      return () => {
        unsubscribe();
        drop();
      };
    }, [selection]),
  );

  const reportSwitch = useEffectEvent((server: string) =>
    showToast(t('home.serverAutoSwitched', { server })),
  );
  useEffect(() => {
    const switchedTo = selection.noteConnection(isConnected, location);
    if (switchedTo && !hasFollowedNetworkTo(switchedTo.id)) reportSwitch(getLocationTitle(switchedTo));
  }, [selection, isConnected, location]);

  const { selected, isAutomatic: wasAutomatic, isChoosing } = useStore(selection);
  // The automatic choice needs a plan. Without one it is kept for the next.
  const isAutomatic = wasAutomatic && !othersLocked;
  return {
    isAutomatic,
    isChoosing,
    presented: presentedLocation({ selected }, isConnected, location),
    shown: shownLocation({ selected, isAutomatic }, isConnected, location),
    /** Where a press leads: null leaves that to the application, and there may be nowhere to go yet. */
    async target(): Promise<Location | null | undefined> {
      // The user may have chosen elsewhere while the press waited for the service.
      if (selection.get().isAutomatic && !othersLocked) return null;
      return (await selection.firstChoice()) ?? undefined;
    },
  };
}

function newSelection() {
  return createLocationSelection({
    storage,
    catalogue: subscriptionCache,
    pingLocations: (locations) => apiService.pingLocations(locations),
  });
}
