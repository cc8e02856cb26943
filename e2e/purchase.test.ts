/*
 * Buys subscriptions through the payment page, which sits in an iframe, and compares what the user
 * sees with what the backend has recorded. The journeys share the steps up to checkout, up to the
 * open payment page, and from a successful payment to a running connection. Between these they
 * lose answers, decline, close the application or change the account. The counts of payments and
 * charges at the end tell whether somebody was charged twice, or for another account.
 */
import type { Page } from 'playwright-core';
import { createAccount } from '../backend/accounts';
import { latestAccount, turnSwitch } from '../backend/switches';
import { setStage } from './device';
import { comeBack, openLink, openTab, press, readyPhone, shows, toggle } from './home';
import { confirmEmail, linkByEmail } from './joining';

const stage = setStage();
// The journeys compare exact numbers of payments, so each has to begin with none.
beforeEach(async () => {
  stage.backend.state.commerce.payments.clear();
});

const provider = (page: Page) => page.frameLocator('iframe');
const onProvider = (page: Page, name: string) => provider(page).getByText(name, { exact: true }).click();
const payments = () => [...stage.backend.state.commerce.payments.values()];
/**
 * A payment that was opened or declined has no paidAt and counts as a payment but not as a charge.
 */
const charges = () => payments().filter(({ paidAt }) => paidAt !== null);
const turn = (name: string) => turnSwitch(stage.backend.state, name);

/** From the tabs to the order of a month for five devices. */
async function openCheckout(page: Page): Promise<void> {
  await openTab(page, 'Account');
  await page.getByText('Choose plan').first().click();
  await page.getByRole('radio', { name: /^Family/ }).click();
  await press(page, 'Continue');
  await shows(page, 'Checkout');
}

/**
 * Returns once the payment page waits for the user: the payment then exists in the backend and is
 * still unpaid, so a journey can settle it there.
 */
async function openProvider(page: Page): Promise<void> {
  await openCheckout(page);
  await page.getByLabel('Email for the receipt').fill('guest@example.org');
  await press(page, /^Pay /);
  await provider(page).getByText('Waiting for you').waitFor();
}

/**
 * Success on screen isn't enough: the subscription must be active and the switch must really
 * connect. Expects the tunnel to be off, since toggling a running one would end it.
 */
async function isProtected(page: Page): Promise<void> {
  await shows(page, /^Payment\s+successful/);
  await press(page, 'Done');
  await shows(page, 'Subscription active');
  await toggle(page);
  await shows(page, 'Tap to disconnect');
}

test('a guest buys a month that renews, is protected a moment later, and every tab knows of it', async () => {
  const page = await readyPhone(stage);
  await openCheckout(page);
  await shows(page, /^Payment 200\s₽ for 1 month/);
  await page.getByLabel('Email for the receipt').fill('guest@example.org');
  await toggle(page);
  // Renewal is off until the switch is toggled. From then on the price of the following months has
  // to be named before the user pays.
  await shows(page, /^First month 200\s₽, then 399\s₽/);
  await press(page, /^Pay /);
  await onProvider(page, 'Pay');
  await isProtected(page);
  // Just the first month is charged now; the 399 that was announced must not appear here yet.
  expect(charges().map(({ amountRub }) => amountRub)).toEqual([200]);
  expect(latestAccount(stage.backend.state)!.plan).toMatchObject({ autoRenew: true, maxDevices: 5 });

  await openTab(page, 'Account');
  await shows(page, /^Active until /);
  await shows(page, /^Next charge.*399/);
  await shows(page, '1/5');
  await press(page, /^Plan/);
  await shows(page, /Family.*1 month/);
  await press(page, 'Back');
  // A guest can't change the renewal, so the row leads to where the guest becomes an owner.
  await press(page, /^Auto-renewal/);
  await shows(page, /^Add an email or Telegram first/);
});

// Each row is something the user may do between the lost answer and the second tap. None of it may
// lead to a second payment, not even a restart, after which the client has only what it stored.
test.each([
  ['taps again', async () => undefined],
  ['taps again with a renewed session', async () => void turn('tokens-expire')],
  [
    'starts the application again and taps',
    async (page: Page) => {
      await page.reload();
      await openCheckout(page);
    },
  ],
])('an answer is lost, the user %s: one payment, one charge', async (_name, meanwhile) => {
  const page = await readyPhone(stage);
  await openCheckout(page);
  await page.getByLabel('Email for the receipt').fill('guest@example.org');
  // The client asks the fallback origin at once, and a browser repeats it on every open connection.
  const { control } = stage.backend.state;
  // With a single loss, one of the repeats would get its answer through and the user would never
  // see the message about an unknown outcome.
  control.faults.push({ path: '/payments/yookassa/create/', loseAnswer: true, times: 20 });
  await press(page, /^Pay /);
  await shows(page, /^We don't know yet whether your previous payment went through/);
  // From here answers arrive again, so the second tap can reach the payment page.
  control.faults = [];
  await press(page, 'OK');
  await meanwhile(page);
  const email = page.getByLabel('Email for the receipt');
  // After a reload the form is a new one and may be empty; otherwise what was typed before is
  // kept.
  if (!(await email.inputValue())) await email.fill('guest@example.org');
  await press(page, /^Pay /);
  await onProvider(page, 'Pay');
  await isProtected(page);
  // A second tap that made a new payment would give 2 and 1 here, even if the user paid just one
  // of them.
  expect([payments().length, charges().length]).toEqual([1, 1]);
});

test('a declined payment ends in a sentence, and the next one is a new payment', async () => {
  const page = await readyPhone(stage);
  await openProvider(page);
  await onProvider(page, 'Decline');
  await shows(page, 'Payment not completed');
  await press(page, 'Close');
  await shows(page, 'Checkout');
  // A declined payment is over, so checkout must not offer the way back to it.
  expect(await page.getByText('Return to payment').count()).toBe(0);
  await press(page, /^Pay /);
  await onProvider(page, 'Pay');
  await isProtected(page);
  // Two payments, the declined and the new one, of which one was charged.
  expect([payments().length, charges().length]).toEqual([2, 1]);
});

test('a page that was closed half-way opens again, and the way through the bank leads back to it', async () => {
  const page = await readyPhone(stage);
  await openProvider(page);
  await press(page, 'Back');
  await press(page, 'Return to payment');
  await onProvider(page, "Open the bank's application");
  await shows(page, 'Another application would open now');
  await press(page, 'OK');
  const [payment] = payments();
  // Pays directly at the backend, as if in the bank's application. The page has no part in it and
  // has to find out when the user comes back.
  await fetch(`${stage.backend.url}/pay/${payment!.id}/pay`, { method: 'POST' });
  await comeBack(page);
  await isProtected(page);
  expect([payments().length, charges().length]).toEqual([1, 1]);
});

test('what was paid while the application was closed is told at each start until the user has answered', async () => {
  const page = await readyPhone(stage);
  await openProvider(page);
  await page.close();
  // No application is running at this moment, so the next start is the first that can learn of the
  // payment.
  await fetch(`${stage.backend.url}/pay/${payments()[0]!.id}/pay`, { method: 'POST' });
  const next = await stage.open();
  await shows(next, /^Your previous payment went through/);
  // Nobody has pressed OK yet, so having shown the message once must not count as an answer.
  await next.reload();
  await shows(next, /^Your previous payment went through/);
  await press(next, 'OK');
  await shows(next, 'Subscription active');
  // Waits until the record of the paid payment has left the store, as a reload before that could
  // bring the message back. The condition is a string because device exists in the page and not in
  // this test.
  await next.waitForFunction(
    "device.stored().then(({ secrets }) => !JSON.stringify(secrets).includes('isPaid'))",
  );
  await next.reload();
  await shows(next, 'Subscription active');
  // Counting doesn't wait, so it is done after the screen behind the message has appeared.
  expect(await next.getByText(/^Your previous payment/).count()).toBe(0);
});

test('the next account on the phone is never shown, charged or credited the payment of the former', async () => {
  const page = await readyPhone(stage);
  await openProvider(page);
  // Kept from before Ann's account is created, so that both can be compared at the end.
  const guest = latestAccount(stage.backend.state)!;
  const owner = createAccount(stage.backend.state, 'Ann');
  owner.email = 'ann@example.org';
  // Back from the payment page to checkout, from there to the plans, and then to the Account tab.
  await press(page, 'Back');
  await press(page, 'Back');
  await press(page, 'Back');
  await press(page, 'Sign in');
  await shows(page, /^What you have paid for here stays with this guest account/);
  await press(page, 'Continue');
  await confirmEmail(stage, page, 'ann@example.org');
  await shows(page, 'Hi, Ann');

  // The guest's payment, the first in the map, is paid while Ann is signed in. It must neither be
  // offered to her nor give her the plan.
  await fetch(`${stage.backend.url}/pay/${payments()[0]!.id}/pay`, { method: 'POST' });
  await page.reload();
  await openCheckout(page);
  expect(await page.getByText('Return to payment').count()).toBe(0);
  await press(page, /^Pay /);
  await provider(page).getByText('Waiting for you').waitFor();
  expect(payments().map(({ accountId }) => accountId)).toEqual([guest.id, owner.id]);
  // Ann's own payment is still waiting, so her plan stays free, while the guest's money went to
  // the guest's plan.
  expect([guest.plan.status, owner.plan.status]).toEqual(['paid', 'free']);
});

test('whoever signs in by a link over an open payment page does not pay for the former account', async () => {
  const page = await readyPhone(stage);
  await openProvider(page);
  createAccount(stage.backend.state, 'Ben').email = 'ben@example.org';
  await openLink(page, await linkByEmail(stage, 'ben@example.org'));
  await shows(page, 'Sign in to another account?');
  await press(page, 'Sign in');
  await shows(page, 'Hi, Ben');
  // The payment page belonged to the guest, so it has to be gone once Ben is signed in.
  expect(await page.locator('iframe').count()).toBe(0);
});
