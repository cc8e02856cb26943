import type { Device } from '@/core/records';
import { formatShortDate, formatTime } from '@/i18n/formatting';
import type { Translate } from '@/i18n/useTranslation';
import { parseValidDate } from '@/tools/dates';
import { deviceKind } from './deviceDisplay';

const MINUTE_MS = 60_000;
const DAY_MS = 86_400_000;

type Moment = string | null | undefined;

interface Place {
  isThisDevice: boolean;
  /** Whether the tunnel of this device is up. */
  isConnected: boolean;
  /** When that tunnel last went down; the service learns of it later. */
  disconnectedAt: string | null;
}

interface DeviceStatus {
  /** Null for a client that only fetches the subscription link: nobody knows. */
  online: boolean | null;
  text: string;
}

/** What a device does or did last, as the list and the device's own page tell it. */
export function deviceStatus(device: Device, place: Place, t: Translate): DeviceStatus {
  const { isThisDevice, isConnected, disconnectedAt } = place;
  if (!isThisDevice && deviceKind(device) === 'subscription') {
    return { online: null, text: subscriptionStatusText(device.lastSeenAt, t) };
  }
  const online = isDeviceOnline(device, place);
  const known = appLastOnlineAt(device);
  const isKnownOlder = timeOf(disconnectedAt) > timeOf(known);
  const moment = isThisDevice && !isConnected && isKnownOlder ? disconnectedAt : known;
  return { online, text: appStatusText(online, moment, t) };
}

/** This device knows better than the service whether its tunnel is up. */
export function isDeviceOnline(
  device: Device,
  { isThisDevice, isConnected }: Pick<Place, 'isThisDevice' | 'isConnected'>,
): boolean {
  return isThisDevice ? isConnected : deviceKind(device) === 'app' && device.isOnline === true;
}

/** An explicit null says that the device was never online; only an older service leaves the field out. */
export function appLastOnlineAt({ lastOnlineAt, lastSeenAt }: Partial<Device>): string | null {
  return lastOnlineAt === undefined ? (lastSeenAt ?? null) : lastOnlineAt;
}

export function appStatusText(online: boolean, lastOnlineAt: Moment, t: Translate, now = Date.now()): string {
  if (online) return t('devices.status.online');
  const when = formatActivityMoment(lastOnlineAt, t, now);
  return when ? t('devices.status.lastOnline', { when }) : t('devices.status.neverOnline');
}

export function subscriptionStatusText(lastSeenAt: Moment, t: Translate, now = Date.now()): string {
  const when = formatActivityMoment(lastSeenAt, t, now);
  return when ? t('devices.status.subscriptionUpdated', { when }) : t('devices.status.subscriptionNever');
}

/** "just now", "yesterday at 23:50", "Dec 3 at 08:15", "Dec 3, 2025"; null without a readable moment. */
export function formatActivityMoment(moment: Moment, t: Translate, now = Date.now()): string | null {
  const date = parseValidDate(moment);
  if (!date) return null;
  const age = now - date.getTime();
  if (age >= -MINUTE_MS && age < MINUTE_MS) return t('devices.when.justNow');

  const time = formatTime(date);
  const today = new Date(now);
  // Rounded, since a day with a clock change is an hour longer or shorter.
  const days = Math.round((midnightOf(today) - midnightOf(date)) / DAY_MS);
  if (days === 0) return t('devices.when.today', { time });
  if (days === 1) return t('devices.when.yesterday', { time });
  if (date.getFullYear() === today.getFullYear()) {
    return t('devices.when.date', { date: formatShortDate(date), time });
  }
  return formatShortDate(date, { withYear: true });
}

/** For comparisons; what can't be read is the oldest. */
export function timeOf(moment: Moment): number {
  return parseValidDate(moment)?.getTime() ?? 0;
}

function midnightOf(date: Date): number {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime();
}
