/*
 * Runs the push event queue against simulated storage and a mocked backend call. The start helper
 * loads fresh modules over the same stored entries, which stands for a restart of the app, and the
 * tests then read the queue directly from the store. Fake timers fix the clock, so event times,
 * back-off pauses and storage delays can be stepped through exactly. Several tests change the
 * session midway to check that events stay with the account that caused them.
 */
import { simulated } from '@/platform/testing';
import type { ApiResult } from './result';

const QUEUE = '@corvath:event_queue_v1';
/**
 * The entries are the raw stored texts; the controls make a coming storage call slow or failing.
 */
const { entries, controls } = simulated.keyValue;

/** A new process over what the device holds, with a backend that answers as told. */
async function start(signedIn = true) {
  // The flush lock, the back-off time and the id counter live in module variables, so without this
  // they would carry over from one start to the next.
  jest.resetModules();
  // The mocks must be in place before the modules below are loaded, because those take hold of
  // their storage on import.
  jest.doMock('@/platform/keyValueStore', () => ({ keyValueStore: simulated.keyValue.api }));
  jest.doMock('@/platform/keychain', () => ({ keychain: simulated.keychain.api }));
  const events: typeof import('./pushEvents') = jest.requireActual('./pushEvents');
  const { apiService }: typeof import('./apiService') = jest.requireActual('./apiService');
  const { storage }: typeof import('@/core/storage') = jest.requireActual('@/core/storage');
  // The spy sits on the same apiService object that the freshly loaded queue module calls, so
  // deliveries end here and not at a server.
  const ingestUserEvent = jest
    .spyOn(apiService, 'ingestUserEvent')
    .mockImplementation(async () => ({ success: true, data: null }));
  if (signedIn) await storage.setAuthToken('token');
  return { ...events, ingestUserEvent, storage };
}

const queued = (): { type: string; attempts: number; payload: object }[] =>
  JSON.parse(entries.get(QUEUE) ?? '[]');
const types = () => queued().map(({ type }) => type);
const failed: ApiResult<null> = { success: false };

// This instant is 2023-11-14T22:13:20Z, the time expected in a delivered event below.
beforeEach(() => jest.useFakeTimers({ now: 1_700_000_000_000 }));
afterEach(() => jest.useRealTimers());

test('the first opening is told once per installation', async () => {
  // Signed out, nothing is delivered, so the queue keeps a full record of what both starts
  // emitted.
  const first = await start(false);
  await first.trackAppOpenedPushEvent();
  const second = await start(false);
  await second.trackAppOpenedPushEvent();
  expect(types()).toEqual(['app_opened_first_time', 'app_opened', 'app_opened']);
});

test('events wait for a session and then go out in order', async () => {
  const { emitMobilePushEvent, trackCheckoutAbandonedPushEvent, flushPushEvents, ingestUserEvent, storage } =
    await start(false);
  // False means not delivered; the event is queued all the same.
  expect(await emitMobilePushEvent('vpn_connected')).toBe(false);
  // The explicit plan is spread after the extra fields, so "year" replaces "overridden" while step
  // survives. The undefined session adds no keys.
  await trackCheckoutAbandonedPushEvent('year', undefined, { planId: 'overridden', step: 2 });
  await storage.setAuthToken('token');
  expect(await flushPushEvents()).toBe(2);
  expect(ingestUserEvent.mock.calls).toEqual([
    ['vpn_connected', {}, expect.stringMatching(/^[0-9a-f-]{36}$/), '2023-11-14T22:13:20.000Z'],
    [
      'checkout_abandoned',
      { planId: 'year', plan_id: 'year', step: 2 },
      expect.any(String),
      expect.any(String),
    ],
  ]);
  expect(queued()).toEqual([]);
});

test('what one account did is not told under the next one', async () => {
  const { emitMobilePushEvent, ingestUserEvent, storage } = await start();
  const emitted = emitMobilePushEvent('vpn_connected');
  // Runs while the emit is still waiting for the device id, so it stops before queuing anything.
  storage.invalidateSession();
  expect(await emitted).toBe(false);
  expect([ingestUserEvent.mock.calls, queued()]).toEqual([[], []]);
});

test('an event that is being stored while the account changes stays out of the next one’s queue', async () => {
  const { enqueueEvent, storage } = await start();
  // The queue is read for 50 ms and the account changes after 10. When the read ends, the event is
  // added in memory, but the session check before the write keeps it from being stored.
  controls.delayNext('getItem', 50);
  const stored = enqueueEvent('paywall_viewed');
  await jest.advanceTimersByTimeAsync(10);
  storage.invalidateSession();
  await storage.clearAccountEntries();
  await jest.advanceTimersByTimeAsync(50);
  await stored;
  expect(queued()).toEqual([]);
});

test('a change of account during the delivery ends it', async () => {
  const { enqueueEvent, flushPushEvents, ingestUserEvent, storage } = await start();
  for (const type of ['a', 'b']) await enqueueEvent(type);
  // The first answer arrives under the next account. Event "b" then fails the session check and
  // never reaches the backend.
  ingestUserEvent.mockImplementationOnce(async () => {
    storage.invalidateSession();
    await storage.setAuthToken('next account');
    return { success: true, data: null };
  });
  await flushPushEvents();
  expect(ingestUserEvent.mock.calls.map(([type]) => type)).toEqual(['a']);
});

test('a failure stops the flush and holds back the next ones for longer each time', async () => {
  const { enqueueEvent, flushEvents } = await start();
  for (const type of ['a', 'b', 'c', 'd']) await enqueueEvent(type);
  // With "a" and "b" delivered, the failure of "c" ends the round. Its attempts rise to 1, and
  // "d", never tried, stays at 0.
  const deliver = jest.fn(async ({ type }: { type: string }) => type !== 'c');
  const now = Date.now();
  expect(await flushEvents(deliver, now)).toBe(2);
  expect(queued()).toMatchObject([
    { type: 'c', attempts: 1 },
    { type: 'd', attempts: 0 },
  ]);
  let at = now;
  // The pause is 5000 ms doubled per failed attempt. The seventh would be 320,000 and is cut to
  // 300,000, where it stays.
  for (const wait of [5000, 10_000, 20_000, 40_000, 80_000, 160_000, 300_000, 300_000]) {
    deliver.mockClear();
    // One millisecond early nothing may be tried; at the full pause exactly one delivery is, since
    // "c" fails again.
    await flushEvents(deliver, at + wait - 1);
    expect(deliver).not.toHaveBeenCalled();
    at += wait;
    await flushEvents(deliver, at);
    expect(deliver).toHaveBeenCalledTimes(1);
  }
  expect(await flushEvents(async () => true, at + 300_000)).toBe(2);
});

test('an event that the service refuses for good doesn’t hold up those behind it', async () => {
  const { enqueueEvent, flushPushEvents, ingestUserEvent } = await start();
  for (const type of ['a', 'b', 'c']) await enqueueEvent(type);
  // A 400 is a final refusal and leaves the queue as if delivered. A 429 may pass later, so "c"
  // stays.
  ingestUserEvent
    .mockResolvedValueOnce({ success: false, httpStatus: 400 })
    .mockResolvedValueOnce({ success: true, data: null })
    .mockResolvedValueOnce({ success: false, httpStatus: 429 });
  await flushPushEvents();
  expect(types()).toEqual(['c']);
});

test('after a clock that ran ahead, events go out at once', async () => {
  const { enqueueEvent, flushEvents } = await start();
  await enqueueEvent('a');
  // The failure sets the next attempt 30 days ahead. Back at the real time that lies beyond the
  // longest possible pause, so it is ignored.
  await flushEvents(async () => false, Date.now() + 30 * 86_400_000);
  expect(await flushEvents(async () => true)).toBe(1);
});

test('an event queued during a flush stays, and a second flush doesn’t wait', async () => {
  const { emitMobilePushEvent, ingestUserEvent, flushPushEvents } = await start();
  // The first delivery hangs until answer is called, which keeps the flush lock taken.
  let answer = (_value: ApiResult<null>) => {};
  ingestUserEvent.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const first = emitMobilePushEvent('first');
  await jest.advanceTimersByTimeAsync(0);
  // The second event is stored, but its own flush returns 0 at once because the first is still
  // running.
  expect(await emitMobilePushEvent('second')).toBe(false);
  answer({ success: true, data: null });
  expect(await first).toBe(true);
  expect(types()).toEqual(['second']);
  // A rejected call counts as a failed delivery: the flush resolves to 0 and the event remains.
  ingestUserEvent.mockRejectedValueOnce(new Error('offline')).mockResolvedValueOnce(failed);
  expect(await flushPushEvents()).toBe(0);
  expect(types()).toEqual(['second']);
});

test('a full queue drops the oldest that may go', async () => {
  const { enqueueEvent } = await start();
  const event = (type: string) => ({ id: type, type, payload: {}, occurredAt: '', attempts: 0 });
  const fill = (list: string[]) => entries.set(QUEUE, JSON.stringify(list.map(event)));
  // The queue is exactly at its limit of 200, so one more event forces one out. The protected
  // first entry is passed over and "e0" goes.
  fill(['app_opened_first_time', ...Array.from({ length: 199 }, (_, index) => `e${index}`)]);
  await enqueueEvent('new');
  expect(types().slice(0, 2)).toEqual(['app_opened_first_time', 'e1']);
  expect(types()).toHaveLength(200);
  // When every entry is protected, the search finds none to prefer and the oldest, "trial_0", goes
  // after all.
  fill(Array.from({ length: 200 }, (_, index) => `trial_${index}`));
  await enqueueEvent('purchase_done');
  expect(types()[0]).toBe('trial_1');
});

test.each(['{"a":1}', '[', '[null]'])('a queue that reads %s is empty', async (text) => {
  const { emitMobilePushEvent } = await start(false);
  entries.set(QUEUE, text);
  await emitMobilePushEvent('x');
  expect(types()).toEqual(['x']);
  // The event can't be written and is lost, yet the emit resolves to false instead of rejecting.
  controls.failNext('setItem');
  expect(await emitMobilePushEvent('lost')).toBe(false);
});
