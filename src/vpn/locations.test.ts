import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { place } from '@/core/testing';
import { resolveLocationForUri } from './locations';

test('of the ids with an address, the listed one names the tunnel', async () => {
  await subscriptionCache.clearCache();
  await storage.setString(
    APP_STORAGE_KEYS.locationsCache,
    JSON.stringify([place('5', 'AU'), place('7', 'DE')]),
  );
  await storage.setVlessUriById({ '3': 'vless://a', '7': 'vless://a' });
  expect((await resolveLocationForUri('vless://a'))?.id).toBe('7');

  // The service may renew a line while the tunnel runs over the old one.
  await storage.setVlessUriById({ '3': 'vless://b@b', '7': 'vless://a@a?sni=new#New' });
  expect((await resolveLocationForUri('vless://a@a?sni=old#Old'))?.id).toBe('7');
  expect(await resolveLocationForUri('vless://a@b')).toBeNull();
  // Where several places share the endpoint, it doesn't tell which of them the tunnel has.
  await storage.setVlessUriById({ '5': 'vless://a@a?sni=au', '7': 'vless://a@a?sni=new' });
  expect(await resolveLocationForUri('vless://a@a?sni=old')).toBeNull();
});
