/*
 * Checks when activity reports leave the device, by replacing the transport's `post` and moving a
 * fake clock. The module under test keeps its spacing, last state and retry timer between calls,
 * so every test starts from the state that `beforeEach` brings about. Most tests script the
 * outcomes of the next posts, let time pass and then compare the list of states sent.
 */
import { TransportFailure } from '@/api/http';
import { api } from '@/api/transport';
import { storage } from '@/core/storage';

import { touchCurrentDeviceActivity as touch } from './heartbeat';

const post = jest.spyOn(api, 'post');
/**
 * A body without `vpn_state` shows up as null, so reports without a state are counted too.
 */
const sent = () => post.mock.calls.map(([, body]) => (body as { vpn_state?: string }).vpn_state ?? null);
/**
 * No `response` means that nobody answered, which is the case that leads to a retry; `refused`
 * carries a 500 and counts as an answer.
 */
const unanswered = () => new TransportFailure('Network Error');
const refused = () => new TransportFailure('', { response: { status: 500, data: null } });
/**
 * The async variant also lets promises settle between timers; a retry needs that, as it awaits the
 * device id before it posts.
 */
const pass = (ms: number) => jest.advanceTimersByTimeAsync(ms);

beforeEach(async () => {
  jest.useFakeTimers();
  post.mockReset().mockResolvedValue({ status: 200, data: null });
  // Ends what an earlier test left behind: a known state, no retry, the spacing over.
  await touch('disconnected', { force: true });
  // Longer than the 59.5 seconds of spacing, so the report above can't hold back the first one of
  // a test.
  await pass(60_000);
  post.mockClear();
});
afterEach(() => jest.useRealTimers());

// At 59 s both the repeat and the report without a state are held back; at 59.99 s the spacing is
// over. The forced null doesn't replace the remembered `disconnected`, so the last call is a mere
// repeat and isn't sent.
test('a known state is sent once a minute, a new or forced one at once', async () => {
  await touch('connected');
  await pass(59_000);
  await touch('connected');
  await touch(null);
  expect(sent()).toEqual(['connected']);
  // Timers may fire some milliseconds early.
  await pass(990);
  await touch('connected');
  await touch('disconnected');
  await touch(null, { force: true });
  await touch('disconnected');
  expect(sent()).toEqual(['connected', 'connected', 'disconnected', null]);
});

test('only a report without an answer is repeated, until it gets through', async () => {
  // The refusal clears the remembered state, which is why the next `connected` goes out at once
  // although no minute has passed.
  post.mockRejectedValueOnce(refused());
  expect(await touch('connected')).toMatchObject({ success: false, httpStatus: 500 });
  await pass(10_000);
  expect(sent()).toEqual(['connected']);

  // Retries follow after 5 s and, 10 s later, at 15 s; the second gets through and ends the
  // series.
  post.mockRejectedValueOnce(unanswered()).mockRejectedValueOnce(unanswered());
  await touch('connected');
  await pass(20_000);
  expect(sent()).toEqual(['connected', 'connected', 'connected', 'connected']);
});

// The sixth pause is 160 s; the seventh would be 320 s and is cut to 300.
test('without a network the pause doubles up to five minutes, and begins anew after an answer', async () => {
  post.mockRejectedValue(unanswered());
  await touch('connected');
  await pass(3_600_000);
  // After 5, 15, 35, 75, 155 and 315 s, then every 300.
  expect(sent()).toHaveLength(1 + 6 + 10);

  post.mockReset().mockResolvedValue({ status: 200, data: null });
  // Long enough for the retry still pending from the hour before, which is the `connected` in the
  // list below. Its answer sets the count back, so the next pause is 5 s again.
  await pass(300_000);
  post.mockRejectedValueOnce(unanswered());
  await touch('disconnected');
  await pass(5_000);
  expect(sent()).toEqual(['connected', 'disconnected', 'disconnected']);
});

test('an old state never overtakes a newer one', async () => {
  post.mockRejectedValueOnce(unanswered()).mockRejectedValueOnce(unanswered());
  await touch('connected', { force: true });
  await pass(2_000);
  // Cancels the retry due at 5 s. This report fails as the second in a row, so its own retry waits
  // 10 s.
  await touch('disconnected', { force: true });
  await pass(20_000);
  expect(sent()).toEqual(['connected', 'disconnected', 'disconnected']);
});

test('a failure that comes late changes nothing about the newer report', async () => {
  let fail: (reason: unknown) => void = () => undefined;
  post.mockReturnValueOnce(new Promise((_, reject) => (fail = reject)));
  const late = touch('connected');
  // Lets the first report reach `post` and take the pending promise before the second one starts.
  await pass(0);
  await touch('disconnected');
  fail(unanswered());
  await late;
  // Held back as a repeat: had the late failure cleared the remembered state, this would be sent.
  await touch('disconnected');
  await pass(20_000);
  expect(sent()).toEqual(['connected', 'disconnected']);
});

test('a clock that was set back doesn’t hold reports up', async () => {
  await touch('connected');
  // The last report now lies an hour in the future, which must not count as recent.
  jest.setSystemTime(Date.now() - 3_600_000);
  await touch('connected');
  expect(sent()).toEqual(['connected', 'connected']);
});

test('no retry outlives the session', async () => {
  post.mockRejectedValueOnce(unanswered());
  await touch('connected');
  storage.invalidateSession();
  // The timer still fires after 5 s, but finds another session and sends nothing.
  await pass(20_000);
  expect(sent()).toEqual(['connected']);
});
