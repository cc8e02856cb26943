/*
 * Pins down when the device counts as online: which states allow a request, how a one-off check
 * treats silence, and when a subscriber hears of a change. Fake timers let the tests step to the
 * exact millisecond of the 900 and 4000 ms limits, while network changes come from the simulated
 * platform.
 */
import { networkState } from '@/platform/network';
import { simulated } from '@/platform/testing';
import { canAttemptNetworkRequest, fetchIsOnline, watchOnline } from './reachability';

beforeEach(() => jest.useFakeTimers());
afterEach(() => {
  jest.restoreAllMocks();
  jest.useRealTimers();
});

test.each([
  [{ isConnected: false, type: 'wifi' }, false],
  [{ isConnected: true, type: 'none' }, false],
  [{ isConnected: null, type: 'wifi' }, true],
  [null, true],
])('%j can be tried: %s', (state, expected) => {
  expect(canAttemptNetworkRequest(state)).toBe(expected);
});

test('a one-off check takes silence and failure for online', async () => {
  simulated.setNetwork('none');
  expect(await fetchIsOnline()).toBe(false);
  jest.spyOn(networkState, 'fetch').mockRejectedValueOnce(new Error('x'));
  expect(await fetchIsOnline()).toBe(true);
  // A promise that never settles leaves the time limit as the sole source of an answer.
  jest.spyOn(networkState, 'fetch').mockReturnValueOnce(new Promise(() => undefined));
  const answer = jest.fn();
  void fetchIsOnline().then(answer);
  await jest.advanceTimersByTimeAsync(899);
  expect(answer).not.toHaveBeenCalled();
  await jest.advanceTimersByTimeAsync(1);
  expect(answer).toHaveBeenCalledWith(true);
});

test('what the system reports counts more than the answer to an older question', async () => {
  jest.spyOn(networkState, 'fetch').mockReturnValueOnce(new Promise(() => undefined));
  const onChange = jest.fn();
  const stop = watchOnline(onChange);
  simulated.setNetwork('none');
  // The unanswered question gives up at 900 ms and counts as online. If that were applied, it
  // would cancel the countdown and record a `true`.
  onChange.mockClear();
  await jest.advanceTimersByTimeAsync(4000);
  expect(onChange.mock.calls).toEqual([[false]]);
  stop();
});

test('screens see a loss only after four seconds, and the return at once', async () => {
  let online = true;
  const stop = watchOnline((value) => {
    online = value;
  });
  await jest.advanceTimersByTimeAsync(0);
  simulated.setNetwork('none');
  await jest.advanceTimersByTimeAsync(3000);
  simulated.setNetwork('wifi');
  await jest.advanceTimersByTimeAsync(2000);
  expect(online).toBe(true);

  simulated.setNetwork('none');
  await jest.advanceTimersByTimeAsync(3000);
  // A second offline report must not restart the countdown: 3000 + 999 ms is still online, and one
  // more millisecond reaches 4000.
  simulated.setNetwork('none', '3g');
  await jest.advanceTimersByTimeAsync(999);
  expect(online).toBe(true);
  await jest.advanceTimersByTimeAsync(1);
  expect(online).toBe(false);
  simulated.setNetwork('cellular');
  expect(online).toBe(true);

  // Stopping during a countdown has to clear its timer too.
  simulated.setNetwork('none');
  stop();
  expect(jest.getTimerCount()).toBe(0);
});
