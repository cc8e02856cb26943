export interface AnalyticsMeta {
  status?: string;
  errorCode?: string;
  durationMs?: number;
}

/** What the layers below the analytics need of it. The analytics service fills the slot at start. */
interface AnalyticsPort {
  trackNow(name: string, properties?: Record<string, unknown>, meta?: AnalyticsMeta): void;
}

let connected: AnalyticsPort | null = null;

export function connectAnalytics(port: AnalyticsPort | null): void {
  connected = port;
}

/** Records an event without waiting for it. */
export function trackNow(name: string, properties?: Record<string, unknown>, meta?: AnalyticsMeta): void {
  connected?.trackNow(name, properties, meta);
}
