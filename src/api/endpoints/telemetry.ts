/*
 * Posts events, attribution and diagnostics to the backend, and reads app configuration,
 * incidents, streaks and proof data from it. Most functions start a request and pass its promise,
 * with a failure text, to acceptedOf when the answer carries nothing to read, or to resultOf with
 * an optional parser when it does. Incident and streak parsers take unknown data and fill gaps
 * with neutral values. Diagnostics stand apart: that function reads the answer itself and turns a
 * failure into a status number.
 */
import { TransportFailure } from '@/api/http';
import { asRecord, firstPresent, firstString, type JsonRecord } from '@/tools/jsonRecord';
import type { ApiResult } from '@/api/result';
import { api } from '@/api/transport';
import { uploadForm } from '@/api/upload';
import { BUILD_ENV } from '@/core/config';
import { formParts } from '@/platform/formParts';

import { acceptedOf, resultOf } from './envelope';

/**
 * Built by normalizeIncident, so a text the backend left out is an empty string here, not
 * undefined. Two fields differ: status falls back to "investigating", and resolvedAt is null while
 * no end is known.
 */
export interface ServiceIncident {
  id: string;
  revision: string;
  title: string;
  summary: string;
  details: string;
  status: string;
  severity: string;
  actionUrl: string;
  startedAt: string;
  resolvedAt: string | null;
  /**
   * An update without its own status takes that of the incident.
   */
  updates: { status: string; message: string; publishedAt: string }[];
}

export interface Streak {
  current: number;
  best: number;
  lastUsedDate: string | null;
  state: string;
  protectedSince: string | null;
  /**
   * Left out altogether, not set to undefined, when the answer has no list.
   */
  week?: boolean[];
}

/** As the backend sends it; whatever is missing takes its neutral value where it is read. */
export interface RemoteAppConfig {
  force_update?: boolean;
  min_supported_version?: string;
  latest_version?: string;
  update_url?: string;
  update_message?: string;
  distribution_channel?: string;
  banner?: { active?: boolean; message?: string; type?: string };
  feature_flags?: Record<string, unknown>;
}

/**
 * Where the device is and how it is connected. An absent field still goes into the query, as an
 * empty string.
 */
export interface IncidentContext {
  networkType?: string;
  locationKind?: string;
  locationId?: string;
  country?: string;
  carrier?: string;
}

interface DiagnosticUpload {
  /** Of the HTTP answer; 0 when there was none. */
  status: number;
  /**
   * Both ids are absent after a failure, or when the answer names none.
   */
  id?: string;
  shortId?: string;
}

/**
 * The push queue delivers through this function. It passes the moment the event happened, so an
 * event that waited for a session or a retry keeps its own time.
 */
export function ingestUserEvent(
  eventType: string,
  payload: object = {},
  deviceId?: string,
  occurredAt?: string,
): Promise<ApiResult> {
  // Spreading undefined or an empty string adds nothing, so an unknown device or time leaves its
  // key out of the body.
  const body = {
    event_type: eventType,
    payload,
    ...(deviceId && { device_id: deviceId }),
    ...(occurredAt && { occurred_at: occurredAt }),
  };
  return acceptedOf(api.post('/user/events/', body), 'Не удалось отправить событие');
}

/**
 * Sends a batch in one request. The signal lets the caller drop it, and the limit of 5 seconds
 * replaces the usual 15.
 */
export function ingestAnalyticsEvents(events: readonly object[], signal?: AbortSignal): Promise<ApiResult> {
  return acceptedOf(
    api.post('/analytics/events/', { events }, { timeout: 5000, signal }),
    'Не удалось отправить аналитику',
  );
}

export function reportInstallAttribution(attribution: object): Promise<ApiResult> {
  return acceptedOf(
    api.post('/attribution/install/', attribution),
    'Не удалось отправить источник установки',
  );
}

/** Sends a report, as a form with the log beside it when there is one. */
export async function submitDiagnosticsReport(
  report: object,
  bundle?: { text: string; filename: string } | null,
  signal?: AbortSignal,
): Promise<DiagnosticUpload> {
  // Nothing thrown by the request or by reading its answer leaves this function; the caller tells
  // outcomes apart by status.
  try {
    const { status, data: body } = await (bundle
      ? uploadForm('/diagnostics/reports/', reportForm(report, bundle))
      : api.post('/diagnostics/reports/', report, { timeout: 15_000, signal }));
    // The fields may be wrapped in "data" or lie at the top: { data: { id: 5 } } and { id: 5 }
    // both give the id "5".
    const data = asRecord(asRecord(body)?.data ?? body);
    const id = firstPresent(data, ['id']);
    const shortId = firstPresent(data, ['short_id']);
    return {
      status,
      ...(id !== undefined && { id: String(id) }),
      ...(shortId !== undefined && { shortId: String(shortId) }),
    };
  } catch (failure) {
    // An HTTP refusal keeps its number, so a 413 gives { status: 413 }. A time-out, a cancelled
    // request or a page shown by the network has no response and gives 0.
    return { status: failure instanceof TransportFailure ? (failure.response?.status ?? 0) : 0 };
  }
}

/**
 * Makes one form field of each top-level entry in the report and puts the log in after them, under
 * "bundle".
 */
function reportForm(report: object, bundle: { text: string; filename: string }): FormData {
  const form = new FormData();
  for (const [key, value] of Object.entries(report)) {
    // String(null) would send the word "null" as if it were a value.
    if (value === null || value === undefined) continue;
    // A form field holds text: { a: 1 } goes as {"a":1} in JSON, and true as "true".
    form.append(key, typeof value === 'object' ? JSON.stringify(value) : String(value));
  }
  formParts.appendText(form, 'bundle', bundle);
  return form;
}

/**
 * No parser is given, so field names keep the backend's snake_case and a reader must expect any of
 * them to be missing.
 */
export function getAppConfig(): Promise<ApiResult<RemoteAppConfig>> {
  const params = { platform: 'android', app_version: BUILD_ENV.APP_VERSION || '' };
  return resultOf(
    api.get('/app-config/', { params, timeout: 8000 }),
    undefined,
    'Неверный формат app-config',
  );
}

export function getServiceIncidents(context: IncidentContext = {}): Promise<ApiResult<ServiceIncident[]>> {
  const params = {
    platform: 'android',
    app_version: BUILD_ENV.APP_VERSION || '',
    network_type: context.networkType ?? '',
    location_kind: context.locationKind ?? '',
    location_id: context.locationId ?? '',
    country: context.country ?? '',
    carrier: context.carrier ?? '',
  };
  return resultOf(
    api.get('/service-incidents/', { params, timeout: 8000 }),
    (data) => {
      // Undefined sets an answer without a list apart from an empty list, which validly says that
      // there are no incidents.
      if (!Array.isArray(data.incidents)) return undefined;
      const incidents: ServiceIncident[] = data.incidents.map(normalizeIncident);
      // Without a title or a summary there is nothing to tell. This also drops entries that
      // weren't records, as normalizeIncident turns those into empty texts.
      return incidents.filter(({ title, summary }) => title || summary);
    },
    'Неверный формат статуса инфраструктуры',
  );
}

/**
 * Takes any value: something other than a record is read as an empty one, and a list of updates
 * that isn't an array as no updates.
 */
export function normalizeIncident(value: unknown): ServiceIncident {
  const record = asRecord(value) ?? {};
  const updates = Array.isArray(record.updates) ? record.updates : [];
  // Accepts null because asRecord gives that for an update that isn't a record; such an update
  // stays in the list with empty texts.
  const text = (from: JsonRecord | null, ...keys: string[]) => firstString(from, keys) ?? '';
  // Worked out before the result, since the updates below fall back to it. An empty status counts
  // as a missing one.
  const status = text(record, 'status') || 'investigating';
  return {
    id: text(record, 'id'),
    revision: text(record, 'revision'),
    title: text(record, 'title'),
    summary: text(record, 'summary'),
    details: text(record, 'details'),
    status,
    severity: text(record, 'severity'),
    actionUrl: text(record, 'action_url', 'actionUrl'),
    startedAt: text(record, 'started_at', 'startedAt'),
    resolvedAt: text(record, 'resolved_at', 'resolvedAt') || null,
    updates: updates.map(asRecord).map((update) => ({
      status: text(update, 'status') || status,
      message: text(update, 'message'),
      publishedAt: text(update, 'published_at', 'publishedAt'),
    })),
  };
}

export function getStreak(): Promise<ApiResult<Streak>> {
  return resultOf(api.get('/streak/', { timeout: 8000 }), normalizeStreak, 'Неверный формат streak');
}

/**
 * Has an empty body and is read by the same parser as getStreak, so a caller can replace its
 * streak with either answer.
 */
export function pingStreak(): Promise<ApiResult<Streak>> {
  return resultOf(
    api.post('/streak/ping/', {}, { timeout: 8000 }),
    normalizeStreak,
    'Неверный формат streak ping',
  );
}

/**
 * Fields may come under several spellings. Missing counts become 0, missing dates null and a
 * missing state "active"; entries of the week become booleans, so [1, 0] gives [true, false].
 */
export function normalizeStreak(value: unknown): Streak {
  const record = asRecord(value) ?? {};
  return {
    current: Number(firstPresent(record, ['current', 'streak_current']) ?? 0),
    best: Number(firstPresent(record, ['best', 'streak_best']) ?? 0),
    lastUsedDate: (firstPresent(record, ['lastUsedDate', 'last_used_date']) as string) ?? null,
    state: (record.state as string) ?? 'active',
    protectedSince: (firstPresent(record, ['protectedSince', 'protected_since']) as string) ?? null,
    ...(Array.isArray(record.week) && { week: record.week.map(Boolean) }),
  };
}

export function getSocialProof(limit = 6): Promise<ApiResult<JsonRecord>> {
  return resultOf(
    api.get('/social-proof/', { params: { limit }, timeout: 8000 }),
    undefined,
    'Неверный формат social proof',
  );
}

/**
 * The flag travels as the text "true" or "false". An empty language becomes undefined, which
 * leaves the header out.
 */
export function getProtectionProof(vpnConnected: boolean, language?: string): Promise<ApiResult<JsonRecord>> {
  return resultOf(
    api.get('/protection-proof/', {
      params: { vpn_connected: String(vpnConnected) },
      headers: { 'Accept-Language': language || undefined },
      timeout: 5000,
    }),
    undefined,
    'Неверный формат protection proof',
  );
}
