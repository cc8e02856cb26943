import type { Device } from '@/core/records';
import type { IconName } from '@/ui/SvgIcon';

/** By form factor, and by platform where no form factor is known. */
const ICONS = new Map<string | undefined, IconName>([
  ['phone', 'phone'],
  ['tablet', 'tablet'],
  ['desktop', 'laptop'],
  ['ios', 'phone'],
  ['android', 'phone'],
  ['ipados', 'tablet'],
  ['macos', 'laptop'],
  ['macbook', 'laptop'],
  ['linux', 'laptop'],
  ['windows', 'laptop'],
]);

export function deviceDisplayIcon(device: Partial<Device>): IconName {
  const { displayFormFactor, formFactor, platform, type } = device;
  return ICONS.get(displayFormFactor ?? formFactor) ?? ICONS.get(platform ?? type) ?? 'devices';
}

/** The service names a device by itself when the owner gave no name. */
const AUTOMATIC_NAME = /^subscription_vless(_.*)?$/is;

export function deviceDisplayName({ name, modelName }: Partial<Device>, fallback: string): string {
  const given = name?.trim();
  if (given && !AUTOMATIC_NAME.test(given)) return given;
  return modelName?.trim() || fallback;
}

/** "app" runs this application; "subscription" is another client that uses the subscription link. */
export function deviceKind({ kind, clientDeviceId }: Partial<Device>): Device['kind'] {
  if (kind === 'app' || kind === 'subscription') return kind;
  return clientDeviceId?.trim() ? 'app' : 'subscription';
}
