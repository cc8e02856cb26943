/*
 * Checks the way of a streak from the backend's answer to the drawn week: loading with its stored
 * fallback, the tracker's daily report and the marking of weekdays. The apiService calls are
 * mocked, while the code that keeps and reads the stored streak runs for real. Mocks and clock are
 * put back after each test.
 */
import { apiService } from '@/api/apiService';
import { storage } from '@/core/storage';
import { simulated } from '@/platform/testing';
import { loadStreak, NO_STREAK, pingStreak, readStoredStreak, weekOf } from './streak';
import type { Streak } from '@/api/endpoints/telemetry';
import { createStreakTracker } from './streakTracker';

const five: Streak = { ...NO_STREAK, current: 5, best: 9, state: 'active' };

afterEach(() => {
  jest.restoreAllMocks();
  jest.useRealTimers();
});

test("the backend's last answer serves while it is silent", async () => {
  // Failure is the standing answer, and the success queued below is used up by one call. So the
  // three loads meet a failure with nothing stored, a success, and a failure with `five` stored.
  const ask = jest
    .spyOn(apiService, 'getStreak')
    .mockResolvedValue({ success: false, error: 'Network Error' });
  expect(await loadStreak()).toEqual(NO_STREAK);
  ask.mockResolvedValueOnce({ success: true, data: five });
  expect(await loadStreak()).toEqual(five);
  expect(await loadStreak()).toEqual(five);
  await storage.setString('@corvath:streak', '{broken');
  expect(await readStoredStreak()).toBeNull();
});

test('an answer that can not be kept is not shown either', async () => {
  jest.spyOn(apiService, 'getStreak').mockResolvedValue({ success: true, data: five });
  // The write is awaited before the streak is returned, so its failure rejects the whole load.
  simulated.keyValue.controls.failNext('setItem');
  await expect(loadStreak()).rejects.toThrow();
});

test('a connected device reports each local day once', async () => {
  jest.useFakeTimers({ now: new Date(2026, 2, 9, 23, 59) });
  const ping = jest.fn(async () => five);
  const { pingToday, get } = createStreakTracker({ load: ping, ping, readStored: async () => null });
  // The second call finds the first still under way; the one after both is stopped by the day
  // already noted.
  await Promise.all([pingToday(), pingToday()]);
  await pingToday();
  expect(ping).toHaveBeenCalledTimes(1);
  expect(get().streak).toBe(five);
  jest.setSystemTime(new Date(2026, 2, 10, 0, 1));
  await pingToday();
  expect(ping).toHaveBeenCalledTimes(2);
});

test('a day that the backend did not take is reported again', async () => {
  const report = jest
    .spyOn(apiService, 'pingStreak')
    .mockResolvedValueOnce({ success: false, error: 'Network Error' })
    .mockResolvedValue({ success: true, data: five });
  const tracker = createStreakTracker({ load: loadStreak, ping: pingStreak, readStored: readStoredStreak });
  await tracker.pingToday();
  await tracker.pingToday();
  await tracker.pingToday();
  // The first report fails and leaves the day open, the second succeeds and closes it, and the
  // third isn't sent.
  expect(report).toHaveBeenCalledTimes(2);
  expect(tracker.get().streak).toEqual(five);
});

test.each<[string, Partial<Streak>, string]>([
  ['the week of the backend', { week: [false, true, true, false, false, false, true] }, '.xx...X'],
  ['three days without a week', { current: 3 }, 'xxx...o'],
  ['more days than a week has', { current: 12, week: [true] }, 'xxxxxxX'],
])('%s, on a Sunday', (_case, over, drawn) => {
  // 8 March 2026 is a Sunday, so today has index 6. In the last case the week has one entry
  // instead of seven and is ignored, and 12 days mark all seven boxes.
  const sunday = new Date(2026, 2, 8);
  const week = weekOf({ ...NO_STREAK, ...over }, sunday);
  const draw = ({ isMarked, isToday }: (typeof week)[number]) =>
    isToday ? (isMarked ? 'X' : 'o') : isMarked ? 'x' : '.';
  expect(week.map(draw).join('')).toBe(drawn);
});
