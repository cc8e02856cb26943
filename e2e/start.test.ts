/*
 * First-run journeys, deep links and a store that fails, all played against one stage. The tests
 * steer the page by the texts a user sees, and reach into the simulated device through onDevice
 * for what no button offers, such as stored secrets, granted permissions and planned faults.
 * Waiting for a text also keeps the steps in order, so a press follows the screen it belongs to.
 */
import { onDevice, setStage } from './device';
import { openLink, press, shows, toggle } from './home';

const stage = setStage();

test('someone who has never seen the application reads the notice, connects and disconnects', async () => {
  const page = await stage.open();
  await shows(page, 'App data');
  // Nobody has been registered yet.
  expect((await onDevice(page, (device) => device.stored())).secrets).toEqual({});
  await press(page, 'Continue without analytics');
  await shows(page, 'Not protected');

  await toggle(page);
  await press(page, 'Agree and connect');
  await press(page, 'OK');
  await press(page, 'Allow');
  await shows(page, 'Protected');
  // On a busy machine the clock may skip a second.
  await page
    .getByText(/^00:00:(?:0[2-9]|[1-5]\d)$/)
    .first()
    .waitFor();
  await toggle(page);
  await shows(page, 'Not protected');
});

test('links connect, open screens and disconnect, also the one that starts the application', async () => {
  const first = await stage.open({ link: 'zavoruzazu://locations' });
  await press(first, 'Allow and continue');
  await first.getByPlaceholder('Country or city').waitFor();
  // With permission and consent granted beforehand, the link connects without the dialogs that the
  // first test answers by hand.
  await onDevice(first, (device) => {
    device.vpn.grant({ permission: true, dataConsent: true });
    device.openLink('zavoruzazu://connect');
  });
  await shows(first, 'Protected');
  await openLink(first, 'zavoruzazu://disconnect');
  await shows(first, 'Not protected');
  await first.close();

  const again = await stage.open({ link: 'zavoruzazu://connect?location=auto' });
  await shows(again, 'Protected');
  // A count doesn't wait, so it is taken once 'Protected' shows; before that, zero could mean that
  // nothing was drawn yet.
  expect(await again.getByText('App data').count()).toBe(0);
});

test('without an answer that can be kept the notice stays', async () => {
  const page = await stage.open();
  await shows(page, 'App data');
  await onDevice(page, (device) => {
    // One write fails, so the first press brings the error and the second gets through.
    device.faults.keyValue!.failNext('setItem', new Error('The disk is full'));
    device.back();
  });
  await press(page, 'Continue without analytics');
  await shows(page, 'Something went wrong. Please try again.');
  await press(page, 'Continue without analytics');
  await shows(page, 'Not protected');
});
