import { Stage } from './device';
import { readyPhone, shows } from './home';

let stage: Stage;
beforeAll(async () => {
  stage = await Stage.set();
});
afterAll(() => stage.strike());

test('without a mouse: Space connects, and a closed screen gives the focus back', async () => {
  const page = await readyPhone(stage);
  await page.getByRole('switch').focus();
  await page.keyboard.press('Space');
  await shows(page, 'Tap to disconnect');

  const card = page.getByRole('button', { name: /Location/ });
  await card.focus();
  await page.keyboard.press('Enter');
  await page.getByLabel('Country or city').focus();
  await page.getByRole('button', { name: 'Back' }).focus();
  await page.keyboard.press('Enter');
  await page.waitForFunction(() => document.activeElement?.textContent?.includes('Location'));
});
