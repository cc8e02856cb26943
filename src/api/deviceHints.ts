/*
 * Guesses type, platform, form factor and model name from whatever text a device record carries.
 * Record fields are joined into one text, which is matched in lower case against ordered pattern
 * lists, one list for each kind of hint. For a device with attached configurations the same is
 * done for each of them, and the results are merged with the earliest finding in front.
 */
import { asRecord, firstString, stringFrom, withoutAbsent, type JsonRecord } from '@/tools/jsonRecord';
import type { DevicePlatform, DeviceType, FormFactor } from '@/core/records';

/** What free text or an attached configuration gives away about a device; only what was found. */
export interface DeviceHints {
  type?: DeviceType;
  platform?: DevicePlatform;
  formFactor?: FormFactor;
  modelName?: string;
}

export const MODEL_KEYS = ['modelName', 'model_name', 'deviceName', 'device_name'];

const NAME_KEYS = [...MODEL_KEYS, 'name', 'title', 'label'];
const HINT_KEYS = [
  'formFactor',
  'form_factor',
  'deviceFormFactor',
  'device_form_factor',
  'deviceType',
  'device_type',
  'type',
  'platform',
  'os',
  'os_type',
  ...NAME_KEYS,
];
/**
 * Each key may hold a list or a single configuration.
 */
const CONFIG_KEYS = ['configs', 'config', 'device_configs', 'deviceConfigs', 'vless_configs', 'vlessConfigs'];

type Rule<T> = readonly [pattern: RegExp, meaning: T];

/** The first match wins. */
const TYPE_RULES: readonly Rule<DeviceType>[] = [
  [/macbook/, 'macbook'],
  [/macos|mac os|osx|darwin/, 'macos'],
  [/windows|\bwin\b/, 'windows'],
  [/linux/, 'linux'],
  [/ipad/, 'ipados'],
  [/iphone|\bios\b/, 'ios'],
  [/android/, 'android'],
  [/^(?:other|unknown|неизвестно)$/, 'other'],
];
/**
 * Coarser than the type rules: a MacBook has its own type, but its platform is `macos`.
 */
const PLATFORM_RULES: readonly Rule<DevicePlatform>[] = [
  [/mac/, 'macos'],
  [/windows|\bwin\b/, 'windows'],
  [/linux/, 'linux'],
  [/ipad/, 'ipados'],
  [/iphone|\bios\b/, 'ios'],
  [/android/, 'android'],
  [/^(?:other|unknown)$/, 'other'],
];
/**
 * Tablet words are tried first, so a text that names both a tablet and a phone is a tablet.
 */
const FORM_RULES: readonly Rule<FormFactor>[] = [
  [/tablet|ipad|планшет/, 'tablet'],
  [/desktop|computer|laptop|notebook|pc|пк|компьютер|ноутбук/, 'desktop'],
  [/phone|mobile|телефон|смартфон/, 'phone'],
];

export const normalizeDeviceType = (value: unknown) => meaningOf(value, TYPE_RULES);
export const normalizeDevicePlatform = (value: unknown) => meaningOf(value, PLATFORM_RULES);
export const normalizeFormFactor = (value: unknown) => meaningOf(value, FORM_RULES);

/**
 * Missing text counts as unknown too, which lets the caller look for better evidence elsewhere.
 */
export function isUnknownDeviceType(value: unknown): boolean {
  const text = stringFrom(value)?.toLowerCase();
  return text === undefined || text === 'unknown' || text === 'other' || text === 'неизвестно';
}

export function inferDeviceHintsFromSource(source: unknown): DeviceHints {
  const record = asRecord(source);
  const text = record ? textsOf(record) : typeof source === 'string' ? source : '';
  // Keys without a finding must be left out, not set to undefined: the merge below would otherwise
  // let an empty hint cover a real one.
  return withoutAbsent<DeviceHints>({
    type: normalizeDeviceType(text),
    platform: normalizeDevicePlatform(text),
    formFactor: normalizeFormFactor(text),
    modelName: firstString(record, NAME_KEYS),
  });
}

/** Some devices are known only by the configurations attached to them. The record itself speaks first. */
export function inferDeviceHintsFromConfigs(device: unknown): DeviceHints {
  const record = asRecord(device) ?? {};
  // `flatMap` unpacks a list and takes a single object or string as it is; an absent key adds
  // nothing.
  const configs = CONFIG_KEYS.flatMap((key) => record[key] || []);
  // `found` is spread last, so an earlier source wins field by field: if the record gives the
  // platform and a configuration gives platform and model, only the model is taken from the
  // configuration.
  return [record, ...configs]
    .map(inferDeviceHintsFromSource)
    .reduce((found, hints) => ({ ...hints, ...found }));
}

/**
 * Because the fields are joined, the anchored rules for `other` match only when that word is the
 * entire text; "other iPhone" still gives `ios`.
 */
function textsOf(record: JsonRecord): string {
  return HINT_KEYS.map((key) => stringFrom(record[key]))
    .filter(Boolean)
    .join(' ');
}

function meaningOf<T>(value: unknown, rules: readonly Rule<T>[]): T | undefined {
  const text = stringFrom(value)?.toLowerCase();
  return text === undefined ? undefined : rules.find(([pattern]) => pattern.test(text))?.[1];
}
