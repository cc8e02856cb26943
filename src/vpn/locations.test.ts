import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { saveOfflineSession } from '@/core/offlineSession';
import type { Subscription } from '@/core/records';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { place } from '@/core/testing';
import { setNetwork } from '@/platform/simulated/world';
import { chooseLocation, resolveLocationForUri } from './locations';

const stockholm = place('se-1', 'SE', { ping: 80 });
const malmo = place('se-2', 'SE', { ping: 40 });
const mobile = place('se-lte', 'SE', { ping: 10, isLte: true });
const berlin = place('7', 'DE', { ping: 20 });
const choose = (requested = berlin) => chooseLocation(requested, new AbortController().signal);

/** On disk only, as after a start. */
beforeEach(async () => {
  await subscriptionCache.clearCache();
  const known = [stockholm, malmo, mobile, berlin];
  await storage.setString(APP_STORAGE_KEYS.locationsCache, JSON.stringify(known));
});

test('a free account connects to its own place, whoever asks for another', async () => {
  expect((await choose())?.id).toBe('7');
  const subscription = { id: '1', status: 'free', canConnect: true, isActive: false } as Subscription;
  await saveOfflineSession({ user: { id: '1', name: 'Ann', telegramId: null }, subscription });
  expect((await choose())?.id).toBe('se-2');
  expect((await choose(stockholm))?.id).toBe('se-1');
});

test('a server whose id has changed leaves its country to the fastest one there', async () => {
  expect((await choose(place('old', 'SE')))?.id).toBe('se-2');
  await storage.setSelectedLocation(place('old', 'SE'));
  expect((await chooseLocation(null, new AbortController().signal))?.id).toBe('se-2');
});

test('on Wi-Fi a regular server of the country stands in for a cellular one', async () => {
  expect((await choose(mobile))?.id).toBe('se-2');
  setNetwork('cellular');
  expect((await choose(mobile))?.id).toBe('se-lte');
});

test('of the ids with an address, the listed one names the tunnel', async () => {
  await storage.setVlessUriById({ '3': 'vless://a', '7': 'vless://a' });
  expect((await resolveLocationForUri('vless://a'))?.id).toBe('7');
});
