/*
 * Manages the account's devices, the subscription link for other clients, and the list of
 * locations. Requests identify this installation by an id from the identity module or from
 * storage, and their answers are normalized into app records. Removing and renaming go through
 * ownerCheck first, which can refuse without a request. Adding a subscription device has an
 * outcome type of its own, since its callers need the reason for a refusal, and it must not be
 * sent twice.
 */
import { dedupeDevices, normalizeDevice } from '@/api/deviceRecords';
import { normalizeLocation } from '@/api/locationRecords';
import { TransportFailure } from '@/api/http';
import { handleError, type ApiFailure, type ApiResult } from '@/api/result';
import { asRecord, firstPresent, stringFrom, type JsonRecord } from '@/tools/jsonRecord';
import { api } from '@/api/transport';
import { applyTcpPingsToLocations } from '@/servers/pings';
import { getDeviceId, getDeviceName, getDeviceType, getFormFactor } from '@/core/identity';
import { apiPath } from '@/tools/path';
import type { Device, Location } from '@/core/records';
import { storage } from '@/core/storage';

import { acceptedOf, resultOf } from './envelope';

/**
 * Null marks a value that the answer left out or sent in another type.
 */
export interface PulseToken {
  registered: boolean;
  token: string | null;
  intervalSeconds: number | null;
  ttlSeconds: number | null;
}

/** What another VPN client needs to take over the account's subscription. */
export interface SubscriptionDeviceConnect {
  deviceId: string | null;
  platform: string | null;
  recommendedClientId: string | null;
  clients: { id: string; name: string; recommended: boolean; downloadUrl: string; connectUrl: string }[];
  subscriptionUrl: string;
  qrSvg: string | null;
  tvImportUrl: string | null;
}

export type SubscriptionDeviceOutcome =
  | { ok: true; device: Device; connect: SubscriptionDeviceConnect }
  | {
      /**
       * Derived from the HTTP status and the error code together; network means that no answer
       * came, so the device may exist all the same.
       */
      ok: false;
      reason: 'device_limit' | 'forbidden' | 'not_active' | 'bad_platform' | 'network' | 'unknown';
      message: string;
      limit?: number | null;
      used?: number | null;
    };

export function getDevices(signal?: AbortSignal): Promise<ApiResult<Device[]>> {
  // The request is given as a function because the device id has to be awaited before it can be
  // built. Data that isn't a list counts as no devices and not as an error.
  return resultOf(
    async () => {
      const deviceId = await getDeviceId();
      const headers = { 'X-Device-Id': deviceId };
      return api.get('/devices/', { params: { device_id: deviceId }, headers, signal });
    },
    (data) => dedupeDevices(Array.isArray(data) ? data.map(normalizeDevice) : []),
  );
}

/** Takes a device slot of the account for this installation; the record comes as the backend sent it. */
export async function registerCurrentDevice(): Promise<ApiResult<JsonRecord | null>> {
  try {
    const [deviceId, name] = await Promise.all([getDeviceId(), getDeviceName()]);
    const type = getDeviceType();
    const body = {
      device_id: deviceId,
      type,
      platform: platformOf(type),
      name,
      model_name: name,
      form_factor: getFormFactor(),
    };
    // The await keeps a rejection inside this try; returning the bare promise would let it pass
    // the catch.
    return await acceptedOf(
      api.post('/devices/register_current/', body),
      'Неверный формат ответа',
      (data) => data ?? null,
    );
  } catch (failure) {
    return handleError(failure);
  }
}

/**
 * Maps macbook to macos and keeps the three names that serve as both type and platform; another
 * type, such as tv, becomes other.
 */
function platformOf(type: string): string {
  if (type === 'macbook') return 'macos';
  return ['windows', 'android', 'ios'].includes(type) ? type : 'other';
}

export function createDevice(name: string, type: string, platform?: string): Promise<ApiResult> {
  const implied = type === 'android' ? 'android' : 'ios';
  return resultOf(api.post('/devices/', { name, type, platform: platform ?? implied }));
}

export function getPulseToken(): Promise<ApiResult<PulseToken>> {
  return resultOf(
    async () => {
      const deviceId = await getDeviceId();
      const options = { timeout: 8000, headers: { 'X-Device-Id': deviceId } };
      return api.post('/devices/pulse-token/', { device_id: deviceId }, options);
    },
    (data) => {
      const answer = asRecord(data);
      if (!answer) return undefined;
      const { token } = answer;
      // Strict on types: registered must be exactly true, an empty token becomes null, and an
      // interval sent as the text '30' is null too.
      return {
        registered: answer.registered === true,
        token: typeof token === 'string' && token ? token : null,
        intervalSeconds: finite(firstPresent(answer, ['intervalSeconds', 'interval_seconds'])),
        ttlSeconds: finite(firstPresent(answer, ['ttlSeconds', 'ttl_seconds'])),
      };
    },
  );
}

export async function deleteDevice(
  deviceId: string,
  clientDeviceId?: string | null,
): Promise<ApiResult<undefined>> {
  // Asked first, so a child's session sends nothing; the current id it returns is used again
  // below.
  const { refusal, currentId } = await ownerCheck('Недостаточно прав для удаления устройства');
  if (refusal) return refusal;
  // The stored id may match the record's id or the client's, so both are compared. The check for a
  // current id matters: without it, a null id would equal a null clientDeviceId and block the
  // removal.
  if (currentId && (currentId === deviceId || currentId === clientDeviceId)) {
    return { success: false, error: 'Нельзя удалить текущее устройство' };
  }
  try {
    // Falls back to the installation's own id when storage has no current device.
    const headers = { 'X-Device-Id': currentId || (await getDeviceId()) };
    const result = await acceptedOf(
      api.delete(apiPath`/devices/${deviceId}/`, { headers }),
      'Неверный формат ответа',
    );
    // Drops whatever data came with the success, as the result type promises undefined.
    return result.success ? { success: true, data: undefined } : result;
  } catch (failure) {
    return handleError(failure);
  }
}

/** Whether the device may be gone although its removal failed: only the service's list tells. */
export function mayBeRemoved({ httpStatus, unanswered }: ApiFailure): boolean {
  // Without a status, a removal is in doubt only if the request went unanswered; a local refusal
  // has neither and gives false. With one, 404, 408 and 503 give true and 403 gives false.
  if (httpStatus === undefined) return unanswered === true;
  // "Not found" is also what a repeated request gets.
  return httpStatus === 404 || httpStatus === 408 || httpStatus >= 500;
}

export async function updateDeviceName(
  deviceId: string,
  name?: string,
  displayFormFactor?: string,
): Promise<ApiResult<Device>> {
  const { refusal } = await ownerCheck('Недостаточно прав для переименования устройства');
  if (refusal) return refusal;
  // The form factor's key is left out when it is missing or empty, so a plain rename doesn't send
  // one.
  const body = { name, ...(displayFormFactor && { displayFormFactor }) };
  return resultOf(api.patch(apiPath`/devices/${deviceId}/update_name/`, body), normalizeDevice);
}

export function disableDevice(deviceId: string): Promise<ApiResult> {
  return resultOf(api.patch(apiPath`/devices/${deviceId}/disable/`));
}

/** Only the owner's session may change the account's devices; asked before anything is sent. */
export async function ownerCheck(
  refusalText: string,
): Promise<{ refusal: ApiFailure | null; currentId: string | null }> {
  try {
    const [role, currentId] = await Promise.all([storage.getUserRole(), storage.getCurrentDeviceId()]);
    // Any role but owner is refused, a missing one included. The current id is returned in both
    // cases.
    return { refusal: role === 'owner' ? null : { success: false, error: refusalText }, currentId };
  } catch (failure) {
    // Storage that can't be read refuses as well, so a failed check never lets a change through.
    return { refusal: handleError(failure), currentId: null };
  }
}

const NOT_PREPARED = 'Не удалось подготовить доступ. Попробуйте ещё раз.';

/**
 * Adds a device that uses the subscription link in another client. Sent once: a repeated request would add a
 * second device.
 */
export async function createSubscriptionDevice(
  platform: string,
  name?: string,
): Promise<SubscriptionDeviceOutcome> {
  // A blank name becomes empty text, which is falsy and keeps the name out of the body.
  const trimmed = name?.trim();
  try {
    // The _fallbackTried flag presents the fallback as already used, so the transport doesn't
    // repeat the request elsewhere.
    const { data: body } = await api.request({
      method: 'POST',
      path: '/web/devices/',
      body: { platform, ...(trimmed && { name: trimmed }) },
      timeout: 30_000,
      _fallbackTried: true,
    });
    // Success takes both the record and a usable link; an accepted answer without the link ends as
    // unknown.
    const data = body?.success === true ? asRecord(body.data) : null;
    const connect = normalizeSubscriptionConnect(data?.connect);
    if (data && connect) return { ok: true, device: normalizeDevice(data.device), connect };
    return { ok: false, reason: 'unknown', message: NOT_PREPARED };
  } catch (failure) {
    const answer = failure instanceof TransportFailure ? failure.response : undefined;
    // No response doesn't mean that no device was added. Callers should reload the list before
    // trying again.
    if (!answer) return { ok: false, reason: 'network', message: NOT_PREPARED };
    const body = asRecord(answer.data);
    const code = body?.errorCode ?? body?.error_code;
    const message = typeof body?.error === 'string' ? body.error : NOT_PREPARED;
    // Both the status and this exact code are needed: a 409 with device_limit_exceeded falls
    // through and ends as unknown.
    if (answer.status === 409 && code === 'device_limit') {
      return {
        ok: false,
        reason: 'device_limit',
        message,
        limit: finite(body?.limit),
        used: finite(body?.used),
      };
    }
    // The child's code tells a lack of rights from a subscription that isn't active; other codes
    // count as the latter.
    if (answer.status === 403) {
      return { ok: false, reason: code === 'child_forbidden' ? 'forbidden' : 'not_active', message };
    }
    return { ok: false, reason: answer.status === 400 ? 'bad_platform' : 'unknown', message };
  }
}

export function getSubscriptionDeviceConnect(
  deviceId: string,
): Promise<ApiResult<SubscriptionDeviceConnect>> {
  return resultOf(
    api.get(apiPath`/web/devices/${deviceId}/connect/`, { timeout: 15_000 }),
    (data) => normalizeSubscriptionConnect(data) ?? undefined,
  );
}

export function normalizeSubscriptionConnect(value: unknown): SubscriptionDeviceConnect | null {
  const record = asRecord(value);
  const subscriptionUrl = stringFrom(asRecord(record?.manual)?.subscription_url);
  // The manual link is the one required part, since a client can be set up by hand with it. The
  // other fields may be null.
  if (!record || !subscriptionUrl) return null;
  const text = (key: string) => stringFrom(record[key]) ?? null;
  // Clients are cleaned in steps: non-objects go, missing texts become empty, and entries without
  // an id, a name or a connect link are dropped. One without a download link stays, with empty
  // text there.
  return {
    deviceId: text('device_id'),
    platform: text('platform'),
    recommendedClientId: text('recommended_client_id'),
    clients: (Array.isArray(record.clients) ? record.clients : [])
      .map(asRecord)
      .filter((client) => client !== null)
      .map((client) => ({
        id: stringFrom(client.id) ?? '',
        name: stringFrom(client.name) ?? '',
        recommended: client.recommended === true,
        downloadUrl: stringFrom(client.download_url) ?? '',
        connectUrl: stringFrom(client.connect_url) ?? '',
      }))
      .filter((client) => client.id && client.name && client.connectUrl),
    subscriptionUrl,
    qrSvg: text('qr_svg'),
    tvImportUrl: text('tv_import_url'),
  };
}

/**
 * Unlike the device list, data that isn't a list is a failure here. Locations without an id are
 * dropped.
 */
export function getLocations(accessToken?: string): Promise<ApiResult<Location[]>> {
  return resultOf(api.get('/locations/', { timeout: 4000, accessToken }), (data) =>
    Array.isArray(data) ? data.map(normalizeLocation).filter((location) => location.id) : undefined,
  );
}

/** Measures the locations from this device; the backend isn't asked. */
export async function pingLocations(locations: Location[]): Promise<ApiResult<Location[]>> {
  try {
    // The addresses to measure come from storage, keyed by location id, and not from the locations
    // passed in.
    const uriById = await storage.getVlessUriById();
    return { success: true, data: await applyTcpPingsToLocations(locations, uriById) };
  } catch (failure) {
    return handleError(failure);
  }
}

/**
 * Numbers alone pass: 5 stays 5, while '5', NaN and a missing value become null.
 */
function finite(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) ? value : null;
}
