import { readAppLog } from '@/core/appLog';
import { getAppVersion } from '@/core/config';
import { getDeviceId } from '@/core/identity';
import { scrubLogText, tailLines, utf8ByteLength } from '@/core/logRedaction';
import { scrubTelemetry } from '@/core/telemetryScrub';
import { deviceInfo } from '@/platform/deviceInfo';
import { randomUUID } from '@/platform/random';
import { readNativeDiagnosticLogs } from '@/vpn/nativeBridge';
import { textOf } from '@/tools/jsonRecord';
import { analyticsService } from './analyticsService';
import { appLogTail, nativeLogTail, type LogText } from './logTail';

export const MAX_ERROR_CODE = 64;
export const MAX_MESSAGE = 2000;
export const MAX_CONTEXT_BYTES = 16_384;
export const MAX_LOG_TAIL_BYTES = 262_144;
export const LOG_TAIL_LINES = 300;
export const NATIVE_TAIL_BYTES = 49_152;

/** What the backend learns of a fault. */
export interface DiagnosticsReport {
  client_report_id: string;
  kind: 'error' | 'manual';
  platform: 'android' | 'android_tv';
  app_version: string;
  os_version: string;
  device_id: string;
  install_id: string;
  error_code: string;
  message: string;
  context: Record<string, unknown>;
  log_tail: string;
  created_at: string;
}

export type ReportIdentity = Pick<
  DiagnosticsReport,
  'platform' | 'app_version' | 'os_version' | 'device_id' | 'install_id'
>;

export async function buildErrorPayload(
  code: unknown,
  message: unknown,
  context?: Record<string, unknown>,
): Promise<DiagnosticsReport> {
  const [identity, logTail] = await Promise.all([readReportIdentity(), readLogTail()]);
  return {
    client_report_id: newClientReportId(),
    kind: 'error',
    ...identity,
    error_code: normalizeErrorCode(code),
    message: scrubLogText(textOf(message)).slice(0, MAX_MESSAGE),
    context: buildContext(context),
    log_tail: logTail,
    created_at: new Date().toISOString(),
  };
}

export async function readReportIdentity(): Promise<ReportIdentity> {
  const [deviceId, installId] = await Promise.all([
    getDeviceId().catch(() => ''),
    analyticsService.getDiagnosticsInstallId(),
  ]);
  return {
    platform: diagnosticsPlatform(),
    app_version: getAppVersion(),
    os_version: deviceInfo.osVersion,
    device_id: deviceId,
    install_id: installId,
  };
}

export function diagnosticsPlatform(): DiagnosticsReport['platform'] {
  return deviceInfo.isTV ? 'android_tv' : 'android';
}

/** "connectionTimeout" becomes "CONNECTION_TIMEOUT". */
export function normalizeErrorCode(value: unknown): string {
  const code = textOf(value)
    .replace(/([a-z\d])([A-Z])/g, '$1_$2')
    .toUpperCase()
    .replace(/[^A-Z\d]+/g, '_')
    .replace(/^_|_$/g, '')
    .slice(0, MAX_ERROR_CODE)
    .replace(/_$/, '');
  return code || 'UNKNOWN';
}

const MAX_CONTEXT_TEXT = 2000;
const MAX_CONTEXT_ITEMS = 50;
const MAX_SHORT_TEXT = 500;
/** A shortened context takes no further entry once less than this is free. */
const CONTEXT_RESERVE_BYTES = 600;

/** The record without secrets, and small enough to be sent. */
export function buildContext(context: Record<string, unknown> = {}): Record<string, unknown> {
  const cleaned = bounded(scrubTelemetry(context)) as Record<string, unknown>;
  try {
    const isSmall = utf8ByteLength(JSON.stringify(cleaned)) <= MAX_CONTEXT_BYTES;
    return isSmall ? cleaned : shortened(cleaned);
  } catch {
    return { truncated: true, reason: 'unserializable' };
  }
}

function bounded(value: unknown): unknown {
  if (typeof value === 'string') return scrubLogText(value).slice(0, MAX_CONTEXT_TEXT);
  if (Array.isArray(value)) return value.slice(0, MAX_CONTEXT_ITEMS).map(bounded);
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([name, field]) => [name, bounded(field)]));
}

/** The first plain values, as many as fit. */
function shortened(context: Record<string, unknown>): Record<string, unknown> {
  const result: Record<string, unknown> = { truncated: true };
  let bytes = utf8ByteLength(JSON.stringify(result));
  for (const [name, value] of Object.entries(context)) {
    if (value === undefined || typeof value === 'object') continue;
    const short = typeof value === 'string' ? value.slice(0, MAX_SHORT_TEXT) : value;
    // Of the two braces around a single entry, one is counted: it stands for the comma.
    bytes += utf8ByteLength(JSON.stringify({ [name]: short })) - 1;
    if (bytes > MAX_CONTEXT_BYTES) break;
    result[name] = short;
    if (bytes > MAX_CONTEXT_BYTES - CONTEXT_RESERVE_BYTES) break;
  }
  return result;
}

export async function readLogTail(): Promise<string> {
  const [appLog, { native, xrayError }] = await Promise.all([
    readAppLog(MAX_LOG_TAIL_BYTES, LOG_TAIL_LINES).catch(() => ''),
    readNativeDiagnosticLogs(NATIVE_TAIL_BYTES),
  ]);
  return composeLogTail(appLog, native, xrayError);
}

export async function composeLogTail(
  appLog: LogText,
  nativeLog: LogText,
  xrayErrorLog: LogText,
): Promise<string> {
  const [app, native, xrayError] = await Promise.all([
    appLogTail(appLog, { maxBytes: MAX_LOG_TAIL_BYTES, maxLines: LOG_TAIL_LINES }),
    nativeLogTail(nativeLog, { maxBytes: 32_768, maxLines: 120 }),
    nativeLogTail(xrayErrorLog, { maxBytes: 16_384, maxLines: 60 }),
  ]);
  const sections = [
    ...(native.text ? ['--- native.log ---', native.text] : []),
    ...(xrayError.text ? ['--- xray-error.log ---', xrayError.text] : []),
    '--- app.log ---',
    app.text,
  ];
  return tailLines(sections.join('\n'), MAX_LOG_TAIL_BYTES);
}

/** A random version 4 UUID, also where the platform has none to give. */
export function newClientReportId(): string {
  try {
    return randomUUID();
  } catch {
    return 'xxxxxxxx-xxxx-4xxx-yxxx-xxxxxxxxxxxx'.replace(/[xy]/g, (place) => {
      const digit = Math.floor(Math.random() * 16);
      return (place === 'x' ? digit : 8 + (digit % 4)).toString(16);
    });
  }
}
