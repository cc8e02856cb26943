/*
 * Checks when surveys and in-app messages may appear: after the tunnel is up, one window at a
 * time, once each, and only for the account they were meant for. Tests put messages into the
 * backend's control state, and the application fetches them by itself or is led to them by a push.
 * What it reports back gathers in `reported.engagement`, which gives the order of events. Many
 * checks are about something not showing, so they first wait until it would have had the time to.
 */
import type { Page } from 'playwright-core';
import { latestAccount, turnSwitch } from '../backend/switches';
import { until } from '../src/tools/testUntil';
import { onDevice, setStage } from './device';
import { comeBack, openLink, openTab, press, readyPhone, shows, toggle } from './home';
import { confirmEmail } from './joining';

const stage = setStage();
// The backend outlives each test, so messages and reports of the previous one are dropped here.
beforeEach(() => {
  turnSwitch(stage.backend.state, 'messages-clear');
  stage.backend.state.reported.engagement = [];
});

/** How long after a sign-in the application first asks for surveys and messages. */
const FIRST_CHECK_MS = 4000;
const isGone = (page: Page, text: string) => page.getByText(text).waitFor({ state: 'detached' });
/**
 * The title doubles as the key, so a push can name a message by its title and a test can search
 * the page for its key.
 */
const offer = (surface: string, title: string, content: object = {}) =>
  stage.backend.state.control.messages.push({ key: title, surface, content: { title, ...content } });
/**
 * A function, because the hook above puts a new array in place; a kept reference would go on
 * showing the old one.
 */
const reported = () => stage.backend.state.reported.engagement;

test('a survey waits for the tunnel and follows the answers; a happy one leads to the store', async () => {
  const page = await readyPhone(stage);
  turnSwitch(stage.backend.state, 'survey-branching');
  // The connect takes 6000 ms and the look below comes after 4500, so the first check falls due
  // while the tunnel is still starting.
  await onDevice(page, ({ vpn }) => vpn.configure({ latencyMs: 6000 }));
  await toggle(page);
  await page.waitForTimeout(FIRST_CHECK_MS + 500);
  await shows(page, 'Connecting…');
  expect(await page.getByText('Question 1 of 6').count()).toBe(0);
  await shows(page, 'Tap to disconnect');
  await shows(page, 'Question 1 of 6');

  await page.getByRole('radio', { name: 'No', exact: true }).click();
  await press(page, 'Next');
  await shows(page, 'What is in the way?');
  // The second survey is in place before the first is closed, so it is there to follow it.
  turnSwitch(stage.backend.state, 'survey-on');
  await press(page, 'Close');

  await shows(page, 'Rate the application');
  await page.getByRole('radio', { name: '5' }).click();
  await press(page, 'Next');
  await page.getByRole('textbox').fill('A dark icon');
  await press(page, 'Submit response');
  await isGone(page, 'What is missing?');
  await press(page, 'Rate');
  // Reports arrive some time after the press. Nine is 3 for the dismissed survey (shown, answered,
  // dismissed), 4 for the finished one with its two answers, and 2 for the store prompt.
  await until(() => reported().length === 9);
  expect(reported().map(({ event, answer, review }) => event ?? answer ?? review)).toEqual([
    'shown',
    { value: 'no' },
    'dismissed',
    'shown',
    { value: 5 },
    { value: 'A dark icon' },
    'completed',
    'shown',
    'rated',
  ]);
});

test('a message stands on each surface, one window at a time, and is over once it was answered', async () => {
  offer('inline_banner', 'Works tonight');
  offer('home_card', 'New servers', {
    dismissible: false,
    primary: { label: 'Read', deep_link: 'zavoruzazu://help' },
  });
  offer('toast', 'Three days in a row', { primary: { label: 'More', target: 'About' } });
  offer('bottom_sheet', 'A month for a friend', { secondary: { label: 'Later' } });
  offer('fullscreen', 'New terms', { dismissible: false, primary: { label: 'Understood' } });
  const page = await readyPhone(stage);
  await shows(page, 'A month for a friend');
  expect(await page.getByText('New terms').count()).toBe(0);
  await press(page, 'Later');
  await shows(page, 'New terms');
  // This window can't be dismissed: had the back button closed it, the next press would find
  // nothing.
  await onDevice(page, (device) => device.back());
  await press(page, 'Understood');
  await press(page, 'Three days in a row');
  await shows(page, 'Version 1.2.10');
  await press(page, 'Back');
  await press(page, 'Close');
  await isGone(page, 'Works tonight');
  await press(page, 'Read');
  await shows(page, 'Help');

  await page.reload();
  await shows(page, 'Ready to connect');
  // The first check comes about four seconds in; looking earlier would miss a message that
  // returns.
  await page.waitForTimeout(FIRST_CHECK_MS + 1000);
  for (const { key } of stage.backend.state.control.messages) {
    expect(await page.getByText(String(key)).count()).toBe(0);
  }
  // One for each of the five offers, so the reload added none.
  expect(reported().filter(({ event }) => event === 'shown')).toHaveLength(5);
});

test('an opened push shows what it names in a window, wherever the user is; a survey waits for its turn', async () => {
  const page = await readyPhone(stage);
  // Lets the first check pass before there is anything to find, so that it is the push that brings
  // the message.
  await page.waitForTimeout(FIRST_CHECK_MS + 500);
  offer('inline_banner', 'Works tonight');
  await openLink(page, 'zavoruzazu://help');
  await onDevice(page, ({ push }) => push.tap({ message_id: 'm1', in_app_key: 'Works tonight' }));
  await page.getByRole('dialog', { name: 'Works tonight' }).waitFor();
  turnSwitch(stage.backend.state, 'survey-on');
  await onDevice(page, ({ push }) => push.tap({ message_id: 'm2', survey_id: 'first_week' }));
  // The survey's push came while the window was open; half a second gives it the chance to show
  // too early.
  await page.waitForTimeout(500);
  expect(await page.getByText('Rate the application').count()).toBe(0);
  // Beside the window.
  await page.mouse.click(195, 20);
  await shows(page, 'Rate the application');
});

test('who signs in meanwhile sees nothing that was meant for the account before', async () => {
  const { state } = stage.backend;
  const page = await readyPhone(stage);
  offer('home_card', 'For the guest');
  // A new message waits until the user comes back: nothing moves on a page that is looked at.
  await until(async () => {
    await comeBack(page);
    return page.getByText('For the guest').isVisible();
  });
  // The promise's executor runs at once and replaces this empty function, so `release` is the real
  // one from the next line on.
  let release = () => {};
  const answerAfter = new Promise<void>((resolve) => (release = resolve));
  turnSwitch(state, 'survey-on');
  state.control.faults.push({ path: '/surveys/active/', answerAfter });
  await toggle(page);
  await shows(page, 'Tap to disconnect');
  // The fault is gone once a request has taken it, so the survey's answer is now on its way and
  // held back.
  await until(() => state.control.faults.length === 0);
  turnSwitch(state, 'messages-clear');

  await openTab(page, 'Account');
  await press(page, 'Sign in');
  await confirmEmail(stage, page, 'next@example.org');
  await shows(page, 'Hi, next');
  // Let go only after the new account is in, so that the old account's answer arrives late.
  release();
  await page.waitForTimeout(500);
  expect(latestAccount(state)!.email).toBe('next@example.org');
  expect(await page.getByText('For the guest').count()).toBe(0);
  expect(await page.getByText('Rate the application').count()).toBe(0);
});
