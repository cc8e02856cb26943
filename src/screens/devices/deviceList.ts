import type { ApiService } from '@/api/apiService';
import type { Device } from '@/core/records';
import { storage } from '@/core/storage';
import { createStore, type Store } from '@/tools/store';
import { expectDeviceList, filterRemovedDevices } from './removedDevices';

interface ListServices {
  api: Pick<ApiService, 'getDevices'>;
  /** The list as this device last had it. */
  cache: { load(): Promise<Device[]>; save(devices: Device[]): Promise<void> };
  isOnline(): Promise<boolean>;
  getInstallationId(): Promise<string>;
}

interface ListState {
  devices: Device[];
  installationId: string | null;
  /** Until there is something to show, or the first load has ended. */
  isLoading: boolean;
  /** The service could not be asked, and there is nothing to show instead. */
  hasFailed: boolean;
  isRefreshing: boolean;
}

interface DeviceList extends Store<ListState> {
  /** The screen has come to the front. */
  open(): void;
  /** Loads without showing it. Does nothing while another load runs. */
  update(): void;
  refresh(): void;
  retry(): void;
  /** Shows what the service has just taken. A list that was asked for earlier may not know of it. */
  replace(device: Device): void;
}

/** The devices of one account, as its screen lists them. Of several loads only the newest one is shown. */
export function createDeviceList({ api, cache, isOnline, getInstallationId }: ListServices): DeviceList {
  const store = createStore<ListState>({
    devices: [],
    installationId: null,
    isLoading: true,
    hasFailed: false,
    isRefreshing: false,
  });
  const { patch } = store;
  let newest = 0;
  let running = 0;
  let isKnown = false;

  async function loadDevices({ silent = false } = {}): Promise<void> {
    if (silent && running) return;
    const mine = ++newest;
    running = mine;
    const isSameSession = storage.sameSession();
    const isCurrent = () => mine === newest && isSameSession();
    const isLoaded = await read(isCurrent).catch(() => false);
    if (running === mine) running = 0;
    if (!isCurrent()) return;
    const hasFailed = !isLoaded && !silent && !isKnown && store.get().devices.length === 0;
    patch({ isLoading: false, isRefreshing: false, ...(hasFailed && { hasFailed }) });
  }

  /** False when the service could not be asked. */
  async function read(isCurrent: () => boolean): Promise<boolean> {
    const installationId = await getInstallationId().catch(() => null);
    if (!isCurrent()) return true;
    patch({ installationId });

    if (!isKnown) {
      const cached = await cache.load();
      if (!isCurrent()) return true;
      // Who was online then says nothing about now.
      const devices = cached.map((device) => ({ ...device, isOnline: false }));
      if (devices.length > 0) patch({ devices, isLoading: false });
    }
    const canAsk = await isOnline();
    if (!isCurrent()) return true;
    if (!canAsk) return false;

    const settleRemovals = expectDeviceList();
    const answer = await api.getDevices();
    if (!isCurrent()) return true;
    if (!answer.success) return false;
    const devices = answer.data;
    settleRemovals(devices);
    isKnown = true;
    const held = store.get().devices;
    // An unchanged list keeps its identity, so that nothing is drawn again for it.
    patch({ hasFailed: false, devices: isSameList(held, devices) ? held : devices });
    await cache.save(filterRemovedDevices(devices));
    return true;
  }

  return {
    ...store,
    open: () => void loadDevices({ silent: isKnown }),
    update: () => void loadDevices({ silent: true }),
    refresh() {
      patch({ isRefreshing: true });
      void loadDevices();
    },
    retry() {
      patch({ isLoading: true });
      void loadDevices();
    },
    replace(device) {
      patch({ devices: store.get().devices.map((one) => (one.id === device.id ? device : one)) });
      void loadDevices();
    },
  };
}

function isSameList(one: Device[], other: Device[]): boolean {
  return one.length === other.length && JSON.stringify(one) === JSON.stringify(other);
}
