import { turnSwitch } from '../backend/switches';
import { onDevice, Stage } from './device';
import { readyPhone, shows } from './home';

let stage: Stage;
beforeAll(async () => {
  stage = await Stage.set();
});
afterAll(() => stage.strike());
beforeEach(() => stage.newPhone());

const turn = (name: string) => turnSwitch(stage.backend.state, name);

test('a retired version is updated: the package comes, is stopped, comes anew, and reaches the installer', async () => {
  const page = await readyPhone(stage);
  const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
  const handedOver = () => onDevice(page, ({ updater }) => updater.handedOver());
  turn('update-forced');
  turn('package-slow');
  await onDevice(page, (device) => {
    device.background();
    device.foreground();
  });
  await shows(page, 'Update required');
  // The offer stands above the gate, which stays when it is put off.
  await press('Later');
  await page.getByRole('button', { name: 'Later' }).waitFor({ state: 'detached' });
  expect(await page.getByRole('switch').count()).toBe(0);
  await press('Update');
  await shows(page, /^[1-9]\.\d of 2\.9 MB$/);
  await press('Cancel');
  await press('Update');
  await shows(page, /^0\.\d of 2\.9 MB$/);
  await press('Cancel');

  turn('package-damaged');
  await press('Update');
  await shows(page, "The file is damaged. We'll download it again.");
  turn('package-ok');
  await press('Retry');
  await shows(page, 'Allow installing updates');
  expect(await handedOver()).toEqual([]);
  await press('Open settings');
  await press('Allow from this source');
  await shows(page, 'Package installer');
  expect(await handedOver()).toEqual(['Corvath-VPN-Android-1.3.0.apk']);
  await press('OK');

  turn('update-none');
});

test('the settings show an update again that was put off', async () => {
  turn('update-newer');
  const page = await readyPhone(stage);
  await page.getByRole('button', { name: 'Later' }).click();
  await page.getByRole('tab', { name: 'More' }).click();
  await page.getByRole('button', { name: 'App update Version 1.3.0 is available' }).click();
  await page.getByRole('button', { name: 'Later' }).click();

  const restarted = await stage.open();
  await restarted.getByRole('tab', { name: 'More' }).click();
  await shows(restarted, 'Version 1.3.0 is available');
  expect(await restarted.getByRole('button', { name: 'Later' }).count()).toBe(0);
});

test('an incident of the service stands above every page without covering the way back, and leads to the home tab', async () => {
  turn('update-none');
  turn('incident-start');
  await stage.newPhone({ width: 320, height: 600 });
  const page = await readyPhone(stage);
  const note = page.getByRole('button', { name: /^Проверяем, почему/ });
  await onDevice(page, (device) => device.openLink('zavoruzazu://help'));
  await note.waitFor();
  await page.getByRole('button', { name: 'Back' }).click();
  await shows(page, 'Ready to connect');
  await note.waitFor({ state: 'detached' });

  await page.getByRole('tab', { name: 'More' }).click();
  await note.click();
  await shows(page, 'Ready to connect');
});
