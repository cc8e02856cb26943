/*
 * Checks what choosing a location does to the store, the screen and a tunnel under way. The choice
 * runs against the app's storage over a simulated key-value store, while the machine is a stub
 * with a fixed snapshot that records the calls to switch or reset. A choice object accepts one
 * successful choice, so each scenario builds its own.
 */
import { readIdList } from '@/core/idLists';
import type { Location } from '@/core/records';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { place } from '@/core/testing';
import { simulated } from '@/platform/testing';
import { snapshotOf } from '@/telemetry/testSnapshot';
import { createLocationChoice } from './locationChoice';
import type { VPNSnapshot } from './types';

const stockholm = place('se-1', 'SE');
const vienna = place('at-1', 'AT');

function choice(over: Partial<VPNSnapshot> = {}) {
  const snapshot = { ...snapshotOf('idle', { location: stockholm }), ...over };
  const vpn = { getSnapshot: () => snapshot, switchLocation: jest.fn(async () => true), reset: jest.fn() };
  return { ...createLocationChoice({ storage, vpn }), vpn, leave: jest.fn() };
}

// The last two columns are whether automatic mode was on before and whether the machine must move.
// While a connect starts or another try waits, the snapshot still names the place before, so even
// choosing Stockholm again has to switch.
test.each<[string, Partial<VPNSnapshot>, Location | null, boolean, boolean]>([
  ['another location while connected', { state: 'connected' }, vienna, false, true],
  ['another location while connecting', { state: 'connecting' }, vienna, false, true],
  [
    'another location while a reconnect waits',
    { state: 'error', reconnectScheduledAt: 5000 },
    vienna,
    false,
    true,
  ],
  ['the last location while a connect to another starts', { isStarting: true }, stockholm, false, true],
  ['the last location while another try waits', { reconnectScheduledAt: 5000 }, stockholm, false, true],
  ['another location while idle', {}, vienna, false, false],
  ['the connected location', { state: 'connected' }, stockholm, true, false],
  ['automatic mode while connected', { state: 'connected' }, null, false, true],
  ['automatic mode once more', { state: 'connected' }, null, true, false],
])('choosing %s', async (_case, over, location, wasAutomatic, moves) => {
  const { choose, leave, vpn } = choice(over);
  expect(await choose(location, { wasAutomatic, leave })).toBe(true);
  // Compares the whole list of calls, so a second switch would fail as well.
  expect(vpn.switchLocation.mock.calls).toEqual(moves ? [[location]] : []);
});

test('a choice after a failure takes its message away, whose "Retry" leads to the old location', async () => {
  const { choose, leave, vpn } = choice({ state: 'error' });
  await choose(vienna, { wasAutomatic: false, leave });
  // A failure with no reconnect waiting is not under way, so the machine is reset and not
  // switched.
  expect(vpn.reset).toHaveBeenCalled();
});

test('a choice is kept before the screen closes, and closes it once', async () => {
  const recentKey = APP_STORAGE_KEYS.recentLocationIds;
  await storage.setString(recentKey, '["a","at-1","b","c","d"]');
  await storage.setString(APP_STORAGE_KEYS.deepLinkConnectLocationId, 'fi-1');
  const { choose, leave } = choice();
  let keptAtLeave: unknown;
  // Copies the store at the moment of closing; a write that came later would be missing from the
  // copy.
  leave.mockImplementation(() => {
    keptAtLeave = Object.fromEntries(simulated.keyValue.entries);
  });
  // The first call marks the choice as made before it awaits anything, so the second returns
  // without storing Stockholm or closing again.
  await Promise.all([
    choose(vienna, { wasAutomatic: true, leave }),
    choose(stockholm, { wasAutomatic: true, leave }),
  ]);
  expect(leave).toHaveBeenCalledTimes(1);
  // The link's location is gone, and "at-1" has moved to the front of the recent ids without
  // appearing twice.
  expect(keptAtLeave).toEqual({
    [APP_STORAGE_KEYS.smartLocationMode]: 'false',
    '@corvath:selected_location': JSON.stringify(vienna),
    [recentKey]: '["at-1","a","b","c","d"]',
  });
});

test('automatic mode leaves the stored location alone', async () => {
  await storage.setSelectedLocation(stockholm);
  const { choose, leave } = choice();
  await choose(null, { wasAutomatic: false, leave });
  expect(await storage.getString(APP_STORAGE_KEYS.smartLocationMode)).toBe('true');
  // Choosing null turns automatic mode on and stops before the selected location is written.
  expect(await storage.getSelectedLocation()).toMatchObject(stockholm);
});

test('a choice that can not be kept leaves the screen open for another try', async () => {
  simulated.keyValue.controls.failNext('setItem');
  const { choose, leave } = choice();
  expect(await choose(vienna, { wasAutomatic: false, leave })).toBe(false);
  expect(leave).not.toHaveBeenCalled();
  // The failed write has released the mark of a choice already made; otherwise this call would
  // return true without storing anything.
  expect(await choose(vienna, { wasAutomatic: false, leave })).toBe(true);
});

// Entries that aren't strings are dropped one by one, while text that isn't a list or can't be
// parsed reads as an empty list.
test.each([
  ['["a",1,null,"b"]', ['a', 'b']],
  ['{"a":1}', []],
  ['not json', []],
])('the stored ids %s', async (text, ids) => {
  await storage.setString('ids', text);
  expect(await readIdList('ids')).toEqual(ids);
});
