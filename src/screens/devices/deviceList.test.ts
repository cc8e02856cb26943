/*
 * Tests the device list against a service whose answers are released by hand, so that loads can
 * overlap in a chosen order. The second half adds removals, which go through spies on the shared
 * apiService, while the list keeps its own hand-fed service. Both meet in what is shown: the
 * list's devices after the removed ones are filtered out. Removals outlive a single list, so each
 * of those tests ends by invalidating the session.
 */
import { apiService } from '@/api/apiService';
import type { ApiFailure, ApiResult } from '@/api/result';
import type { Device } from '@/core/records';
import { storage } from '@/core/storage';
import { createDeviceList } from './deviceList';
import { filterRemovedDevices, onDeviceRemovalFailed, removeDevice } from './removedDevices';

/**
 * Marked online, so that a stored list shown as offline can be told from one passed through
 * unchanged.
 */
const device = (id: string, clientDeviceId: string | null = null) =>
  ({ id, name: id, clientDeviceId, isOnline: true }) as Device;
const PHONE = device('1', 'phone');
const TV = device('2', 'tv');
const NO_ANSWER: ApiFailure = { success: false, unanswered: true };

/**
 * Node runs setImmediate callbacks after the waiting promise callbacks, so a load has gone as far
 * as it can without a new answer.
 */
const settle = () => new Promise(setImmediate);

/** A list over a service that answers when the test says so. */
function setUp(cached: Device[] = [], isOnline = true) {
  // One resolver for each request still waiting, the oldest first.
  const answers: ((answer: ApiResult<Device[]>) => void)[] = [];
  const getDevices = () => new Promise<ApiResult<Device[]>>((resolve) => answers.push(resolve));
  const save = jest.fn(async (_devices: Device[]) => undefined);
  const list = createDeviceList({
    api: { getDevices },
    cache: { load: async () => cached, save },
    isOnline: async () => isOnline,
    getInstallationId: async () => 'phone',
  });
  const answer = async (devices: Device[] | null) => {
    // The load passes several awaits before it asks the service. Without this pause there might be
    // no resolver to take yet; the pause after the answer lets its result reach the store.
    await settle();
    answers.shift()!(devices ? { success: true, data: devices } : NO_ANSWER);
    await settle();
  };
  return {
    list,
    save,
    answer,
    // Counts the requests without an answer, since answering takes one out of the queue.
    asked: () => answers.length,
    shown: () => filterRemovedDevices(list.get().devices),
  };
}

test('what was stored is shown at once, with nobody online, and a failure leaves it there', async () => {
  const { list, shown, answer } = setUp([PHONE]);
  list.open();
  await settle();
  // No answer has been given yet: the stored list alone ends the loading.
  expect([shown()[0]!.isOnline, list.get().isLoading]).toEqual([false, false]);
  await answer(null);
  expect(list.get()).toMatchObject({ hasFailed: false, devices: [{ id: '1' }] });
});

test('without internet only a list that was stored is shown; none is not "no devices"', async () => {
  for (const cached of [[PHONE], []]) {
    const { list } = setUp(cached, false);
    list.open();
    await settle();
    expect(list.get()).toMatchObject({ hasFailed: cached.length === 0, isLoading: false });
  }
});

test('without anything to show a failure is told until a load succeeds; the same list is not drawn again', async () => {
  const { list, shown, answer } = setUp();
  list.open();
  await answer(null);
  expect(list.get()).toMatchObject({ hasFailed: true, isLoading: false });
  // A silent load that fails neither sets nor clears the failure, so the one told before must
  // remain.
  list.update();
  await answer(null);
  expect(list.get().hasFailed).toBe(true);
  list.update();
  await answer([PHONE]);
  expect(list.get().hasFailed).toBe(false);
  const before = shown();
  list.update();
  // A copy with equal content, while toBe compares identity: the list has to keep the array it
  // held.
  await answer([{ ...PHONE }]);
  expect(shown()).toBe(before);
});

test('a refresh overtakes the load that runs; a background load gives way to it', async () => {
  const { list, shown, answer, asked } = setUp();
  list.open();
  await settle();
  // The update returns without asking because the first load still runs, whereas the refresh asks
  // regardless. That makes two requests, not three.
  list.update();
  list.refresh();
  await settle();
  expect(asked()).toBe(2);
  // This answers the first load, which is no longer the newest. Its devices are dropped and the
  // refresh still counts as running.
  await answer([PHONE]);
  expect(list.get()).toMatchObject({ devices: [], isRefreshing: true });
  await answer([TV]);
  expect([shown(), list.get().isRefreshing]).toEqual([[TV], false]);
});

test('a list that arrives after a change of account is neither shown nor stored', async () => {
  const { list, save, shown, answer } = setUp();
  list.open();
  await settle();
  // The request is already out when the session ends, so the check after the answer has to stop it
  // before both the store and the cache.
  storage.invalidateSession();
  await answer([PHONE]);
  expect([shown(), save.mock.calls]).toEqual([[], []]);
});

describe('a removed device', () => {
  const onFailure = jest.fn();
  const deleteDevice = jest.spyOn(apiService, 'deleteDevice');
  const serviceList = jest.spyOn(apiService, 'getDevices');
  let stop = () => {};
  beforeEach(() => {
    onFailure.mockReset();
    stop = onDeviceRemovalFailed(onFailure);
  });
  afterEach(() => {
    stop();
    // The tests remove the same device, so what one of them leaves behind must not hide it in the
    // next.
    storage.invalidateSession();
  });

  const open = async (devices: Device[]) => {
    const tab = setUp();
    tab.list.open();
    await tab.answer(devices);
    return {
      ...tab,
      update: (next: Device[]) => {
        tab.list.update();
        return tab.answer(next);
      },
    };
  };

  test('stays away while the service still lists it, and is shown when the phone joins again', async () => {
    deleteDevice.mockResolvedValue({ success: true, data: undefined });
    const { shown, update } = await open([PHONE, TV]);
    await removeDevice(TV);
    expect(shown()).toEqual([PHONE]);
    await update([PHONE, TV]);
    expect(shown()).toEqual([PHONE]);
    // The same installation under a new id, as after joining again. Hiding by installation alone
    // would keep it away.
    const again = device('3', 'tv');
    await update([PHONE, again]);
    expect(shown()).toEqual([PHONE, again]);
    expect(onFailure).not.toHaveBeenCalled();
  });

  test('comes back when the service refuses', async () => {
    deleteDevice.mockResolvedValue({ success: false, httpStatus: 403, errorCode: 'owner_required' });
    const { shown, update } = await open([PHONE, TV]);
    await removeDevice(TV);
    expect(onFailure).toHaveBeenCalledTimes(1);
    await update([PHONE, TV]);
    expect(shown()).toEqual([PHONE, TV]);
  });

  // Without a clear answer to the deletion, a fresh list settles it. If the device is missing
  // there, it is gone and nobody is told of a failure; if it is still listed, the removal failed
  // once and the device is back. A 404 with the device missing counts as done.
  test.each([
    [NO_ANSWER, [PHONE], 0],
    [NO_ANSWER, [PHONE, TV], 1],
    [{ success: false, httpStatus: 404 } as ApiFailure, [PHONE], 0],
  ])('after the answer %j the list of the service decides', async (answer, listed, failures) => {
    deleteDevice.mockResolvedValue(answer);
    serviceList.mockResolvedValue({ success: true, data: listed });
    const { shown, update } = await open([PHONE, TV]);
    await removeDevice(TV);
    expect(onFailure).toHaveBeenCalledTimes(failures);
    expect(shown()).toEqual(listed);
    await update(listed);
    expect(shown()).toEqual(listed);
  });

  test('of which nobody knows whether it is gone is decided by the next list that arrives', async () => {
    // Both the deletion and the list asked for afterwards stay unanswered, so the removal remains
    // undecided. The list opened later still contains the device, and only then is the failure
    // told.
    deleteDevice.mockResolvedValue(NO_ANSWER);
    serviceList.mockResolvedValue(NO_ANSWER);
    await removeDevice(TV);
    expect(onFailure).not.toHaveBeenCalled();
    const { shown } = await open([PHONE, TV]);
    expect(onFailure).toHaveBeenCalledTimes(1);
    expect(shown()).toEqual([PHONE, TV]);
  });

  test("leaves no trace in the next account's list", async () => {
    // The account changes while the deletion is under way. The refusal that follows would
    // otherwise be reported, but it belongs to a session that has ended.
    deleteDevice.mockImplementation(async () => {
      storage.invalidateSession();
      return { success: false, httpStatus: 403 };
    });
    await removeDevice(TV);
    expect((await open([PHONE, TV])).shown()).toEqual([PHONE, TV]);
    expect(onFailure).not.toHaveBeenCalled();
  });
});
