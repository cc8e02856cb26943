import { simulated } from '@/platform/testing';
import { consumePendingPushPayload, PENDING_PUSH_KEY, stashBackgroundPush } from './pendingPush';

const { entries, controls } = simulated.keyValue;

test('the last message that is to be shown waits', async () => {
  expect(await stashBackgroundPush({ a: 1 })).toBe(true);
  expect(await stashBackgroundPush({ b: 2, silent: 'true' })).toBe(true);
  expect(await stashBackgroundPush({ c: 3, silent: '1' })).toBe(false);
  expect(await stashBackgroundPush({ d: 4, expires_at: '2020-01-01T00:00:00Z' })).toBe(false);
  expect(await stashBackgroundPush('text')).toBe(false);
  controls.failNext('setItem');
  expect(await stashBackgroundPush({ e: 5 })).toBe(false);
  expect(await consumePendingPushPayload()).toEqual({ b: '2', silent: 'true' });
  expect(await consumePendingPushPayload()).toBeNull();
});

test('a message that has run out by the next start is not followed any more', async () => {
  jest.useFakeTimers({ now: new Date('2026-03-01T12:00:00Z') });
  const offer = { screen: 'GrowthOffer', expires_at: '2026-03-02T12:00:00Z' };
  expect(await stashBackgroundPush(offer)).toBe(true);
  jest.setSystemTime(new Date('2026-03-22T12:00:00Z'));
  expect(await consumePendingPushPayload()).toBeNull();
  expect(entries.has(PENDING_PUSH_KEY)).toBe(false);
  jest.useRealTimers();
});

test('a slot that cannot be emptied is not followed; one that cannot be read is emptied', async () => {
  await stashBackgroundPush({ a: 1 });
  controls.failNext('removeItem');
  expect(await consumePendingPushPayload()).toBeNull();
  expect(entries.has(PENDING_PUSH_KEY)).toBe(true);
  entries.set(PENDING_PUSH_KEY, '{broken');
  expect(await consumePendingPushPayload()).toBeNull();
  expect(entries.has(PENDING_PUSH_KEY)).toBe(false);
});
