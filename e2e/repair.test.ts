/*
 * Starts from a connection that the system refused and follows the two ways out of the error: the
 * repair, and a report to support. Both journeys share the steps up to the repair screen. What the
 * screen claims is compared with the state of the tunnel or with the tickets in the backend.
 */
import { latestAccount, turnSwitch } from '../backend/switches';
import { onDevice, setStage } from './device';
import { press, readyPhone, shows, toggle } from './home';

const stage = setStage();
beforeAll(() => void turnSwitch(stage.backend.state, 'guests-trial'));

/** The tunnel was refused, and the error on the home tab leads to the repair. */
async function brokenPhone() {
  const page = await readyPhone(stage);
  // Refuses just the next attempt. By the time the repair screen checks, nothing is wrong any
  // more, which is why it says that everything works.
  await onDevice(page, ({ vpn }) => vpn.refuseNext('VPN_PERMISSION_DENIED'));
  await toggle(page);
  await shows(page, /^VPN permission is missing/);
  await press(page, 'Fix connection');
  await shows(page, 'Everything works');
  return page;
}

test('the repair finds what is wrong, gives up without a network, and reconnects once there is one', async () => {
  const page = await brokenPhone();
  // The home tab has a button of the same name, so the last one in the document is taken.
  const fix = page.getByRole('button', { name: 'Fix connection' }).last();
  await onDevice(page, (device) => device.network('none'));
  await press(page, 'Check again');
  await shows(page, /^Issues found/);
  await fix.click();
  await shows(page, 'No internet connection');
  // Giving up must not leave a half-open tunnel behind.
  expect(await onDevice(page, ({ vpn }) => vpn.connectedUri())).toBeNull();

  await onDevice(page, (device) => device.network('wifi'));
  await fix.click();
  await shows(page, 'Connection restored');
  expect(await onDevice(page, ({ vpn }) => vpn.connectedUri())).toBeTruthy();
  await press(page, 'Back');
  await shows(page, 'Tap to disconnect');
});

test('whoever cannot connect sends the report, and lands in the chat with that ticket', async () => {
  const page = await brokenPhone();
  await press(page, 'Send to support');
  await shows(page, /^Corvath connection diagnostics/);
  await shows(page, /We have your message/);
  const { tickets } = latestAccount(stage.backend.state)!.messaging;
  // The list has to match in length too, so a report that was sent twice would fail here.
  expect(tickets).toMatchObject([{ subject: 'Connection problem' }]);
  await press(page, 'Back to support');
  await shows(page, 'Tap to connect');
});
