import { apiService } from '@/api/apiService';
import { appLog, flushAppLog, readAppLog } from '@/core/appLog';
import { hydrateTelemetryConsent } from '@/core/telemetryConsent';
import type { Translate } from '@/i18n/useTranslation';
import { readNativeDiagnosticLogs } from '@/vpn/nativeBridge';
import {
  buildContext,
  newClientReportId,
  readLogTail,
  readReportIdentity,
  type DiagnosticsReport,
} from './diagnosticsReport';
import { describeDevice } from './diagnosticsSummary';
import { appLogTail, cleanedTail, nativeLogTail, type LogText } from './logTail';

export const MAX_BUNDLE_BYTES = 10_485_760;
const BUNDLE_RESERVE_BYTES = 4096;
const MIN_APP_LOG_BYTES = 65_536;
const NATIVE_LOG_BYTES = 2_097_152;

export const BUNDLE_SECTIONS = {
  diagnostics: '===== diagnostics =====',
  appLog: '===== app.log =====',
  nativeLog: '===== native.log =====',
  xrayErrorLog: '===== xray-error.log =====',
} as const;

/** The screen that the user sent it from. */
export type BundleSource = 'settings' | 'connection_diagnostics' | 'support_chat' | 'android_tv';

export type ManualBundleResult =
  /** The short id is the number that the user gives to support. */
  { ok: true; shortId: string; id?: string } | { ok: false; reason: 'throttled' | 'server' | 'network' };

/** Sends everything that support may need. The user asks for it, so no other consent is needed; never fails. */
export async function sendManualBundle(source: BundleSource = 'settings'): Promise<ManualBundleResult> {
  try {
    appLog.info('diagnostics', `manual bundle requested source=${source}`);
    const { report, text } = await buildManualBundle(source);
    const filename = `corvath-${report.platform}-${report.created_at.replace(/[:.]/g, '-')}.txt`;
    const { status, id, shortId } = await apiService.submitDiagnosticsReport(report, { text, filename });
    if ((status === 200 || status === 201) && shortId) {
      appLog.info('diagnostics', `manual bundle sent short_id=${shortId}`);
      return { ok: true, shortId, id };
    }
    appLog.warn('diagnostics', `manual bundle failed status=${status}`);
    return { ok: false, reason: status === 429 ? 'throttled' : status === 0 ? 'network' : 'server' };
  } catch {
    return { ok: false, reason: 'network' };
  }
}

export async function buildManualBundle(
  source: BundleSource = 'settings',
): Promise<{ report: DiagnosticsReport; text: string }> {
  await flushAppLog();
  const identity = await readReportIdentity();
  const [summary, log, nativeLogs, logTail] = await Promise.all([
    describeDevice(identity),
    readAppLog(MAX_BUNDLE_BYTES).catch(() => ''),
    readNativeDiagnosticLogs(NATIVE_LOG_BYTES),
    readLogTail(),
  ]);
  const text = await composeBundle(summary, log, nativeLogs.native, nativeLogs.xrayError);
  const report: DiagnosticsReport = {
    client_report_id: newClientReportId(),
    kind: 'manual',
    ...identity,
    error_code: 'MANUAL_REPORT',
    message: 'User-initiated diagnostics bundle',
    context: buildContext({ source, analytics_consent: await hydrateTelemetryConsent() }),
    log_tail: logTail,
    created_at: new Date().toISOString(),
  };
  return { report, text };
}

/** Puts the cleaned texts together; logs lose their older lines, so that the whole stays within its bound. */
export async function composeBundle(
  diagnostics: string,
  log: LogText,
  nativeLog: LogText,
  xrayErrorLog: LogText,
): Promise<string> {
  const budget = MAX_BUNDLE_BYTES - BUNDLE_RESERVE_BYTES;
  const summary = await appLogTail(diagnostics, {});
  const native = await nativeLogTail(nativeLog, {});
  const xrayError = await nativeLogTail(xrayErrorLog, {});
  const left = budget - summary.bytes - native.bytes - xrayError.bytes;
  const app = await appLogTail(log, { maxBytes: Math.max(MIN_APP_LOG_BYTES, left) });
  const quarter = { maxBytes: Math.floor(budget / 4) };
  const sections = [
    [BUNDLE_SECTIONS.diagnostics, summary],
    [BUNDLE_SECTIONS.appLog, app],
    [BUNDLE_SECTIONS.nativeLog, await cleanedTail(native.text, quarter)],
    [BUNDLE_SECTIONS.xrayErrorLog, await cleanedTail(xrayError.text, quarter)],
  ] as const;
  const bundle = sections.flatMap(([header, { text }]) => [header, text || '(empty)', '']).join('\n');
  const bytes = sections.reduce((sum, [, section]) => sum + section.bytes, BUNDLE_RESERVE_BYTES);
  return bytes > MAX_BUNDLE_BYTES ? (await cleanedTail(bundle, { maxBytes: MAX_BUNDLE_BYTES })).text : bundle;
}

export function describeManualBundleResult(
  t: Translate,
  result: ManualBundleResult,
): { title: string; message: string } {
  if (result.ok) {
    return {
      title: t('diagnosticsReport.successTitle'),
      message: t('diagnosticsReport.successBody', { id: result.shortId }),
    };
  }
  const messages = { throttled: 'errorThrottled', network: 'errorNetwork', server: 'errorServer' } as const;
  return {
    title: t('diagnosticsReport.errorTitle'),
    message: t(`diagnosticsReport.${messages[result.reason]}`),
  };
}
