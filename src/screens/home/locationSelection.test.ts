/*
 * Runs the location selection against a fake catalogue and the app's storage, under fake timers. A
 * test first stores what it needs, then calls `start` or `takeUp`, moves the clock so that the
 * pending reads finish, and looks at the selected location. Later catalogues are pushed in through
 * `emit`, which reaches the selection's subscription directly.
 */
import type { Location } from '@/core/records';
import { place } from '@/core/testing';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { createLocationSelection, presentedLocation, shownLocation } from './locationSelection';

const amsterdam = place('nl-1', 'NL', { ping: 20 });
const stockholm = place('se-1', 'SE', { ping: 80 });
/**
 * Faster than Stockholm at 40 against 80, so this is the expected pick for Sweden. The mobile one
 * has the lowest ping, 10, but is not picked by itself.
 */
const malmo = place('se-2', 'SE', { ping: 40 });
const mobile = place('se-lte', 'SE', { ping: 10, isLte: true });
const catalogueList = [amsterdam, stockholm, malmo, mobile];

/**
 * `locations` answers both the cached and the asynchronous read, and `pinged` is the result of a
 * measurement whatever servers are passed in.
 */
function selection(locations: Location[] = catalogueList, pinged: Location[] = []) {
  const listeners = new Set<(list: Location[]) => void>();
  const catalogue = {
    primeDiskCache: async () => undefined,
    getLocationsCachedSync: () => locations,
    getLocations: jest.fn(async () => locations),
    startAutoRefresh: jest.fn(),
    stopAutoRefresh: jest.fn(),
    mergePingResults: jest.fn(),
    subscribeLocations(listener: (list: Location[]) => void) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
  const created = createLocationSelection({
    storage,
    catalogue,
    pingLocations: async () => ({ success: true, data: pinged }),
  });
  const selectedId = () => created.get().selected?.id;
  return {
    ...created,
    catalogue,
    selectedId,
    // Listeners run synchronously, so a test can check the selection right after it. The cached
    // list stays as it was.
    emit: (list: Location[]) => listeners.forEach((listen) => listen(list)),
  };
}

const anyone = { defaultPlace: 'se', areOthersLocked: false };
const freeUser = { ...anyone, areOthersLocked: true };
/**
 * Long enough for the storage and catalogue reads, and far below the 650 ms after which the
 * servers are measured.
 */
const settle = () => jest.advanceTimersByTimeAsync(10);

beforeEach(() => {
  jest.useFakeTimers();
});
afterEach(() => jest.useRealTimers());

// A stored choice wins while the catalogue has it and the account may use it; otherwise the
// default place decides. A free account whose country is missing gets the whole list instead of
// nothing, hence "nl-1". An empty catalogue leaves the stored choice in place.
test.each<[string, Location | null, Location[], typeof anyone, string | undefined]>([
  ['nothing stored', null, catalogueList, anyone, 'se-2'],
  ['a stored choice', amsterdam, catalogueList, anyone, 'nl-1'],
  ['a free account with a foreign choice', amsterdam, catalogueList, freeUser, 'se-2'],
  ['a choice that is gone', place('fi-1', 'FI'), catalogueList, anyone, 'se-2'],
  ['a default location by its id', null, catalogueList, { ...anyone, defaultPlace: 'se-1' }, 'se-1'],
  ['a free account without its country', null, [amsterdam], freeUser, 'nl-1'],
  ['an empty catalogue', amsterdam, [], anyone, 'nl-1'],
])('the first location with %s', async (_case, stored, locations, rules, expected) => {
  await storage.setSelectedLocation(stored);
  const { start, selectedId } = selection(locations);
  const stop = start(rules, jest.fn());
  await settle();
  expect(selectedId()).toBe(expected);
  stop();
});

test('the servers are measured once the screen stands still, unless it has closed', async () => {
  const pinged = [{ ...stockholm, ping: 5 }];
  const shown = selection(catalogueList, pinged);
  shown.start(anyone, jest.fn());
  // Passes the 650 ms delay of the measurement.
  await jest.advanceTimersByTimeAsync(700);
  expect(shown.catalogue.mergePingResults).toHaveBeenCalledWith(pinged);

  const stopped = selection(catalogueList, pinged);
  // Stopped at once, while the first search is still reading. The search runs on, but may neither
  // select a location nor plan a measurement.
  stopped.start(anyone, jest.fn())();
  await jest.advanceTimersByTimeAsync(700);
  expect(stopped.selectedId()).toBeUndefined();
  expect(stopped.catalogue.mergePingResults).not.toHaveBeenCalled();
  expect(stopped.catalogue.stopAutoRefresh).toHaveBeenCalled();
});

test('a catalogue that arrives later gives a start without a network its location, and replaces one that is gone', async () => {
  const { start, selectedId, emit } = selection([]);
  const onUnavailable = jest.fn();
  start(anyone, onUnavailable);
  await settle();
  expect(selectedId()).toBeUndefined();
  emit(catalogueList);
  expect(selectedId()).toBe('se-2');
  // Malmö is gone from this list and nothing was chosen by the user, so the only server left takes
  // over.
  emit([amsterdam]);
  expect(selectedId()).toBe('nl-1');
  // An empty catalogue is not a failure; only a rejected search calls this.
  expect(onUnavailable).not.toHaveBeenCalled();
});

test('a chosen country that is listed again while the other servers are measured is shown again', async () => {
  await storage.setSelectedLocation(amsterdam);
  const { start, selectedId, emit } = selection([stockholm, malmo], [{ ...stockholm, ping: 5 }]);
  start(anyone, jest.fn());
  await settle();
  // Sweden only stands in here. The choice of Amsterdam is remembered apart from the selection, so
  // it counts again once a list contains it.
  expect(selectedId()).toBe('se-2');
  emit(catalogueList);
  await jest.advanceTimersByTimeAsync(700);
  expect(selectedId()).toBe('nl-1');
});

test('refreshes that a sign-in has ended go on with the catalogue of the new session', async () => {
  const { start, emit, catalogue } = selection();
  start(anyone, jest.fn());
  // An empty list is ignored and must not start the refreshes; the first call comes from `start`
  // itself.
  emit([]);
  expect(catalogue.startAutoRefresh).toHaveBeenCalledTimes(1);
  emit(catalogueList);
  expect(catalogue.startAutoRefresh).toHaveBeenCalledTimes(2);
});

test('a press before the first catalogue is there waits for its location', async () => {
  const { start, firstChoice, catalogue } = selection([]);
  // Before `start` there is no search to wait for, so the answer is null at once.
  expect(await firstChoice()).toBeNull();
  catalogue.getLocations.mockImplementation(async () => {
    await new Promise((resolve) => setTimeout(resolve, 3000));
    return catalogueList;
  });
  const stop = start(anyone, jest.fn());
  const chosen = firstChoice();
  await jest.advanceTimersByTimeAsync(1000);
  stop();
  // The restart at 1000 ms begins a search that ends at about 4000 ms, within the limit of 8000
  // ms. The waiting press must follow it: the new rules give Amsterdam, the old ones would have
  // given Malmö.
  start({ ...anyone, defaultPlace: 'nl' }, jest.fn());
  await jest.advanceTimersByTimeAsync(3000);
  expect(await chosen).toBe(amsterdam);
});

// The second case never settles. A press begins a new search and waits for that one, so the stuck
// search can't hold it up.
test.each([
  ['found none', async () => []],
  ['still waits', () => new Promise<Location[]>(() => undefined)],
])('a press looks for locations again where the first search %s', async (_case, firstAnswer) => {
  const { start, firstChoice, catalogue } = selection([]);
  catalogue.getLocations.mockImplementation(firstAnswer);
  start(anyone, jest.fn());
  await settle();
  catalogue.getLocations.mockResolvedValue(catalogueList);
  expect(await firstChoice()).toBe(malmo);
});

test('a catalogue that fails is reported, and the stored choice stays', async () => {
  await storage.setSelectedLocation(amsterdam);
  const { start, selectedId, catalogue } = selection([]);
  catalogue.getLocations.mockRejectedValue(new Error('disk'));
  const onUnavailable = jest.fn();
  start(anyone, onUnavailable);
  await settle();
  expect(onUnavailable).toHaveBeenCalledTimes(1);
  // The stored choice is selected before the catalogue is asked, so the rejection comes too late
  // to lose it.
  expect(selectedId()).toBe('nl-1');
});

describe('taking up what others have stored', () => {
  const linkKey = APP_STORAGE_KEYS.deepLinkConnectLocationId;
  const modeKey = APP_STORAGE_KEYS.smartLocationMode;

  test('the mode and the choice of the locations screen', async () => {
    await storage.setString(modeKey, 'true');
    // Stored without a ping, yet expected with 40: the selection takes the catalogue's entry for
    // the stored place.
    await storage.setSelectedLocation({ ...malmo, ping: undefined });
    const { takeUp, get } = selection();
    takeUp();
    await settle();
    expect(get()).toMatchObject({ selected: malmo, isAutomatic: true });
  });

  test('but not a place that the account has no more', async () => {
    await storage.setSelectedLocation(amsterdam);
    const { start, takeUp, selectedId } = selection();
    start(freeUser, jest.fn());
    await settle();
    takeUp();
    await settle();
    expect(selectedId()).toBe('se-2');
    // Naming the place outright doesn't help either, since a requested location has to pass the
    // same check of what is open to the account.
    takeUp('nl-1');
    await settle();
    expect(selectedId()).toBe('se-2');
  });

  // The stored mode is applied first and then overruled by the link. The link's key is removed on
  // reading, so a later focus doesn't repeat it, while the new mode and choice are written back.
  test('the location of a link ends automatic mode, once', async () => {
    await storage.setString(modeKey, 'true');
    await storage.setString(linkKey, 'nl-1');
    const { takeUp, get } = selection();
    takeUp();
    await settle();
    expect(get()).toMatchObject({ selected: amsterdam, isAutomatic: false });
    expect(await storage.getString(modeKey)).toBe('false');
    expect((await storage.getSelectedLocation())?.id).toBe('nl-1');
    expect(await storage.getString(linkKey)).toBeNull();
  });

  test('a link that arrives while the screen is in front names its location itself', async () => {
    const { takeUp, get } = selection();
    takeUp('nl-1');
    await settle();
    expect(get().selected).toBe(amsterdam);
    takeUp('auto');
    // The mode changes at once, but is stored in the background, so the storage is checked only
    // after a pause.
    expect(get().isAutomatic).toBe(true);
    await settle();
    expect(await storage.getString(modeKey)).toBe('true');

    // Storage says "false" while the request for automatic mode arrives before that read is done.
    // The late answer must not undo it.
    await storage.setString(modeKey, 'false');
    const early = selection();
    early.start(anyone, jest.fn());
    early.takeUp('auto');
    await settle();
    expect(early.get().isAutomatic).toBe(true);
  });

  test('a screen that lost focus changes nothing, but the link counts as taken', async () => {
    await storage.setString(linkKey, 'nl-1');
    const { takeUp, get } = selection();
    // Dropped before its reads finish. The key is still removed, because that happens before the
    // last check for a drop.
    takeUp()();
    await settle();
    expect(get().selected).toBeNull();
    expect(await storage.getString(linkKey)).toBeNull();
  });
});

// The first server has nothing before it, the move from "se-1" to "se-2" is told once, and a
// disconnect clears the memory, so the next connection begins anew.
test('only a server change inside a connection is news', () => {
  const { noteConnection } = selection();
  expect(noteConnection(true, stockholm)).toBeNull();
  expect(noteConnection(true, malmo)).toBe(malmo);
  expect(noteConnection(true, malmo)).toBeNull();
  expect(noteConnection(false, malmo)).toBeNull();
  expect(noteConnection(true, stockholm)).toBeNull();
});

test('automatic mode shows no location until it is connected', () => {
  const automatic = { selected: stockholm, isAutomatic: true };
  expect(shownLocation(automatic, false, malmo)).toBeNull();
  expect(shownLocation(automatic, true, malmo)).toBe(malmo);
  // Unlike the card, the status and the toggle still speak of the selected location while
  // automatic mode is not connected.
  expect(presentedLocation(automatic, false, malmo)).toBe(stockholm);
});
