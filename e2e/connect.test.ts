import type { Page } from 'playwright-core';
import { turnSwitch } from '../backend/switches';
import { onDevice, Stage } from './device';

let stage: Stage;
beforeAll(async () => {
  stage = await Stage.set();
});
afterAll(() => stage.strike());
beforeEach(async () => {
  await stage.newPhone();
  turnSwitch(stage.backend.state, 'guests-trial');
});

const shows = (page: Page, text: string | RegExp) => page.getByText(text).first().waitFor();
const toggle = (page: Page) => page.getByRole('switch').click();
const connectedServer = (page: Page) => onDevice(page, (device) => device.vpn.connectedUri() ?? '');

/** A phone whose user has answered every question already. */
async function readyPhone(): Promise<Page> {
  const page = await stage.open();
  await onDevice(page, (device) => device.vpn.grant({ permission: true, dataConsent: true }));
  await page.getByRole('button', { name: 'Allow and continue' }).click();
  await shows(page, 'Ready to connect');
  return page;
}

async function connectedPhone(): Promise<Page> {
  const page = await readyPhone();
  await toggle(page);
  await shows(page, 'Tap to disconnect');
  return page;
}

async function pickLocation(page: Page, name: string): Promise<void> {
  await page.getByText('Location', { exact: true }).click();
  await page.getByText(name, { exact: true }).click();
}

test('another location moves the tunnel, and automatic mode picks the fastest server', async () => {
  const page = await connectedPhone();
  await pickLocation(page, 'Finland');
  await shows(page, 'Connecting…');
  await shows(page, 'Tap to disconnect');
  expect(decodeURIComponent(await connectedServer(page))).toContain('Финляндия');

  await pickLocation(page, 'Automatic (fastest)');
  await shows(page, 'Connecting…');
  await shows(page, 'Tap to disconnect');
  // The simulated network answers fastest from there.
  expect(decodeURIComponent(await connectedServer(page))).toContain('Германия');
});

test('a dropped tunnel comes back by itself; three failures end in a message and a way out', async () => {
  const page = await connectedPhone();
  await onDevice(page, (device) => device.vpn.drop('system'));
  await shows(page, 'Reconnecting…');
  await shows(page, 'Tap to disconnect');

  await onDevice(page, (device) => {
    for (let attempt = 0; attempt < 3; attempt += 1) device.vpn.refuseNext('CONNECTION_TIMEOUT');
    device.vpn.drop('unknown');
  });
  await shows(page, 'VPN tunnel failed to start. Try another location or network.');
  await shows(page, 'Not protected');
  await page.getByText('Retry', { exact: true }).click();
  await shows(page, 'Tap to disconnect');
});

test('without network and without access the user reads what is wrong', async () => {
  const page = await readyPhone();
  await onDevice(page, (device) => device.network('none'));
  await shows(page, 'No internet connection');
  await onDevice(page, (device) => device.network('wifi'));
  await shows(page, 'Ready to connect');

  turnSwitch(stage.backend.state, 'plan-expired');
  await page.reload();
  await shows(page, 'Choose a plan to connect.');
  await toggle(page);
  expect(await connectedServer(page)).toBe('');
});

test('a restart keeps the account, the tunnel and the choice; an offline one still shows them', async () => {
  const page = await connectedPhone();
  await pickLocation(page, 'Finland');
  await shows(page, 'Connecting…');
  await shows(page, 'Tap to disconnect');
  const accounts = stage.backend.state.accounts.size;

  await page.reload();
  await shows(page, 'Tap to disconnect');
  await shows(page, 'Finland');
  expect(stage.backend.state.accounts.size).toBe(accounts);

  await toggle(page);
  await shows(page, 'Tap to connect');
  stage.backend.state.control.origins.primary = 'failing';
  stage.backend.state.control.origins.fallback = 'failing';
  await page.reload();
  await shows(page, 'Finland');
  await shows(page, 'Tap to connect');
});
