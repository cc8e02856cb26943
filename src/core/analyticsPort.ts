export interface AnalyticsMeta {
  status?: string;
  errorCode?: string;
  durationMs?: number;
}

/** What the layers below the analytics need of it. It is set at start. */
interface AnalyticsPort {
  trackNow(name: string, properties?: Record<string, unknown>, meta?: AnalyticsMeta): void;
}

let analytics: AnalyticsPort | null = null;

export function setAnalytics(port: AnalyticsPort | null): void {
  analytics = port;
}

/** Records an event without waiting for it. */
export function trackNow(name: string, properties?: Record<string, unknown>, meta?: AnalyticsMeta): void {
  analytics?.trackNow(name, properties, meta);
}
