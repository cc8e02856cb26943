/*
 * Simulates background sync and the widget bridge in memory. The application calls the two
 * controlled modules, while `simulatedBackground` lets the other side read what they stored or
 * plant what they will return. Both work on the same module variables, which last until `reset`.
 */
import type { BackgroundSyncModule } from '../backgroundSync/types';
import type { WidgetBridgeModule, WidgetSnapshot } from '../widgetBridge/types';
import { controlled } from './controls';

let access: { allowed: boolean; reason: string; untilMs: number } | null = null;
let cachedSubscription: string | null = null;
let backgroundSubscription: string | null = null;
let pendingAction: { action: string; locationId?: string } | null = null;
let refreshScheduled = false;
let widget: Partial<WidgetSnapshot> = {};

const sync = controlled<Required<BackgroundSyncModule>>({
  async setVpnAccessState(allowed, reason, untilMs) {
    access = { allowed, reason, untilMs };
  },
  async cacheSubscription(json) {
    cachedSubscription = json;
  },
  async scheduleSubscriptionRefresh() {
    refreshScheduled = true;
  },
  getLastBackgroundSubscription: async () => backgroundSubscription,
  // Hands an action out once: a second call gets null until the next press. A failure set through
  // the controls is thrown before this body runs, so the action then stays.
  async consumePendingWidgetAction() {
    const action = pendingAction;
    pendingAction = null;
    return action;
  },
});

const bridge = controlled<WidgetBridgeModule>({
  async updateWidget(snapshot) {
    // Merges, so fields missing from this snapshot keep their earlier values.
    widget = { ...widget, ...snapshot };
  },
});

/** The background worker and the home-screen widget of a simulated device. */
export const simulatedBackground = {
  module: sync.api as BackgroundSyncModule,
  controls: sync.controls,
  widgetModule: bridge.api,
  widgetControls: bridge.controls,
  accessState: () => access,
  cachedSubscription: () => cachedSubscription,
  refreshScheduled: () => refreshScheduled,
  /** What the widget shows now. */
  widget: () => widget,
  /** The user presses the widget while the application is closed. */
  pressWidget(action: 'connect' | 'disconnect', locationId?: string): void {
    // Replaces an action not yet consumed. Without a location the key is left out:
    // `pressWidget('connect')` stores just `{ action: 'connect' }`.
    pendingAction = { action, ...(locationId ? { locationId } : {}) };
  },
  /** The worker fetched a subscription while the application was closed. */
  setBackgroundSubscription(json: string | null): void {
    backgroundSubscription = json;
  },
  reset(): void {
    access = null;
    cachedSubscription = null;
    backgroundSubscription = null;
    pendingAction = null;
    refreshScheduled = false;
    widget = {};
    // Also drops failures and delays still queued, which would otherwise hit the next test's
    // calls.
    sync.controls.reset();
    bridge.controls.reset();
  },
};
