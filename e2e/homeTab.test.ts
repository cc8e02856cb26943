/*
 * Guards the layout of the protection tab: the toggle must not move under the user's finger and
 * must stay in sight on small and sideways screens. Positions are measured as bounding boxes and
 * compared before and after something that might shift the page. Whether a message had its chance
 * to appear is read from the backend's request log, which keeps growing over the file.
 */
import type { Page } from 'playwright-core';
import { turnSwitch } from '../backend/switches';
import { until } from '../src/tools/testUntil';
import { onDevice, setStage } from './device';
import { comeBack, openTab, press, readyPhone, shows, toggle } from './home';

const stage = setStage();
const place = (page: Page) => page.getByRole('switch').boundingBox();
/**
 * The log isn't emptied between tests, so only the first test can compare with zero; later waits
 * need a count taken before.
 */
const asked = (path: string) => stage.backend.state.requests.filter((one) => one.path.includes(path)).length;

test('nothing above the toggle comes or goes while the user looks at it', async () => {
  turnSwitch(stage.backend.state, 'message-card');
  const page = await readyPhone(stage);
  const card = page.getByText('Give a friend a month').filter({ visible: true });
  const before = await place(page);
  // Once the messages have been asked for, a missing card means it is held back, not that nobody
  // looked for it.
  await until(() => asked('/in-app/') > 0);
  await onDevice(page, (device) => device.network('none'));
  await shows(page, 'No internet connection');
  expect(await place(page)).toEqual(before);
  expect(await card.count()).toBe(0);
  // A press without a network adds no second message: the page says it already.
  await toggle(page);
  expect(await page.getByText('No internet connection', { exact: true }).count()).toBe(1);
  await onDevice(page, (device) => device.network('wifi'));

  // Leaving the tab and returning is when the card may come in; the toggle's new place is the one
  // to hold from here on.
  await openTab(page, 'More');
  await openTab(page, 'Protection');
  await card.waitFor();
  const below = await place(page);
  // A page that has just moved takes no press for a moment: the test would scroll it in search of the toggle.
  await page.waitForTimeout(600);
  turnSwitch(stage.backend.state, 'messages-clear');
  // Taken before the connect, which makes the application ask again. The answer is now empty, yet
  // the card has to stay until the user leaves and returns.
  const answers = asked('/in-app/');
  await toggle(page);
  await shows(page, 'Tap to disconnect');
  await until(() => asked('/in-app/') > answers);
  await page.waitForTimeout(500);
  expect(await place(page)).toEqual(below);
  await comeBack(page);
  await card.waitFor({ state: 'detached' });
});

test('on a phone held sideways all of the connection stands above the tab bar', async () => {
  // Replaces the upright phone that the stage's hook has just made.
  await stage.newPhone({ width: 844, height: 390 });
  const page = await readyPhone(stage);
  const bar = (await page.getByRole('tablist').boundingBox())!;
  for (const text of ['Hi!', 'Tap to connect', 'Sweden']) {
    const { y, height } = (await page.getByText(text, { exact: true }).boundingBox())!;
    expect(y).toBeGreaterThan(0);
    expect(y + height).toBeLessThan(bar.y);
  }
});

test('on a small phone the toggle stays in sight below the messages of the service', async () => {
  await stage.newPhone({ width: 320, height: 600 });
  turnSwitch(stage.backend.state, 'message-banner');
  turnSwitch(stage.backend.state, 'message-card');
  const page = await readyPhone(stage);
  // The messages may not have arrived at the first visit, and a tab in view doesn't change, so it
  // is left and opened again until both stand there. The banner and the card share this text,
  // hence two.
  await until(async () => {
    await openTab(page, 'More');
    await openTab(page, 'Protection');
    return (await page.getByText('Give a friend a month').filter({ visible: true }).count()) === 2;
  });
  const { y, height } = (await place(page))!;
  expect(y + height).toBeLessThan((await page.getByRole('tablist').boundingBox())!.y);
  // The backend serves the next test too, which expects no messages.
  turnSwitch(stage.backend.state, 'messages-clear');
});

test('while the first connect waits for answers, the tab promises nothing; who declines finds it as before', async () => {
  // Opened without `readyPhone`, which would grant the permissions in advance and leave the
  // connect nothing to ask.
  const page = await stage.open();
  await press(page, 'Allow and continue');
  await shows(page, 'Ready to connect');
  await toggle(page);
  await shows(page, 'Please wait…');
  expect(await page.getByText('Ready to connect').count()).toBe(0);
  await press(page, "Don't connect yet");
  await shows(page, 'Ready to connect');
  await shows(page, 'Tap to connect');
});
