import { crashReporter } from '@/platform/crashReporter';
import { errorMonitor } from '@/platform/errorMonitor';
import type { ErrorMonitor, MonitorLevel } from '@/platform/errorMonitor/types';
import { BUILD_ENV } from './config';
import { singleFlight } from '@/tools/singleFlight';
import {
  allowsThirdPartyTelemetry,
  getTelemetryGeneration,
  hydrateTelemetryConsent,
  isTelemetryEnabled,
  onTelemetryConsentChange,
  waitForTelemetryNativeConsent,
} from './telemetryConsent';
import { scrubTelemetry, scrubTelemetryError, scrubTelemetryText } from './telemetryScrub';

type Context = Record<string, unknown>;

interface Breadcrumb {
  category: string;
  message: string;
  level?: MonitorLevel;
  data?: Context;
}

export function addBreadcrumb({ category, message, level = 'info', data }: Breadcrumb): void {
  report(() => {
    const breadcrumb = {
      category: scrubTelemetryText(category),
      message: scrubTelemetryText(message),
      level,
      data: scrubContext(data),
    };
    quietly(() => errorMonitor.addBreadcrumb(breadcrumb));
    const line = `[${level}] ${breadcrumb.category}: ${breadcrumb.message}`;
    quietly(() => crashReporter.log(line + contextLine(breadcrumb.data)));
  });
}

export function captureError(error: unknown, context?: Context): void {
  report(() => {
    const scrubbed = scrubTelemetryError(error);
    const extra = scrubContext(context);
    quietly(() => errorMonitor.captureError(scrubbed, extra));
    if (extra) quietly(() => crashReporter.log(`context:${contextLine(extra)}`));
    void sendCrashReport(scrubbed);
  });
}

export function captureMessage(name: string, context?: Context, level: MonitorLevel = 'warning'): void {
  report(() => {
    const scrubbed = scrubTelemetryText(name);
    const extra = scrubContext(context);
    const monitorLevel = level === 'warning' || level === 'error' ? level : 'info';
    quietly(() => errorMonitor.captureMessage(scrubbed, monitorLevel, extra));
    if (extra) quietly(() => crashReporter.log(`${scrubbed}:${contextLine(extra)}`));
    void sendCrashReport(Object.assign(new Error(scrubbed), { name: scrubbed }));
  });
}

let userId: string | null | undefined;

/** Without consent the user is only remembered, for a later one. */
export function setUser(id?: string | null): void {
  userId = id;
  report(() => {
    const scrubbed = id ? scrubTelemetryText(id) : '';
    quietly(() => errorMonitor.setUser(scrubbed || null));
    crashReporter.setUserId(scrubbed).catch(() => undefined);
  });
}

let startedIn = -1;

/** Starts error monitoring, once for each consent; resolves to nothing when it must not run. */
export const initSentry = singleFlight(async (): Promise<ErrorMonitor | undefined> => {
  const consent = await hydrateTelemetryConsent();
  if (!consent || !shouldInitSentry()) return undefined;
  const generation = getTelemetryGeneration();
  const isAllowed = () => isTelemetryEnabled() && getTelemetryGeneration() === generation;
  if (!isAllowed()) return undefined;
  if (startedIn !== generation) {
    errorMonitor.start({
      dsn: BUILD_ENV.SENTRY_DSN.trim(),
      environment: getSentryEnvironment(),
      release: getSentryRelease(),
      dist: getSentryDist(),
      isAllowed,
      scrub: scrubTelemetry,
    });
    startedIn = generation;
  }
  return errorMonitor;
});

export function shouldInitSentry(): boolean {
  return allowsThirdPartyTelemetry && BUILD_ENV.SENTRY_DSN.trim() !== '';
}

export function getSentryRelease(): string {
  const version = BUILD_ENV.APP_VERSION.trim() || BUILD_ENV.VERSION_NAME.trim() || '0.0.0';
  return `corvath-mobile@${version}+${BUILD_ENV.BUILD_NUMBER.trim() || '0'}`;
}

export const getSentryEnvironment = (): string => BUILD_ENV.APP_ENV.trim() || 'production';
export const getSentryDist = (): string => 'android';

onTelemetryConsentChange((enabled) => {
  if (!enabled) quietly(() => errorMonitor.stop());
  // The session may have named the user before the stored consent was read.
  else if (userId) setUser(userId);
});

/** Reporting never fails its caller, and with consent off it doesn't even look at what it was given. */
function report(work: () => void): void {
  if (allowsThirdPartyTelemetry && isTelemetryEnabled()) quietly(work);
}

function quietly(work: () => void): void {
  try {
    work();
  } catch {
    // A report that can't be made is lost; the fault it was about has been handled by its finder.
  }
}

async function sendCrashReport(error: Error): Promise<void> {
  const generation = getTelemetryGeneration();
  const isAllowed = () => isTelemetryEnabled() && getTelemetryGeneration() === generation;
  try {
    // After each choice on telemetry, unsent reports are deleted: this one must not be among them.
    await waitForTelemetryNativeConsent();
    if (!isAllowed()) return;
    await crashReporter.recordError(error);
    if (isAllowed()) crashReporter.sendUnsentReports();
    else await crashReporter.deleteUnsentReports();
  } catch {
    // A crash report that can't be made or sent is lost.
  }
}

function scrubContext(context: Context | undefined): Context | undefined {
  return context && (scrubTelemetry(context) as Context);
}

function contextLine(context: Context | undefined): string {
  return Object.entries(context ?? {})
    .filter(([, value]) => value !== null && value !== undefined && value !== '')
    .map(([name, value]) => ` ${name}=${typeof value === 'object' ? JSON.stringify(value) : String(value)}`)
    .join('');
}
