import { keyValueStore } from '@/platform/keyValueStore';
import { loadOfflineSession } from './offlineSession';
import type { Location, SessionRole, SubscriptionMeta, User, VlessUriMap } from './records';
import {
  clearSecureAuthToken,
  clearSecureRefreshToken,
  createSecureValueStore,
  getSecureAuthToken,
  getSecureRefreshToken,
  keychainService,
  setSecureAuthToken,
  setSecureRefreshToken,
  type SecureValueStore,
} from './secureStore';
import { createSerialChain } from '@/tools/serialChain';

const STORAGE_KEYS = {
  AUTH_TOKEN: '@corvath:auth_token',
  REFRESH_TOKEN: '@corvath:refresh_token',
  VPN_SUBSCRIPTION_ACCESS: '@corvath:vpn_subscription_access',
  SELECTED_LOCATION: '@corvath:selected_location',
  VPN_STATUS: '@corvath:vpn_status',
  ONBOARDING_COMPLETED: '@corvath:onboarding_completed',
  CURRENT_DEVICE_ID: '@corvath:current_device_id',
  VLESS_SUBSCRIPTION_URL: '@corvath:vless_subscription_url',
  VLESS_CONFIGS: '@corvath:vless_configs',
  PERMISSIONS_REQUESTED: '@corvath:permissions_requested',
  USER_ROLE: '@corvath:user_role',
  /** Also the second plain copy of the installation id: whoever writes last wins. */
  DEVICE_ID: '@corvath:device_id',
  VLESS_SUBSCRIPTION_B64: '@corvath:vless_subscription_b64',
  VLESS_SUBSCRIPTION_DECODED: '@corvath:vless_subscription_decoded',
  SUBSCRIPTION_PARSED_META: '@corvath:subscription_parsed_meta',
  VLESS_URI_BY_ID: '@corvath:vless_uri_by_id',
  ROUTING_PREFS: '@corvath:routing_prefs_v1',
  SUBSCRIPTION_ROUTING_OVERLAY: '@corvath:subscription_routing_overlay_v1',
  PROTECTION_BASELINE: '@corvath:protection_baseline_v1',
} as const;

/** Plain keys of features that several parts of the application share, for `getString` and `setString`. */
export const APP_STORAGE_KEYS = {
  deepLinkConnectLocationId: '@corvath:deep_link_connect_location_id',
  smartLocationMode: '@corvath:smart_location_mode',
  wowSuccessShown: '@corvath:wow_success_shown',
  trafficLimitInterstitialSeen: '@corvath:traffic_limit_interstitial_seen',
  autoFailoverEnabled: '@corvath:auto_failover_enabled',
  networkSwitchEnabled: '@corvath:network_switch_enabled',
  networkSwitchOriginLocationId: '@corvath:network_switch_origin_location_id',
  localNetworkAccessEnabled: '@corvath:local_network_access_enabled',
  liveActivityEnabled: '@corvath:live_activity_enabled',
  favoriteLocationIds: '@corvath:favorite_location_ids',
  recentLocationIds: '@corvath:recent_location_ids',
  pendingGiftCode: '@corvath:pending_gift_code',
  giftCheckoutAttemptPrefix: '@corvath:gift_checkout_attempt',
  seenServiceIncidentIds: '@corvath:seen_service_incident_ids',
} as const;

const ACTIVE_DEVICE_ID = '@corvath:active_device_id';
const LOCATION_IDS = '@corvath:vless_cfg_location_ids';
const LOCATION_CONFIG_PREFIX = '@corvath:vless_cfg_';
const LOCATION_CONFIG_LIFETIME_MS = 24 * 60 * 60 * 1000;

export interface ProtectionBaseline {
  ip: string;
  [key: string]: unknown;
}

const subscription = {
  url: entry('subscription.url', STORAGE_KEYS.VLESS_SUBSCRIPTION_URL),
  configs: entry('subscription.configs', STORAGE_KEYS.VLESS_CONFIGS),
  base64: entry('subscription.base64', STORAGE_KEYS.VLESS_SUBSCRIPTION_B64),
  decoded: entry('subscription.decoded', STORAGE_KEYS.VLESS_SUBSCRIPTION_DECODED),
  meta: entry('subscription.meta', STORAGE_KEYS.SUBSCRIPTION_PARSED_META),
  uriMap: entry('subscription.uri-map', STORAGE_KEYS.VLESS_URI_BY_ID),
};
const inviteClaim = entry('invite-claim');

let sessionEpoch = 0;
/** Undefined until the keychain has been read or written. */
let cachedAuthToken: string | null | undefined;

/** An id missing from the list would leave a server configuration behind at logout, so changes go in order. */
const changeLocationConfigs = createSerialChain();

/** Where the application keeps its state: plain texts in the key-value store, secrets in the keychain. */
export const storage = {
  /**
   * Work that awaits compares it before it goes on. Only sign-ins and logouts raise it: at their start, and again
   * when the old tokens go. How often it was raised says nothing.
   */
  getSessionEpoch: (): number => sessionEpoch,
  invalidateSession(): void {
    sessionEpoch++;
  },

  async setAuthToken(token: string): Promise<void> {
    cachedAuthToken = token;
    await setSecureAuthToken(token);
  },
  async getAuthToken(): Promise<string | null> {
    if (cachedAuthToken !== undefined) return cachedAuthToken;
    const stored = await getSecureAuthToken();
    // A sign-in or a wipe that came in between knows better than this read.
    if (cachedAuthToken === undefined) cachedAuthToken = stored;
    return cachedAuthToken;
  },
  setRefreshToken: (token: string): Promise<void> => setSecureRefreshToken(token),
  getRefreshToken: (): Promise<string | null> => getSecureRefreshToken(),
  async clearAuth(): Promise<void> {
    await clearCredentials();
    await keyValueStore.multiRemove([
      STORAGE_KEYS.AUTH_TOKEN,
      STORAGE_KEYS.REFRESH_TOKEN,
      STORAGE_KEYS.VPN_SUBSCRIPTION_ACCESS,
    ]);
  },
  async getUserData(): Promise<User | null> {
    return (await loadOfflineSession())?.user ?? null;
  },

  setSelectedLocation: (location: Location | null): Promise<void> =>
    keyValueStore.setItem(STORAGE_KEYS.SELECTED_LOCATION, JSON.stringify(location)),
  getSelectedLocation: async (): Promise<Location | null> =>
    parseOr(await keyValueStore.getItem(STORAGE_KEYS.SELECTED_LOCATION), null),
  setOnboardingCompleted: (completed: boolean): Promise<void> =>
    keyValueStore.setItem(STORAGE_KEYS.ONBOARDING_COMPLETED, JSON.stringify(completed)),
  getOnboardingCompleted: (): Promise<boolean> => readFlag(STORAGE_KEYS.ONBOARDING_COMPLETED),

  setCurrentDeviceId: (id: string): Promise<void> =>
    keyValueStore.multiSet([
      [STORAGE_KEYS.CURRENT_DEVICE_ID, id],
      [STORAGE_KEYS.DEVICE_ID, id],
      [ACTIVE_DEVICE_ID, id],
    ]),
  async getCurrentDeviceId(): Promise<string | null> {
    const copies = await keyValueStore.multiGet([
      STORAGE_KEYS.CURRENT_DEVICE_ID,
      STORAGE_KEYS.DEVICE_ID,
      ACTIVE_DEVICE_ID,
    ]);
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
      // First of all, since it refuses an id that can't be encoded: listed, that would end every wipe.
      const stored = locationEntry(locationId);
      const ids = await readLocationIds();
      // Listed first: an id without an entry is harmless, an entry without its id survives every wipe.
      if (!ids.includes(locationId)) {
        await keyValueStore.setItem(LOCATION_IDS, JSON.stringify([...ids, locationId]));
      }
      await stored.set(JSON.stringify({ config, ts: Date.now() }));
    }),
  async getVlessConfigForLocation(locationId: string): Promise<string | null> {
    const text = await locationEntry(locationId).get();
    const record = parseOr<{ config?: string; ts?: number } | null>(text, null);
    const isFresh = Date.now() - (record?.ts ?? NaN) < LOCATION_CONFIG_LIFETIME_MS;
    return isFresh ? (record?.config ?? null) : null;
  },

  async setActiveDeviceId(id: string): Promise<void> {
    await keyValueStore.setItem(ACTIVE_DEVICE_ID, id);
    await keyValueStore.setItem(STORAGE_KEYS.CURRENT_DEVICE_ID, id);
  },
  getActiveDeviceId: async (): Promise<string | null> =>
    (await keyValueStore.getItem(ACTIVE_DEVICE_ID)) || storage.getCurrentDeviceId(),
  setUserRole: (role: string): Promise<void> => keyValueStore.setItem(STORAGE_KEYS.USER_ROLE, role),
  async getUserRole(): Promise<SessionRole> {
    const role = await keyValueStore.getItem(STORAGE_KEYS.USER_ROLE);
    return role === 'owner' || role === 'child' || role === 'guest' ? role : 'unknown';
  },
  setPermissionsRequested: (requested: boolean): Promise<void> =>
    keyValueStore.setItem(STORAGE_KEYS.PERMISSIONS_REQUESTED, JSON.stringify(requested)),
  getPermissionsRequested: (): Promise<boolean> => readFlag(STORAGE_KEYS.PERMISSIONS_REQUESTED),
  clearPermissionsRequested: (): Promise<void> =>
    keyValueStore.removeItem(STORAGE_KEYS.PERMISSIONS_REQUESTED),

  async clearAll(): Promise<void> {
    await clearCredentials();
    await storage.clearSubscriptionBundle();
    await keyValueStore.multiRemove(Object.values(STORAGE_KEYS));
  },

  setString: (key: string, value: string): Promise<void> => keyValueStore.setItem(key, value),
  getString: (key: string): Promise<string | null> => keyValueStore.getItem(key),
  remove: (key: string): Promise<void> => keyValueStore.removeItem(key),

  getRoutingPrefs: (): Promise<string | null> => keyValueStore.getItem(STORAGE_KEYS.ROUTING_PREFS),
  setRoutingPrefs: (json: string): Promise<void> => keyValueStore.setItem(STORAGE_KEYS.ROUTING_PREFS, json),
  getSubscriptionRoutingOverlay: (): Promise<string | null> =>
    keyValueStore.getItem(STORAGE_KEYS.SUBSCRIPTION_ROUTING_OVERLAY),
  setSubscriptionRoutingOverlay: (json: string | null | undefined): Promise<void> =>
    json === null || json === undefined
      ? keyValueStore.removeItem(STORAGE_KEYS.SUBSCRIPTION_ROUTING_OVERLAY)
      : keyValueStore.setItem(STORAGE_KEYS.SUBSCRIPTION_ROUTING_OVERLAY, json),
  async getProtectionBaseline(): Promise<ProtectionBaseline | null> {
    const text = await keyValueStore.getItem(STORAGE_KEYS.PROTECTION_BASELINE);
    const baseline = parseOr<ProtectionBaseline | null>(text, null);
    return typeof baseline?.ip === 'string' && baseline.ip.trim() ? baseline : null;
  },
  setProtectionBaseline: (baseline: ProtectionBaseline): Promise<void> =>
    keyValueStore.setItem(STORAGE_KEYS.PROTECTION_BASELINE, JSON.stringify(baseline)),
};

async function clearCredentials(): Promise<void> {
  cachedAuthToken = null;
  await clearSecureAuthToken();
  await clearSecureRefreshToken();
  await inviteClaim.clear();
}

async function wipeSubscriptionBundle(): Promise<void> {
  const ids = await readLocationIds();
  const entries = [...Object.values(subscription), ...ids.map(locationEntry)];
  const outcomes = await Promise.allSettled(entries.map((each) => each.clear()));
  const failed = outcomes.find((outcome) => outcome.status === 'rejected');
  if (failed) throw failed.reason;

  const keys = await keyValueStore.getAllKeys();
  await keyValueStore.multiRemove([
    LOCATION_IDS,
    ...keys.filter((key) => key.startsWith(LOCATION_CONFIG_PREFIX) && key !== LOCATION_IDS),
    STORAGE_KEYS.SELECTED_LOCATION,
    STORAGE_KEYS.SUBSCRIPTION_ROUTING_OVERLAY,
    STORAGE_KEYS.PROTECTION_BASELINE,
  ]);
}

async function readLocationIds(): Promise<string[]> {
  const ids = parseOr<unknown>(await keyValueStore.getItem(LOCATION_IDS), []);
  return Array.isArray(ids) ? ids : [];
}

function locationEntry(locationId: string): SecureValueStore {
  return entry(`location.${encodeURIComponent(locationId)}`, LOCATION_CONFIG_PREFIX + locationId);
}

function entry(name: string, legacyKey?: string): SecureValueStore {
  return createSecureValueStore(keychainService(name), legacyKey);
}

async function readFlag(key: string): Promise<boolean> {
  return JSON.parse((await keyValueStore.getItem(key)) || 'false') === true;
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
