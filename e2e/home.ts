import type { Page } from 'playwright-core';
import { onDevice, type Stage } from './device';

/** Waits for a text in sight that has a line to itself; a part of a line needs a pattern. */
export async function shows(page: Page, text: string | RegExp): Promise<void> {
  try {
    await page.getByText(text, { exact: true }).filter({ visible: true }).first().waitFor();
  } catch {
    const shown = await page.evaluate(() => document.body.innerText);
    throw new Error(`${String(text)} never showed. The page reads:\n${shown}`);
  }
}
/** Of several buttons with that name, the last one lies on top: a dialog's, not that of the page below it. */
export const press = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).last().click();
export const openTab = (page: Page, name: string) => page.getByRole('tab', { name }).click();
export const toggle = (page: Page) => page.getByRole('switch').click();
export const openLink = (page: Page, link: string) =>
  page.evaluate(`device.openLink(${JSON.stringify(link)})`);

/** Leaves the application for a moment and returns to it. */
export const comeBack = (page: Page) =>
  onDevice(page, (device) => {
    device.background();
    device.foreground();
  });

/** The label of the server that the tunnel runs over, as the service names it; empty without a tunnel. */
export const connectedServer = (page: Page) =>
  onDevice(page, (device) => decodeURIComponent(device.vpn.connectedUri()?.split('#')[1] ?? ''));

/** A phone whose user has answered every question already. */
export async function readyPhone(stage: Stage, name = 'phone'): Promise<Page> {
  const page = await stage.open({ device: name });
  await onDevice(page, (device) => {
    device.vpn.grant({ permission: true, dataConsent: true });
    device.push.allow();
  });
  await press(page, 'Allow and continue');
  await shows(page, 'Ready to connect');
  return page;
}

export async function connectedPhone(stage: Stage): Promise<Page> {
  const page = await readyPhone(stage);
  await toggle(page);
  await shows(page, 'Tap to disconnect');
  return page;
}

export async function moveTo(page: Page, location: string): Promise<void> {
  const before = await connectedServer(page);
  await page.getByText('Location', { exact: true }).click();
  await page.getByText(location, { exact: true }).click();
  await page.waitForFunction((old) => {
    const uri = (window as unknown as { device: { vpn: { connectedUri(): string | null } } }).device.vpn;
    const label = decodeURIComponent(uri.connectedUri()?.split('#')[1] ?? '');
    return label !== '' && label !== old;
  }, before);
  await shows(page, 'Tap to disconnect');
}
