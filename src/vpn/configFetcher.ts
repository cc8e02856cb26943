import { apiService } from '@/api/apiService';
import { isProtocolSupportedByMobileEngine, protocolSupportErrorMessage } from '@/servers/protocols';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { parseLocationsFromSubscription } from '@/servers/subscriptionLink';
import { appLog } from '@/core/appLog';
import { getDeviceId } from '@/core/identity';
import { fetchIsOnline } from '@/core/reachability';
import type { Location } from '@/core/records';
import { storage } from '@/core/storage';
import { i18n } from '@/i18n/i18n';
import { DEVICE_LIMIT_ERROR_CODE, reportDeviceLimit } from './deviceSlot';
import { vpnError } from './errors';
import { VPNError, type ConfigFetcher } from './types';
import { validateVlessUriShape } from '@/servers/vlessConfig';
import { isRefused, type ApiResult } from '@/api/result';
import { isWithinLast } from '@/tools/dates';
import { pause } from '@/platform/appState/inTime';

const KNOWN_SERVER_LIMIT_MS = 4000;
const REGISTRATION_PERIOD_MS = 60_000;

/** Makes this installation a device of the account and finds a location's server URI, nearest source first. */
export class DefaultConfigFetcher implements ConfigFetcher {
  async fetch(location: Location | null, signal: AbortSignal): Promise<string | null> {
    if (signal.aborted) return null;
    const known = location?.id ? await knownServer(location.id, signal) : null;
    await (known ? registerWithin(KNOWN_SERVER_LIMIT_MS, signal) : registerDevice(signal));
    if (signal.aborted) return null;

    const uri = known?.uri ?? (await uriFromBackend(location, signal));
    if (!uri || signal.aborted) return null;
    check(uri, location);
    // Stored for the next 24 hours; the connect doesn't wait for that.
    const isKept = !location?.id || known?.isKept;
    if (!isKept) storage.setVlessConfigForLocation(location.id, uri).catch(() => undefined);
    return uri;
  }
}

interface KnownServer {
  uri: string;
  isKept?: boolean;
}

async function knownServer(locationId: string, signal: AbortSignal): Promise<KnownServer | null> {
  const mapped = await storage.getVlessUriForLocationId(locationId).catch(() => null);
  if (mapped) return { uri: mapped };
  const recent = await storage.getVlessConfigForLocation(locationId).catch(() => null);
  if (recent) return { uri: recent, isKept: true };
  const subscribed = await uriFromSubscription(locationId, signal);
  return subscribed ? { uri: subscribed } : null;
}

/** Raises when the engine can't run the URI. */
function check(uri: string, location: Location | null): void {
  const fault = validateVlessUriShape(uri);
  if (fault) {
    appLog.warn('vpn', `malformed config: ${fault}`);
    // The fault's own text is technical English, so the user is told which location it concerns.
    const reason = location?.name || i18n.t('vpnErrors.thisLocation');
    throw vpnError('UNSUPPORTED_PROTOCOL', 'malformedConfig', { retryable: false, reason });
  }
  if (!isProtocolSupportedByMobileEngine(uri).supported) {
    throw new VPNError('UNSUPPORTED_PROTOCOL', protocolSupportErrorMessage(uri, location?.name), false);
  }
}

let isRegistrationDue = false;
let lastRegistrationAt = 0;

/**
 * The service's addresses may be blocked just where the tunnel is needed most: without its answer a known server
 * is connected to all the same, and the device registers through the tunnel. A refusal holds.
 */
async function registerWithin(limitMs: number, signal: AbortSignal): Promise<void> {
  const registration = registerDevice(signal).then(
    () => 'done' as const,
    (error: unknown) => (error instanceof Unanswered ? ('unanswered' as const) : Promise.reject(error)),
  );
  isRegistrationDue = (await Promise.race([registration, pause(limitMs)])) !== 'done';
}

/** Makes up for a registration that got no answer before the tunnel was up. May be called as often as one likes. */
export async function registerThroughTunnel(): Promise<void> {
  if (!isRegistrationDue || isWithinLast(REGISTRATION_PERIOD_MS, lastRegistrationAt)) return;
  isRegistrationDue = false;
  lastRegistrationAt = Date.now();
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
  // If the id can't be stored, the next connect looks it up again.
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
  const isAnswered = httpStatus === undefined ? errorCode !== undefined : isRefused({ httpStatus });
  const Kind = isAnswered ? VPNError : Unanswered;
  // The service's own text is in one language.
  const text = errorCode === DEVICE_LIMIT_ERROR_CODE ? 'deviceLimit.title' : 'vpnErrors.connectionFailed';
  return new Kind(code, i18n.t(text), retryable);
}

class Unanswered extends VPNError {}

/** Looks in the stored subscription text, and adds all of its servers to the known ones. */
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
