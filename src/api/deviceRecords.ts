/*
 * Builds `Device` records from backend entries and reduces several records of one device to one.
 * `normalizeDevice` prefers what the entry states, then what the hints reveal, then defaults
 * derived from the type and platform. `dedupeDevices` expects records that were normalised this
 * way, because it matches them by `id` and `clientDeviceId`, and `mergeDevice` decides by time
 * which fields prevail.
 */
import { parseValidDate } from '@/tools/dates';
import { asRecord, firstPresent, firstString, withoutAbsent, type JsonRecord } from '@/tools/jsonRecord';
import { isRevision } from '@/core/operationRules';
import type { Device, DevicePlatform, DeviceType, FormFactor } from '@/core/records';

import {
  inferDeviceHintsFromConfigs,
  isUnknownDeviceType,
  MODEL_KEYS,
  normalizeDevicePlatform,
  normalizeDeviceType,
  normalizeFormFactor,
  type DeviceHints,
} from './deviceHints';

export {
  inferDeviceHintsFromConfigs,
  inferDeviceHintsFromSource,
  isUnknownDeviceType,
  normalizeDevicePlatform,
  normalizeDeviceType,
  normalizeFormFactor,
} from './deviceHints';

/**
 * Accepts anything; an entry without any id gets an empty one, and `dedupeDevices` later drops it.
 */
export function normalizeDevice(entry: unknown): Device {
  const record = asRecord(entry) ?? {};
  const text = (...keys: string[]) => firstString(record, keys);
  // Most records say everything themselves; reading the attached configurations is the costly part.
  let found: DeviceHints | undefined;
  // Runs the inference at most once for a record and reuses the result. Keep it behind `??` or a
  // condition, or it will run for entries that don't need it.
  const hints = () => (found ??= inferDeviceHintsFromConfigs(record));

  const typeText = text('type', 'device_type', 'deviceType');
  // Hints are asked only when the type is missing or says unknown. A stated type that no rule
  // recognises becomes `other` directly.
  const type = (isUnknownDeviceType(typeText) ? hints().type : normalizeDeviceType(typeText)) ?? 'other';
  // The type must be settled first, since it is the last source for the platform.
  const platform =
    normalizeDevicePlatform(text('platform', 'os', 'os_type')) ?? hints().platform ?? platformFromType(type);
  const clientDeviceId = text('clientDeviceId', 'client_device_id', 'device_id') ?? null;

  // Absent fields are omitted so that laying this record over an older one doesn't erase what the
  // older one knew. Without a stated `kind`, an installation id marks the device as an app.
  return withoutAbsent<Device>({
    id: String(record.id ?? clientDeviceId ?? ''),
    replacementRevision: isRevision(record.replacementRevision) ? record.replacementRevision : undefined,
    telegramId: String(firstPresent(record, ['telegramId', 'telegram_id']) ?? ''),
    name: text('name', 'deviceName', 'device_name', 'modelName', 'model_name') ?? 'Устройство',
    type,
    platform,
    formFactor:
      normalizeFormFactor(text('formFactor', 'form_factor', 'deviceFormFactor', 'device_form_factor')) ??
      hints().formFactor ??
      defaultFormFactorFor(type, platform),
    displayFormFactor: normalizeFormFactor(text('displayFormFactor', 'display_form_factor')),
    editableName: text('editableName'),
    modelName: firstString(record, MODEL_KEYS) ?? hints().modelName,
    isActive: Boolean(firstPresent(record, ['isActive', 'is_active', 'active'])),
    createdAt: String(firstPresent(record, ['createdAt', 'created_at']) ?? ''),
    lastSeenAt: text('lastSeenAt', 'last_seen_at'),
    lastActive: text('lastActive', 'last_active'),
    lastSessionIp: text('lastSessionIp', 'last_session_ip'),
    osVersion: text('osVersion', 'os_version'),
    vlessConfig: text('vlessConfig', 'vless_config'),
    isCurrent: currentFrom(record),
    clientDeviceId,
    kind: kindFrom(record.kind) ?? (clientDeviceId ? 'app' : 'subscription'),
    isOnline: firstPresent(record, ['isOnline', 'is_online']) === true,
    lastOnlineAt: text('lastOnlineAt', 'last_online_at') ?? null,
  });
}

/**
 * One record for each device. The backend may know an installation by its own id in one record and by the
 * installation's id in another, so the survivors of a first pass are matched against each other again.
 */
export function dedupeDevices(devices: readonly Device[]): Device[] {
  // Records with an installation's id are grouped by it, the rest by their own id. Two maps keep
  // these keys apart during the first pass.
  const installations = new Map<string, Device>();
  const others = new Map<string, Device>();
  for (const device of devices) {
    // Without an id there is nothing to match by, and unrelated devices would collapse into one.
    if (!device.id) continue;
    const clientId = device.clientDeviceId?.trim();
    mergeDevice(clientId ? installations : others, clientId || device.id, device);
  }
  const merged = new Map<string, Device>();
  // Say one record has id `7` and client id `a`, and another has id `a` and no client id. The
  // first pass puts them into different maps, both under `a`; here they meet and merge.
  for (const device of [...installations.values(), ...others.values()]) {
    mergeDevice(merged, device.clientDeviceId?.trim() || device.id, device);
  }
  return [...merged.values()];
}

/**
 * Apart from `macbook` and `other`, a type and its platform share the same word.
 */
export function platformFromType(type: DeviceType): DevicePlatform | undefined {
  if (type === 'macbook') return 'macos';
  return type === 'other' ? undefined : type;
}

export function defaultFormFactorFor(type?: DeviceType, platform?: DevicePlatform): FormFactor | undefined {
  // Either value is enough, and the order of checks settles a conflict: tablet before desktop
  // before phone. Undefined means that neither says anything about the form.
  const either = [type, platform];
  if (either.includes('ipados')) return 'tablet';
  if (DESKTOPS.some((desktop) => either.includes(desktop))) return 'desktop';
  return either.includes('ios') || either.includes('android') ? 'phone' : undefined;
}

const DESKTOPS = ['macbook', 'macos', 'windows', 'linux'] as const;

/** The newer record's fields are laid over the older one's; a record without a readable time changes nothing. */
export function mergeDevice(into: Map<string, Device>, key: string, candidate: Device): void {
  // The first record under a key is taken whatever its time. At equal times the later candidate
  // prevails, so the order of the input matters then.
  const kept = into.get(key);
  if (!kept) into.set(key, candidate);
  else if (timeOf(candidate) >= timeOf(kept)) into.set(key, { ...kept, ...candidate });
}

/**
 * Uses the first time that is filled in. No time at all gives 0, older than any date since 1970,
 * while unreadable text gives NaN, which makes the comparison in `mergeDevice` false whichever
 * side it is on.
 */
function timeOf(device: Device): number {
  const time = device.lastSeenAt || device.lastActive || device.createdAt;
  return time ? (parseValidDate(time)?.getTime() ?? NaN) : 0;
}

/**
 * `link` is another word for a subscription. Other values give undefined, which leaves the
 * decision to the caller.
 */
function kindFrom(value: unknown): Device['kind'] | undefined {
  if (value === 'app' || value === 'subscription') return value;
  return value === 'link' ? 'subscription' : undefined;
}

/**
 * Undefined, not false, when neither spelling holds a boolean: the backend has then said nothing
 * about which device is the current one.
 */
function currentFrom(record: JsonRecord): boolean | undefined {
  const stated = typeof record.isCurrent === 'boolean' || typeof record.is_current === 'boolean';
  return stated ? Boolean(firstPresent(record, ['isCurrent', 'is_current'])) : undefined;
}
