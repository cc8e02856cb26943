import type { SubscriptionCache } from '@/catalogue/subscriptionCache';
import type { storage } from '@/core/storage';
import type { TextKey } from '@/i18n/textKey';
import type { Outbound, RuleMatch } from '@/routing/overlayTypes';
import { parseOverlay, summarizeOverlay } from '@/routing/overlay';
import { DEFAULT_ROUTING_PREFS, type CustomRule, type RoutingPrefs } from '@/routing/preferences';
import { createStore } from '@/tools/store';
import { reconnectInPlace } from '@/vpn/reconnectInPlace';
import type { VPNStateMachine } from '@/vpn/VPNStateMachine';

export interface RoutingEditorServices {
  load(): Promise<RoutingPrefs>;
  save(prefs: RoutingPrefs): Promise<void>;
  loadDraft(): Promise<RoutingPrefs | null>;
  keepDraft(prefs: RoutingPrefs | null): Promise<void>;
  /** Gives the engine the saved rules for its next start. */
  handOver(): Promise<void>;
  storage: Pick<typeof storage, 'getSubscriptionRoutingOverlay'>;
  catalogue: Pick<SubscriptionCache, 'refresh'>;
  vpn: Pick<VPNStateMachine, 'getSnapshot' | 'switchLocation'>;
  /** After a failed connect: when the connection has given up, or is there after all. */
  ownTriesOver(): Promise<void>;
}

interface Editing {
  /** The working copy: nothing of it is in force before it is applied. */
  prefs: RoutingPrefs;
  /** JSON of what is stored; empty until it has been read. */
  stored: string;
  /** What the subscription's own list holds; null without one. */
  listCounts: Record<Outbound, number> | null;
  isApplying: boolean;
  /** The key of a text about what came of it. */
  notice: { type: 'success' | 'error'; text: TextKey } | null;
}

/** The user's routing choices while they are being changed. */
export function createRoutingEditor(services: RoutingEditorServices) {
  const store = createStore<Editing>({
    prefs: DEFAULT_ROUTING_PREFS,
    stored: '',
    listCounts: null,
    isApplying: false,
    notice: null,
  });
  const { patch } = store;

  /** Reads everything; the result stops that. */
  function open(): () => void {
    let isOpen = true;
    const read = async () => {
      const prefs = await services.load();
      const draft = await services.loadDraft().catch(() => null);
      if (!isOpen) return;
      patch({ prefs: draft ?? prefs, stored: JSON.stringify(prefs) });
      if ((await readList()) || !isOpen || !prefs.useSubscriptionRouting) return;
      // The list comes with the subscription, which an older version may have read and stored without it.
      await services.catalogue.refresh().catch(() => undefined);
      if (isOpen) await readList();
    };
    read().catch(() => {
      if (isOpen && !store.get().stored) patch({ notice: { type: 'error', text: 'common.tryLater' } });
    });
    return () => {
      isOpen = false;
      // Leaving the screen decides about the changes: they were applied or given up.
      keepDraft(null);
    };
  }

  const keepDraft = (prefs: RoutingPrefs | null) => void services.keepDraft(prefs).catch(() => undefined);

  async function readList(): Promise<boolean> {
    const overlay = parseOverlay(await services.storage.getSubscriptionRoutingOverlay());
    if (!overlay?.rules?.length) return false;
    patch({ listCounts: summarizeOverlay(overlay) });
    return true;
  }

  /** Each copy keeps the order of its fields: compared as JSON, an undone change is then none. */
  function edit(change: Partial<RoutingPrefs>): void {
    const prefs = { ...store.get().prefs, ...change };
    patch({ prefs });
    keepDraft(prefs);
  }

  function addRule(match: RuleMatch, mode: CustomRule['mode']): void {
    const { customRules } = store.get().prefs;
    edit({ customRules: [...customRules, { id: newId(customRules), match, mode }] });
  }

  function removeRule(rule: CustomRule): void {
    edit({ customRules: store.get().prefs.customRules.filter((each) => each !== rule) });
  }

  /** A running tunnel takes the rules only when it starts anew. Gives the new notice; null if nothing is to do. */
  async function apply({ reconnect }: { reconnect: boolean }): Promise<Editing['notice']> {
    if (store.get().isApplying || !hasChanges(store.get())) return null;
    patch({ isApplying: true, notice: null });
    const notice = await applyNow(reconnect);
    patch({ notice, isApplying: false });
    return notice;
  }

  async function applyNow(reconnect: boolean): Promise<Editing['notice']> {
    const { prefs } = store.get();
    try {
      await services.save(prefs);
      await services.handOver();
    } catch {
      return { type: 'error', text: 'routing.saveError' };
    }
    patch({ stored: JSON.stringify(prefs) });
    keepDraft(null);

    const isConnected = () => services.vpn.getSnapshot().state === 'connected';
    if (reconnect && isConnected() && !(await reconnectInPlace(services.vpn))) {
      await services.ownTriesOver();
      if (!isConnected()) return { type: 'error', text: 'routing.savedReconnectFailed' };
    }
    return { type: 'success', text: 'routing.savedBody' };
  }

  return { ...store, open, edit, addRule, removeRule, apply };
}

export function hasChanges({ prefs, stored }: Pick<Editing, 'prefs' | 'stored'>): boolean {
  return stored !== '' && JSON.stringify(prefs) !== stored;
}

/** The time of creation; two rules of one millisecond are told apart all the same. */
function newId(rules: readonly CustomRule[]): string {
  const taken = new Set(rules.map(({ id }) => id));
  let time = Date.now();
  while (taken.has(`c_${time}`)) time++;
  return `c_${time}`;
}
