import type { Page } from 'playwright-core';
import { onDevice, type OpenOptions, type Stage } from './device';
import { press, readyPhone, shows } from './home';

/** A new device at the welcome screen, where it stays when no guest account can be registered. */
export async function openSignedOut(stage: Stage, options: OpenOptions): Promise<Page> {
  stage.backend.state.control.faults.push({ path: '/devices/register/', status: 403 });
  const page = await stage.open(options);
  await press(page, 'Continue without analytics');
  await shows(page, 'Sign in to Corvath');
  stage.backend.state.control.faults = [];
  return page;
}

/** The phone of somebody who signs in by e-mail; the greeting knows the name. */
export async function openAsOwner(stage: Stage, name: string): Promise<Page> {
  const page = await readyPhone(stage, name);
  await press(page, 'Already subscribed? Sign in');
  await confirmEmail(stage, page, `${name}@example.org`);
  await shows(page, `Hi, ${name}`);
  return page;
}

/** The row of digits, be they from an e-mail or of an invite. */
export const codeField = (page: Page) => page.locator('input[inputmode=numeric]');

export async function confirmEmail(stage: Stage, page: Page, address: string, button = 'Sign in') {
  await page.getByLabel('Email', { exact: true }).fill(address);
  await press(page, 'Get code');
  await codeField(page).fill(stage.backend.state.control.emailCode);
  await press(page, button);
}

/** The link in an e-mail that signs in without a code. */
export async function linkByEmail({ backend }: Stage, email: string): Promise<string> {
  await fetch(`${backend.url}/api/mobile/v1/auth/email/start/`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ email }),
  });
  const sent = [...backend.state.emailCodes.values()].find((one) => one.email === email)!;
  return `zavoruzazu://email-auth?token=${sent.linkToken}`;
}

/** The code that the owner's devices screen shows. */
export async function inviteFrom(stage: Stage, owner: Page): Promise<string> {
  const { secrets } = await onDevice(owner, (device) => device.stored());
  const token = JSON.parse(secrets['com.corvath.vpn.auth_token']!).password;
  const address = `${stage.backend.url}/api/mobile/v1/device-invites/`;
  const made = await fetch(address, { method: 'POST', headers: { authorization: `Bearer ${token}` } });
  return (await made.json()).data.code;
}
