/*
 * Checks the small tools of this folder through their public functions, mostly for order, sharing,
 * failure and time. Tests that depend on time switch to Jest's fake timers first and back to the
 * real ones as their last step, since the other tests wait on real timeouts. The tables further
 * down run one check for each row.
 */
import { afterInteractions, createInteractionHandle } from './afterInteractions';
import { createEmitter } from './emitter';
import { apiPath } from './path';
import { searchText } from './searchText';
import { createSerialChain } from './serialChain';
import { singleFlight } from './singleFlight';
import { createStore } from './store';
import { delay, endOverdueWaits, withTimeout } from './withTimeout';

/**
 * `setTimeout` is looked up at each call, so this waits on the fake clock once a test has switched
 * to it.
 */
const tick = (ms = 0) => new Promise((resolve) => setTimeout(resolve, ms));

test('a store tells its listeners about changes only', () => {
  const store = createStore({ count: 0 });
  const seen: number[] = [];
  const stop = store.subscribe(() => seen.push(store.get().count));
  // Listeners get no value; they read the store, which already holds the new one when they are
  // called.
  store.set((value) => ({ count: value.count + 1 }));
  // Handing back the same object counts as no change, so nothing is added to `seen`.
  store.set((value) => value);
  stop();
  store.set({ count: 9 });
  expect(seen).toEqual([1]);
});

test('a listener that throws or leaves does not keep the others from hearing', () => {
  jest.useFakeTimers();
  const emitter = createEmitter<string>();
  const heard: string[] = [];
  emitter.subscribe(() => {
    // `stopLast` is declared further down, which works because this body first runs at `emit`.
    stopLast();
    throw new Error('broken listener');
  });
  emitter.subscribe((value) => heard.push(value));
  const stopLast = emitter.subscribe(() => heard.push('removed'));
  emitter.emit('a');
  expect(heard).toEqual(['a']);
  // The listener's error comes out of a timer and not out of `emit`, so the second listener had
  // its turn.
  expect(() => jest.runAllTimers()).toThrow('broken listener');
  jest.useRealTimers();
});

test('a chain runs its tasks in order, also after a failed one', async () => {
  const run = createSerialChain();
  const order: string[] = [];
  const slow = run(async () => {
    await tick(5);
    order.push('slow');
    throw new Error('no');
  });
  const fast = run(() => {
    order.push('fast');
    return 2;
  });
  await expect(slow).rejects.toThrow('no');
  await expect(fast).resolves.toBe(2);
  expect(order).toEqual(['slow', 'fast']);
});

// Two separate runs would both raise `runs` before the check for 1, so both would succeed with 2.
// Two rejections therefore prove that one run was shared.
test('a shared call starts anew once it has settled, also after a failure', async () => {
  let runs = 0;
  const call = singleFlight(async () => {
    runs += 1;
    await tick();
    if (runs === 1) throw new Error('first');
    return runs;
  });
  const both = await Promise.allSettled([call(), call()]);
  expect(both.map((result) => result.status)).toEqual(['rejected', 'rejected']);
  expect(await call()).toBe(2);
});

test('a time limit answers for work that is late, whatever the work does then', async () => {
  jest.useFakeTimers();
  const late = tick(10).then(() => Promise.reject(new Error('too late')));
  const outcomes = Promise.allSettled([
    withTimeout(late, 9, () => 'gave up'),
    withTimeout(tick(10), 9, () => new Error('limit')),
    withTimeout(Promise.resolve(1), 9, () => 2),
  ]);
  // Passes the limit at 9 and also the work's own end at 10, so the late rejection happens and
  // must change nothing.
  await jest.advanceTimersByTimeAsync(10);
  expect(await outcomes).toEqual([
    { status: 'fulfilled', value: 'gave up' },
    { status: 'rejected', reason: new Error('limit') },
    { status: 'fulfilled', value: 1 },
  ]);
  jest.useRealTimers();
});

test('where timers stand still, a wait ends at the next look after its time', async () => {
  jest.useFakeTimers({ now: 0 });
  const ended = jest.fn();
  void delay(50).then(ended);
  for (const [now, times] of [
    [49, 0],
    [50, 1],
  ] as const) {
    // Moves the clock without firing timers, so only `endOverdueWaits` can end the wait: not at
    // 49, but at 50.
    jest.setSystemTime(now);
    endOverdueWaits();
    await Promise.resolve();
    expect(ended).toHaveBeenCalledTimes(times);
  }
  // Ending a wait by a look also clears its timeout.
  expect(jest.getTimerCount()).toBe(0);
  jest.useRealTimers();
});

test.each([
  ['ordinary', '/devices/ordinary/'],
  ['a/b?c#d', '/devices/a%2Fb%3Fc%23d/'],
  ['..', '/devices/%252E%252E/'],
  ['\uD800', '/devices/%EF%BF%BD/'],
])('%j stays one segment of a path', (id, path) => {
  expect(apiPath`/devices/${id}/`).toBe(path);
  // A URL parser takes "%2E%2E" for "..", so the percent sign is itself encoded as "%25" to keep
  // the segment.
  expect(new URL(path, 'http://host').pathname).toBe(path);
});

test('deferred work waits for entrance animations and can be cancelled', () => {
  jest.useFakeTimers();
  const done: string[] = [];
  const release = createInteractionHandle();
  afterInteractions(() => done.push('kept'));
  afterInteractions(() => done.push('cancelled')).cancel();
  // While the handle is held, running the timers must not start the work.
  jest.runAllTimers();
  expect(done).toEqual([]);
  release();
  jest.runAllTimers();
  expect(done).toEqual(['kept']);
  jest.useRealTimers();
});

test.each([
  ['Пятёрочка', 'пятерочка'],
  ['ЁЛКА', 'ёлка'],
  ['İsveç', 'isveç'],
  ['IRAK', 'ırak'],
  ['España', 'espana'],
  ['Thụy Điển', 'thuy dien'],
])('"%s" is found by "%s"', (text, typed) => {
  // Both sides are folded: "IRAK" becomes "irak", and "ırak" gets there through the replacement of
  // its dotless letter.
  expect(searchText(text)).toBe(searchText(typed));
});

test('the vowel signs of Hindi are letters', () => {
  expect(searchText('स्वीडन')).toBe('स्वीडन');
});
