/*
 * Covers what the service announces to the application: a new version, forced or optional, and an
 * incident. The tests turn switches in the backend, bring the page back or open a new one, and
 * check what shows and where. The tests share one stage and its switches, so they set or clear
 * what the next part depends on.
 */
import { turnSwitch } from '../backend/switches';
import { onDevice, setStage } from './device';
import { comeBack, openLink, openTab, press, readyPhone, shows } from './home';

const stage = setStage();

const turn = (name: string) => turnSwitch(stage.backend.state, name);

test('a retired version is updated: the package comes, is stopped, comes anew, and reaches the installer', async () => {
  const page = await readyPhone(stage);
  // Lists the packages given to the installer; it has to stay empty until the user has allowed
  // installing.
  const handedOver = () => onDevice(page, ({ updater }) => updater.handedOver());
  turn('update-forced');
  // A slow package leaves time to see the progress and to cancel halfway.
  turn('package-slow');
  await comeBack(page);
  await shows(page, 'Update required');
  // The gate alone makes the offer, and it can't be put off.
  await shows(page, 'Version 1.3.0 is available');
  expect(await page.getByRole('button', { name: 'Later' }).count()).toBe(0);
  expect(await page.getByRole('switch').count()).toBe(0);
  await press(page, 'Update');
  // At least 1.0 MB has to arrive before the cancel. The 0.x seen after the next 'Update' then
  // proves that the download began anew.
  await shows(page, /^[1-9]\.\d of 2\.9 MB$/);
  await press(page, 'Cancel');
  await press(page, 'Update');
  await shows(page, /^0\.\d of 2\.9 MB$/);
  await press(page, 'Cancel');

  turn('package-damaged');
  await press(page, 'Update');
  await shows(page, "The file is damaged. We'll download it again.");
  // The package is whole again before 'Retry', so the second download can pass the check that the
  // first one failed.
  turn('package-ok');
  await press(page, 'Retry');
  await shows(page, 'Allow installing updates');
  expect(await handedOver()).toEqual([]);
  await press(page, 'Open settings');
  await press(page, 'Allow from this source');
  await shows(page, 'Package installer');
  expect(await handedOver()).toEqual(['Corvath-VPN-Android-1.3.0.apk']);
  await press(page, 'OK');

  // The forced update would otherwise still stand in the backend for the tests that follow.
  turn('update-none');
});

test('the settings show an update again that was put off', async () => {
  turn('update-newer');
  const page = await readyPhone(stage);
  await press(page, 'Later');
  await openTab(page, 'More');
  await press(page, 'App update Version 1.3.0 is available');
  await press(page, 'Later');

  // Opened again, the application still names the version in the settings but doesn't repeat the
  // offer that was put off.
  const restarted = await stage.open();
  await openTab(restarted, 'More');
  await shows(restarted, 'Version 1.3.0 is available');
  expect(await restarted.getByRole('button', { name: 'Later' }).count()).toBe(0);
});

test('an incident of the service stands above every page without covering the way back, and leads to the home tab', async () => {
  turn('update-none');
  turn('incident-start');
  await stage.newPhone({ width: 320, height: 600 });
  const page = await readyPhone(stage);
  const note = page.getByRole('button', { name: /^We are checking why/ });
  await openLink(page, 'zavoruzazu://help');
  await note.waitFor();
  await press(page, 'Back');
  await shows(page, 'Ready to connect');
  // The home tab has its own way of telling, so the note has to go there.
  await note.waitFor({ state: 'detached' });

  await openTab(page, 'More');
  await note.click();
  await shows(page, 'Ready to connect');
});

test('on a phone held sideways, an incident that becomes known leaves the toggle in its place', async () => {
  turn('incident-clear');
  turn('guests-trial');
  await stage.newPhone({ width: 844, height: 390 });
  const page = await readyPhone(stage);
  // The card belongs to the layout being measured, so it has to be there before the first
  // measurement.
  await shows(page, 'Save your Corvath access');
  const place = () => page.getByRole('switch').boundingBox();
  const before = await place();
  turn('incident-start');
  await comeBack(page);
  await shows(page, 'Trouble with our servers');
  // Compares position and size exactly; a shift of a single pixel fails.
  expect(await place()).toEqual(before);
});
