import type { ApiResult } from '@/api/result';
import type { SubscriptionCache } from '@/catalogue/subscriptionCache';
import type { Location } from '@/core/records';
import { withPingsOf } from '@/servers/pings';
import { isWithinLast } from '@/tools/dates';
import { createStore, type Store } from '@/tools/store';

interface ListServices {
  catalogue: Pick<
    SubscriptionCache,
    'primeDiskCache' | 'getLocationsCachedSync' | 'getLocations' | 'subscribeLocations' | 'mergePingResults'
  >;
  pingLocations(locations: Location[]): Promise<ApiResult<Location[]>>;
}

interface ListState {
  locations: Location[];
  /** Until the first load has ended. */
  isLoading: boolean;
  isRefreshing: boolean;
  isPinging: boolean;
}

interface LocationList extends Store<ListState> {
  /** Follows the catalogue until the result is called. */
  follow(): () => void;
  /** False when the locations could not be loaded; those that are shown stay. */
  load(): Promise<boolean>;
  refresh(): Promise<boolean>;
}

const PASS_EVERY_MS = 12_000;

/** The catalogue as the locations screen lists it, with latencies measured while the screen is open. */
export function createLocationList({ catalogue, pingLocations }: ListServices): LocationList {
  const store = createStore<ListState>({
    locations: [],
    isLoading: true,
    isRefreshing: false,
    isPinging: false,
  });
  const { patch } = store;
  let lastPassAt = 0;

  async function load(force: boolean): Promise<boolean> {
    try {
      await catalogue.primeDiskCache();
      const cached = catalogue.getLocationsCachedSync();
      if (cached.length > 0) show(cached);
      show(await catalogue.getLocations(force));
      return true;
    } catch {
      return false;
    } finally {
      patch({ isLoading: false, isRefreshing: false });
    }
  }

  function show(locations: Location[]): void {
    patch({ locations });
    void measure(locations);
  }

  /** Opening the screen brings the same list several times; one pass serves them all. */
  async function measure(locations: Location[]): Promise<void> {
    if (locations.length === 0 || store.get().isPinging || isWithinLast(PASS_EVERY_MS, lastPassAt)) return;
    lastPassAt = Date.now();
    patch({ isPinging: true });
    try {
      const answer = await pingLocations(locations);
      if (answer.success) {
        // Laid over the list of this moment: the catalogue may have changed while the pings were measured.
        patch({ locations: withPingsOf(store.get().locations, answer.data) });
        catalogue.mergePingResults(answer.data);
      }
    } catch {
      // The next pass measures again.
    } finally {
      patch({ isPinging: false });
    }
  }

  return {
    ...store,
    follow: () => catalogue.subscribeLocations(show),
    load: () => load(false),
    refresh() {
      patch({ isRefreshing: true });
      return load(true);
    },
  };
}
