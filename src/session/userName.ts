import type { User } from '@/core/records';

type MaybeUser = User | null | undefined;

/** What the service calls each new guest, in every language. */
export const NOBODY = 'Гость';

/** A name that begins with one of them was made from the device. */
const DEVICE_BRANDS: ReadonlySet<string> = new Set([
  'iphone',
  'ipad',
  'ipod',
  'mac',
  'google',
  'pixel',
  'samsung',
  'galaxy',
  'xiaomi',
  'redmi',
  'poco',
  'huawei',
  'honor',
  'oneplus',
  'realme',
  'oppo',
  'vivo',
  'motorola',
  'nokia',
  'sony',
  'asus',
  'lenovo',
  'tecno',
  'infinix',
  'nothing',
  'zte',
  'meizu',
  'android',
  'simulator',
]);

export function getUserDisplayName(user: MaybeUser): string {
  if (!user) return NOBODY;
  return user.name || user.telegramId || (user.id ? `user${user.id}` : NOBODY);
}

/** Nobody chose such a name: it belongs to a device without a sign-in method. */
export function isDeviceDerivedName(user: MaybeUser): boolean {
  if (!user || user.telegramId || user.email) return false;
  return DEVICE_BRANDS.has(getDeviceBrandName(user).toLowerCase());
}

export function getDeviceBrandName(user: MaybeUser): string {
  return (user?.name ?? '').trim().split(/\s/, 1)[0] ?? '';
}
