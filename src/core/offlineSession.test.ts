import { simulated } from '@/platform/testing';
import {
  clearOfflineSession,
  loadOfflineSession,
  saveCachedDevices,
  saveOfflineSession,
} from './offlineSession';
import type { Device, User } from './records';
import { normalizeSubscription } from './subscriptionRecord';

const KEY = '@corvath:offline_session_v1';
const user: User = { id: 7, name: 'Jo' };
const device = { id: 'd1', name: 'Phone', vlessConfig: 'vless://secret' } as Device;

test('merges what is saved and never stores a server configuration', async () => {
  await Promise.all([saveOfflineSession({ user }), saveCachedDevices([device])]);
  expect(await loadOfflineSession()).toEqual({
    user,
    subscription: null,
    devices: [{ id: 'd1', name: 'Phone' }],
    savedAt: expect.any(Number),
  });
  expect(simulated.keyValue.entries.get(KEY)).not.toContain('vless');
});

test('a clear cancels the saves before it and not those after it', async () => {
  await saveOfflineSession({ user });
  const early = saveCachedDevices([device]);
  const clear = clearOfflineSession();
  await Promise.all([early, clear]);
  expect(await loadOfflineSession()).toBeNull();
  await saveOfflineSession({ user });
  expect((await loadOfflineSession())?.user).toEqual(user);
});

test('reads what an older version or a careless service left there', async () => {
  const stored = { user: { id: 7, name: 2024, email: {} }, subscription: [], devices: [null, device] };
  simulated.keyValue.entries.set(KEY, JSON.stringify(stored));
  expect(await loadOfflineSession()).toEqual({
    user: { id: 7, name: '2024' },
    subscription: null,
    devices: [device],
    savedAt: 0,
  });
});

test('counts the days left anew, however old the snapshot is', async () => {
  jest.useFakeTimers({ now: new Date('2026-03-01T12:00:00Z') });
  const subscription = normalizeSubscription({ id: 1, expiresAt: '2026-03-31T12:00:00Z', daysLeft: 30 });
  await saveOfflineSession({ subscription });
  jest.setSystemTime(new Date('2026-03-22T13:00:00Z'));
  expect((await loadOfflineSession())?.subscription).toMatchObject({ daysLeft: 9, days_left: 9 });
  jest.useRealTimers();
});

test('survives failures of the store', async () => {
  await saveOfflineSession({ user });
  const { failNext } = simulated.keyValue.controls;
  failNext('setItem');
  await saveOfflineSession({ user: { id: 8 } });
  failNext('removeItem');
  await expect(clearOfflineSession()).rejects.toThrow();
  expect((await loadOfflineSession())?.user).toEqual(user);
  await saveOfflineSession({ devices: null as unknown as Device[] });
  expect((await loadOfflineSession())?.user).toEqual(user);
});

test.each(['{"user":', '5', '"text"', 'null'])('reads %s as no snapshot', async (text) => {
  simulated.keyValue.entries.set(KEY, text);
  expect(await loadOfflineSession()).toBeNull();
});
