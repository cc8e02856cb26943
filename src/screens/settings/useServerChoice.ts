import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { areOthersLocked, defaultPlaceOf, isAtPlace } from '@/catalogue/defaultPlace';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import type { Location } from '@/core/records';
import { storage } from '@/core/storage';
import { automaticLocation } from '@/core/storedChoices';
import type { Translate } from '@/i18n/useTranslation';
import { getLocationTitle, resolvePresentedLocation } from '@/servers/countries';
import { selectInitialLocation } from '@/servers/pickLocation';
import { useAuth } from '@/session/useAuth';
import { useUpsellState } from '@/session/upsell';
import { useVpnSession } from '@/vpn/useVpn';

/** The server that the next connect takes, as it was chosen on other screens, and the one to name now. */
export function useServerChoice(t: Translate) {
  const { isConnected, location } = useVpnSession();
  const { subscription } = useAuth();
  const othersLocked = areOthersLocked(useUpsellState().access);
  const place = defaultPlaceOf(subscription);
  const [choice, setChoice] = useState<Choice>({ chosen: null, isAutomatic: false });
  useFocusEffect(
    useCallback(() => {
      let latest: object | null = null;
      const read = () => {
        const mine = {};
        latest = mine;
        readChoice(place, othersLocked).then(
          (found) => {
            if (latest === mine) setChoice(found);
          },
          () => undefined,
        );
      };
      read();
      // Right after the first start the list of locations is still loading.
      const unsubscribe = subscriptionCache.subscribeLocations(read);
      return () => {
        latest = null;
        unsubscribe();
      };
    }, [place, othersLocked]),
  );
  // Left to the application, nobody knows before the connect where that leads.
  const next = choice.isAutomatic ? null : choice.chosen;
  const named = resolvePresentedLocation(isConnected, location, next);
  return { chosenId: choice.chosen?.id, text: serverText(named, choice.isAutomatic, t) };
}

interface Choice {
  chosen: Location | null;
  isAutomatic: boolean;
}

/** Names what home names: another server stands in for a chosen one that the list lacks. */
async function readChoice(place: string, othersLocked: boolean): Promise<Choice> {
  const [stored, isAutomatic] = await Promise.all([storage.getSelectedLocation(), automaticLocation.read()]);
  const all = subscriptionCache.getLocationsCachedSync();
  const isOpen = (location: Location) => !othersLocked || isAtPlace(location, place);
  const open = all.filter(isOpen);
  const own = stored && isOpen(stored) ? stored : null;
  return {
    chosen: selectInitialLocation(open.length > 0 ? open : all, own, place) ?? own,
    // The automatic choice needs a plan. Without one it is kept for the next.
    isAutomatic: isAutomatic && !othersLocked,
  };
}

function serverText(location: Location | null, isAutomatic: boolean, t: Translate): string {
  if (!location) return t(isAutomatic ? 'locations.autoFastest' : 'home.chooseServer');
  const parts = [
    isAutomatic && t('common.auto'),
    getLocationTitle(location),
    location.isLte && t('locations.lteLocation'),
  ];
  return parts.filter(Boolean).join(' · ');
}
