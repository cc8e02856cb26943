import type { AnalyticsMeta } from '@/core/analyticsPort';
import { randomUUID } from '@/platform/random';

/** Marks the events that the application raises itself. */
export const DEFAULT_EVENT_SOURCE = 'mobile_client';

export interface AnalyticsEventMeta extends AnalyticsMeta {
  screen?: string;
  severity?: string;
  source?: string;
}

export type EventPayload = Record<string, unknown>;

/** An event as it is kept and sent. */
export interface AnalyticsEvent {
  event_id: string;
  event_type: string;
  occurred_at: string;
  platform: 'android';
  app_surface: 'mobile';
  app_version: string;
  device_id: string;
  install_id: string;
  session_id: string;
  screen: string;
  status?: string;
  error_code?: string;
  severity?: string;
  duration_ms?: number;
  source: string;
  payload: EventPayload;
}

/** "evt_", "install_" or "sess_" and something that no other device has. */
export function newId(prefix: string): string {
  return `${prefix}_${randomPart()}`;
}

function randomPart(): string {
  try {
    return randomUUID();
  } catch {
    return Date.now().toString(36) + Math.random().toString(36).slice(2, 12);
  }
}
