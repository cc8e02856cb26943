import type { Device } from '@/core/records';

/** The service marks the record of the installation that asks; a stored list may come from before that. */
export function isThisDevice(device: Device, installationId: string | null): boolean {
  return device.isCurrent === true || (installationId !== null && device.clientDeviceId === installationId);
}
