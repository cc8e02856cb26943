import { BUILD_ENV } from '@/core/config';
import { allowsThirdPartyTelemetry, isTelemetryEnabled } from '@/core/telemetryConsent';
import { analyticsSdk } from '@/platform/analyticsSdk';
import type { AnalyticsSdkSettings } from '@/platform/analyticsSdk/types';
import { DEFAULT_EVENT_SOURCE, type AnalyticsEventMeta, type EventPayload } from './eventRecord';

/** An outside service, which hears of every event too once it has been activated. */
export class AppMetrica {
  private isActive = false;

  activate(): void {
    if (this.isActive || !allowsThirdPartyTelemetry || !isTelemetryEnabled()) return;
    const settings = appMetricaSettings();
    if (!settings.apiKey) return;
    try {
      analyticsSdk.activate(settings);
      this.isActive = true;
    } catch {
      // The next event tries again.
    }
  }

  report(name: string, payload: EventPayload, meta: AnalyticsEventMeta, installationId: string): void {
    this.activate();
    if (!this.isActive) return;
    try {
      analyticsSdk.reportEvent(name, appMetricaPayload(payload, meta, installationId));
    } catch {
      // The backend has the event.
    }
  }

  setSending(on: boolean): void {
    try {
      analyticsSdk.setDataSendingEnabled(on);
    } catch {
      // A build without the service sends nothing to it.
    }
  }
}

/** The service hears of the events that are handed to it and collects nothing by itself. */
function appMetricaSettings(): AnalyticsSdkSettings {
  return {
    apiKey: BUILD_ENV.APPMETRICA_API_KEY,
    appVersion: eventAppVersion(),
    firstActivationAsUpdate: false,
    logs: false,
    sessionTimeout: 120,
    locationTracking: false,
    sessionsAutoTracking: false,
    activationAsSessionStart: false,
    appOpenTrackingEnabled: false,
    revenueAutoTrackingEnabled: false,
    advIdentifiersTracking: false,
    crashReporting: false,
    nativeCrashReporting: false,
  };
}

export function eventAppVersion(): string {
  return BUILD_ENV.APP_VERSION || BUILD_ENV.VERSION_NAME || BUILD_ENV.BUILD_NUMBER || '';
}

/** The flat attributes that the service takes, without the installation id: that opens a guest's account. */
function appMetricaPayload(
  payload: EventPayload,
  meta: AnalyticsEventMeta,
  installationId: string,
): Record<string, unknown> {
  const attributes = {
    ...payload,
    ...present({
      status: meta.status,
      error_code: meta.errorCode,
      severity: meta.severity,
      duration_ms: meta.durationMs,
      source: meta.source ?? DEFAULT_EVENT_SOURCE,
    }),
  };
  const isSecret = (name: string, value: unknown) =>
    name === 'device_id' || (installationId !== '' && String(value).includes(installationId));
  return Object.fromEntries(
    Object.entries(present(attributes))
      .map(([name, value]) => [name, attributeOf(value)] as const)
      .filter(([name, value]) => !isSecret(name, value)),
  );
}

function present(record: Record<string, unknown>): Record<string, unknown> {
  return Object.fromEntries(
    Object.entries(record).filter(([, value]) => value !== undefined && value !== null),
  );
}

function attributeOf(value: unknown): unknown {
  if (typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean') return value;
  try {
    return value instanceof Date ? value.toISOString() : (JSON.stringify(value) ?? String(value));
  } catch {
    return String(value);
  }
}
