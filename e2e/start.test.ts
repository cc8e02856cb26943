import type { Page } from 'playwright-core';
import { onDevice, Stage } from './device';

let stage: Stage;
beforeAll(async () => {
  stage = await Stage.set();
});
afterAll(() => stage.strike());
beforeEach(() => stage.newPhone());

const answer = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const shows = (page: Page, text: string) => page.getByText(text, { exact: true }).first().waitFor();

test('someone who has never seen the application reads the notice, connects and disconnects', async () => {
  const page = await stage.open();
  await shows(page, 'App data');
  // Nobody has been registered yet.
  expect((await onDevice(page, (device) => device.stored())).secrets).toEqual({});
  await answer(page, 'Continue without analytics');
  await shows(page, 'Not protected');

  await page.getByRole('switch').click();
  await answer(page, 'Agree and connect');
  await answer(page, 'OK');
  await answer(page, 'Allow');
  await shows(page, 'Protected');
  // A busy machine may leave a second out.
  await page
    .getByText(/^00:00:(?:0[2-9]|[1-5]\d)$/)
    .first()
    .waitFor();
  await page.getByRole('switch').click();
  await shows(page, 'Not protected');
});

test('links connect, open screens and disconnect, also the one that starts the application', async () => {
  const first = await stage.open({ link: 'zavoruzazu://locations' });
  await answer(first, 'Allow and continue');
  await first.getByPlaceholder('Country or city').waitFor();
  await onDevice(first, (device) => {
    device.vpn.grant({ permission: true, dataConsent: true });
    device.openLink('zavoruzazu://connect');
  });
  await shows(first, 'Protected');
  await onDevice(first, (device) => device.openLink('zavoruzazu://disconnect'));
  await shows(first, 'Not protected');
  await first.close();

  const again = await stage.open({ link: 'zavoruzazu://connect?location=auto' });
  await shows(again, 'Protected');
  expect(await again.getByText('App data').count()).toBe(0);
});

test('without an answer that can be kept the notice stays', async () => {
  const page = await stage.open();
  await shows(page, 'App data');
  await onDevice(page, (device) => {
    device.faults.keyValue!.failNext('setItem', new Error('The disk is full'));
    device.back();
  });
  await answer(page, 'Continue without analytics');
  await shows(page, 'Something went wrong. Please try again.');
  await answer(page, 'Continue without analytics');
  await shows(page, 'Not protected');
});
