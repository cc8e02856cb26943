import { apiService } from '@/api/apiService';
import { storage } from '@/core/storage';
import type { Device } from '@/core/records';
import { createEmitter } from '@/tools/emitter';
import { createStore, useStore } from '@/tools/store';

/**
 * Devices that are on their way out. A removal looks finished at once: the list leaves them out while the request
 * still runs, and until the service's own list has done without them.
 */
interface Removal {
  id: string;
  clientDeviceId: string | null;
  /** "open" when nobody knows whether the service did it: its next list tells. */
  state: 'running' | 'done' | 'open';
  isSameSession: () => boolean;
}

const removals = createStore<readonly Removal[]>([]);
const failures = createEmitter<void>();

/** Takes the device out of the list and asks the service to remove it. A failure brings it back, and is told. */
export async function removeDevice(device: Device): Promise<void> {
  const { id, clientDeviceId } = device;
  const isSameSession = storage.sameSession();
  const mark = (state: Removal['state']) => markDeviceRemoved(device, state, isSameSession);
  const fail = () => {
    unmarkDeviceRemoved(id);
    notifyDeviceRemovalFailed();
  };

  mark('running');
  const answer = await apiService.deleteDevice(id, clientDeviceId || null);
  // Once another account has signed in, this one's devices are no longer listed.
  if (!isSameSession()) return;
  if (answer.success) return mark('done');
  if (!apiService.mayBeRemoved(answer)) return fail();

  const list = await apiService.getDevices();
  if (!isSameSession()) return;
  if (!list.success) mark('open');
  else if (list.data.some((one) => one.id === id)) fail();
  else mark('done');
}

function markDeviceRemoved(
  { id, clientDeviceId }: Device,
  state: Removal['state'],
  isSameSession: () => boolean,
): void {
  const removal = { id, clientDeviceId: clientDeviceId || null, state, isSameSession };
  removals.set((held) => [...held.filter((one) => one.id !== id), removal]);
}

function unmarkDeviceRemoved(id: string): void {
  removals.set((held) => held.filter((one) => one.id !== id));
}

export const onDeviceRemovalFailed = failures.subscribe;
const notifyDeviceRemovalFailed = () => failures.emit();

/** The given devices without those that are being removed, also while the screen waits for a newer list. */
export function useRemainingDevices(devices: Device[]): Device[] {
  return without(useStore(removals), devices);
}

export function filterRemovedDevices(devices: Device[]): Device[] {
  return without(removals.get(), devices);
}

function without(held: readonly Removal[], devices: Device[]): Device[] {
  const current = held.filter(({ isSameSession }) => isSameSession());
  if (current.length === 0) return devices;
  const gone = new Set(current.flatMap(({ id, clientDeviceId }) => [id, clientDeviceId ?? id]));
  return devices.filter(({ id, clientDeviceId }) => !gone.has(id) && !gone.has(clientDeviceId || id));
}

/**
 * Called when the service is asked for its list; the result takes the answer. A list that does without a removed
 * device ends its removal: the same phone may join again, under a new id.
 */
export function expectDeviceList(): (devices: Device[]) => void {
  const open = removals.get().filter(({ state }) => state === 'open');
  return (devices) => {
    const listed = new Set(devices.map(({ id }) => id));
    const failed = removals.get().filter((removal) => open.includes(removal) && listed.has(removal.id));
    const isKept = (removal: Removal) =>
      !failed.includes(removal) && (removal.state === 'running' || listed.has(removal.id));
    if (!removals.get().every(isKept)) removals.set((held) => held.filter(isKept));
    if (failed.some(({ isSameSession }) => isSameSession())) notifyDeviceRemovalFailed();
  };
}
