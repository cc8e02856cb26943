/*
 * Turns uncaught errors, failed connections and dropped tunnels into reports and sees to their
 * delivery. Each source ends in `reportError`, which checks consent and limits, stores the report
 * in the pending list and only then starts to send it. What couldn't be sent stays in that list
 * for a later flush; one is planned shortly after installation. The consent generation read at the
 * start goes along through each step, so a change of consent stops work that began before it.
 * Running uploads are shared by report id, which lets a flush pass over them and a withdrawal
 * abort them.
 */
import { apiService } from '@/api/apiService';
import { appLog, flushAppLog, installConsoleCapture } from '@/core/appLog';
import { getAppVersion } from '@/core/config';
import { subscribeDiagnosticsEvents, type DiagnosticsEvent } from '@/core/diagnosticsBus';
import { singleFlight } from '@/tools/singleFlight';
import {
  getTelemetryGeneration,
  hydrateTelemetryConsent,
  isTelemetryEnabled,
  onTelemetryConsentChange,
} from '@/core/telemetryConsent';
import { withTimeout } from '@/tools/withTimeout';
import { appState } from '@/platform/appState';
import { deviceInfo } from '@/platform/deviceInfo';
import { errorHook } from '@/platform/errorHook';
import type { VPNSnapshot, VPNState } from '@/vpn/types';
import { vpnMachine } from '@/vpn/vpnMachine';
import { errorFrom } from '@/tools/thrown';
import {
  buildErrorPayload,
  diagnosticsPlatform,
  normalizeErrorCode,
  type DiagnosticsReport,
} from './diagnosticsReport';
import { pendingReports } from './pendingReports';
import {
  isBlockedByServer,
  noteServerThrottle,
  takeReportSlot,
  type ThrottleRefusal,
} from './reportThrottle';

/**
 * The longest time a fatal error may hold up the end of the application.
 */
const FATAL_GRACE_MS = 1500;
const FIRST_FLUSH_MS = 10_000;
const STACK_LINES = 25;

let installed = false;
let hookInstalled = false;

/** Turns faults of the application and of the connection into reports, until the result is called. */
export function installDiagnostics(): () => void {
  // A second caller gets a remover that does nothing, so it can't end the installation of the
  // first.
  if (installed) return () => undefined;
  installed = true;
  installConsoleCapture();
  appLog.info(
    'app',
    `start version=${getAppVersion()} platform=${diagnosticsPlatform()} os=${deviceInfo.osVersion}`,
  );
  // The hook stays for good, so a second installation must not add another.
  if (!hookInstalled) errorHook.install(reportUncaught);
  hookInstalled = true;

  const removers = [
    followConnectionErrors(),
    subscribeDiagnosticsEvents(reportTunnelDrop),
    onTelemetryConsentChange((enabled) => {
      if (!enabled) withdrawReports();
    }),
    appState.subscribe((state) => {
      // The system may end an application in the background without notice, so the log is written
      // out on leaving the foreground.
      if (state !== 'active') void flushAppLog();
    }),
  ];
  const timer = setTimeout(() => void flushPendingReports().catch(() => undefined), FIRST_FLUSH_MS);
  return () => {
    clearTimeout(timer);
    for (const remove of removers) remove();
    installed = false;
  };
}

type ReportOutcome = 'queued' | 'skipped_consent' | ThrottleRefusal | 'failed';

/** Raises a report, with the user's consent and within limits. Doesn't wait for its delivery; never fails. */
export async function reportError(
  code: unknown,
  message: unknown,
  context?: Record<string, unknown>,
): Promise<ReportOutcome> {
  try {
    // Before this the stored choice may not be loaded, and the check below would judge by a
    // default.
    await hydrateTelemetryConsent();
    // Telemetry that is on again later isn't enough: the number must also be unchanged, or the
    // report is given up.
    const generation = getTelemetryGeneration();
    if (!isAllowed(generation)) return 'skipped_consent';
    const errorCode = normalizeErrorCode(code);
    // Takes the normalized code, so that `configTimeout` and `CONFIG_TIMEOUT` share one limit. It
    // comes before the report is built, which spares that work when the report is refused.
    const refusal = await takeReportSlot(errorCode);
    if (refusal) return refusal;
    appLog.info('diagnostics', `error report ${errorCode}`);
    const report = await buildErrorPayload(errorCode, message, context);
    // Stored before it is sent, so the report outlives a process that ends during the request. The
    // callback lets the list ask for consent again at its own time.
    const added = await pendingReports.add(report, () => isAllowed(generation));
    if (!added || !isAllowed(generation)) return 'skipped_consent';
    void deliver(report, generation).catch(() => undefined);
    return 'queued';
  } catch {
    return 'failed';
  }
}

/** Sends again what is still waiting, oldest first, up to the first sign that the backend can't take it. */
export const flushPendingReports = singleFlight(async (): Promise<void> => {
  await hydrateTelemetryConsent().catch(() => undefined);
  const generation = getTelemetryGeneration();
  const reports = await pendingReports.list();
  if (reports.length === 0) return;
  // Reports left from a time with consent must not wait for the next one.
  if (!isTelemetryEnabled()) return pendingReports.clear();
  if (await isBlockedByServer()) return;

  for (const { client_report_id: id } of reports) {
    // Its first delivery may have come to an end, or still be running.
    const report = (await pendingReports.list()).find((each) => each.client_report_id === id);
    // Consent may have changed during the read above or the previous upload.
    if (!isAllowed(generation)) return;
    if (!report || uploads.has(id)) continue;
    const outcome = await upload(report, generation);
    // The report stays in the list here, and the rest would meet the same refusal.
    if (outcome === 'throttled') return noteServerThrottle();
    if (outcome === 'retry') return;
    // Reached by `sent` and `drop` alike: a report that the backend refuses for good, say with a
    // 400, would otherwise be sent at each flush.
    await pendingReports.remove(id);
  }
});

type UploadOutcome = 'sent' | 'throttled' | 'retry' | 'drop';

/** By report id; each can be called off. */
const uploads = new Map<string, AbortController>();

/**
 * The first attempt, made right after storing. On `retry` the report stays for a flush; every
 * other outcome removes it, a 429 included, which also starts the pause for later reports.
 */
async function deliver(report: DiagnosticsReport, generation: number): Promise<void> {
  const outcome = await upload(report, generation);
  if (outcome === 'retry') return;
  if (outcome === 'throttled') await noteServerThrottle();
  await pendingReports.remove(report.client_report_id);
}

async function upload(report: DiagnosticsReport, generation: number): Promise<UploadOutcome> {
  if (!isAllowed(generation)) return 'drop';
  const cancellation = new AbortController();
  uploads.set(report.client_report_id, cancellation);
  try {
    const { status } = await apiService.submitDiagnosticsReport(report, null, cancellation.signal);
    // Once consent has changed, the status no longer matters: even a 503 gives `drop`, so the
    // report isn't kept for another try.
    return isAllowed(generation) ? outcomeOf(status) : 'drop';
  } finally {
    // Also runs when the request throws. An id left behind would make each later flush pass over
    // that report.
    uploads.delete(report.client_report_id);
  }
}

function outcomeOf(status: number): UploadOutcome {
  if (status === 200 || status === 201) return 'sent';
  if (status === 429) return 'throttled';
  // Status 0 stands for a request without an answer. So 0, 408 and 503 are tried again, while 400
  // or 404 would only repeat themselves.
  return status === 0 || status === 408 || status >= 500 ? 'retry' : 'drop';
}

function isAllowed(generation: number): boolean {
  return isTelemetryEnabled() && getTelemetryGeneration() === generation;
}

function withdrawReports(): void {
  // An aborted upload ends as `drop`, because consent is already off by then, and so doesn't keep
  // its report.
  for (const cancellation of uploads.values()) cancellation.abort();
  void pendingReports.clear();
}

/** Resolves when the application may end: the report then lies on the device. */
function reportUncaught(thrown: unknown, isFatal: boolean): Promise<void> {
  const error = errorFrom(thrown);
  appLog.error('js', isFatal ? 'FATAL uncaught' : 'uncaught', error);
  const noted = Promise.all([
    flushAppLog(),
    reportError(isFatal ? 'JS_FATAL' : 'JS_UNCAUGHT', `${error.name}: ${error.message}`, {
      fatal: isFatal,
      stack: error.stack?.split('\n').slice(0, STACK_LINES).join('\n'),
    }),
  ]).then(() => undefined);
  // Whichever is first counts: both writes are done, or the time is up and the application may end
  // without them.
  return withTimeout(noted, FATAL_GRACE_MS, () => undefined);
}

/** What the user did or already knows, and no fault. */
const EXPECTED_ERRORS: readonly string[] = [
  'CANCELLED',
  'VPN_PERMISSION_DENIED',
  'DEVICE_LIMIT',
  'ACCESS_NOT_ACTIVE',
];

function followConnectionErrors(): () => void {
  let unsubscribe: (() => void) | null = null;
  // Covers a removal before the microtask has run, when there is no subscription to end yet.
  let removed = false;
  // The machine may still be loading: it and the diagnostics can be the first to ask for the other.
  queueMicrotask(() => {
    if (removed) return;
    // Starts from the present state, so an error that was there before the subscription isn't
    // reported.
    let previous = vpnMachine.getSnapshot().state;
    unsubscribe = vpnMachine.subscribe((snapshot) => {
      const from = previous;
      // Updated on each snapshot, so only the step into `error` counts: connecting, error, error
      // gives one report.
      previous = snapshot.state;
      if (snapshot.state === 'error' && from !== 'error') reportConnectionError(snapshot, from);
    });
  });
  return () => {
    removed = true;
    unsubscribe?.();
  };
}

function reportConnectionError({ context }: VPNSnapshot, previousState: VPNState): void {
  const { error, attempts, location, engineId } = context;
  // Codes that aren't listed are reported, and so is an error state without an error, as
  // `VPN_UNKNOWN`.
  if (error && EXPECTED_ERRORS.includes(error.code)) return;
  void reportError(`VPN_${error?.code || 'UNKNOWN'}`, error?.message || 'VPN connect failed', {
    vpn_error_code: error?.code,
    retryable: error?.retryable,
    attempts,
    previous_state: previousState,
    location_id: location?.id,
    location_country: location?.country,
    engine: engineId,
  });
}

/**
 * The reverse of the list of expected errors: a cause that isn't named here goes unreported.
 */
const REPORTED_DROPS: readonly string[] = ['system', 'unknown', 'controlTrafficFailed'];

function reportTunnelDrop({ cause, willReconnect, locationId, country, engineId }: DiagnosticsEvent): void {
  if (!REPORTED_DROPS.includes(cause)) return;
  void reportError('VPN_TUNNEL_DROPPED', `Tunnel dropped unexpectedly (cause=${cause})`, {
    cause,
    will_reconnect: willReconnect,
    location_id: locationId,
    location_country: country,
    engine: engineId,
  });
}
