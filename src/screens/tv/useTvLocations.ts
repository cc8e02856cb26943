import { useEffect, useState } from 'react';
import { areOthersLocked, defaultPlaceOf, isAtPlace } from '@/catalogue/defaultPlace';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import type { Location, SubscriptionAccess } from '@/core/records';
import { getLocationSubtitle, getLocationTitle, withCountryDisplayIndexes } from '@/servers/countries';
import { useAuth } from '@/session/useAuth';
import { storedLocations } from '@/vpn/locations';

export interface TvLocationList {
  /** Null while the first list is on its way. */
  list: Location[] | null;
  retry(): void;
}

/** The locations that this account can use, read anew each time that they are shown. */
export function useTvLocations(isShown: boolean, access: SubscriptionAccess): TvLocationList {
  const [all, setAll] = useState<Location[] | null>(null);
  const [reloads, setReloads] = useState(0);
  const place = defaultPlaceOf(useAuth().subscription);
  useEffect(() => {
    if (!isShown) return;
    let isCurrent = true;
    const show = (locations: Location[]) => {
      if (isCurrent) setAll(locations);
    };
    // A silent service takes minutes to give up, and the device knows servers by then.
    storedLocations().then(
      (stored) => {
        if (isCurrent && stored.length > 0) setAll((shown) => shown ?? stored);
      },
      () => undefined,
    );
    subscriptionCache.getLocations(true).then(show, () => show([]));
    return () => {
      isCurrent = false;
    };
  }, [isShown, reloads]);

  const isOpen = (location: Location) =>
    location.isAvailable && (!areOthersLocked(access) || isAtPlace(location, place));
  return {
    list: all && withCountryDisplayIndexes(all.filter(isOpen)),
    retry() {
      setAll(null);
      setReloads((count) => count + 1);
    },
  };
}

/** As the TV names a location everywhere. */
export function tvLocationText(location: Location): string {
  return [getLocationTitle(location), getLocationSubtitle(location)].filter(Boolean).join(' · ');
}
