import { keyValueStore } from '@/platform/keyValueStore';
import { forgetAwaitedSignIn } from './awaitedSignIn';
import { readFlag, writeFlag } from './flags';
import { storedLocation } from './locationRecord';
import { loadOfflineSession } from './offlineSession';
import type { Location, SessionRole, SubscriptionMeta, User, VlessUriMap } from './records';
import {
  clearSecureAuthToken,
  clearSecureRefreshToken,
  createSecureValueStore,
  getSecureAuthToken,
  getSecureRefreshToken,
  keepSecureRefreshToken,
  keychainService,
  setSecureAuthToken,
  setSecureRefreshToken,
  type SecureValueStore,
} from './secureStore';
import { APP_STORAGE_KEYS, isOfAccount } from './storageKeys';
import { isWithinLast } from '@/tools/dates';
import { createSerialChain } from '@/tools/serialChain';
import { createStore } from '@/tools/store';

export { APP_STORAGE_KEYS };
const KEYS = APP_STORAGE_KEYS;

const LOCATION_CONFIG_LIFETIME_MS = 24 * 60 * 60 * 1000;
/** The keychain removes one entry after another: of hundreds at once, the last would seem to get no answer. */
const REMOVED_TOGETHER = 50;

interface ProtectionBaseline {
  ip: string;
  [key: string]: unknown;
}

const subscription = {
  url: entry('subscription.url', KEYS.vlessSubscriptionUrl),
  configs: entry('subscription.configs', KEYS.vlessConfigs),
  base64: entry('subscription.base64', KEYS.vlessSubscriptionB64),
  decoded: entry('subscription.decoded', KEYS.vlessSubscriptionDecoded),
  meta: entry('subscription.meta', KEYS.subscriptionParsedMeta),
  uriMap: entry('subscription.uri-map', KEYS.vlessUriById),
};
const inviteClaim = entry('invite-claim');

/** Which session the work of this moment belongs to. Screens follow it with `useSessionEpoch`. */
export const sessionEpoch = createStore(0);
/** Undefined until the keychain has been read or written. */
let cachedAuthToken: string | null | undefined;

/** An id missing from the list would leave a server configuration behind at logout, so changes go in order. */
const changeLocationConfigs = createSerialChain();

/** Where the application keeps its state: plain texts in the key-value store, secrets in the keychain. */
export const storage = {
  /**
   * A number that changes with the session: work that awaits compares it before it goes on. Only sign-ins and
   * logouts raise it, at their start and again when the old tokens go. Only whether it has changed counts.
   */
  getSessionEpoch: sessionEpoch.get,
  /** For work that awaits: the result tells whether nobody has signed in or out since this call. */
  sameSession(): () => boolean {
    const epoch = sessionEpoch.get();
    return () => epoch === sessionEpoch.get();
  },
  invalidateSession(): void {
    sessionEpoch.set((epoch) => epoch + 1);
  },

  async setAuthToken(token: string): Promise<void> {
    cachedAuthToken = token;
    try {
      await setSecureAuthToken(token);
    } catch (error) {
      // A token that isn't stored mustn't be used on: the session would end with the process.
      if (cachedAuthToken === token) cachedAuthToken = undefined;
      throw error;
    }
  },
  /** Rejects when the keychain can't be read: that says nothing about who is signed in. */
  async getAuthToken(): Promise<string | null> {
    if (cachedAuthToken !== undefined) return cachedAuthToken;
    const stored = await getSecureAuthToken();
    // A sign-in or a wipe that came in between knows better than this read.
    if (cachedAuthToken === undefined) cachedAuthToken = stored;
    return cachedAuthToken;
  },
  /**
   * Puts renewed tokens in the place of the access token that they were renewed from; false when another one is there
   * by now. It is one step, so that no sign-in gets between the two. The service has spent the old ones: the new ones
   * count whether or not the keychain takes them.
   */
  replaceTokens(oldAccessToken: string, accessToken: string, refreshToken?: string): boolean {
    if (cachedAuthToken === accessToken) return true;
    if (cachedAuthToken !== oldAccessToken) return false;
    cachedAuthToken = accessToken;
    const storeAccessToken = async () => {
      // The refresh token comes first: with it, a lost access token is only renewed once more.
      if (refreshToken) await keepSecureRefreshToken(refreshToken);
      if (cachedAuthToken === accessToken) await setSecureAuthToken(accessToken);
    };
    storeAccessToken().catch(() => undefined);
    return true;
  },
  setRefreshToken: (token: string): Promise<void> => setSecureRefreshToken(token),
  getRefreshToken: (): Promise<string | null> => getSecureRefreshToken(),
  clearRefreshToken: (): Promise<void> => clearSecureRefreshToken(),
  async clearAuth(): Promise<void> {
    await clearCredentials();
    await keyValueStore.multiRemove([KEYS.authToken, KEYS.refreshToken, KEYS.vpnSubscriptionAccess]);
  },
  async getUserData(): Promise<User | null> {
    return (await loadOfflineSession())?.user ?? null;
  },
  /** Null while nobody is signed in. */
  async getAccountId(): Promise<string | null> {
    const id: unknown = (await storage.getUserData())?.id;
    return id === undefined || id === null || id === '' ? null : String(id);
  },

  setSelectedLocation: (location: Location | null): Promise<void> =>
    keyValueStore.setItem(KEYS.selectedLocation, JSON.stringify(location)),
  getSelectedLocation: async (): Promise<Location | null> =>
    storedLocation(parseOr(await keyValueStore.getItem(KEYS.selectedLocation), null)),
  setOnboardingCompleted: (completed: boolean): Promise<void> =>
    writeFlag(KEYS.onboardingCompleted, completed),
  getOnboardingCompleted: (): Promise<boolean> => readFlag(KEYS.onboardingCompleted),

  setCurrentDeviceId: (id: string): Promise<void> =>
    keyValueStore.multiSet([
      [KEYS.currentDeviceId, id],
      [KEYS.deviceId, id],
      [KEYS.activeDeviceId, id],
    ]),
  async getCurrentDeviceId(): Promise<string | null> {
    const copies = await keyValueStore.multiGet([KEYS.currentDeviceId, KEYS.deviceId, KEYS.activeDeviceId]);
    return copies.find(([, id]) => id)?.[1] ?? null;
  },

  setVlessSubscriptionUrl: (url: string): Promise<void> => subscription.url.set(url),
  getVlessSubscriptionUrl: (): Promise<string | null> => subscription.url.get(),
  clearVlessSubscriptionUrl: (): Promise<void> => subscription.url.clear(),
  setVlessConfigs: (uris: string[]): Promise<void> => subscription.configs.set(JSON.stringify(uris)),
  getVlessConfigs: async (): Promise<string[]> => JSON.parse((await subscription.configs.get()) ?? '[]'),
  setVlessSubscriptionB64: (body: string): Promise<void> => subscription.base64.set(body),
  getVlessSubscriptionB64: (): Promise<string | null> => subscription.base64.get(),
  setVlessSubscriptionDecoded: (body: string): Promise<void> => subscription.decoded.set(body),
  getVlessSubscriptionDecoded: (): Promise<string | null> => subscription.decoded.get(),
  setSubscriptionParsedMeta: (meta: SubscriptionMeta): Promise<void> =>
    subscription.meta.set(JSON.stringify(meta)),
  getSubscriptionParsedMeta: async (): Promise<SubscriptionMeta | null> =>
    parseOr(await subscription.meta.get(), null),
  setVlessUriById: (uris: VlessUriMap): Promise<void> => subscription.uriMap.set(JSON.stringify(uris)),
  getVlessUriById: async (): Promise<VlessUriMap> =>
    parseOr<VlessUriMap>(await subscription.uriMap.get(), {}),
  async getVlessUriForLocationId(locationId: string): Promise<string | null> {
    const uris = await storage.getVlessUriById();
    return Object.hasOwn(uris, locationId) ? uris[locationId]! : null;
  },
  clearSubscriptionBundle: (): Promise<void> => changeLocationConfigs(wipeSubscriptionBundle),

  /** Keeps one location's server URI for 24 hours. */
  setVlessConfigForLocation: (locationId: string, config: string): Promise<void> =>
    changeLocationConfigs(async () => {
      // Fails for an id that can't be encoded, before it is listed: there it would make every wipe fail.
      const stored = locationEntry(locationId);
      const ids = await readLocationIds();
      // Listed first: an id without an entry is harmless, an entry without its id survives every wipe.
      if (!ids.includes(locationId)) {
        await keyValueStore.setItem(KEYS.locationConfigIds, JSON.stringify([...ids, locationId]));
      }
      await stored.set(JSON.stringify({ config, ts: Date.now() }));
    }),
  async getVlessConfigForLocation(locationId: string): Promise<string | null> {
    const text = await locationEntry(locationId).get();
    const record = parseOr<{ config?: string; ts?: number } | null>(text, null);
    const isFresh = isWithinLast(LOCATION_CONFIG_LIFETIME_MS, record?.ts ?? NaN);
    return isFresh ? (record?.config ?? null) : null;
  },

  /** The locations whose configuration is stored, however old it is. */
  getConfiguredLocationIds: (): Promise<string[]> => readLocationIds(),
  removeVlessConfigForLocation: (locationId: string): Promise<void> =>
    changeLocationConfigs(() => removeLocationConfigs([locationId])),

  async setActiveDeviceId(id: string): Promise<void> {
    await keyValueStore.setItem(KEYS.activeDeviceId, id);
    await keyValueStore.setItem(KEYS.currentDeviceId, id);
  },
  getActiveDeviceId: async (): Promise<string | null> =>
    (await keyValueStore.getItem(KEYS.activeDeviceId)) || storage.getCurrentDeviceId(),
  setUserRole: (role: string): Promise<void> => keyValueStore.setItem(KEYS.userRole, role),
  async getUserRole(): Promise<SessionRole> {
    const role = await keyValueStore.getItem(KEYS.userRole);
    return role === 'owner' || role === 'child' || role === 'guest' ? role : 'unknown';
  },
  setPermissionsRequested: (requested: boolean): Promise<void> =>
    writeFlag(KEYS.permissionsRequested, requested),
  getPermissionsRequested: (): Promise<boolean> => readFlag(KEYS.permissionsRequested),
  clearPermissionsRequested: (): Promise<void> => keyValueStore.removeItem(KEYS.permissionsRequested),

  async clearAll(): Promise<void> {
    await clearCredentials();
    await storage.clearSubscriptionBundle();
    await storage.clearAccountEntries();
    await keyValueStore.multiRemove([
      KEYS.onboardingCompleted,
      KEYS.permissionsRequested,
      KEYS.deviceId,
      KEYS.routingPrefs,
    ]);
  },

  /** Everything in the plain store that belongs to the account, whoever wrote it, and what a sign-in waits for. */
  async clearAccountEntries(): Promise<void> {
    await forgetAwaitedSignIn();
    const keys = await keyValueStore.getAllKeys();
    // The list of what lies in the keychain stays until that is gone.
    await keyValueStore.multiRemove(keys.filter((key) => isOfAccount(key) && key !== KEYS.locationConfigIds));
    // The chosen place is gone, and a TV would hold on to whichever server it takes next.
    const isChosen = (await keyValueStore.getItem(KEYS.smartLocationMode)) === 'false';
    if (isChosen) await keyValueStore.removeItem(KEYS.smartLocationMode);
  },

  setString: (key: string, value: string): Promise<void> => keyValueStore.setItem(key, value),
  /** Stores all of them or none. */
  setStrings: (entries: readonly (readonly [key: string, value: string])[]): Promise<void> =>
    keyValueStore.multiSet(entries),
  getString: (key: string): Promise<string | null> => keyValueStore.getItem(key),
  remove: (key: string): Promise<void> => keyValueStore.removeItem(key),

  getRoutingPrefs: (): Promise<string | null> => keyValueStore.getItem(KEYS.routingPrefs),
  setRoutingPrefs: (json: string): Promise<void> => keyValueStore.setItem(KEYS.routingPrefs, json),
  getSubscriptionRoutingOverlay: (): Promise<string | null> =>
    keyValueStore.getItem(KEYS.subscriptionRoutingOverlay),
  setSubscriptionRoutingOverlay: (json: string | null | undefined): Promise<void> =>
    json === null || json === undefined
      ? keyValueStore.removeItem(KEYS.subscriptionRoutingOverlay)
      : keyValueStore.setItem(KEYS.subscriptionRoutingOverlay, json),
  async getProtectionBaseline(): Promise<ProtectionBaseline | null> {
    const text = await keyValueStore.getItem(KEYS.protectionBaseline);
    const baseline = parseOr<ProtectionBaseline | null>(text, null);
    return typeof baseline?.ip === 'string' && baseline.ip.trim() ? baseline : null;
  },
  setProtectionBaseline: (baseline: ProtectionBaseline): Promise<void> =>
    keyValueStore.setItem(KEYS.protectionBaseline, JSON.stringify(baseline)),
};

async function clearCredentials(): Promise<void> {
  cachedAuthToken = null;
  await clearAll([clearSecureAuthToken, clearSecureRefreshToken, inviteClaim.clear]);
}

/** Fails when one of them does, after all have been tried. */
async function clearAll(clears: (() => Promise<void>)[]): Promise<void> {
  const outcomes = await Promise.allSettled(clears.map((clear) => clear()));
  const failed = outcomes.find((outcome) => outcome.status === 'rejected');
  if (failed) throw failed.reason;
}

async function wipeSubscriptionBundle(): Promise<void> {
  await clearAll(Object.values(subscription).map(({ clear }) => clear));
  const ids = await readLocationIds();
  for (let next = 0; next < ids.length; next += REMOVED_TOGETHER) {
    await removeLocationConfigs(ids.slice(next, next + REMOVED_TOGETHER));
  }

  const isAllGone = (await readLocationIds()).length === 0;
  const keys = await keyValueStore.getAllKeys();
  await keyValueStore.multiRemove([
    ...(isAllGone ? [KEYS.locationConfigIds] : []),
    ...keys.filter((key) => key.startsWith(KEYS.locationConfig) && key !== KEYS.locationConfigIds),
    KEYS.selectedLocation,
    KEYS.subscriptionRoutingOverlay,
    KEYS.protectionBaseline,
  ]);
}

/** An id stays listed until its entry is gone: what the keychain has kept is removed another time. */
async function removeLocationConfigs(gone: string[]): Promise<void> {
  const isRemoved = await Promise.all(gone.map((id) => locationEntry(id).remove()));
  const removed = new Set(gone.filter((_, index) => isRemoved[index]));
  const left = (await readLocationIds()).filter((id) => !removed.has(id));
  await keyValueStore.setItem(KEYS.locationConfigIds, JSON.stringify(left));
}

async function readLocationIds(): Promise<string[]> {
  const ids = parseOr<unknown>(await keyValueStore.getItem(KEYS.locationConfigIds), []);
  return Array.isArray(ids) ? ids : [];
}

function locationEntry(locationId: string): SecureValueStore {
  return entry(`location.${encodeURIComponent(locationId)}`, KEYS.locationConfig + locationId);
}

function entry(name: string, legacyKey?: string): SecureValueStore {
  return createSecureValueStore(keychainService(name), legacyKey);
}

/** What doesn't parse, or parses to nothing, is as good as absent. */
function parseOr<T>(text: string | null, fallback: T): T {
  if (!text) return fallback;
  try {
    return (JSON.parse(text) as T | null) ?? fallback;
  } catch {
    return fallback;
  }
}
