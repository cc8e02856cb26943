import { apiService } from '@/api/apiService';
import { storedLocation } from '@/core/locationRecord';
import { fetchIsOnline } from '@/core/reachability';
import type { Location, SubscriptionMeta, VlessUriMap } from '@/core/records';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { automaticLocation } from '@/core/storedChoices';
import { appState } from '@/platform/appState';
import type { AppStateMonitor } from '@/platform/appState/types';
import { networkState } from '@/platform/network';
import { VPNNativeModule } from '@/platform/vpnModule';
import { serializeRoutingOverlay, syncRoutingRulesToNative } from '@/routing/overlay';
import { overlayFromHappLink } from '@/routing/profileImport';
import { lowestPing, successorOf } from '@/servers/pickLocation';
import { withPingsOf } from '@/servers/pings';
import { parseLocationsFromSubscription } from '@/servers/subscriptionLink';
import { createSerialChain } from '@/tools/serialChain';
import { withTimeout } from '@/tools/withTimeout';
import { forgetBestLocation, locationsForNetwork, readBestLocation, storeBestLocation } from './bestLocation';
import { failoverPool, mergeCatalogLocations, normalizeLocationMeta, sortByTitle } from './catalogueEntries';
import { preferWorking } from './failedServers';
import { followServers, rememberGone } from './followServers';
import { msSince, type CatalogueServices, type CatalogueWork, type VpnMachinePort } from './services';
import {
  isSameJson,
  removeOtherConfigs,
  storeLocationConfigs,
  storeServerList,
  takeRoutingProfile,
} from './storedSubscription';
import {
  fetchSubscriptionUrlBodySafe,
  findServerList,
  readServersAhead,
  type ServerList,
  type ServersAhead,
} from './subscriptionSource';

const HOUR_MS = 3_600_000;
const DEFAULT_INTERVAL_MS = HOUR_MS;
const MIN_INTERVAL_MS = 300_000;
const MAX_INTERVAL_MS = 7 * 24 * HOUR_MS;
/** A routing profile may still come: until there is one, the subscription is read more often. */
const WITHOUT_PROFILE_INTERVAL_MS = 600_000;
const CHECK_PERIOD_MS = 900_000;
const NATIVE_CALL_LIMIT_MS = 5000;
/** A request that the network has swallowed ends after minutes only. Who comes later than this asks anew. */
const SHARED_FOR_MS = 15_000;

const LOCATIONS_KEY = APP_STORAGE_KEYS.locationsCache;
const REFRESHED_AT_KEY = APP_STORAGE_KEYS.locationsCacheTime;

/** The locations a user can connect to: on disk, in memory, refreshed on the subscription's schedule. */
export class SubscriptionCache {
  private vpnMachine: VpnMachinePort | null = null;
  private generation = 0;
  private readonly writes = createSerialChain();
  private wiped: Promise<unknown> = Promise.resolve();
  private endAutoRefresh: (() => void) | null = null;
  private pendingRefresh: Promise<Location[]> | null = null;
  private pendingSince = 0;
  private lastRefreshStartedAt = 0;
  private readonly locationListeners = new Set<(locations: Location[]) => void>();
  private memoryLocations: Location[] = [];
  /** The list in memory while the disk doesn't have it yet. */
  private unsavedLocations: Location[] | null = null;

  constructor(private readonly services: CatalogueServices) {}

  /** The connection is built on the catalogue, so it can't be passed in with the other services. */
  setVpnMachine(machine: VpnMachinePort): void {
    this.vpnMachine = machine;
  }

  subscribeLocations(listener: (locations: Location[]) => void): () => void {
    this.locationListeners.add(listener);
    return () => {
      this.locationListeners.delete(listener);
    };
  }

  private emitLocations(locations: Location[]): void {
    for (const listener of [...this.locationListeners]) {
      try {
        listener(locations);
      } catch {
        // A screen's fault must not end the refresh that tells it.
      }
    }
  }

  getLocationsCachedSync(): Location[] {
    return this.memoryLocations;
  }

  async primeDiskCache(): Promise<void> {
    await this.readCachedLocations();
  }

  private async readCachedLocations(): Promise<Location[]> {
    const { isCurrent } = this.startWork();
    try {
      await this.wiped;
      const before = this.memoryLocations;
      const wasUnsaved = this.unsavedLocations !== null;
      const text = await this.services.storage.getString(LOCATIONS_KEY);
      if (!isCurrent()) return [];
      // What a refresh or a measurement brought meanwhile is newer than the disk's answer.
      if (wasUnsaved || this.memoryLocations !== before) return this.memoryLocations;
      if (!text) return [];
      const stored: unknown = JSON.parse(text);
      const locations = Array.isArray(stored) ? stored.map(storedLocation) : [];
      // The interface language may have changed since, and with it the names and their order.
      this.memoryLocations = sortByTitle(
        locations.filter((each) => each !== null).map(normalizeLocationMeta),
      );
      return this.memoryLocations;
    } catch {
      return [];
    }
  }

  /** The list counts in memory at once: pings that arrive during its write must find it there. */
  private async saveLocations(generation: number, locations: Location[]): Promise<void> {
    if (generation !== this.generation) return;
    this.memoryLocations = locations;
    this.unsavedLocations = locations;
    try {
      const json = JSON.stringify(locations);
      await this.persist(generation, () => this.services.storage.setString(LOCATIONS_KEY, json));
    } finally {
      if (this.unsavedLocations === locations) this.unsavedLocations = null;
    }
  }

  /** Takes over pings that were measured elsewhere. Where nothing answers, there is no network, and they say nothing. */
  mergePingResults(measured: readonly Location[]): void {
    if (measured.every(({ ping }) => ping === undefined)) return;
    const merged = withPingsOf(this.memoryLocations, measured);
    if (merged.every((location, index) => location === this.memoryLocations[index])) return;
    this.saveLocations(this.generation, merged).catch(() => {
      // They are measured again soon.
    });
  }

  /**
   * Answers with the stored catalogue at once, and refreshes it in the background when that is due. Waits for the
   * network when nothing is stored or `force` is set.
   */
  async getLocations(force = false): Promise<Location[]> {
    const work = this.startWork();
    const locations = await this._getLocations(force, work);
    return work.isCurrent() ? locations : [];
  }

  private async _getLocations(force: boolean, { until }: CatalogueWork): Promise<Location[]> {
    const { fetchIsOnline } = this.services;
    try {
      const stored = await until(this.readCachedLocations());
      if (force || stored.length === 0) return (await until(fetchIsOnline())) ? await this.refresh() : stored;
      if ((await until(this.isRefreshDue())) && (await until(fetchIsOnline()))) void this.refresh();
      return stored;
    } catch {
      return this.readCachedLocations();
    }
  }

  async isRefreshDue(): Promise<boolean> {
    const { storage, now } = this.services;
    const hasWaited = msSince(this.lastRefreshStartedAt, now()) >= WITHOUT_PROFILE_INTERVAL_MS;
    if (hasWaited && !(await storage.getSubscriptionRoutingOverlay())) return true;
    const refreshedAt = parseInt((await storage.getString(REFRESHED_AT_KEY)) ?? '', 10);
    if (Number.isNaN(refreshedAt)) return true;
    return msSince(refreshedAt, now()) >= ttlMsFromMeta(await storage.getSubscriptionParsedMeta());
  }

  /** For `refresh`, once the account has entered. Nothing is stored before. */
  readAhead(accessToken: string): Promise<ServersAhead | null> {
    return readServersAhead(accessToken, this.services).catch(() => null);
  }

  /**
   * Never fails; callers that come while one is running share it. What was read ahead is taken up without a request,
   * and takes the place of a refresh that may be waiting for a service out of reach.
   */
  refresh(ahead?: ServersAhead): Promise<Location[]> {
    const now = this.services.now();
    const isYoung = msSince(this.pendingSince, now) < SHARED_FOR_MS;
    if (this.pendingRefresh && isYoung && !ahead) return this.pendingRefresh;
    this.pendingSince = now;
    const started = this._doRefresh(ahead).finally(() => {
      // A sign-out may have dropped this one, and a newer one may be running.
      if (this.pendingRefresh === started) this.pendingRefresh = null;
    });
    this.pendingRefresh = started;
    return started;
  }

  syncFromRemote(): Promise<Location[]> {
    return this.refresh();
  }

  private async _doRefresh(ahead?: ServersAhead): Promise<Location[]> {
    const work = this.startWork();
    try {
      const serverList = ahead?.serverList ?? (await this.fetchServerList(work));
      if (serverList) return await this.rebuild(serverList, work, ahead?.backendLocations);
    } catch {
      // Whatever went wrong, the catalogue that is stored still serves.
    }
    return work.isCurrent() ? this.readCachedLocations() : [];
  }

  private async fetchServerList(work: CatalogueWork): Promise<ServerList | null> {
    const { api, fetchIsOnline, now } = this.services;
    await work.until(this.wiped);
    if (!(await work.until(fetchIsOnline()))) return null;
    this.lastRefreshStartedAt = now();
    const source = await work.until(api.getVlessSubscription());
    return source.success ? findServerList(source.data, this.services, work) : null;
  }

  private async rebuild(
    serverList: ServerList,
    work: CatalogueWork,
    knownLocations?: Location[],
  ): Promise<Location[]> {
    const { api, storage, now } = this.services;
    const { generation, until, write } = work;
    const parsed = parseLocationsFromSubscription(serverList.text);
    const backendLocations = knownLocations ?? (await until(api.getLocations())).data ?? [];
    const merged = mergeCatalogLocations(parsed.locations, parsed.uriById, backendLocations);
    const { uriById } = merged;
    await until(takeRoutingProfile(serverList.text, this.services, work));
    const fresh = sortByTitle(merged.locations.map(normalizeLocationMeta));

    const formerUris = await until(storage.getVlessUriById());
    const stored = { locations: await until(this.readCachedLocations()), uriById: formerUris };
    // The next step replaces the former addresses, and the refresh may end early after that.
    await until(rememberGone(stored, fresh, this.services, work));
    await storeServerList(serverList, uriById, this.services, work);
    try {
      this.vpnMachine?.applySubscriptionUriMapUpdated(uriById);
    } catch {
      // A fault of the connection must not end the refresh.
    }
    const uris = Object.values(uriById);
    if (uris.length > 0) {
      await write(async () => {
        const stored = await storage.getVlessConfigs().catch(() => null);
        if (!isSameJson(stored, uris)) await storage.setVlessConfigs(uris);
      });
    }
    if (this.services.vpnModule?.saveLteConfigs) {
      const inUse = this.vpnMachine?.getSnapshot().context.location;
      const location = inUse ?? (await until(this.readSelectedLocation()));
      await write(() => this.sendFailoverPool(failoverPool(location, fresh, uriById)));
    }
    // The subscription doesn't say how far its servers are; what was measured so far stays until the next pass.
    const before = this.memoryLocations;
    const measured = before.filter(({ ping }) => ping !== undefined);
    const locations = withPingsOf(fresh, measured);
    await until(this.saveLocations(generation, locations));
    await write(() => storage.setString(REFRESHED_AT_KEY, String(now())));
    if (!work.isCurrent()) return [];
    void this.storeConfigs(locations, uriById, work);
    // Its turn comes after every press on an old id, and before the screens read the lists for the new ones.
    const former = { locations: before, uriById: formerUris };
    followServers(former, { locations, uriById }, this.services, work).catch(() => {
      // The next refresh makes up for it.
    });
    this.emitLocations(locations);
    return locations;
  }

  private async storeConfigs(
    locations: Location[],
    uriById: VlessUriMap,
    work: CatalogueWork,
  ): Promise<void> {
    try {
      await storeLocationConfigs(locations, uriById, this.services, work);
      const selected = await this.readSelectedLocation();
      const listed = new Set([...Object.keys(uriById), ...locations.map(({ id }) => id)]);
      // A tunnel returns to its server after a drop, whether or not that is still listed.
      const isInUse = (id: string) =>
        id === selected?.id || id === this.vpnMachine?.getSnapshot().context.location?.id;
      await removeOtherConfigs((id) => listed.has(id) || isInUse(id), this.services, work);
    } catch {
      // The next refresh goes on with it.
    }
  }

  /** Adds servers found in the stored subscription text to the stored map. Ids that the text doesn't know stay. */
  addUris(subscriptionText: string, uriById: VlessUriMap): Promise<void> {
    const { storage } = this.services;
    return this.persist(this.generation, async () => {
      // The text may be another account's by now, or gone.
      if ((await storage.getVlessSubscriptionDecoded()) !== subscriptionText) return;
      const stored = await storage.getVlessUriById();
      const merged = { ...stored, ...uriById };
      if (!isSameJson(stored, merged)) await storage.setVlessUriById(merged);
    });
  }

  /** Tells the engine which servers may take over while it is connected to a location. */
  async syncNativeFailoverPool(location: Location | null): Promise<void> {
    if (!this.services.vpnModule?.saveLteConfigs) return;
    const { generation, isCurrent } = this.startWork();
    const inMemory = this.memoryLocations;
    const locations = inMemory.length > 0 ? inMemory : await this.readCachedLocations();
    const uriById = await this.services.storage.getVlessUriById();
    if (!isCurrent()) return;
    await this.persist(generation, () => this.sendFailoverPool(failoverPool(location, locations, uriById)));
  }

  /** An engine that never answers would hold up every later write, and with them a sign-out. */
  private async sendFailoverPool(uris: string[]): Promise<void> {
    await withTimeout(
      Promise.resolve(this.services.vpnModule?.saveLteConfigs?.(uris)),
      NATIVE_CALL_LIMIT_MS,
      () => new Error('The engine does not take the failover pool'),
    );
  }

  /** Keeps asking, while the application is in front, whether a refresh is due. */
  startAutoRefresh(): void {
    if (this.endAutoRefresh) return;
    const { isCurrent } = this.startWork();
    this.endAutoRefresh = whileInFront(this.services.appState, () => void this.refreshIfDue(isCurrent));
  }

  stopAutoRefresh(): void {
    this.endAutoRefresh?.();
    this.endAutoRefresh = null;
  }

  /** Never fails. */
  async refreshIfDue(isCurrent = this.startWork().isCurrent): Promise<void> {
    try {
      if (!isCurrent() || !(await this.isRefreshDue())) return;
      if (isCurrent() && (await this.services.fetchIsOnline()) && isCurrent()) await this.refresh();
    } catch {
      // The next check comes by itself.
    }
  }

  /** The location to connect to when nobody names one; with `among`, the fastest of those. */
  async bestLocation({
    forcePing = false,
    among,
  }: { forcePing?: boolean; among?: Location[] } = {}): Promise<Location | null> {
    if (among) return this.fastestOf(among);
    const generation = this.generation;
    const locations = await this.getLocations();
    const eligible = await this.getEligibleLocationsForCurrentNetwork(locations);
    // The first connect stores its location as the selected one, which must not bind who asked for the fastest.
    const isAutomatic = await automaticLocation.readOrDefault();
    const selected = isAutomatic ? null : await this.readSelectedLocation();
    if (generation !== this.generation || eligible.length === 0) return null;
    const working = preferWorking(eligible);
    if (forcePing) return this._pingAndCacheBest(working);
    const own =
      selected && (eligible.find(({ id }) => id === selected.id) ?? successorOf(selected, eligible));
    if (own) {
      void this._pingAndCacheBest(eligible);
      return own;
    }
    return this.fastestOf(working);
  }

  private async fastestOf(locations: Location[]): Promise<Location | null> {
    const generation = this.generation;
    const remembered = await readBestLocation(this.services, locations);
    if (generation !== this.generation) return null;
    return remembered ?? this._pingAndCacheBest(locations);
  }

  getEligibleLocationsForCurrentNetwork(locations: readonly Location[]): Promise<Location[]> {
    return locationsForNetwork(locations, this.services.network);
  }

  private async _pingAndCacheBest(locations: Location[]): Promise<Location | null> {
    const generation = this.generation;
    const lastWinner = await readBestLocation(this.services, locations, Infinity);
    let best: Location | null = null;
    try {
      // Where the network comes back in the middle, only those that are asked late answer: the last winner is one.
      const inTurn = lastWinner
        ? [...locations.filter((each) => each !== lastWinner), lastWinner]
        : locations;
      const { data } = await this.services.api.pingLocations(inTurn);
      const measured = data ? withPingsOf(locations, data) : [];
      best = lowestPing(measured.filter(({ ping }) => ping !== undefined));
      if (best) {
        const winner = best;
        await this.persist(generation, () => storeBestLocation(this.services, winner));
      }
    } catch {
      // What was measured earlier has to do.
    }
    // Before there is a network, or without reception, nothing answers: the first of the list isn't the fastest then.
    best ??= lastWinner ?? lowestPing(locations);
    return generation === this.generation ? best : null;
  }

  /** Forgets the catalogue and the subscription: the next session must find nothing of this one. */
  async clearCache(): Promise<void> {
    const { storage } = this.services;
    this.generation++;
    this.pendingRefresh = null;
    this.stopAutoRefresh();
    this.memoryLocations = [];
    const wipe = this.writes(async () => {
      // The engine keeps these servers too, with the user's key in them. It comes first: a store may fail.
      await this.sendFailoverPool([]).catch(() => undefined);
      await storage.setString(REFRESHED_AT_KEY, '0');
      await storage.setString(LOCATIONS_KEY, '[]');
      await forgetBestLocation(this.services);
      await storage.clearSubscriptionBundle();
    });
    // The next session's first reads wait for this, or they'd find the old subscription.
    this.wiped = wipe.catch(() => undefined);
    try {
      await wipe;
    } finally {
      this.emitLocations([]);
    }
  }

  /** Queues a write behind the earlier ones. It is dropped when the catalogue is cleared before its turn. */
  private persist(generation: number, write: () => Promise<void>): Promise<void> {
    return this.writes(async () => {
      if (generation === this.generation) await write();
    });
  }

  private startWork(): CatalogueWork {
    const { storage } = this.services;
    const generation = this.generation;
    const isSameSession = storage.sameSession();
    const isCurrent = () => generation === this.generation && isSameSession();
    const until = async <T>(step: Promise<T> | T): Promise<T> => {
      const result = await step;
      if (!isCurrent()) throw new Error('The catalogue belongs to another session now');
      return result;
    };
    const write = (operation: () => Promise<void>) => until(this.persist(generation, operation));
    return { generation, isCurrent, until, write };
  }

  /** An unreadable choice is no choice: the catalogue must go on without it. */
  private readSelectedLocation(): Promise<Location | null> {
    return this.services.storage.getSelectedLocation().catch(() => null);
  }
}

function ttlMsFromMeta(meta: SubscriptionMeta | null): number {
  const hours = meta?.profileUpdateIntervalH ?? 0;
  if (!(hours > 0)) return DEFAULT_INTERVAL_MS;
  return Math.min(Math.max(hours * HOUR_MS, MIN_INTERVAL_MS), MAX_INTERVAL_MS);
}

/** Checks at each return of the application, and now and then until it is left. */
function whileInFront(appState: AppStateMonitor, check: () => void): () => void {
  let timer: ReturnType<typeof setInterval> | undefined;
  const start = () => (timer ??= setInterval(check, CHECK_PERIOD_MS));
  const stop = () => {
    clearInterval(timer);
    timer = undefined;
  };
  const unsubscribe = appState.subscribe((state) => {
    if (state !== 'active') return stop();
    start();
    check();
  });
  if (appState.current() === 'active') start();
  return () => {
    unsubscribe();
    stop();
  };
}

export const subscriptionCache = new SubscriptionCache({
  storage,
  api: apiService,
  fetchIsOnline,
  fetchSubscriptionUrlBody: fetchSubscriptionUrlBodySafe,
  network: networkState,
  appState,
  vpnModule: VPNNativeModule,
  routing: { overlayFromHappLink, serializeRoutingOverlay, syncRoutingRulesToNative },
  now: () => Date.now(),
});
