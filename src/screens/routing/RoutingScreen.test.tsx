/*
 * Drives the routing screen as a user would, by pressing buttons and typing, and checks where the
 * user ends up, what was stored and which questions were asked. The first tests render the screen
 * alone; those under "below another screen" start the whole application and send links to it while
 * the rules are changed but not applied. Alerts are never shown: a spy records their titles and
 * buttons, and the tests answer by calling a button's handler.
 */
import { act, fireEvent, screen, userEvent } from '@testing-library/react-native';
import { Alert, type AlertButton } from 'react-native';
import { storage } from '@/core/storage';
import { handlePushDeepLink } from '@/navigation/deepLinks';
import { simulated } from '@/platform/testing';
import { rootNavigationRef } from '@/navigation/navigate';
import { openApplication } from '@/screens/signIn/testNavigator';
import { account, renderScreen } from '../testScreen';
import { RoutingScreen } from './RoutingScreen';

// Jest lifts this call above the imports, so the factory has to require its helper itself and can
// not use an imported one.
jest.mock('@/screens/home/HomeScreen', () => require('../testStandIn').standIn('HomeScreen'));

const user = userEvent.setup();
const open = () => renderScreen('Routing', RoutingScreen, account());
/**
 * Takes the last match, since a name can occur more than once: addRule presses Add to open the
 * sheet and Add again inside it.
 */
const press = async (name: string) => user.press(screen.getAllByRole('button', { name }).at(-1)!);
const entry = () => screen.getByPlaceholderText(/^example.com/);

let alerts: string[] = [];
/**
 * Holds the buttons of the latest alert only, while alerts collects the titles of them all.
 */
let buttons: AlertButton[] = [];
/**
 * The asynchronous act lets the work started by the handler move on before the test does. A text
 * that no button has makes the test throw.
 */
const answer = (text: string) => act(async () => buttons.find((button) => button.text === text)!.onPress?.());

beforeEach(() => {
  alerts = [];
  jest.spyOn(Alert, 'alert').mockImplementation((title, _message, given) => {
    alerts.push(title);
    buttons = given ?? [];
  });
});
afterEach(() => jest.restoreAllMocks());

async function addRule(text: string) {
  await press('Add');
  fireEvent.changeText(entry(), text);
  await press('Add');
}

test('whoever leaves before the rules are applied is asked, and a failure keeps them on the screen', async () => {
  const { route, goBack } = await open();
  await addRule('example.com');
  await goBack();
  await answer('Cancel');
  expect(route()?.name).toBe('Routing');

  // Armed right before the second try to leave, so that it is the write made by Apply that fails.
  // It covers one call, and the third try goes through.
  simulated.keyValue.controls.failNext('setItem');
  await goBack();
  await answer('Apply');
  expect(route()?.name).toBe('Routing');
  screen.getByText('example.com · via VPN');
  screen.getByText("Couldn't save the rules. Try again.");

  await goBack();
  await answer('Apply');
  expect(route()?.name).toBe('About');
  expect(await storage.getRoutingPrefs()).toContain('example.com');
  // One question for each try to leave: cancelled, failed, applied.
  expect(alerts).toEqual(['Apply rules', 'Apply rules', 'Apply rules']);
});

test('whoever does not want the changes leaves without them, and without changes nobody is asked', async () => {
  const first = await open();
  await addRule('example.com');
  await first.goBack();
  await answer('No');
  expect(first.route()?.name).toBe('About');
  // The first screen is taken down before the second opens, so that the queries below can not find
  // its rules.
  first.unmount();

  const second = await open();
  screen.getByText('No rules yet');
  await second.goBack();
  expect(second.route()?.name).toBe('About');
  // The one alert comes from the first visit; leaving the second, unchanged, added none.
  expect(alerts).toHaveLength(1);
});

test('a half-typed rule is there when the user comes back, unless another one signed in', async () => {
  // Opens the screen and the sheet anew and returns what the field holds before anything is typed.
  const typed = async () => {
    await open();
    await press('Add');
    return entry().props.value;
  };
  const first = await open();
  await press('Add');
  fireEvent.changeText(entry(), 'exam');
  await press('Cancel');
  await first.goBack();
  first.unmount();
  expect(await typed()).toBe('exam');
  screen.unmount();
  // Ending the session drops the kept text, so the next field starts empty instead of with "exam".
  await storage.invalidateSession();
  expect(await typed()).toBe('');
});

describe('below another screen', () => {
  const SIGNED_IN = { isAuthenticated: true, user: { id: 1 }, userRole: 'owner' } as const;
  // The promise of the link is not awaited, so follow returns even when the link is still waiting
  // for an answer.
  const follow = (link: string) => act(async () => void handlePushDeepLink(`zavoruzazu://${link}`));

  test('a link brings the open rules back, with what was changed', async () => {
    const { open: openRoute, routes } = await openApplication(SIGNED_IN);
    await openRoute('Routing');
    await addRule('example.com');
    await openRoute('Help');
    await follow('routing');
    // Routing was between Main and Help and is now on top, once: the open screen was moved, which
    // is why its unsaved rule is still there.
    expect(routes()).toEqual(['Main', 'Help', 'Routing']);
    screen.getByText('example.com · via VPN');
    expect(alerts).toEqual([]);
  });

  // The flag says whether the user opens About while the rules are being saved. Without that the
  // link is followed and the stack shrinks to Main; with it the stack stays as the user made it.
  // The rules are stored in both cases.
  test.each([
    ['leads on once the rules are applied', false, ['Main']],
    ['is forgotten by who has gone elsewhere meanwhile', true, ['Main', 'Routing', 'Help', 'About']],
  ])('a link that asks about them %s', async (_what, goesOn, expected) => {
    const { open: openRoute, routes } = await openApplication(SIGNED_IN);
    await openRoute('Routing');
    await addRule('example.com');
    await openRoute('Help');
    await follow('profile');
    expect(routes()).toEqual(['Main', 'Routing', 'Help']);
    // The write takes 20 ms, which leaves time to open About before it ends; the wait of 40 ms
    // below outlasts it.
    simulated.keyValue.controls.delayNext('setItem', 20);
    act(() => buttons.at(-1)!.onPress?.());
    if (goesOn) await openRoute('About');
    await act(async () => new Promise((resolve) => setTimeout(resolve, 40)));
    expect(routes()).toEqual(expected);
    expect(await storage.getRoutingPrefs()).toContain('example.com');
  });

  test('a second link before the answer asks nothing more, and is the one that is followed', async () => {
    const { open: openRoute, routes } = await openApplication(SIGNED_IN);
    await openRoute('Routing');
    await addRule('example.com');
    await follow('home');
    await follow('settings');
    expect(alerts).toHaveLength(1);
    // The routes are checked straight after a synchronous act, so this answer has to lead on
    // without waiting for a write.
    act(() => buttons[1]!.onPress!());
    expect(routes()).toEqual(['Main']);
    expect(rootNavigationRef.getCurrentRoute()?.name).toBe('Settings');
  });
});
