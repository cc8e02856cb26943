import { apiService } from '@/api/apiService';
import { isProtocolSupportedByMobileEngine, protocolSupportErrorMessage } from '@/servers/protocols';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { parseLocationsFromSubscription } from '@/servers/subscriptionLink';
import { getDeviceId } from '@/core/identity';
import { fetchIsOnline } from '@/core/reachability';
import type { Location } from '@/core/records';
import { storage } from '@/core/storage';
import { i18n } from '@/i18n/i18n';
import { DEVICE_LIMIT_ERROR_CODE, reportDeviceLimit } from './deviceSlot';
import { vpnError } from './errors';
import { VPNError, type ConfigFetcher } from './types';
import { validateVlessUriShape } from '@/servers/vlessConfig';
import type { ApiResult } from '@/api/result';
import { withTimeout } from '@/tools/withTimeout';

const KNOWN_SERVER_LIMIT_MS = 4000;

/** Makes this installation a device of the account and finds a location's server URI, nearest source first. */
export class DefaultConfigFetcher implements ConfigFetcher {
  async fetch(location: Location | null, signal: AbortSignal): Promise<string | null> {
    if (signal.aborted) return null;
    const id = location?.id;
    const mapped = id ? await storage.getVlessUriForLocationId(id).catch(() => null) : null;
    await (mapped ? registerWithin(KNOWN_SERVER_LIMIT_MS, signal) : registerDevice(signal));
    if (signal.aborted) return null;

    if (id) {
      if (mapped) return accept(mapped, location);
      const recent = await storage.getVlessConfigForLocation(id).catch(() => null);
      if (recent) return checked(recent, location);
      if (signal.aborted) return null;
      const subscribed = await uriFromSubscription(id, signal);
      if (subscribed) return accept(subscribed, location);
      if (signal.aborted) return null;
    }
    const fresh = await uriFromBackend(location, signal);
    return fresh && !signal.aborted ? accept(fresh, location) : null;
  }
}

/** Checks a URI and keeps it for the location for the next 24 hours. The connect doesn't wait for that. */
function accept(uri: string, location: Location | null): string {
  checked(uri, location);
  if (location?.id) storage.setVlessConfigForLocation(location.id, uri).catch(() => undefined);
  return uri;
}

/** Raises when the engine can't run the URI. */
function checked(uri: string, location: Location | null): string {
  const reason = validateVlessUriShape(uri);
  if (reason) throw vpnError('UNSUPPORTED_PROTOCOL', 'malformedConfig', { retryable: false, reason });
  if (!isProtocolSupportedByMobileEngine(uri).supported) {
    throw new VPNError('UNSUPPORTED_PROTOCOL', protocolSupportErrorMessage(uri, location?.name), false);
  }
  return uri;
}

let isRegistrationDue = false;

/**
 * The service's addresses may be blocked just where the tunnel is needed most: without its answer a known server
 * is connected to all the same, and the device registers through the tunnel. A refusal holds.
 */
async function registerWithin(limitMs: number, signal: AbortSignal): Promise<void> {
  const registration = registerDevice(signal).then(
    () => 'done' as const,
    (error: unknown) => (error instanceof Unanswered ? ('unanswered' as const) : Promise.reject(error)),
  );
  isRegistrationDue = (await withTimeout(registration, limitMs, () => 'unanswered' as const)) !== 'done';
}

/** To be called when a tunnel is up. */
export async function registerThroughTunnel(): Promise<void> {
  if (!isRegistrationDue) return;
  isRegistrationDue = false;
  try {
    await registerDevice(new AbortController().signal);
  } catch (error) {
    isRegistrationDue = error instanceof Unanswered;
  }
}

/** Needed once: from then on the backend's id of this device is stored. */
async function registerDevice(signal: AbortSignal): Promise<void> {
  const installationId = await getDeviceId().catch(() => '');
  const known = await storage.getCurrentDeviceId().catch(() => null);
  if ((known && known !== installationId) || !(await fetchIsOnline())) return;

  const devices = await apiService.getDevices(signal);
  if (signal.aborted) return;
  if (!devices.success) throw registrationError('CONFIG_FETCH_FAILED', devices, true);
  const own =
    devices.data?.find((device) => device.clientDeviceId === installationId) ??
    devices.data?.find((device) => device.isCurrent);
  const id = own?.id ?? (await registeredId(signal));
  if (signal.aborted || id === null) return;
  // Unkept, it is looked up again by the next connect.
  await storage.setCurrentDeviceId(id).catch(() => undefined);
}

async function registeredId(signal: AbortSignal): Promise<string | null> {
  const answer = await apiService.registerCurrentDevice();
  if (signal.aborted) return null;
  const id = answer.success ? answer.data?.id : null;
  if (typeof id === 'string' || typeof id === 'number') return String(id);
  if (answer.errorCode === DEVICE_LIMIT_ERROR_CODE) {
    const role = await storage.getUserRole().catch(() => 'unknown');
    if (signal.aborted) return null;
    if (role === 'owner') {
      reportDeviceLimit(answer.errorData);
      throw registrationError('DEVICE_LIMIT', answer, false);
    }
  }
  throw registrationError('CONFIG_FETCH_FAILED', answer, false);
}

function registrationError(
  code: 'CONFIG_FETCH_FAILED' | 'DEVICE_LIMIT',
  { errorCode, httpStatus }: ApiResult,
  retryable: boolean,
): VPNError {
  // A service that is out of order has refused nothing.
  const isAnswered = httpStatus === undefined ? errorCode !== undefined : httpStatus < 500;
  const Kind = isAnswered ? VPNError : Unanswered;
  // The service's own text is in one language.
  const text = errorCode === DEVICE_LIMIT_ERROR_CODE ? 'deviceLimit.title' : 'vpnErrors.connectionFailed';
  return new Kind(code, i18n.t(text), retryable);
}

class Unanswered extends VPNError {}

/** From the subscription's text, whose servers then all become known. */
async function uriFromSubscription(locationId: string, signal: AbortSignal): Promise<string | null> {
  const text = await storage.getVlessSubscriptionDecoded().catch(() => null);
  if (signal.aborted || !text?.includes('vless://')) return null;
  const { uriById } = parseLocationsFromSubscription(text);
  const uri = Object.hasOwn(uriById, locationId) ? uriById[locationId] : null;
  if (!uri) return null;
  subscriptionCache.addUris(text, uriById).catch(() => undefined);
  return uri;
}

async function uriFromBackend(location: Location | null, signal: AbortSignal): Promise<string | null> {
  const deviceId = await backendDeviceId(signal);
  if (!deviceId || signal.aborted) return null;
  const answer = await apiService.getVlessConfig(deviceId, location?.id || undefined, signal);
  return (answer.success && answer.data) || null;
}

async function backendDeviceId(signal: AbortSignal): Promise<string | null> {
  const stored = await storage.getCurrentDeviceId().catch(() => null);
  if (stored || signal.aborted) return stored;
  const devices = await apiService.getDevices(signal);
  const id = devices.data?.find((device) => device.isCurrent)?.id;
  if (!id || signal.aborted) return null;
  storage.setCurrentDeviceId(id).catch(() => undefined);
  return id;
}
