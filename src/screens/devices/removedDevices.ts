import { apiService } from '@/api/apiService';
import { storage } from '@/core/storage';
import type { Device } from '@/core/records';
import { createEmitter } from '@/tools/emitter';

/**
 * Devices that are on their way out. A removal looks finished at once: every list leaves them out while the
 * request still runs, and until the service's own list has done without them.
 */
interface Removal {
  id: string;
  clientDeviceId: string | null;
  /** "open" when nobody knows whether the service did it: its next list tells. */
  state: 'running' | 'done' | 'open';
  isSameSession: () => boolean;
}

let removals: Removal[] = [];
const failures = createEmitter<void>();

/** Takes the device out of the lists and asks the service to remove it. A failure brings it back, and is told. */
export async function removeDevice({ id, clientDeviceId }: Device): Promise<void> {
  const removal = markDeviceRemoved(id, clientDeviceId);
  const answer = await apiService.deleteDevice(id, clientDeviceId || null).catch(() => null);
  // Another account has signed in: this one's devices are no longer listed.
  if (!removal.isSameSession()) return;
  if (answer?.success) {
    removal.state = 'done';
  } else if (!answer || apiService.mayBeRemoved(answer)) {
    removal.state = 'open';
    const takeList = expectDeviceList();
    const list = await apiService.getDevices();
    if (list.success && removal.isSameSession()) takeList(list.data);
  } else {
    unmarkDeviceRemoved(id);
    notifyDeviceRemovalFailed();
  }
}

export function markDeviceRemoved(id: string, clientDeviceId?: string | null): Removal {
  unmarkDeviceRemoved(id);
  const removal: Removal = {
    id,
    clientDeviceId: clientDeviceId || null,
    state: 'running',
    isSameSession: storage.sameSession(),
  };
  removals.push(removal);
  return removal;
}

export function unmarkDeviceRemoved(id: string): void {
  removals = removals.filter((removal) => removal.id !== id);
}

export function filterRemovedDevices(devices: Device[]): Device[] {
  const current = removals.filter(({ isSameSession }) => isSameSession());
  if (current.length === 0) return devices;
  const gone = new Set(current.flatMap(({ id, clientDeviceId }) => [id, clientDeviceId ?? id]));
  return devices.filter(({ id, clientDeviceId }) => !gone.has(id) && !gone.has(clientDeviceId || id));
}

/**
 * Called when the service is asked for its list; the result takes the answer and gives it without the removed
 * devices. A list that does without a removed device ends its removal: the same phone may join again, under a
 * new id.
 */
export function expectDeviceList(): (devices: Device[]) => Device[] {
  const open = removals.filter(({ state }) => state === 'open');
  return (devices) => {
    const listed = new Set(devices.map(({ id }) => id));
    const failed = open.filter((removal) => removals.includes(removal) && listed.has(removal.id));
    removals = removals.filter(
      (removal) => !failed.includes(removal) && (removal.state === 'running' || listed.has(removal.id)),
    );
    if (failed.some(({ isSameSession }) => isSameSession())) notifyDeviceRemovalFailed();
    return filterRemovedDevices(devices);
  };
}

export const onDeviceRemovalFailed = failures.subscribe;
export const notifyDeviceRemovalFailed = () => failures.emit();
