import { parseRecord } from '@/tools/jsonRecord';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import type { RuleMatch } from './overlayTypes';

export interface CustomRule {
  /** "c_" and the time of creation in milliseconds. */
  id: string;
  match: RuleMatch;
  mode: 'force' | 'bypass' | 'block';
}

/** What the user chose about routing. */
export interface RoutingPrefs {
  /** For traffic that no rule is about. */
  defaultMode: 'vpn-on' | 'direct';
  /** Whether the subscription's routing profile is the base, or the built-in categories. */
  useSubscriptionRouting: boolean;
  bypassCategoryIds: string[];
  forceVpnCategoryIds: string[];
  customRules: CustomRule[];
}

export const DEFAULT_ROUTING_PREFS: RoutingPrefs = defaults();

export async function loadRoutingPrefs(): Promise<RoutingPrefs> {
  return { ...defaults(), ...parseRecord(await storage.getRoutingPrefs()) };
}

export function saveRoutingPrefs(prefs: RoutingPrefs): Promise<void> {
  return storage.setRoutingPrefs(JSON.stringify(prefs));
}

/** Changes that the user was still making when the application ended. */
export async function loadRoutingDraft(): Promise<RoutingPrefs | null> {
  const draft = parseRecord(await storage.getString(APP_STORAGE_KEYS.routingDraft));
  return draft && { ...defaults(), ...draft };
}

export function keepRoutingDraft(prefs: RoutingPrefs | null): Promise<void> {
  return storage.setString(APP_STORAGE_KEYS.routingDraft, JSON.stringify(prefs));
}

/** Where traffic goes that no rule is about. */
export function outboundOfTheRest({ defaultMode }: RoutingPrefs): 'proxy' | 'direct' {
  return defaultMode === 'vpn-on' ? 'proxy' : 'direct';
}

/** New lists each time: screens change theirs. */
function defaults(): RoutingPrefs {
  return {
    defaultMode: 'vpn-on',
    useSubscriptionRouting: true,
    bypassCategoryIds: ['ru-sites', 'banks', 'local-net'],
    forceVpnCategoryIds: ['social-blocked', 'ai'],
    customRules: [],
  };
}
