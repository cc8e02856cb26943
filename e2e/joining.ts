import type { Page } from 'playwright-core';
import { onDevice, type Stage } from './device';
import { shows } from './home';

/** Without a guest account a new device stands at the welcome screen. */
export async function openSignedOut(stage: Stage, device: string): Promise<Page> {
  stage.backend.state.control.faults.push({ path: '/devices/register/', status: 503, times: 2 });
  const page = await stage.open({ device });
  await page.getByRole('button', { name: 'Continue without analytics' }).click();
  await shows(page, 'Sign in to Corvath');
  stage.backend.state.control.faults = [];
  return page;
}

/** The code that the owner's devices screen shows. */
export async function inviteFrom(stage: Stage, owner: Page): Promise<string> {
  const { secrets } = await onDevice(owner, (device) => device.stored());
  const token = JSON.parse(secrets['com.corvath.vpn.auth_token']!).password;
  const address = `${stage.backend.url}/api/mobile/v1/device-invites/`;
  const made = await fetch(address, { method: 'POST', headers: { authorization: `Bearer ${token}` } });
  return (await made.json()).data.code;
}
