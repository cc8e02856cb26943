/*
 * Changes settings and checks that they reach the native side and survive a new start. The routing
 * journey reads the rules that the tunnel received; the other reads the list of excluded
 * applications from the device. Each then opens the application again and looks for the same
 * choices on screen.
 */
import { turnSwitch } from '../backend/switches';
import { onDevice, setStage } from './device';
import { connectedPhone, openLink, openTab, press, readyPhone, shows } from './home';

const stage = setStage();
beforeAll(() => void turnSwitch(stage.backend.state, 'guests-trial'));

test('a rule of the user reaches the engine of a running tunnel, and is there after a restart', async () => {
  const page = await connectedPhone(stage);
  await openLink(page, 'zavoruzazu://routing');
  await press(page, 'Add');
  const field = page.getByPlaceholder('example.com, 192.0.2.0/24');
  // An address with scheme and path isn't a domain, so it is refused with a hint and the field can
  // be filled again.
  await field.fill('https://example.com/x');
  await press(page, 'Add');
  await shows(page, /^Enter a domain/);
  // The wildcard and the capitals are removed: this becomes example.com on the screen, and a
  // domain_suffix rule in the tunnel.
  await field.fill('*.Example.com');
  await page.getByRole('radio', { name: 'Block' }).click();
  await press(page, 'Add');
  await shows(page, 'example.com · blocked');

  // Leaving would lose it: the user is asked, once each time.
  for (const keyPresses of [2, 1]) {
    // The first round goes back twice in a row and must still get one dialog, so a single Cancel
    // has to clear it. The second round shows that the question comes again. Inside this loop,
    // press is the counter and not the imported function.
    for (let press = 0; press < keyPresses; press++) await onDevice(page, (device) => device.back());
    await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click();
    await page.getByRole('alertdialog').waitFor({ state: 'detached' });
  }

  await press(page, 'Apply and reconnect');
  await press(page, 'Apply and reconnect');
  await shows(page, 'Rules applied');
  const document = await onDevice(page, ({ vpn }) => vpn.received().routingRules);
  // The rule must be in the document the tunnel was given, since a list on screen says nothing
  // about the engine.
  expect(JSON.parse(document!).rules).toContainEqual({ domain_suffix: ['example.com'], outbound: 'block' });
  expect(await onDevice(page, ({ vpn }) => vpn.connectedUri())).toBeTruthy();

  const restarted = await stage.open({ link: 'zavoruzazu://routing' });
  await shows(restarted, 'example.com · blocked');
});

test('what is chosen in the settings holds after a restart', async () => {
  const page = await readyPhone(stage);
  await openTab(page, 'More');
  await page.getByRole('switch', { name: 'Automatic server switching' }).click();
  await page.getByRole('radio', { name: 'Dark' }).click();
  // An application that was excluded, and has been uninstalled since.
  await onDevice(page, ({ vpn }) => vpn.module.setSplitTunnelApps!(['org.example.gone']));
  await page.getByText('App exclusions').click();
  await page.getByRole('checkbox', { name: 'City Bank' }).click();
  await press(page, 'Save');
  // The switch is on the More tab, so its return shows that saving has finished and the list can
  // be read.
  await page.getByRole('switch', { name: 'Automatic server switching' }).waitFor();
  const excluded = await onDevice(page, ({ vpn }) => vpn.module.getSplitTunnelApps!());
  // The uninstalled application has no checkbox, yet saving must keep it in the list. Sorting
  // makes the comparison independent of the order.
  expect([...excluded].sort()).toEqual(['org.example.bank', 'org.example.gone']);

  const restarted = await stage.open();
  await openTab(restarted, 'More');
  // The switch was on at first, so the click before the restart turned it off.
  await restarted.getByRole('switch', { name: 'Automatic server switching', checked: false }).waitFor();
  await restarted.getByRole('radio', { name: 'Dark', checked: true }).waitFor();
  await restarted.getByText('App exclusions').click();
  await restarted.getByRole('checkbox', { name: 'City Bank', checked: true }).waitFor();
});
