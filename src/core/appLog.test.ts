/*
 * Runs the application log against a simulated key-value store and a fake clock. A restart loads
 * the module afresh while the store keeps its contents, so a test can write with one instance and
 * read with the next. Results are checked through readAppLog and in the raw segments that the
 * index lists.
 */
import { appState } from '@/platform/appState/index.web';
import { simulated } from '@/platform/testing';
import { installPhoneTimers } from '@/platform/testTimers';

const SEGMENT = '@corvath:applog_seg_v1:';
const INDEX = '@corvath:applog_index_v1';
const { entries, controls } = simulated.keyValue;

/** A new process over what the store holds. */
function restart(): typeof import('./appLog') {
  // Clears the module registry, so that appLog starts with no pending lines and no ring. doMock
  // isn't hoisted and has to come before the require.
  jest.resetModules();
  jest.doMock('@/platform/appState', () => ({ appState }));
  jest.doMock('@/platform/keyValueStore', () => ({ keyValueStore: simulated.keyValue.api }));
  return jest.requireActual('./appLog');
}

function messages(log: string): string[] {
  return log.split('\n').map((line) => line.replace(/^.*?\] /, ''));
}

const ids = (): number[] => JSON.parse(entries.get(INDEX) ?? '{"ids":[]}').ids;
const stored = () => ids().map((id) => entries.get(SEGMENT + id) ?? '');

beforeEach(() => {
  // Local time, so the expected 07:08:09.042 holds in whatever zone the tests run.
  jest.useFakeTimers({ now: new Date(2026, 0, 5, 7, 8, 9, 42) });
});
afterEach(() => jest.useRealTimers());

test('formats a line: time with offset, level, tag, joined and redacted values', async () => {
  const { appLog, readAppLog } = restart();
  appLog.info('vpn', 1, null, 'a', undefined, '', false, { token: 'x' }, 'one \n  two');
  // 500 times ten characters make 5000; the cut keeps 4000 and adds the ellipsis, hence 4001.
  appLog.warn('app', 'x'.repeat(5000).replace(/x{10}/g, 'long text '));
  const [first, second] = (await readAppLog(100_000)).split('\n');
  expect(first).toMatch(/^2026-01-05T07:08:09\.042[+-]\d\d:\d\d INFO {2}\[vpn\] /);
  expect(first).toContain('] 1 a false {"token":"[REDACTED]"} one | two');
  expect(second!.replace(/^.*?\] /, '')).toHaveLength(4001);
  expect(second!.endsWith('…')).toBe(true);
});

test.each([
  [210, '-03:30'],
  [-345, '+05:45'],
])('writes half-hour offsets (%d)', async (minutes, offset) => {
  // The method gives minutes behind UTC, so 210 becomes 3 hours 30 with a minus, and -345 becomes
  // 5 hours 45 with a plus.
  jest.spyOn(Date.prototype, 'getTimezoneOffset').mockReturnValue(minutes);
  const { appLog, readAppLog } = restart();
  appLog.info('app', 'x');
  expect(await readAppLog(1000)).toContain(`.042${offset} INFO`);
  jest.restoreAllMocks();
});

test('the last lines before the application is left, and those after, do not wait for its return', async () => {
  installPhoneTimers(Date.now());
  const { appLog } = restart();
  appLog.info('app', 'left');
  simulated.world.appState.set('background');
  // No time passes, so the 1500 ms delay can't be what caused the write.
  await jest.advanceTimersByTimeAsync(0);
  expect(messages(stored()[0]!)).toEqual(['left']);
  appLog.info('vpn', 'dropped');
  await jest.advanceTimersByTimeAsync(0);
  expect(messages(stored()[0]!)).toEqual(['left', 'dropped']);
});

test('a burst goes out in one write 1500 ms after its first line, an error at once', async () => {
  const { appLog, flushAppLog } = restart();
  const writes = () => controls.calls.filter(({ operation }) => operation === 'multiSet').length;
  appLog.info('app', 'one');
  await jest.advanceTimersByTimeAsync(1000);
  // Doesn't restart the delay: 1000 and 500 ms reach the 1500 counted from the first line.
  appLog.info('app', 'two');
  expect(writes()).toBe(0);
  await jest.advanceTimersByTimeAsync(500);
  expect(writes()).toBe(1);
  expect(messages(stored()[0]!)).toEqual(['one', 'two']);
  appLog.error('app', new TypeError('broken'));
  await jest.advanceTimersByTimeAsync(0);
  expect(stored()[0]).toContain('ERROR [app] TypeError: broken');
  await flushAppLog();
  expect(writes()).toBe(2);
});

test('keeps 16 segments, also over restarts, and reads them back in order', async () => {
  let log = restart();
  // Some 3950 bytes with the prefix, its message below the cut at 4000 characters; 16 such lines
  // fit into 65536 bytes, 17 don't.
  const line = (number: number) => `${number} ${'long text '.repeat(390)}`;
  for (let number = 0; number < 400; number++) {
    if (number % 50 === 0) {
      await log.flushAppLog();
      log = restart();
    }
    log.appLog.info('app', line(number));
  }
  const text = await log.readAppLog(10_000_000);
  const numbers = messages(text).map((message) => parseInt(message, 10));
  expect(ids()).toHaveLength(16);
  expect([...entries.keys()].filter((key) => key.startsWith(SEGMENT))).toHaveLength(16);
  for (const segment of stored()) expect(Buffer.byteLength(segment)).toBeLessThanOrEqual(65536);
  expect(numbers.at(-1)).toBe(399);
  expect(numbers).toEqual(numbers.map((_, index) => numbers[0]! + index));
  // 15 full segments of 16 lines make 240, and the newest holds at least one more.
  expect(numbers.length).toBeGreaterThan(240);
  // Two lines take about 7900 bytes; a third would pass 9000.
  expect(messages(await log.readAppLog(9000)).length).toBe(2);
  expect(messages(await log.readAppLog(10_000_000, 30)).length).toBe(30);
});

test('a failed write loses and repeats nothing', async () => {
  const { appLog, flushAppLog, readAppLog } = restart();
  appLog.info('app', 'one');
  controls.failNext('multiSet');
  await flushAppLog();
  appLog.info('app', 'two');
  controls.failNext('multiSet');
  // This read's own flush fails too, so both lines come from memory; the next read stores them and
  // must not show them twice.
  expect(messages(await readAppLog(1000))).toEqual(['one', 'two']);
  expect(messages(await readAppLog(1000))).toEqual(['one', 'two']);
  expect(messages(stored()[0]!)).toEqual(['one', 'two']);
});

test('a log that can’t be read at first is continued, not replaced', async () => {
  const before = restart();
  before.appLog.info('app', 'old');
  await before.flushAppLog();
  const { appLog, flushAppLog, readAppLog } = restart();
  // The first load fails, which leaves the ring unset and puts the line back; the flush within
  // readAppLog loads again.
  controls.failNext('getItem');
  appLog.info('app', 'new');
  await flushAppLog();
  expect(messages(await readAppLog(1000))).toEqual(['old', 'new']);
});

test('an index that doesn’t parse starts anew', async () => {
  entries.set(INDEX, '{"ids":');
  const { appLog, readAppLog } = restart();
  appLog.info('app', 'x');
  expect(messages(await readAppLog(1000))).toEqual(['x']);
});
