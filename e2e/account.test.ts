/*
 * Walks a signed-in owner, a joined member and a guest through the account tab in a real browser,
 * against a backend that runs in the test process. One stage serves the whole file: the backend
 * and its accounts outlive each test, while the browser context is new each time. A test prepares
 * a case by writing into the backend's state, then reloads or returns to the page so that the page
 * reads it. What the screen says is then checked against that same state.
 */
import type { Page } from 'playwright-core';
import { latestAccount, turnSwitch } from '../backend/switches';
import { onDevice, setStage } from './device';
import { comeBack, openTab, press, shows } from './home';
import { codeField, confirmEmail, inviteFrom, openAsOwner, openSignedOut } from './joining';

const stage = setStage();

const openAccount = (page: Page) => openTab(page, 'Account');

/** An owner with a paid plan and two ways to sign in, at the account tab. */
async function openPaid(name: string): Promise<Page> {
  const page = await openAsOwner(stage, name);
  turnSwitch(stage.backend.state, 'plan-paid');
  latestAccount(stage.backend.state)!.telegramId = '700100';
  // The page knows nothing of the two changes above until it loads again. Waiting for the "Active
  // until" line then keeps callers from acting on the unpaid plan.
  await page.reload();
  await openAccount(page);
  await shows(page, /^Active until /);
  return page;
}

test('an owner takes another name, switches the renewal off with a reason, on again, and takes the offer', async () => {
  const page = await openPaid('renewal');
  await press(page, 'Edit name');
  await page.getByLabel('Enter your name').fill('Ann Lee');
  await press(page, 'Save');
  await shows(page, 'Ann Lee');
  await press(page, /^Auto-renewal/);
  await shows(page, 'One offer before cancellation');
  await page.getByRole('radio', { name: 'Speed issues' }).click();
  await press(page, 'Cancel auto-renewal');
  await shows(page, 'Auto-renewal disabled');
  await shows(page, /^Active until /);
  expect(latestAccount(stage.backend.state)!.plan.autoRenew).toBe(false);

  // With the renewal off, this row switches it on at once; with it on, the row leads to the offer.
  // That is why the same press stands here twice with different results.
  await press(page, /^Auto-renewal/);
  await shows(page, 'Auto-renewal enabled');
  await press(page, /^Auto-renewal/);
  await press(page, 'Accept offer');
  await shows(page, '20% off your next renewal');
});

test('an unlink whose answer is lost is found out about, never sent a second time', async () => {
  const page = await openPaid('unlink');
  await press(page, 'Sign-in methods');
  await press(page, 'Unlink');
  await press(page, 'Send confirmation code');
  // Armed only after the code has been sent, so that the request that loses its answer is the
  // unlink itself.
  turnSwitch(stage.backend.state, 'next-unlink-lost');
  await codeField(page).fill(stage.backend.state.control.emailCode);
  await press(page, 'Confirm unlink');
  await shows(page, /^The request outcome is not yet known/);
  // The lookup must get its answer, so the faults go first. The request log is emptied in the same
  // breath: the counts below then cover only what the page sends after the unknown outcome.
  stage.backend.state.control.faults = [];
  stage.backend.state.requests.length = 0;
  await press(page, 'Close');
  await press(page, 'Sign-in methods');
  await shows(page, 'The sign-in method has been unlinked.');
  // The email is the one method left, so a second unlink is refused on the page.
  await shows(page, /^You cannot unlink your last verified/);
  const asked = stage.backend.state.requests.map(({ path }) => path);
  expect(asked.filter((path) => path.includes('/operations/lookup/'))).toHaveLength(1);
  expect(asked.filter((path) => path.includes('/identities/unlink/'))).toHaveLength(0);
  expect(latestAccount(stage.backend.state)).toMatchObject({
    telegramId: null,
    email: 'unlink@example.org',
  });
});

test('the deletion is asked for and followed on the website; a sign-out leaves nothing of the account', async () => {
  const page = await openPaid('leaving');
  await press(page, /^Security & privacy/);
  await press(page, 'Delete account');
  await press(page, 'Request account deletion');
  // The same name is pressed twice on purpose: the first press asks, the second confirms, since
  // `press` takes the last button of that name.
  await press(page, 'Request account deletion');
  await shows(page, /^Request accepted/);
  await press(page, 'Check status on the website');
  // Read only after the request was accepted, as there is no receipt to take before that.
  const { receipt } = latestAccount(stage.backend.state)!.deletion!;
  expect((await onDevice(page, (device) => device.openedLinks())).at(-1)).toContain(`receipt=${receipt}`);

  await press(page, 'Back');
  await press(page, 'Back');
  await press(page, 'Log out');
  await press(page, 'Log out');
  await shows(page, 'Sign in to Corvath');
  // Everything stored is searched as one string, so a leftover is found under whatever key it
  // lies.
  const stored = JSON.stringify(await onDevice(page, (device) => device.stored()));
  expect(stored).not.toContain('leaving@example.org');
  expect(stored).not.toContain(receipt);
});

test('an owner without a card adds one at the payment provider, and then switches the renewal on', async () => {
  const page = await openPaid('card');
  // `plan` is kept and read again in the last line, which works as long as the backend changes
  // this object in place.
  const { plan } = latestAccount(stage.backend.state)!;
  Object.assign(plan, { paymentMethod: null, autoRenew: false });
  await page.reload();
  await openAccount(page);
  await press(page, /^Auto-renewal/);
  // The wait starts before the press; a page that opened earlier than the wait would be missed.
  const opened = page.context().waitForEvent('page');
  await press(page, 'Add card');
  const provider = await opened;
  await press(provider, 'Pay');
  await shows(provider, 'Paid');
  await provider.close();
  await comeBack(page);
  await shows(page, 'Your card for future payments has been updated.');
  await press(page, 'Close');
  await press(page, /^Auto-renewal/);
  await shows(page, 'Auto-renewal enabled');
  expect(plan.autoRenew).toBe(true);
});

test('a member and a guest are offered only what is theirs to do', async () => {
  const owner = await openPaid('family');
  const tablet = await openSignedOut(stage, { device: 'tablet' });
  await press(tablet, /^Connect with a code/);
  await codeField(tablet).fill(await inviteFrom(stage, owner));
  await press(tablet, 'Link device');
  await openAccount(tablet);
  // The owner's name is known once the account has been read.
  await shows(tablet, /^(Managed by the subscription owner|Subscription owner: )/);
  await press(tablet, /^Security & privacy/);
  await press(tablet, 'Delete account');
  await shows(tablet, 'Managed by the subscription owner');
  // `count()` doesn't wait, so the text above must have shown first, or zero would prove nothing.
  expect(await tablet.getByRole('button', { name: 'Request account deletion' }).count()).toBe(0);

  // This closes the context, and the pages of the owner and the tablet with it.
  await stage.newPhone();
  const guest = await stage.open();
  await press(guest, 'Continue without analytics');
  await openAccount(guest);
  await press(guest, 'Save account');
  await shows(guest, 'Link an email or Telegram');
  await confirmEmail(stage, guest, 'saved@example.org', 'Save account');
  await shows(guest, 'Sign-in methods');
});
