/*
 * Follows a gift from the checkout to the person who redeems it, including lost answers, abandoned
 * payments and links that arrive before a sign-in. Giver and receiver are pages of one browser
 * context under different device names, and the share message carries the gift from one to the
 * other. The payment page is a frame inside the application, served by the same backend, so a test
 * can pay there or straight at the backend.
 */
import type { Page } from 'playwright-core';
import { turnSwitch } from '../backend/switches';
import { onDevice, setStage } from './device';
import { openLink, openTab, press, readyPhone, shows, toggle } from './home';
import { confirmEmail, openAsOwner, openSignedOut } from './joining';

const stage = setStage();

const giftField = (page: Page) => page.getByLabel('Corvath gift code field');
const onPaymentPage = (page: Page, name: string) =>
  page.frameLocator('iframe').getByRole('button', { name }).click();

/**
 * Stops short of paying, because the tests of failed payments go on from here in their own way.
 */
async function openCheckout(page: Page): Promise<void> {
  await openTab(page, 'Account');
  await press(page, /^Corvath gifts/);
  await press(page, 'Continue · 199 ₽');
}

/** Buys a gift, and gives back what its share sheet says. */
async function buyGift(page: Page): Promise<string> {
  await openCheckout(page);
  await press(page, 'Pay 199 ₽');
  await onPaymentPage(page, 'Pay');
  await shows(page, 'Your gift is ready');
  await press(page, 'Share');
  // Taken before "OK" closes the sheet. It is the only way the gift leaves this function, and
  // callers find both the code and the link in it.
  const message = await page.getByText(/^I'm giving you 30 days of Corvath\./).innerText();
  await press(page, 'OK');
  return message;
}

/**
 * The shared link has its token after a `#`, while the application's own link takes it as a query:
 * `#token=ABC` becomes `gift?token=ABC`. A message without a token throws here.
 */
const linkIn = (message: string) => `zavoruzazu://gift?token=${/#token=(\S+)/.exec(message)![1]}`;

test('a gift is bought, shared, redeemed by its link, and protects; the giver sees that it arrived', async () => {
  const ann = await openAsOwner(stage, 'ann');
  const message = await buyGift(ann);
  await press(ann, 'Copy');
  expect(message).toContain(await onDevice(ann, (device) => device.copied()));

  const ben = await openAsOwner(stage, 'ben');
  await openLink(ben, linkIn(message));
  await shows(ben, 'Redeeming adds 30 days to the subscription.');
  // The gift is redeemed but the answer is lost; the page still has to arrive at the success.
  stage.backend.state.control.faults.push({ path: '/gifts/redeem/', loseAnswer: true });
  await press(ben, 'Redeem gift');
  await shows(ben, /^30 days were added to your subscription/);

  // A second link is not lost behind the first one's success.
  await openLink(ben, 'zavoruzazu://gift?token=CRVT-2222-3333-4444-5555');
  await shows(ben, /^This gift was not found/);
  await press(ben, 'Back');
  await press(ben, 'Go to protection');
  await toggle(ben);
  await shows(ben, 'Tap to disconnect');

  await press(ann, 'Back');
  // What is known of a gift counts as fresh for five seconds, and a quick machine gets here sooner.
  await ann.waitForTimeout(5000);
  await press(ann, /^30-day gift Activated/);
  await shows(ann, 'Gift activated');
});

test('a gift link waits at the welcome screen and is offered after the sign-in, once', async () => {
  const message = await buyGift(await openAsOwner(stage, 'carl'));
  const dora = await openSignedOut(stage, { device: 'dora', link: linkIn(message) });
  await confirmEmail(stage, dora, 'dora@example.org');
  await shows(dora, 'Gift found');
  await press(dora, 'Back');
  await shows(dora, 'Hi, dora');
  // `count()` doesn't wait, so a second offer gets this long to appear.
  await dora.waitForTimeout(1500);
  expect(await giftField(dora).count()).toBe(0);
});

test('a guest sees the gift at once, saves the account, and finds it again on the way back', async () => {
  const message = await buyGift(await openAsOwner(stage, 'emil'));
  const fay = await readyPhone(stage, 'fay');
  // Without a token the link opens the empty field.
  await openLink(fay, 'zavoruzazu://gift');
  // The letter `o` is one of the characters that codes leave out because they look like another.
  await giftField(fay).fill('crvt 22o2');
  await shows(fay, /^Gift codes do not use the similar characters/);
  // The whole message is pasted, not just the code: the field has to find the code in it.
  await giftField(fay).fill(message);
  await press(fay, 'Check gift');
  await press(fay, 'Save account and redeem');
  await confirmEmail(stage, fay, 'fay@example.org', 'Save account');
  await press(fay, 'Redeem gift');
  await shows(fay, 'Gift activated');
});

test('a payment that died never blocks the gift', async () => {
  const page = await openAsOwner(stage, 'gus');
  await openCheckout(page);
  await press(page, 'Pay 199 ₽');
  // Going back only once the payment page has loaded leaves a payment open, which then runs out.
  // The second one is declined and the third paid.
  await page.frameLocator('iframe').getByText('Waiting for you').waitFor();
  await press(page, 'Back');
  turnSwitch(stage.backend.state, 'payments-run-out');
  await press(page, 'Pay 199 ₽');
  await onPaymentPage(page, 'Decline');
  await shows(page, 'Payment not completed');
  await press(page, 'Close');
  await press(page, 'Pay 199 ₽');
  await onPaymentPage(page, 'Pay');
  await shows(page, 'Your gift is ready');
});

test('a gift paid for in a bank that ended the application is told of at the start; the next one is another', async () => {
  const page = await openAsOwner(stage, 'hal');
  await openCheckout(page);
  await press(page, 'Pay 199 ₽');
  await page.frameLocator('iframe').getByText('Waiting for you').waitFor();
  // A map keeps the order of insertion, so the last entry is this test's payment and not one left
  // by an earlier test.
  const [payment] = [...stage.backend.state.commerce.payments.values()].slice(-1);
  // Paid past the page, which learns nothing of it; the reload stands for the application's next
  // start.
  await fetch(`${stage.backend.url}/pay/${payment!.id}/pay`, { method: 'POST' });
  await page.reload();
  await press(page, 'OK');
  const code = await page.getByText(/^CRVT-/).innerText();
  await press(page, 'Done');
  // A new purchase must not hand out the gift of the finished payment again.
  expect(await buyGift(page)).not.toContain(code);
});
