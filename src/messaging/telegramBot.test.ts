/*
 * Runs the bot opener against the simulated platform: the default payload, one whose space and
 * ampersand need escaping, then a refused and a rejected link check, which both give false and
 * leave the opened links at two.
 */
import { links } from '@/platform/links';
import { simulated } from '@/platform/testing';
import { openCorvathTelegramBot } from './telegramBot';

test('the bot learns why the user came; without an application for it nothing opens', async () => {
  expect(await openCorvathTelegramBot()).toBe(true);
  expect(await openCorvathTelegramBot('a b&c')).toBe(true);
  const canOpen = jest.spyOn(links, 'canOpenURL').mockResolvedValueOnce(false);
  expect(await openCorvathTelegramBot()).toBe(false);
  canOpen.mockRejectedValueOnce(new Error('no answer'));
  expect(await openCorvathTelegramBot()).toBe(false);
  expect(simulated.world.openedLinks).toEqual([
    'https://t.me/corvath_bot?start=tariff',
    'https://t.me/corvath_bot?start=a%20b%26c',
  ]);
});
