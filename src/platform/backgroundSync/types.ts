/** The application's own native module that works while the application is closed. */
export interface BackgroundSyncModule {
  /** The tunnel side's copy of what the subscription allows. */
  setVpnAccessState?(
    allowed: boolean,
    reason: 'allowed' | 'subscription_expired' | 'traffic_limit',
    untilMs: number,
  ): Promise<void> | void;
  cacheSubscription?(json: string): Promise<void> | void;
  scheduleSubscriptionRefresh?(): Promise<void> | void;
  /** JSON text `{data, accountId}`, or null. */
  getLastBackgroundSubscription?(): Promise<string | null>;
  /** Hands out the waiting widget action once. */
  consumePendingWidgetAction?(): Promise<{ action: string; locationId?: string } | null>;
}
