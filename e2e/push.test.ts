/*
 * Sends push messages to the application in front, in the background and at its start, and checks
 * where they lead. A message that arrives in the background is kept in the device's plain storage
 * until it is used, dropped, or removed by a sign-out. Several journeys therefore watch that
 * storage besides the screen. The others follow the notification preferences and the push token to
 * the backend.
 */
import type { Page } from 'playwright-core';
import { latestAccount, turnSwitch } from '../backend/switches';
import { until } from '../src/tools/testUntil';
import { onDevice, setStage } from './device';
import { openTab, press, readyPhone, shows, toggle } from './home';

const stage = setStage();
// Opened messages are compared as an exact list, so reports of an earlier journey would spoil it.
beforeEach(async () => {
  stage.backend.state.reported.openedPushes = [];
});

/** A text on the security page. */
const TRUST = 'Connection protection';
const account = () => latestAccount(stage.backend.state)!;

/** "arrive", or "tap" for a notification that the user opens while the application runs. */
const push = (page: Page, how: 'arrive' | 'tap', data: object) =>
  page.evaluate(`device.push.${how}(${JSON.stringify(data)})`);
const background = (page: Page) => onDevice(page, (device) => device.background());

test('a message in front brings the home tab up to date and leads nowhere', async () => {
  const page = await readyPhone(stage);
  turnSwitch(stage.backend.state, 'incident-start');
  // Listening begins when the first screen has settled.
  await until(async () => {
    await push(page, 'arrive', { type: 'incident', screen: 'Trust' });
    return page.getByText('Trouble with our servers').isVisible();
  });
  // The message names a screen, but nobody tapped it, so the user must stay on the home tab.
  expect(await page.getByText(TRUST).isVisible()).toBe(false);
  // The incident lives in the backend that the journeys of this file share, so it is ended here.
  turnSwitch(stage.backend.state, 'incident-clear');
});

test('an opened message leads where it says, once, and is reported once', async () => {
  const page = await readyPhone(stage);
  // The same message first arrives in the background and is then tapped, so two paths could open
  // and report it.
  const warm = { message_id: 'warm', log_id: '1', action_type: 'screen', action_target: 'Trust' };
  await background(page);
  await push(page, 'arrive', warm);
  await push(page, 'tap', warm);
  await shows(page, TRUST);
  // The first message has to leave the storage before the second part, or it could still be
  // pending when the application starts again.
  await until(async () => {
    const { plain } = await onDevice(page, (device) => device.stored());
    return !plain['@corvath:pending_push_payload'];
  });

  const cold = { message_id: 'cold', log_id: '2', deep_link: 'zavoruzazu://help' };
  await background(page);
  await push(page, 'arrive', cold);
  await page.close();
  // This start is caused by the notification itself, which was also stored when it arrived: again
  // two sources for one message.
  const started = await stage.open({ query: { push: JSON.stringify(cold) } });
  await shows(started, 'Help');
  await press(started, 'Back');
  await shows(started, 'Ready to connect');

  // The system's list of recent applications starts it with the same notification again.
  await started.reload();
  // Without this the journey could look at the home tab before the application has even asked for
  // its launch message, and would pass too early.
  const isAsked = () =>
    onDevice(started, ({ push }) =>
      push.controls.calls.some((call) => call.operation === 'getLaunchMessage'),
    );
  await until(isAsked);
  // Leaves time for a wrong jump to Help to show itself.
  await started.waitForTimeout(500);
  await shows(started, 'Ready to connect');
  // One report for each message, although the second was handed to two starts.
  expect(stage.backend.state.reported.openedPushes).toEqual([{ log_id: '1' }, { log_id: '2' }]);
});

test('a message that nobody opened waits for the next start, but never stops the tunnel then', async () => {
  const page = await readyPhone(stage);
  await toggle(page);
  await shows(page, 'Tap to disconnect');
  await background(page);
  // Carries both a command and a screen. At the next start the screen is followed, while the
  // command to disconnect must be ignored.
  await push(page, 'arrive', { message_id: 'old', deep_link: 'zavoruzazu://disconnect', screen: 'Trust' });
  await page.close();
  const restarted = await stage.open();
  await shows(restarted, TRUST);
  expect(await onDevice(restarted, (device) => device.vpn.connectedUri())).toBeTruthy();

  // Who presses the widget wants to see the connection, not an offer that came last week.
  await background(restarted);
  await push(restarted, 'arrive', { message_id: 'offer', screen: 'Trust' });
  await restarted.close();
  const byWidget = await stage.open({ link: 'zavoruzazu://widget-connect' });
  // The widget's start must drop the stored offer instead of keeping it for later. The pause below
  // gives a wrongly opened screen time to appear.
  await until(async () => {
    const { plain } = await onDevice(byWidget, (device) => device.stored());
    return !plain['@corvath:pending_push_payload'];
  });
  await byWidget.waitForTimeout(500);
  await shows(byWidget, 'Tap to disconnect');
  expect(await byWidget.getByText(TRUST).count()).toBe(0);
});

test('preferences: a switch is one request, and one that fails goes back and says so', async () => {
  const page = await readyPhone(stage);
  await openTab(page, 'More');
  await page.getByText('Notification settings').click();
  await shows(page, 'From 22:00 — 09:00 optional notifications arrive in the morning');
  const { requests, control } = stage.backend.state;
  const patches = () =>
    requests.filter(({ method, path }) => method === 'PATCH' && /notification/.test(path));

  // The delay leaves a moment in which the switch shows the new value before the refusal arrives.
  // The fault is used up by one request, so the next attempt succeeds with nothing cleared.
  control.faults.push({
    path: '/user/notification-preferences/',
    method: 'PATCH',
    status: 503,
    delayMs: 300,
  });
  await page.getByRole('switch', { name: 'Offers and news' }).click();
  await shows(page, /^Could not save your settings/);
  await page.getByRole('switch', { name: 'Offers and news', checked: true }).waitFor();
  // The client must not repeat the refused request by itself.
  expect(patches()).toHaveLength(1);

  await page.getByRole('switch', { name: 'Offers and news' }).click();
  await shows(page, 'Notification settings saved.');
  await page.getByRole('switch', { name: 'Quiet hours' }).click();
  // The refused one, its successful repetition and the one for quiet hours make three.
  await until(() => patches().length === 3);
  // Just the two changed values have reached the account, since a request carries the switch that
  // was moved and not the whole page.
  expect(account().messaging.preferences).toEqual({
    push: { marketing: false },
    quiet_hours: { enabled: true },
  });
});

test('a sign-out takes the waiting message along, and gives the token up even while the service is silent', async () => {
  const page = await readyPhone(stage);
  // The sign-out can give up a token only if it has been registered, so this has to come first.
  await until(() => account().messaging.pushTokens.length === 1);
  const { token } = account().messaging.pushTokens[0]!;
  await background(page);
  await push(page, 'arrive', { message_id: 'gift', screen: 'Gift', token: 'FOR-ANN' });
  await onDevice(page, (device) => device.foreground());
  // Neither origin answers any more, so a sign-out that waited for the service would not get to
  // the welcome screen.
  stage.backend.state.control.origins = { primary: 'silent', fallback: 'silent' };
  await openTab(page, 'More');
  await press(page, 'Log out');
  await press(page, 'Log out');
  await shows(page, 'Sign in to Corvath');
  expect(JSON.stringify(await onDevice(page, (device) => device.stored()))).not.toContain('FOR-ANN');
  stage.backend.state.control.origins = { primary: 'ok', fallback: 'ok' };

  // Messages for whoever was here before go to the old token, which reaches nobody.
  await press(page, /^Free/);
  await shows(page, 'Ready to connect');
  // Reads the latest account anew at each attempt, as the new guest and its token appear a little
  // later.
  await until(() => account().messaging.pushTokens.some((one) => one.token !== token));
});
