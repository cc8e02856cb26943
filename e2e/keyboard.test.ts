/*
 * Walks through the application by keyboard, and checks where the focus ends up as well as what is
 * shown. Both journeys connect by pressing Space on the focused switch, which works only while
 * nothing else holds the focus.
 */
import { onDevice, setStage } from './device';
import { press, readyPhone, shows } from './home';

const stage = setStage();

test('without a mouse: Space connects, and a closed screen gives the focus back', async () => {
  const page = await readyPhone(stage);
  await page.getByRole('switch').focus();
  await page.keyboard.press('Space');
  await shows(page, 'Tap to disconnect');

  const card = page.getByRole('button', { name: /Location/ });
  await card.focus();
  await page.keyboard.press('Enter');
  await page.getByLabel('Country or city').focus();
  await page.getByRole('button', { name: 'Back' }).focus();
  await page.keyboard.press('Enter');
  // Closing the screen takes the focused Back button away. The focus has to return to the card
  // that opened it, which may take a moment, hence the polling.
  await page.waitForFunction(() => document.activeElement?.textContent?.includes('Location'));
});

test('the first notice lets go of the keyboard before it has faded away', async () => {
  const page = await stage.open({ device: 'slow' });
  await onDevice(page, (device) => {
    device.vpn.grant({ permission: true, dataConsent: true });
    device.push.allow();
  });
  // Holds each animation frame requested from here on back by two seconds, so the notice is still
  // fading when the switch gets the focus. A notice that kept the focus until its last frame would
  // fail the check at the end.
  await page.evaluate(() => {
    const draw = window.requestAnimationFrame.bind(window);
    window.requestAnimationFrame = (frame) => Number(setTimeout(() => draw(frame), 2000));
  });
  await press(page, 'Allow and continue');
  await shows(page, 'Ready to connect');
  await page.getByRole('switch').focus();
  await page.keyboard.press('Space');
  await shows(page, 'Tap to disconnect');
  expect(await page.evaluate(() => document.activeElement?.role)).toBe('switch');
});
