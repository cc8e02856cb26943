import { turnSwitch } from '../backend/switches';
import { onDevice, Stage } from './device';
import { readyPhone, shows, toggle } from './home';

let stage: Stage;
beforeAll(async () => {
  stage = await Stage.set();
  turnSwitch(stage.backend.state, 'guests-trial');
});
afterAll(() => stage.strike());
beforeEach(() => stage.newPhone());

/** The tunnel was refused, and the error on the home tab leads to the repair. */
async function brokenPhone() {
  const page = await readyPhone(stage);
  await onDevice(page, ({ vpn }) => vpn.refuseNext('VPN_PERMISSION_DENIED'));
  await toggle(page);
  await shows(page, /^VPN permission is missing/);
  await page.getByRole('button', { name: 'Fix connection' }).click();
  await shows(page, 'Everything works');
  return page;
}

test('the repair finds what is wrong, gives up without a network, and reconnects once there is one', async () => {
  const page = await brokenPhone();
  const fix = page.getByRole('button', { name: 'Fix connection' }).last();
  await onDevice(page, (device) => device.network('none'));
  await page.getByRole('button', { name: 'Check again' }).click();
  await shows(page, /^Issues found/);
  await fix.click();
  await shows(page, 'No internet connection');
  expect(await onDevice(page, ({ vpn }) => vpn.connectedUri())).toBeNull();

  await onDevice(page, (device) => device.network('wifi'));
  await fix.click();
  await shows(page, 'Connection restored');
  expect(await onDevice(page, ({ vpn }) => vpn.connectedUri())).toBeTruthy();
  await page.getByRole('button', { name: 'Back' }).click();
  await shows(page, 'Tap to disconnect');
});

test('whoever cannot connect sends the report, and lands in the chat with that ticket', async () => {
  const page = await brokenPhone();
  await page.getByRole('button', { name: 'Send to support' }).click();
  await shows(page, /^Corvath connection diagnostics/);
  await shows(page, /Получили ваше сообщение/);
  const { tickets } = [...stage.backend.state.accounts.values()].at(-1)!.messaging;
  expect(tickets).toMatchObject([{ subject: 'Connection problem' }]);
  await page.getByRole('button', { name: 'Back to support' }).click();
  await shows(page, 'Tap to connect');
});
