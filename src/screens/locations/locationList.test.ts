/*
 * Tests the list store against a small hand-made catalogue, with time under the control of fake
 * timers. Each test loads or refreshes, sends further lists through emit and then looks at the
 * state and at how often pings were requested.
 */
import type { Location } from '@/core/records';
import { createLocationList } from './locationList';

const se = { id: 'se-1', countryCode: 'SE' } as Location;
const nl = { id: 'nl-1', countryCode: 'NL' } as Location;

function list(cached: Location[], fetched: Location[] | Error) {
  // Replaced by the store's own listener once follow subscribes, so calling emit acts like a
  // change in the catalogue.
  let emit: (locations: Location[]) => void = () => undefined;
  const catalogue = {
    primeDiskCache: async () => undefined,
    getLocationsCachedSync: () => cached,
    getLocations: jest.fn(async () => {
      if (fetched instanceof Error) throw fetched;
      return fetched;
    }),
    subscribeLocations(listener: typeof emit) {
      emit = listener;
      return () => undefined;
    },
    mergePingResults: jest.fn(),
  };
  // The delay of 100 ms keeps a pass open long enough for a test to change the list during it.
  const pingLocations = jest.fn(async (locations: Location[]) => {
    await new Promise((resolve) => setTimeout(resolve, 100));
    return { success: true as const, data: locations.map((location) => ({ ...location, ping: 30 })) };
  });
  const created = createLocationList({ catalogue, pingLocations });
  created.follow();
  return { ...created, catalogue, pingLocations, emit: (locations: Location[]) => emit(locations) };
}

beforeEach(() => {
  // The fake clock also moves Date, on which the pause between passes depends.
  jest.useFakeTimers();
});
afterEach(() => jest.useRealTimers());

test('the lists that arrive on opening are measured once; a later visit measures again', async () => {
  // The pass starts with the cached list, so only se is measured; the lists that arrive during it
  // start no second one.
  const { load, emit, get, pingLocations, catalogue } = list([se], [se, nl]);
  expect(await load()).toBe(true);
  emit([nl, se]);
  expect(get()).toMatchObject({ isLoading: false, isPinging: true });
  await jest.advanceTimersByTimeAsync(100);
  // Laid over the list that came meanwhile: only the measured location has its ping.
  expect(get()).toMatchObject({ isPinging: false, locations: [nl, { ...se, ping: 30 }] });
  expect(catalogue.mergePingResults).toHaveBeenCalledWith([{ ...se, ping: 30 }]);

  // Only 100 ms have gone by since the pass began, well within the 12,000 ms pause. The next step
  // brings it to 12,100 ms, and the same list is measured again.
  emit([nl]);
  expect(pingLocations).toHaveBeenCalledTimes(1);
  await jest.advanceTimersByTimeAsync(12_000);
  emit([nl]);
  expect(pingLocations).toHaveBeenCalledTimes(2);
});

test('a catalogue that was wiped during a pass stays empty', async () => {
  const { load, emit, get } = list([se], [se]);
  await load();
  // Arrives while se is being measured. The late answer is laid over the empty list and must not
  // bring se back.
  emit([]);
  await jest.advanceTimersByTimeAsync(100);
  expect(get().locations).toEqual([]);
});

test('a failed load keeps what is shown', async () => {
  const { refresh, get } = list([se], new Error('offline'));
  // Not awaited yet, because isRefreshing is set at once and cleared when the load ends.
  const refreshed = refresh();
  expect(get().isRefreshing).toBe(true);
  expect(await refreshed).toBe(false);
  expect(get()).toMatchObject({ isLoading: false, isRefreshing: false, locations: [se] });
});
