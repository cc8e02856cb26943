import { useEffect, useState } from 'react';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { changeIdLists, readIdList, storeId, withToggledId } from '@/core/idLists';
import { APP_STORAGE_KEYS } from '@/core/storage';
import { automaticLocation, useStoredChoice } from '@/core/storedChoices';
import { createStore, useStore } from '@/tools/store';
import { networkState } from '@/platform/network';

/** What the device remembers about the user's choices. */
export function useLocationPreferences() {
  const [favorites] = useState(() => createStore<string[]>([]));
  const [recentIds, setRecentIds] = useState<string[]>([]);
  useEffect(() => {
    let isMounted = true;
    const take = <T>(reading: Promise<T>, use: (value: T) => void) => {
      reading.then(
        (value) => {
          if (isMounted) use(value);
        },
        () => undefined,
      );
    };
    const readFavorites = () => {
      const shown = favorites.get();
      take(
        changeIdLists(() => readIdList(APP_STORAGE_KEYS.favoriteLocationIds)),
        // A star that was pressed meanwhile is stored only now.
        (ids) => (favorites.get() === shown ? favorites.set(ids) : readFavorites()),
      );
    };
    const read = () => {
      readFavorites();
      take(
        changeIdLists(() => readIdList(APP_STORAGE_KEYS.recentLocationIds)),
        setRecentIds,
      );
    };
    read();
    // A new list of servers may name the same places by other ids.
    const unsubscribe = subscriptionCache.subscribeLocations(read);
    return () => {
      isMounted = false;
      unsubscribe();
    };
  }, [favorites]);
  const { on: isAutomatic } = useStoredChoice(automaticLocation);

  // The same function for good: a new one would draw every row of a long list anew with each star.
  const [toggleFavorite] = useState(() => (id: string) => {
    favorites.set((ids) => withToggledId(ids, id));
    // A star that couldn't be stored is gone at the next visit, where the user sees it.
    const isFavorite = favorites.get().includes(id);
    storeId(APP_STORAGE_KEYS.favoriteLocationIds, id, isFavorite).catch(() => undefined);
  });
  return { isAutomatic, favoriteIds: useStore(favorites), recentIds, toggleFavorite };
}

export function useIsCellular(): boolean {
  const [isCellular, setCellular] = useState(false);
  useEffect(() => {
    let isMounted = true;
    const take = ({ type }: { type: string }) => {
      if (isMounted) setCellular(type === 'cellular');
    };
    networkState.fetch().then(take, () => undefined);
    const unsubscribe = networkState.subscribe(take);
    return () => {
      isMounted = false;
      unsubscribe();
    };
  }, []);
  return isCellular;
}
