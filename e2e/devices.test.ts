/*
 * Plays several devices of one account against each other: joining by a code, removal, and the
 * block that appears when the plan's slots are full. The devices are pages of one browser context,
 * told apart by the device name they are opened with. A page learns of a change made elsewhere
 * when it reloads or comes back to the foreground, so the tests do one or the other after acting
 * on another device or on the backend's state.
 */
import type { Page } from 'playwright-core';
import { takeDeviceSlot } from '../backend/accounts';
import { latestAccount, turnSwitch } from '../backend/switches';
import { onDevice, setStage } from './device';
import { comeBack, openTab, press, shows, toggle } from './home';
import { codeField, confirmEmail, openAsOwner, openSignedOut } from './joining';

const stage = setStage();

/**
 * Also resolves at once for a text that was never there, so it says something only after the text
 * has been seen.
 */
const isGone = (page: Page, text: string | RegExp) =>
  page.getByText(text).first().waitFor({ state: 'hidden' });

/** The owner of a paid plan for five devices, on one of them. */
async function openPaid(name: string): Promise<Page> {
  // The plan is switched after the sign-in, when there is an account to change, and the reload
  // lets the page read it.
  const page = await openAsOwner(stage, name);
  turnSwitch(stage.backend.state, 'plan-paid');
  await page.reload();
  await openTab(page, 'Devices');
  await shows(page, 'Connected devices');
  return page;
}

/**
 * The code is read off the owner's page before "Done" closes it. The greeting at the end contains
 * the owner's name, so this works only for an owner opened as `family`.
 */
async function joinByCode(owner: Page, joining: Page): Promise<void> {
  await press(owner, 'Add device');
  await press(owner, 'Corvath app');
  const code = await owner.getByText(/^\d{6}$/).innerText();
  await press(owner, 'Done');
  await press(joining, /^Connect with a code/);
  await codeField(joining).fill(code);
  await press(joining, 'Link device');
  await shows(joining, 'Hi, family');
}

test('a phone joins by a code, is renamed and removed, says so, and joins again', async () => {
  const owner = await openPaid('family');
  const tablet = await openSignedOut(stage, { device: 'tablet' });
  // Both devices carry the same model name; the lookahead skips the row that goes on with "This
  // device".
  const other = /^Corvath One, (?!This device)/;
  await joinByCode(owner, tablet);
  await openTab(tablet, 'Devices');
  await shows(tablet, 'Only the subscription owner can manage devices.');

  await comeBack(owner);
  await press(owner, other);
  await owner.getByLabel('Name', { exact: true }).fill("Mom's tablet");
  await owner.getByRole('radio', { name: 'Tablet' }).click();
  await press(owner, 'Save');
  await shows(owner, "Mom's tablet");
  // Names are matched exactly, so "Delete" in the next line can't hit this button again.
  await press(owner, 'Delete device');
  await press(owner, 'Delete');
  await shows(owner, 'Your devices');
  await isGone(owner, "Mom's tablet");

  await comeBack(tablet);
  await shows(tablet, /^This device was signed out by the service/);
  await joinByCode(owner, tablet);
  await comeBack(owner);
  // The pattern matches again because the tablet joined under its model name, not as "Mom's
  // tablet".
  await owner.getByRole('button', { name: other }).waitFor();
});

/** The owner signs in on a sixth device while five others hold the slots. */
async function openBlocked(name: string): Promise<Page> {
  const { state } = stage.backend;
  const first = await openPaid(name);
  const account = latestAccount(state)!;
  // The owner's own device has to go too: four names and the living room make five, and a sixth
  // entry would exceed the plan.
  account.devices = [];
  for (const device of ['Anna', 'Boris', 'Clara', 'Dmitri']) {
    takeDeviceSlot(state, account, `${name}-${device}`, { name: device, type: 'android' });
  }
  takeDeviceSlot(state, account, null, { name: 'Living room', type: 'android' });
  await first.close();

  const sixth = await openSignedOut(stage, { device: 'sixth' });
  // The same address as the owner's leads to the same account, now from a device that has no slot.
  await confirmEmail(stage, sixth, `${name}@example.org`);
  await shows(sixth, '5 of 5 in use. Remove 1 device to continue on this phone.');
  return sixth;
}

test('on a sixth device the owner removes one, and goes on although the answer was lost', async () => {
  const page = await openBlocked('full');
  await press(page, 'Remove Clara');
  // The removal is carried out and only its answer is lost; the page has to find that out and go
  // on.
  stage.backend.state.control.faults.push({ path: '/devices/', method: 'DELETE', loseAnswer: true });
  await press(page, 'Remove');
  await shows(page, 'Hi, full');
  const left = latestAccount(stage.backend.state)!.devices.map(({ name }) => name);
  // Five less Clara plus this phone makes five again, with the newcomer at the end.
  expect(left).toEqual(['Anna', 'Boris', 'Dmitri', 'Living room', 'Corvath One']);
});

test('a slot that the owner buys there lifts the block by itself', async () => {
  const page = await openBlocked('buying');
  await press(page, /^Buy a slot for/);
  await press(page, 'Continue to payment');
  await page.frameLocator('iframe').getByRole('button', { name: 'Pay' }).click();
  // Nothing is pressed after the payment: the page notices the sixth slot without help.
  await shows(page, 'Hi, buying');
  expect(latestAccount(stage.backend.state)!.plan.maxDevices).toBe(6);
});

test('a tunnel from before the block can be stopped there', async () => {
  const page = await openPaid('connected');
  await openTab(page, 'Protection');
  await toggle(page);
  await shows(page, 'Tap to disconnect');
  turnSwitch(stage.backend.state, 'slots-taken-by-others');
  await page.reload();
  await shows(page, 'All slots are taken');
  await press(page, 'Disconnect VPN');
  await isGone(page, 'Disconnect VPN');
  // The button's disappearance doesn't prove that the tunnel is down, so the device is asked.
  expect(await onDevice(page, (device) => device.vpn.connectedUri())).toBeNull();
});
