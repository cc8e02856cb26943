/*
 * Checks how the application follows a tunnel that changes without it: dropped and restored by the
 * system, started from outside, failing with its server, or moved by a change of network. The
 * simulated VPN plays the native side and records the operations asked of it. Besides the visible
 * state, the tests therefore count these calls, to tell whether the application acted or merely
 * followed.
 */
import { turnSwitch } from '../backend/switches';
import { onDevice, setStage } from './device';
import { connectedPhone, connectedServer, moveTo, shows, toggle } from './home';

const stage = setStage();
beforeAll(() => void turnSwitch(stage.backend.state, 'guests-trial'));

/** The application follows the native side's events from a few seconds after its start. */
const START_UP_MS = 6500;

test('what the system does with the tunnel shows, and the application leaves it to it', async () => {
  const page = await connectedPhone(stage);
  await page.waitForTimeout(START_UP_MS);
  const connects = () =>
    onDevice(page, ({ vpn }) => vpn.controls.calls.filter((call) => call.operation === 'connect').length);

  await onDevice(page, ({ vpn }) => vpn.dropAndRestore(1500));
  await shows(page, 'Not protected');
  await shows(page, 'Tap to disconnect');
  // The one call is from connecting the phone; a second would mean that the application had
  // interfered with the system's own repair.
  expect(await connects()).toBe(1);

  // Read while the tunnel is up, since the address is needed again after the stop.
  const sweden = await onDevice(page, ({ vpn }) => vpn.connectedUri()!);
  await toggle(page);
  await shows(page, 'Tap to connect');
  // The echo of its own stop is over; now somebody starts the tunnel from the system's settings.
  await page.evaluate(`device.vpn.startFromOutside(${JSON.stringify(sweden)})`);
  await shows(page, 'Tap to disconnect');
  await shows(page, 'Sweden');
  expect(await connects()).toBe(1);
});

test('when a server fails, the tunnel moves to another one of the same country', async () => {
  const page = await connectedPhone(stage);
  await moveTo(page, 'Germany');
  expect(await connectedServer(page)).toContain('Франкфурт');
  await page.waitForTimeout(START_UP_MS);
  await onDevice(page, ({ vpn }) => {
    // The host is dead before the drop, so reconnecting can't succeed there and has to end in
    // Berlin.
    vpn.setHostDead('de.nodes.corvath.example');
    vpn.drop('control_traffic_failed');
  });
  await shows(page, 'Reconnecting…');
  await shows(page, 'Tap to disconnect');
  expect(await connectedServer(page)).toContain('Берлин');
});

test('away from Wi-Fi the tunnel takes the cellular server of the country, and comes back with it', async () => {
  const page = await connectedPhone(stage);
  await onDevice(page, ({ vpn }) => vpn.setPing('fi-lte.nodes.corvath.example', 40));
  await moveTo(page, 'Finland');
  await page.waitForTimeout(START_UP_MS);
  const isServer = async (label: string) => {
    // Asks up to 60 times, 250 ms apart, so about 15 seconds; the expectation after it then names
    // the server actually found.
    for (let tries = 0; tries < 60 && !(await connectedServer(page)).includes(label); tries += 1) {
      await page.waitForTimeout(250);
    }
    expect(await connectedServer(page)).toContain(label);
  };
  await onDevice(page, (device) => device.network('cellular'));
  await isServer('Финляндия LTE');
  await onDevice(page, (device) => device.network('wifi'));
  await isServer('Хельсинки');
  // Counts all switches since the page opened, so needless moves to and fro fail here even if the
  // right server shows in the end.
  expect(
    await onDevice(
      page,
      ({ vpn }) => vpn.controls.calls.filter((c) => c.operation === 'switchServer').length,
    ),
  ).toBe(2);
});
