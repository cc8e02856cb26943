import type { ApiResult } from '@/api/result';
import { resolvePresentedLocation } from '@/servers/countries';
import { isAtPlace } from '@/catalogue/defaultPlace';
import { isSameCountry, selectInitialLocation } from '@/servers/pickLocation';
import type { SubscriptionCache } from '@/catalogue/subscriptionCache';
import { afterInteractions, type DeferredWork } from '@/tools/afterInteractions';
import type { Location } from '@/core/records';
import { APP_STORAGE_KEYS, type storage } from '@/core/storage';
import { automaticLocation } from '@/core/storedChoices';
import { createStore, type Store } from '@/tools/store';
import { withTimeout } from '@/tools/withTimeout';

export interface Selection {
  /** Where the next connect goes. */
  selected: Location | null;
  /** The application picks the fastest location itself. */
  isAutomatic: boolean;
  /** The first location is still being looked for. */
  isChoosing: boolean;
}

interface SelectionServices {
  storage: Pick<typeof storage, 'getString' | 'remove' | 'getSelectedLocation' | 'setSelectedLocation'>;
  catalogue: Pick<
    SubscriptionCache,
    | 'primeDiskCache'
    | 'getLocationsCachedSync'
    | 'getLocations'
    | 'subscribeLocations'
    | 'mergePingResults'
    | 'startAutoRefresh'
    | 'stopAutoRefresh'
  >;
  pingLocations(locations: Location[]): Promise<ApiResult<Location[]>>;
}

/** What an account may choose from. */
interface SelectionRules {
  defaultPlace: string;
  areOthersLocked: boolean;
}

interface LocationSelection extends Store<Selection> {
  /** Finds the first location and keeps the catalogue fresh until the result is called. */
  start(rules: SelectionRules, onUnavailable: () => void): () => void;
  /** The selected location, after a wait for the first one where the catalogue is still to come. */
  firstChoice(): Promise<Location | null>;
  /** Takes up what other screens, links and the widget have stored; the result drops what is still on its way. */
  takeUp(requestedId?: string): () => void;
  /** The new server when a running connection has moved to it by itself. */
  noteConnection(isConnected: boolean, location: Location | null): Location | null;
}

const PING_DELAY_MS = 650;
const FIRST_CHOICE_LIMIT_MS = 8000;

export function createLocationSelection(services: SelectionServices): LocationSelection {
  const { storage, catalogue } = services;
  const store = createStore<Selection>({ selected: null, isAutomatic: false, isChoosing: true });
  /** What the user has chosen, even while another server has to stand in for it. */
  let chosen: Location | null = null;
  let lastServerId: string | null = null;
  let choosing: Promise<unknown> = Promise.resolve();
  let search = () => {};
  let rules: SelectionRules = { defaultPlace: '', areOthersLocked: false };

  const select = (selected: Location) =>
    store.set((held) => (held.selected === selected ? held : { ...held, selected }));
  const setAutomatic = (isAutomatic: boolean) =>
    store.set((held) => (held.isAutomatic === isAutomatic ? held : { ...held, isAutomatic }));
  const isOpen = (location: Location) => !rules.areOthersLocked || isAtPlace(location, rules.defaultPlace);

  const candidatesOf = (locations: Location[]) => {
    const open = locations.filter(isOpen);
    return open.length > 0 ? open : locations;
  };

  /** Where the next connect goes by this list. A place that is off it for a while counts again with a later one. */
  function find(locations: Location[]): Location | null {
    const candidates = candidatesOf(locations);
    const isChosenThere = candidates.some(
      (location) => location.id === chosen?.id || isSameCountry(location, chosen),
    );
    const wanted = isChosenThere ? chosen : store.get().selected;
    return selectInitialLocation(candidates, wanted, rules.defaultPlace);
  }

  function start(given: SelectionRules, onUnavailable: () => void) {
    rules = given;
    let isStopped = false;
    let measuring: DeferredWork | undefined;

    const choose = (location: Location | null) => {
      if (location?.id && !isStopped) select(location);
    };

    async function chooseFirst(): Promise<void> {
      const primed = catalogue.primeDiskCache();
      chosen = await storage.getSelectedLocation();
      choose(chosen);
      await primed;
      const cached = catalogue.getLocationsCachedSync();
      const locations = cached.length > 0 ? cached : await catalogue.getLocations(false);
      choose(find(locations));
      if (isStopped) return;
      measuring = afterInteractions(() => {
        measure().catch(() => undefined);
      }, PING_DELAY_MS);
    }

    /** The next connect knows the fast servers by it, and the running one shows its ping. */
    async function measure(): Promise<void> {
      const answer = await services.pingLocations(candidatesOf(catalogue.getLocationsCachedSync()));
      if (!isStopped && answer.success) catalogue.mergePingResults(answer.data);
    }

    search = () => {
      choosing = chooseFirst()
        .catch(() => {
          if (!isStopped) onUnavailable();
        })
        .then(() => {
          if (!isStopped) store.patch({ isChoosing: false });
        });
    };
    search();
    const wasAutomatic = store.get().isAutomatic;
    automaticLocation.read().then(
      (isAutomatic) => {
        // The widget's wish may have come first, when its press started the application.
        if (!isStopped && store.get().isAutomatic === wasAutomatic) setAutomatic(isAutomatic);
      },
      () => undefined,
    );
    catalogue.startAutoRefresh();
    const unsubscribe = catalogue.subscribeLocations((locations) => {
      if (locations.length === 0) return;
      // A sign-in ends the refreshes, even while this screen is open. Where they still go on, this changes nothing.
      catalogue.startAutoRefresh();
      // The first list may come late, as after a start without a network; a later one may lack the chosen location.
      choose(find(locations));
    });

    return () => {
      isStopped = true;
      measuring?.cancel();
      unsubscribe();
      catalogue.stopAutoRefresh();
    };
  }

  async function firstChoice(): Promise<Location | null> {
    const { selected } = store.get();
    if (selected) return selected;
    // The first search may have met a service out of reach, or wait for it still.
    search();
    const lastOne = async () => {
      // The search begins again when more becomes known about the account. Only the last one counts.
      for (let run: Promise<unknown> | null = null; run !== choosing; await run) run = choosing;
    };
    await withTimeout(lastOne(), FIRST_CHOICE_LIMIT_MS, () => undefined);
    return store.get().selected;
  }

  function takeUp(requestedId?: string) {
    let isDropped = false;
    if (requestedId === 'auto') {
      setAutomatic(true);
      // Otherwise only a connect stores this, and there is none while a tunnel is up.
      automaticLocation.write(true).catch(() => undefined);
    } else takeUpStored(() => isDropped, requestedId).catch(() => undefined);
    return () => {
      isDropped = true;
    };
  }

  async function takeUpStored(isDropped: () => boolean, requestedId?: string): Promise<void> {
    const [isAutomatic, stored] = await Promise.all([
      automaticLocation.read(),
      storage.getSelectedLocation(),
    ]);
    if (!isDropped()) {
      setAutomatic(isAutomatic);
      // A location that needs a plan stays stored without one, and counts again with the next.
      if (stored?.id && isOpen(stored)) {
        chosen = stored;
        select(find(catalogue.getLocationsCachedSync()) ?? stored);
        if (!isAutomatic) lastServerId = stored.id;
      }
    }

    const key = APP_STORAGE_KEYS.deepLinkConnectLocationId;
    const waitingId = await storage.getString(key);
    if (waitingId) await storage.remove(key);
    const id = requestedId ?? waitingId;
    if (!id) return;
    const requested = (await catalogue.getLocations()).find((location) => location.id === id);
    if (!requested || !isOpen(requested) || isDropped()) return;
    setAutomatic(false);
    chosen = requested;
    select(requested);
    lastServerId = requested.id;
    await automaticLocation.write(false);
    await storage.setSelectedLocation(requested);
  }

  function noteConnection(isConnected: boolean, location: Location | null): Location | null {
    const before = lastServerId;
    lastServerId = isConnected && location ? location.id : null;
    return lastServerId !== null && before !== null && before !== lastServerId ? location : null;
  }

  return { ...store, start, firstChoice, takeUp, noteConnection };
}

/** The status, the toggle and the widget speak of this location. */
export function presentedLocation(
  { selected }: Pick<Selection, 'selected'>,
  isConnected: boolean,
  connected: Location | null,
): Location | null {
  return resolvePresentedLocation(isConnected, connected, selected);
}

/** The location card shows this one; automatic mode has none until it has connected. */
export function shownLocation(
  { selected, isAutomatic }: Pick<Selection, 'selected' | 'isAutomatic'>,
  isConnected: boolean,
  connected: Location | null,
): Location | null {
  if (isConnected && connected) return connected;
  return isAutomatic ? null : selected;
}
