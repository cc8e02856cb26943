/*
 * Checks which language the first screen speaks when the device is set to Russian. Each journey
 * starts in English, then loads the page again with another language in the address.
 */
import type { Page } from 'playwright-core';
import { setStage } from './device';

const stage = setStage();

const ENGLISH = 'Tap to connect';
const RUSSIAN = 'Нажмите, чтобы подключиться';

const restartInRussian = (page: Page) => page.goto(`${stage.backend.url}/?lang=ru-RU`);

test('starts in the language of the device without another one before it', async () => {
  const page = await stage.open();
  await page.getByText(ENGLISH).waitFor();
  // Runs in the next page before its own scripts, so even a brief flash of English is caught: the
  // observer then leaves the text in the title, which is read after the Russian text has appeared.
  await page.addInitScript((text) => {
    const observer = new MutationObserver(() => {
      if (!document.body?.textContent?.includes(text)) return;
      observer.disconnect();
      document.title = text;
    });
    observer.observe(document, { childList: true, subtree: true });
  }, ENGLISH);
  await restartInRussian(page);
  await page.getByText(RUSSIAN).waitFor();
  expect(await page.title()).not.toBe(ENGLISH);
});

test('speaks English as long as the texts of the language cannot be fetched', async () => {
  const page = await stage.open();
  await page.route('**/ru-*.js', (route) => route.abort());
  await restartInRussian(page);
  await page.getByText(ENGLISH).waitFor();
  // The next load may fetch the texts again, which shows that one failure doesn't tie the
  // application to English.
  await page.unroute('**/ru-*.js');
  await restartInRussian(page);
  await page.getByText(RUSSIAN).waitFor();
});
