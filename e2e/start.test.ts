import { Stage } from './device';

let stage: Stage;
beforeAll(async () => {
  stage = await Stage.set();
});
afterAll(() => stage.strike());

test('the address opens the application', async () => {
  const page = await stage.open();
  await page.getByText('Corvath VPN').first().waitFor();
  expect(await page.locator('#boot-splash').count()).toBeLessThanOrEqual(1);
});
