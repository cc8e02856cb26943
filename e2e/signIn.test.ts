import type { Page } from 'playwright-core';
import { turnSwitch } from '../backend/switches';
import { onDevice, Stage } from './device';
import { inviteFrom, openSignedOut } from './joining';

let stage: Stage;
beforeAll(async () => {
  stage = await Stage.set();
});
afterAll(() => stage.strike());
beforeEach(() => stage.newPhone());

const answer = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).click();
const shows = (page: Page, text: string | RegExp) => page.getByText(text, { exact: true }).waitFor();

const CODE_INPUT = 'input[inputmode=numeric]';

async function openAsGuest(): Promise<Page> {
  const page = await stage.open();
  await answer(page, 'Continue without analytics');
  await shows(page, 'Hi!');
  return page;
}

async function signInByEmail(page: Page, address: string): Promise<void> {
  await page.getByLabel('Email', { exact: true }).fill(address);
  await answer(page, 'Get code');
  await page.locator(CODE_INPUT).fill(stage.backend.state.control.emailCode);
  await answer(page, 'Sign in');
}

/** The bot's page opens beside the application, as Telegram does. */
async function confirmInBot(page: Page, telegramId: string): Promise<void> {
  const bot = await page.context().waitForEvent('page');
  await bot.getByLabel('Telegram id').fill(telegramId);
  await answer(bot, 'Confirm');
  await bot.getByRole('status').waitFor();
  await bot.close();
}

const storedText = async (page: Page) =>
  JSON.stringify(await onDevice(page, (device) => device.stored())).replaceAll('\\', '');

/** Takes the token out of the browser's secrets store, which the application reads at each request. */
const forgetRefreshToken = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        const opening = indexedDB.open('corvath-phone');
        opening.onsuccess = () => {
          const change = opening.result.transaction('secrets', 'readwrite');
          change.objectStore('secrets').delete('com.corvath.vpn.refresh_token');
          change.oncomplete = () => resolve();
        };
      }),
  );

/** What belongs to the account alone: its server key, and the tokens of its session. */
const tracesOf = (text: string) =>
  [
    /vless:\/\/([^@]+)@/,
    /"corvath_jwt","password":"([^"]+)"/,
    /"corvath_refresh","password":"([^"]+)"/,
  ].flatMap((pattern) => pattern.exec(text)?.[1] ?? []);

test('a guest signs in with a code by e-mail, and the account is still there without a network', async () => {
  const page = await openAsGuest();
  await answer(page, 'Already subscribed? Sign in');
  await page.getByLabel('Email', { exact: true }).fill('ann@example.org');
  await answer(page, 'Get code');
  await page.locator(CODE_INPUT).fill('111111');
  await answer(page, 'Sign in');
  await shows(page, 'The code is wrong or has expired.');
  // The wrong one needn't be taken out digit by digit.
  await page.locator(CODE_INPUT).click();
  await page.keyboard.type(stage.backend.state.control.emailCode);
  await answer(page, 'Sign in');
  await shows(page, 'Hi, ann');
  await page.getByText('Location', { exact: true }).click();
  await shows(page, 'Finland');
  await onDevice(page, (device) => device.back());
  await page.route(/\/api\//, (route) => route.abort('internetdisconnected'));
  await page.reload();
  await shows(page, 'Hi, ann');
  await shows(page, 'Sweden');
});

test('a logout leaves nothing of the account on the device', async () => {
  const page = await openAsGuest();
  await answer(page, 'Already subscribed? Sign in');
  await signInByEmail(page, 'lena@example.org');
  await shows(page, 'Hi, lena');
  await shows(page, 'Sweden');
  await onDevice(page, (device) => {
    device.vpn.grant({ permission: true, dataConsent: true });
    device.push.allow();
  });
  await page.getByRole('switch').click();
  await shows(page, 'Tap to disconnect');
  const before = await storedText(page);
  for (const trace of ['lena@example.org', 'Стокгольм']) expect(before).toContain(trace);

  // Without a refresh token, a token that the service refuses ends the session.
  await forgetRefreshToken(page);
  turnSwitch(stage.backend.state, 'tokens-expire');
  // A return asks nothing while an answer from before is still on its way.
  while (!(await page.getByText('Sign in to Corvath', { exact: true }).isVisible())) {
    await onDevice(page, (device) => {
      device.background();
      device.foreground();
    });
    await page.waitForTimeout(1000);
  }
  expect(await onDevice(page, (device) => device.vpn.connectedUri())).toBeNull();
  // The answers of the service are stored a second after they changed.
  await page.waitForTimeout(1500);
  const { plain, secrets } = await onDevice(page, (device) => device.stored());
  expect(Object.keys(secrets)).toEqual(['com.corvath.vpn.installation_id']);
  expect(JSON.stringify(plain)).not.toMatch(/lena|Стокгольм|vless:/);
});

test('Telegram leads into the account from a new device, and from a guest who leaves nothing behind', async () => {
  const tablet = await openSignedOut(stage, 'tablet');
  const confirmed = confirmInBot(tablet, '700200');
  await answer(tablet, /^Sign in and restore subscription/);
  await confirmed;
  await shows(tablet, 'Not protected');
  // The free tier has room for one device.
  turnSwitch(stage.backend.state, 'plan-paid');

  const phone = await openAsGuest();
  await shows(phone, 'Sweden');
  const traces = tracesOf(await storedText(phone));
  expect(traces).toHaveLength(3);

  await answer(phone, 'Already subscribed? Sign in');
  const confirmedAgain = confirmInBot(phone, '700200');
  await answer(phone, 'Continue with Telegram');
  await confirmedAgain;
  await shows(phone, /^Hi, user/);
  await shows(phone, 'Sweden');
  const left = await storedText(phone);
  expect(traces.filter((trace) => left.includes(trace))).toEqual([]);
});

test('a second device joins with the code of the owner', async () => {
  const owner = await openAsGuest();
  await answer(owner, 'Already subscribed? Sign in');
  await signInByEmail(owner, 'family@example.org');
  await shows(owner, 'Hi, family');
  turnSwitch(stage.backend.state, 'plan-paid');

  const tablet = await openSignedOut(stage, 'tablet');
  await answer(tablet, /^Connect with a code/);
  await tablet.locator(CODE_INPUT).fill('000000');
  await answer(tablet, 'Link device');
  await tablet.getByText(/already used or has a typo/).waitFor();
  await tablet.locator(CODE_INPUT).fill(await inviteFrom(stage, owner));
  await answer(tablet, 'Link device');
  await shows(tablet, 'Hi, family');
});
