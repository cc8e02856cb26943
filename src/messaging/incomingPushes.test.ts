import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import * as navigate from '@/navigation/navigate';
import * as targets from '@/navigation/navigateToScreen';
import { simulated } from '@/platform/testing';
import { queryClient } from '@/queries/queryClient';
import { expectLaunchMessage, followPushMessages, holdPushMessages } from './incomingPushes';
import { consumePendingPushPayload, stashBackgroundPush } from './pendingPush';

const { push, world } = simulated;
const refreshSubscription = jest.fn(async (_options: object) => undefined);
let opened: string[] = [];
let refreshed: unknown[] = [];
let stops: (() => void)[] = [];

const start = (accountId = 'ann') => {
  const stop = followPushMessages(accountId, refreshSubscription);
  stops.push(stop);
  return stop;
};
const settle = () => new Promise((resolve) => setTimeout(resolve, 5));

/** No two tests may share a name of a message: those that were followed are remembered for the process. */
let lastId = 0;
const message = (data: object) => ({ message_id: `m-${++lastId}`, ...data });

beforeEach(() => {
  opened = [];
  refreshed = [];
  refreshSubscription.mockClear();
  expectLaunchMessage();
  push.messaging.setBackgroundHandler(stashBackgroundPush);
  jest.spyOn(targets, 'navigateToScreen').mockImplementation((name) => name && opened.push(name));
  jest.spyOn(navigate, 'navigateMainTab').mockImplementation((name) => opened.push(name));
  jest.spyOn(queryClient, 'invalidateQueries').mockImplementation(async (filter) => {
    refreshed.push(filter?.queryKey?.[0]);
  });
});
afterEach(() => {
  for (const stop of stops.splice(0)) stop();
  jest.restoreAllMocks();
});

test.each<[object, string[], number]>([
  [{ type: 'Support_reply' }, ['support'], 0],
  [{ ticket_id: '7' }, ['support'], 0],
  [{ deep_link: 'zavoruzazu://home?from=incident' }, ['service-incidents'], 0],
  [{ message_key: 'payment_success' }, ['payment-history'], 1],
  [{ message_key: 'payment_success', expires_at: '2020-01-01' }, [], 0],
])('a message in front refreshes what it is about and leads nowhere: %j', async (data, keys, refreshes) => {
  start();
  await push.arrive(message({ screen: 'Plans', ...data }));
  expect([refreshed, opened, refreshSubscription.mock.calls.length]).toEqual([keys, [], refreshes]);
});

test('the notification that started the application leads once, though it also waits in the slot', async () => {
  const data = message({ screen: 'Plans', type: 'support' });
  await stashBackgroundPush(data);
  push.launchWith(data);
  start();
  await settle();
  push.tap(data);
  expect([opened, refreshed]).toEqual([['Plans'], ['support']]);
});

test('after a window that was swiped away the next notification leads, not the one before', async () => {
  const closeWindow = start();
  await settle();
  push.tap(message({ screen: 'Plans' }));
  await settle();
  closeWindow();
  expectLaunchMessage();
  push.launchWith(message({ screen: 'Help' }));
  start();
  await settle();
  expect(opened).toEqual(['Plans', 'Help']);
});

test('a message without a name leads once, too, though a new window hears of it again', async () => {
  const closeWindow = start();
  push.tap({ screen: 'Plans' });
  await settle();
  closeWindow();
  expectLaunchMessage();
  start();
  await settle();
  expect(opened).toEqual(['Plans']);
});

test('a notification that opens a new window counts more than one from before that still waits', async () => {
  const stop = holdPushMessages();
  push.tap(message({ screen: 'Plans' }));
  stop();
  expectLaunchMessage();
  push.launchWith(message({ screen: 'Help' }));
  start();
  await settle();
  expect(opened).toEqual(['Help']);
});

test('beside an opened notification the waiting message only refreshes', async () => {
  await stashBackgroundPush(message({ screen: 'Help', type: 'support' }));
  push.launchWith(message({ screen: 'Plans' }));
  start();
  await settle();
  expect([opened, refreshed]).toEqual([['Plans'], ['support']]);
});

test('a waiting message is followed, but never turns the tunnel on or off', async () => {
  await stashBackgroundPush(message({ action_target: ' zavoruzazu://disconnect', screen: 'Help' }));
  start();
  await settle();
  expect(opened).toEqual(['Help']);
});

test('a notification leads where it says also after a start by hand has gone there by itself', async () => {
  const data = message({ screen: 'GrowthOffer' });
  await stashBackgroundPush(data);
  start();
  await settle();
  push.tap(data);
  push.tap(data);
  await settle();
  expect(opened).toEqual(['GrowthOffer', 'GrowthOffer']);
});

test('what was opened while the application ran does not wait for its next start', async () => {
  start();
  await settle();
  world.appState.set('background');
  const [first, second] = [{ screen: 'Plans', sent_time: '5' }, message({ screen: 'Help' })];
  await push.arrive(first);
  push.tap(first);
  await settle();
  expect(await consumePendingPushPayload()).toBeNull();

  world.appState.set('background');
  await push.arrive(second);
  push.tap(message({ screen: 'About' }));
  await settle();
  expect(await consumePendingPushPayload()).toMatchObject(second);
  expect(opened).toEqual(['Plans', 'About']);
});

test.each([
  ['a link', 'zavoruzazu://widget-connect', []],
  ['hand', null, ['GrowthOffer']],
])('after a start by %s a message that nobody opened leads to %j', async (_how, link, expected) => {
  world.launchLink = link;
  await stashBackgroundPush(message({ screen: 'GrowthOffer', type: 'support' }));
  start();
  await settle();
  expect([opened, refreshed]).toEqual([expected, ['support']]);
});

test('what came behind another application leads nowhere when a check of the device slot ends after the return', async () => {
  const stop = start();
  await settle();
  world.appState.set('background');
  await push.arrive(message({ screen: 'PayHistory' }));
  world.appState.set('active');
  stop();
  followPushMessages('ann', refreshSubscription, false)();
  start();
  await settle();
  expect(opened).toEqual([]);
});

test.each([
  ['the account that it was for', 'ann', ['Plans']],
  ['nobody else', 'ben', []],
])('a message that was opened while nobody was signed in leads %s', async (_who, next, expected) => {
  const leave = start('ann');
  await settle();
  leave();
  const stop = holdPushMessages();
  push.tap(message({ screen: 'Plans' }));
  stop();
  start(next);
  await settle();
  expect(opened).toEqual(expected);
});

test('an old message in the list of the system leads only the account that it was for', async () => {
  const old = () => message({ screen: 'Plans', sent_time: String(Date.now() - 1000) });
  start('ann');
  push.tap(old());
  await settle();
  expect(opened).toEqual(['Plans']);

  stops.pop()!();
  start('ben');
  push.tap(old());
  push.tap(message({ screen: 'Help', sent_time: String(Date.now() + 1000) }));
  await settle();
  expect(opened).toEqual(['Plans', 'Help']);
});

test('a clock that was ahead when the account came holds back no later message', async () => {
  const tomorrow = Date.now() + 86_400_000;
  await storage.setString(APP_STORAGE_KEYS.pushAccount, `${tomorrow} ann`);
  start('ann');
  await settle();
  push.tap(message({ screen: 'Plans' }));
  await settle();
  expect(opened).toEqual(['Plans']);
});

test('the notification that started the application waits for its account, and leads once', async () => {
  push.launchWith(message({ screen: 'Plans' }));
  push.controls.delayNext('getLaunchMessage', 5);
  const stop = start();
  stop();
  await settle();
  expect(opened).toEqual([]);
  start();
  await settle();
  start();
  await settle();
  expect(opened).toEqual(['Plans']);
});
