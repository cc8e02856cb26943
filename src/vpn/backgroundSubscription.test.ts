/*
 * Runs the hand-over of the cached subscription to the simulated background module, and the way
 * back into the query cache. Account 5 and subscription '8' are set before each test, so '8' at
 * the end means that nothing was written and '9' that the fetched record was accepted.
 */
import { saveOfflineSession } from '@/core/offlineSession';
import { queryClient, SUBSCRIPTION_QUERY_KEY } from '@/queries/queryClient';
import { storage } from '@/core/storage';
import { simulated } from '@/platform/testing';
import { scheduleSubscriptionRefresh, syncBackgroundSubscriptionToCache } from './backgroundSubscription';

const { background } = simulated;
const fetched = { id: 9, isActive: true, expires_at: '2030-01-01T00:00:00Z' };
const shown = () => queryClient.getQueryData<{ id: string }>(SUBSCRIPTION_QUERY_KEY)?.id;
/**
 * The hand-over isn't awaited by its caller, so its pending promise steps need a turn of the event
 * loop to finish.
 */
const settle = () => new Promise(setImmediate);

beforeEach(async () => {
  await saveOfflineSession({ user: { id: 5 } });
  queryClient.setQueryData(SUBSCRIPTION_QUERY_KEY, { id: '8' });
});
afterEach(() => queryClient.clear());

it('gives the background module the subscription and its owner', async () => {
  scheduleSubscriptionRefresh();
  await settle();
  expect(JSON.parse(background.cachedSubscription()!)).toEqual({ data: { id: '8' }, accountId: '5' });
  expect(background.refreshScheduled()).toBe(true);
});

it('keeps the subscription back when the account changes meanwhile', async () => {
  scheduleSubscriptionRefresh();
  // The hand-over has already noted its session and waits for the account id, so its second look
  // at the session stops it.
  storage.invalidateSession();
  await settle();
  expect(background.cachedSubscription()).toBeNull();
});

it.each([
  ['shows what was fetched', { data: fetched, accountId: '5' }, '9'],
  ['reads a bare record', { ...fetched, accountId: '5' }, '9'],
  ["leaves another account's alone", { data: fetched, accountId: '6' }, '8'],
  ['leaves an unreadable one alone', { data: 'soon', accountId: '5' }, '8'],
])('%s', async (_case, record, id) => {
  background.setBackgroundSubscription(JSON.stringify(record));
  await syncBackgroundSubscriptionToCache();
  expect(shown()).toBe(id);
});

it('writes nothing into a wiped cache or for a session that has ended', async () => {
  background.setBackgroundSubscription(JSON.stringify({ data: fetched, accountId: '5' }));
  const sync = syncBackgroundSubscriptionToCache();
  storage.invalidateSession();
  await sync;
  expect(shown()).toBe('8');

  // A cleared cache has no query state for the key, which is what holds the write back here.
  queryClient.clear();
  await syncBackgroundSubscriptionToCache();
  expect(shown()).toBeUndefined();
});
