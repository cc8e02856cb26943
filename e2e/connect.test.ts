/*
 * Drives the connect switch of the home tab on a simulated device and checks the tunnel itself,
 * not just the words on the page. Each test starts with a new phone and the guest trial switched
 * on, and changes the plan, the network or the service's origins from there. The backend is shared
 * by the file, so a plan that one test lets expire is set anew before the next.
 */
import { turnSwitch } from '../backend/switches';
import { onDevice, setStage } from './device';
import { connectedPhone, connectedServer, moveTo, readyPhone, shows, toggle } from './home';

const stage = setStage();
// Registered after the hooks of `setStage`, so the backend is already running.
beforeEach(() => {
  turnSwitch(stage.backend.state, 'guests-trial');
});

test('another location moves the tunnel, and automatic mode picks the fastest server', async () => {
  const page = await connectedPhone(stage);
  await moveTo(page, 'Finland');
  // `moveTo` picks by the text on the page, while the tunnel's label comes from the service, in
  // Russian here.
  expect(await connectedServer(page)).toContain('Финляндия');

  await moveTo(page, 'Automatic (fastest)');
  // The simulated network answers fastest from there.
  expect(await connectedServer(page)).toContain('Германия');
});

test('a dropped tunnel comes back by itself; three failures end in a message and a way out', async () => {
  const page = await connectedPhone(stage);
  await onDevice(page, (device) => device.vpn.drop('system'));
  await shows(page, 'Reconnecting…');
  await shows(page, 'Tap to disconnect');

  await onDevice(page, (device) => {
    // The refusals are queued before the drop and in the same call, so no reconnect can slip in
    // between. The function travels to the page as source text and can't use variables of this
    // file. Once the three are used up, the retry below succeeds.
    for (let attempt = 0; attempt < 3; attempt += 1) device.vpn.refuseNext('CONNECTION_TIMEOUT');
    device.vpn.drop('unknown');
  });
  await shows(page, 'VPN tunnel failed to start. Try another location or network.');
  await shows(page, 'Not protected');
  await page.getByText('Retry', { exact: true }).click();
  await shows(page, 'Tap to disconnect');
});

test('without network and without access the user reads what is wrong', async () => {
  const page = await readyPhone(stage);
  await onDevice(page, (device) => device.network('none'));
  await shows(page, 'No internet connection');
  await onDevice(page, (device) => device.network('wifi'));
  await shows(page, 'Ready to connect');

  turnSwitch(stage.backend.state, 'plan-expired');
  await page.reload();
  await shows(page, 'Choose a plan to connect.');
  await toggle(page);
  expect(await connectedServer(page)).toBe('');
});

test('where only the tunnel reaches the service, nobody who has paid stays locked out, and nobody else connected', async () => {
  const page = await connectedPhone(stage);
  await toggle(page);
  await shows(page, 'Tap to connect');
  turnSwitch(stage.backend.state, 'plan-expired');
  await page.reload();
  await shows(page, 'Choose a plan to connect.');
  // Without a tunnel a request is left hanging, neither passed on nor refused, as on a network
  // that swallows it. The tunnel is looked up anew for each request.
  await page.route('**/api/mobile/**', async (route) => {
    if (await connectedServer(page)) await route.continue();
  });

  await toggle(page);
  await shows(page, /^VPN access is not active/);
  expect(await connectedServer(page)).toBe('');

  turnSwitch(stage.backend.state, 'plan-paid');
  await toggle(page);
  await shows(page, 'Tap to disconnect');
  // The page hasn't been reloaded since the plan was paid, so this number can only have come
  // through the tunnel.
  await shows(page, '30 days left');
  expect(await connectedServer(page)).not.toBe('');
});

test('a restart keeps the account, the tunnel and the choice; an offline one still shows them', async () => {
  const page = await connectedPhone(stage);
  await moveTo(page, 'Finland');
  // A reload that registered a new guest would raise this count.
  const accounts = stage.backend.state.accounts.size;

  await page.reload();
  await shows(page, 'Tap to disconnect');
  await shows(page, 'Finland');
  expect(stage.backend.state.accounts.size).toBe(accounts);

  await toggle(page);
  await shows(page, 'Tap to connect');
  // Both origins fail, so switching to the other doesn't help: what the page shows next has to
  // come from the device.
  stage.backend.state.control.origins.primary = 'failing';
  stage.backend.state.control.origins.fallback = 'failing';
  await page.reload();
  await shows(page, 'Finland');
  await shows(page, 'Tap to connect');
});
