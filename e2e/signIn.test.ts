import type { Page } from 'playwright-core';
import { turnSwitch } from '../backend/switches';
import { onDevice, setStage } from './device';
import { comeBack, press, readyPhone, shows, toggle } from './home';
import { codeField, confirmEmail, inviteFrom, openAsOwner, openSignedOut } from './joining';

const stage = setStage();

/** The bot's page opens beside the application, as Telegram does. */
async function confirmInBot(page: Page, telegramId: string): Promise<void> {
  const bot = await page.context().waitForEvent('page');
  await bot.getByLabel('Telegram id').fill(telegramId);
  await press(bot, 'Confirm');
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
  const page = await readyPhone(stage);
  await press(page, 'Already subscribed? Sign in');
  await page.getByLabel('Email', { exact: true }).fill('ann@example.org');
  await press(page, 'Get code');
  await codeField(page).fill('111111');
  // The field takes the focus by itself when it appears. Only after that can the refusal's focus be told apart.
  await page.waitForTimeout(250);
  await press(page, 'Sign in');
  await shows(page, 'The code is wrong or has expired.');
  // The wrong code needn't be removed digit by digit: the field has the focus again, with all of it selected.
  await page.waitForFunction(() => {
    const field = document.activeElement as HTMLInputElement;
    return field.inputMode === 'numeric' && field.selectionStart === 0 && field.selectionEnd === 6;
  });
  await page.keyboard.type(stage.backend.state.control.emailCode);
  await press(page, 'Sign in');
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
  const page = await stage.open();
  await onDevice(page, (device) => {
    device.vpn.grant({ permission: true, dataConsent: true });
    device.push.allow();
  });
  // What is recorded for analytics isn't the account's, and outlasts it.
  await press(page, 'Continue without analytics');
  await press(page, 'Already subscribed? Sign in');
  await confirmEmail(stage, page, 'lena@example.org');
  await shows(page, 'Hi, lena');
  await shows(page, 'Sweden');
  await toggle(page);
  await shows(page, 'Tap to disconnect');
  const before = await storedText(page);
  for (const trace of ['lena@example.org', 'Стокгольм']) expect(before).toContain(trace);

  // Without a refresh token, a token that the service refuses ends the session.
  await forgetRefreshToken(page);
  turnSwitch(stage.backend.state, 'tokens-expire');
  // A return asks nothing while an answer from before is still on its way.
  while (!(await page.getByText('Sign in to Corvath', { exact: true }).isVisible())) {
    await comeBack(page);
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
  const tablet = await openSignedOut(stage, { device: 'tablet' });
  const confirmed = confirmInBot(tablet, '700200');
  await press(tablet, /^Sign in and restore subscription/);
  await confirmed;
  await shows(tablet, 'Not protected');
  // The free tier has room for one device.
  turnSwitch(stage.backend.state, 'plan-paid');

  const phone = await readyPhone(stage);
  await shows(phone, 'Sweden');
  const traces = tracesOf(await storedText(phone));
  expect(traces).toHaveLength(3);

  await press(phone, 'Already subscribed? Sign in');
  const confirmedAgain = confirmInBot(phone, '700200');
  await press(phone, 'Continue with Telegram');
  await confirmedAgain;
  await shows(phone, /^Hi, user/);
  await shows(phone, 'Sweden');
  const left = await storedText(phone);
  expect(traces.filter((trace) => left.includes(trace))).toEqual([]);
});

test('a second device joins with the code of the owner', async () => {
  const owner = await openAsOwner(stage, 'family');
  turnSwitch(stage.backend.state, 'plan-paid');

  const tablet = await openSignedOut(stage, { device: 'tablet' });
  await press(tablet, /^Connect with a code/);
  await codeField(tablet).fill('000000');
  await press(tablet, 'Link device');
  await tablet.getByText(/already used or has a typo/).waitFor();
  await codeField(tablet).fill(await inviteFrom(stage, owner));
  await press(tablet, 'Link device');
  await shows(tablet, 'Hi, family');
});
