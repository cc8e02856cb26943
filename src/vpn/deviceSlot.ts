import { apiService } from '@/api/apiService';
import type { ExtraDeviceOffer } from '@/api/commerceRecords';
import { asRecord, numberFrom } from '@/tools/jsonRecord';
import { createEmitter } from '@/tools/emitter';
import { fetchIsOnline } from '@/core/reachability';
import type { Device, SessionRole } from '@/core/records';
import { storage } from '@/core/storage';
import { withTimeout } from '@/tools/withTimeout';

/** The backend's answer when the account has no free slot for this device. */
export const DEVICE_LIMIT_ERROR_CODE = 'device_limit_exceeded';
export const DEVICE_SLOT_CHECK_TIMEOUT_MS = 12_000;

interface DeviceSlotCheckInput {
  role: SessionRole;
  isGuest: boolean;
  /** The subscription allows connecting. */
  hasVpnAccess: boolean;
  /** How many devices the subscription allows, for an answer that doesn't say. */
  fallbackLimit: number | null;
  timeoutMs?: number;
}

export interface DeviceLimitInfo {
  limit: number;
  used: number;
  devices: Device[];
  /** What one more slot costs. */
  extraDevice: ExtraDeviceOffer | null;
}

export type DeviceSlotResult =
  | { status: 'skipped'; reason: 'guest' | 'not_owner' | 'no_access' | 'offline' }
  | { status: 'error'; error: string | null }
  | { status: 'limit'; info: DeviceLimitInfo }
  | { status: 'ok'; deviceId: string | null };

/** Takes a slot of the account for this device, or finds out that there is none left. Never fails. */
export async function checkDeviceSlot({
  role,
  isGuest,
  hasVpnAccess,
  fallbackLimit,
  timeoutMs = DEVICE_SLOT_CHECK_TIMEOUT_MS,
}: DeviceSlotCheckInput): Promise<DeviceSlotResult> {
  if (isGuest || role === 'guest') return { status: 'skipped', reason: 'guest' };
  if (role !== 'owner') return { status: 'skipped', reason: 'not_owner' };
  if (!hasVpnAccess) return { status: 'skipped', reason: 'no_access' };
  if (!(await fetchIsOnline())) return { status: 'skipped', reason: 'offline' };

  const isSameSession = storage.sameSession();
  const answer = await withTimeout(apiService.registerCurrentDevice(), timeoutMs, () => null);
  if (!answer || !isSameSession()) return { status: 'error', error: null };
  if (!answer.success) {
    return answer.errorCode === DEVICE_LIMIT_ERROR_CODE
      ? { status: 'limit', info: await buildDeviceLimitInfo(answer.errorData, fallbackLimit) }
      : { status: 'error', error: answer.error || null };
  }

  const id = answer.data?.id;
  if (typeof id !== 'string' && typeof id !== 'number') return { status: 'ok', deviceId: null };
  const deviceId = String(id);
  // Where the write fails, the slot is taken all the same: the next connect looks the id up again.
  await storage.setCurrentDeviceId(deviceId).catch(() => undefined);
  return { status: 'ok', deviceId };
}

/** Completes what the backend said with its refusal; what can't be found out is left empty. */
export async function buildDeviceLimitInfo(
  errorData: unknown,
  fallbackLimit: number | null,
): Promise<DeviceLimitInfo> {
  const data = asRecord(errorData) ?? {};
  const [devices, extraDevice] = await Promise.all([
    Array.isArray(data.devices) ? data.devices.map(apiService.normalizeDevice) : fetchDevices(),
    offerFrom(data.extraDevice ?? data.extra_device),
  ]);
  const used = numberFrom(data.used) ?? devices.length;
  const limit = numberFrom(data.limit) ?? extraDevice?.devicesTotal ?? fallbackLimit ?? used;
  return { limit, used, devices, extraDevice };
}

let isBlocked = false;

/** While the session shows that the device has no slot, nothing may connect. */
export function isDeviceSlotBlocked(): boolean {
  return isBlocked;
}

export function setDeviceSlotBlocked(blocked: boolean): void {
  isBlocked = blocked;
}

let checkSlot: (() => Promise<unknown>) | null = null;

/** The session hands in how to look for a slot anew, and null when it ends. */
export function setSlotChecker(check: (() => Promise<unknown>) | null): void {
  checkSlot = check;
}

/** For a connect that is about to be refused: another device may have left the account since. */
export async function isSlotStillMissing(): Promise<boolean> {
  await checkSlot?.().catch(() => undefined);
  return isBlocked;
}

const limitReports = createEmitter<unknown>();

/** Lets the session know of a limit that a connect ran into. */
export function reportDeviceLimit(errorData: unknown): void {
  limitReports.emit(errorData);
}

export function onDeviceLimitReported(listener: (errorData: unknown) => void): () => void {
  return limitReports.subscribe((errorData) => {
    try {
      listener(errorData);
    } catch {
      // The connect that reports has its own error to show.
    }
  });
}

async function fetchDevices(): Promise<Device[]> {
  return (await apiService.getDevices()).data ?? [];
}

async function offerFrom(stated: unknown): Promise<ExtraDeviceOffer | null> {
  if (asRecord(stated)) return apiService.normalizeExtraDeviceOffer(stated);
  return (await apiService.getExtraDeviceOffer()).data ?? null;
}
