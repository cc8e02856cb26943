import { simulated } from '@/platform/testing';
import { openExternal } from './openExternal';

test.each([
  'https://corvath.example/privacy',
  'mailto:support@corvath.example',
  'tg://resolve?domain=corvath',
])('%s leaves the application', async (address) => {
  await openExternal(address);
  expect(simulated.world.openedLinks).toEqual([address]);
});

test.each([
  'javascript:alert(1)',
  'JavaScript:alert(1)',
  ' \u0001java\nscript:alert(1)',
  'data:text/html,<script>alert(1)</script>',
  'file:///data/data/com.corvath.vpn/databases',
  'blob:https://corvath.example/1',
])('%j is never opened', async (address) => {
  await expect(openExternal(address)).rejects.toThrow();
  expect(simulated.world.openedLinks).toEqual([]);
});
