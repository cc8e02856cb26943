import { mergeDevice } from '@/api/deviceRecords';
import type { Device } from '@/core/records';
import { appLastOnlineAt, timeOf } from './deviceActivity';
import { deviceKind } from './deviceDisplay';

interface DeviceGroups {
  app: Device[];
  subscription: Device[];
}

type Test = (device: Device) => boolean;

/** This device first, then what is online, then what was online last. */
export function groupAndSortDevices(devices: Device[], isThisDevice: Test, isOnline: Test): DeviceGroups {
  const rank = (device: Device) => (isThisDevice(device) ? 0 : isOnline(device) ? 1 : 2);
  const isApp = (device: Device) => isThisDevice(device) || deviceKind(device) === 'app';
  return {
    app: devices
      .filter(isApp)
      .sort(
        (a, b) =>
          rank(a) - rank(b) || timeOf(appLastOnlineAt(b)) - timeOf(appLastOnlineAt(a)) || byName(a, b),
      ),
    subscription: devices
      .filter((device) => !isApp(device))
      .sort((a, b) => timeOf(b.lastSeenAt) - timeOf(a.lastSeenAt) || byName(a, b)),
  };
}

const byName = (a: Device, b: Device) => (a.name ?? '').localeCompare(b.name ?? '');

/**
 * One row for each installation, in the order of the list. The account may hold an older record of the same
 * installation: the fresher one is laid over it. Where a time can't be read, the first stays as it is.
 */
export function dedupeDevices(devices: readonly Device[]): Device[] {
  const rows = new Map<string, Device>();
  for (const device of devices) {
    if (!device.id) continue;
    mergeDevice(rows, device.clientDeviceId?.trim() || device.id, device);
  }
  return [...rows.values()];
}
