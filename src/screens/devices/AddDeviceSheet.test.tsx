/*
 * Runs the add-device sheet against a simulated backend and checks it through what is on the
 * screen, what the account holds and which callbacks were called. A helper plays the parent: it
 * renders the sheet, hides it when asked to close, and lets a test change props later. Before each
 * test the account is signed in anew, put on a paid plan and emptied of devices. The last two
 * tests call the plain functions for QR drawings, pending links and client order directly.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react-native';
import { latestAccount } from '../../../backend/switches';
import type { SubscriptionDeviceConnect } from '@/api/endpoints/devices';
import { backendForTests, signInAsOwner } from '@/api/testBackend';
import type { Device } from '@/core/records';
import { simulated } from '@/platform/testing';
import { press, typeInto } from '@/screens/signIn/testNavigator';
import { ThemeProvider } from '@/ui/theme';
import { AddDeviceSheet } from './AddDeviceSheet';
import { isLinkPending, sortClients } from './deviceAddition';
import type { ExtraDevicePurchaseState } from './extraDevice/useExtraDevicePurchase';
import { prepareQrSvg } from './qrSvg';

const backend = backendForTests();
const onChangePlan = jest.fn();
const onDeviceCreated = jest.fn();
/**
 * Reads the account on every call, so an assertion sees the devices as they are at that moment.
 */
const devices = () => latestAccount(backend.state)!.devices;

beforeEach(async () => {
  jest.clearAllMocks();
  await signInAsOwner('adding@corvath.example');
  backend.turn('plan-paid');
  // Cutting the length to zero empties the backend's own array in place; assigning a new one to a
  // local name wouldn't reach the account.
  devices().length = 0;
});

type Host = Partial<Parameters<typeof AddDeviceSheet>[0]>;

/**
 * Returns a function that redraws the sheet with changed props. Changes don't add up: each call
 * starts from the defaults and the host props, so `show({ devices })` after `show({ visible: false
 * })` makes the sheet visible again.
 */
async function openSheet(host: Host = {}) {
  const sheet = (changes: Host) => (
    <AddDeviceSheet
      visible
      onClose={close}
      devices={[]}
      limitReached={false}
      maxDevices={5}
      hasAccess
      isOnline
      onChangePlan={onChangePlan}
      onDeviceCreated={onDeviceCreated}
      extraDevice={{ buying: false, canBuy: false } as ExtraDevicePurchaseState}
      {...host}
      {...changes}
    />
  );
  const view = render(sheet({}), { wrapper: ThemeProvider });
  const show = (changes: Host) => act(async () => view.rerender(sheet(changes)));
  // A function declaration is hoisted, which lets the element above refer to it before this line.
  // It stands in for the parent, which answers onClose by passing `visible: false`.
  function close() {
    view.rerender(sheet({ visible: false }));
  }
  await show({});
  return show;
}

/**
 * Starts from the first step with its two options, so a test that has gone further must press Back
 * first.
 */
async function fillLinkForm() {
  await press('Happ / INCY');
  await act(async () => fireEvent.press(screen.getByRole('radio', { name: 'Android TV' })));
  // 49 letters and an emoji of two UTF-16 units make 51 units. A later test finds just the 49
  // letters in the field, so the emoji is dropped whole and not cut in half.
  await typeInto('Name — optional', `${'x'.repeat(49)}📺`);
  await press('Create link');
}

test('an answer that comes after the sheet was closed stays out of the next opening', async () => {
  const show = await openSheet();
  // Holds back the answer to the first request; calling the returned function lets it through,
  // here after a second opening already has its own code.
  const answer = backend.holdNextAnswer({ path: '/device-invites/' });
  await press('Corvath app');
  screen.getByText('Generating code…');
  await show({ visible: false });
  await show({ visible: true });
  // The first opening's request still runs, and doesn't keep this one from asking.
  await press('Corvath app');
  await screen.findByText(/^\d{6}$/);
  await press('Back');
  // The late answer reaches the addition of the first opening, so the second one has to stay on
  // its list of options.
  await act(async () => answer());
  screen.getByText('Which app will it connect with?');
  await press('Corvath app');
  await press('Copy');
  await screen.findByText('Copied');
  expect(simulated.world.copied).toMatch(/^\d{6}$/);
});

test('a code that ran out while the phone lay aside is replaced', async () => {
  await openSheet();
  await press('Corvath app');
  const first = (await screen.findByText(/^\d{6}$/)).props.children;
  // Going to the background and back again is what makes the sheet look at the age of its code.
  const comeBack = () =>
    act(async () => {
      simulated.world.appState.set('background');
      simulated.world.appState.set('active');
    });
  await comeBack();
  // Coming back at once keeps the code; only an old one is replaced.
  screen.getByText(first);
  // Sixteen minutes on, in milliseconds. Just `Date.now` is moved, so no timer fires and the
  // return to the foreground has to notice the expiry.
  const later = Date.now() + 16 * 60_000;
  const clock = jest.spyOn(Date, 'now').mockImplementation(() => later);
  await comeBack();
  expect((await screen.findByText(/^\d{6}$/)).props.children).not.toBe(first);
  clock.mockRestore();
});

test('the sheet closes once its code has been used, but keeps a new link in sight', async () => {
  const show = await openSheet();
  const [first, second] = [{ id: '1' }, { id: '2' }] as Device[];
  await show({ devices: [first!] });
  await press('Corvath app');
  await screen.findByText(/^\d{6}$/);
  // A copy with the same id is a refreshed record, not a new device, so the code must stay.
  await show({ devices: [{ ...first! }] });
  screen.getByText(/^\d{6}$/);
  // Id 2 wasn't in the list before, which counts as a phone that has joined by the code.
  await show({ devices: [first!, second!] });
  await waitFor(() => expect(screen.queryByText(/^\d{6}$/)).not.toBeOnTheScreen());

  await show({ visible: true });
  await fillLinkForm();
  await screen.findByText('Link is ready');
  // A third device appears here as well, but the step is no longer the invite, so the sheet must
  // not close over a link that hasn't been copied.
  await show({ devices: [first!, second!, { id: '3' } as Device] });
  screen.getByText('Link is ready');
});

test('a name that was typed is there again after the sheet was closed, until the device is made', async () => {
  const show = await openSheet();
  // Closes and opens the sheet, goes to the form and returns the text in the name field.
  const reopen = async () => {
    await show({ visible: false });
    await show({ visible: true });
    await press('Happ / INCY');
    return screen.getByLabelText('Name — optional').props.value;
  };
  await press('Happ / INCY');
  await typeInto('Name — optional', 'Kitchen');
  expect(await reopen()).toBe('Kitchen');
  await act(async () => fireEvent.press(screen.getByRole('radio', { name: 'Android TV' })));
  await press('Create link');
  await screen.findByRole('button', { name: 'Done' });
  // Making the device clears the kept name, so the next one starts with an empty field.
  expect(await reopen()).toBe('');
});

test('what was made without an answer is found by the second press, and takes one slot', async () => {
  await openSheet();
  await press('Happ / INCY');
  // No device type is chosen yet, so the press brings up the request to choose one.
  await press('Create link');
  screen.getByText('Choose a device');
  await press('Back');
  // The backend makes the device but its answer is lost, so the sheet shows a connection error
  // while the account already has one device.
  backend.failNext({ path: '/web/devices/', loseAnswer: true });
  await fillLinkForm();
  await screen.findByText('Check your connection and try again.');
  expect(devices()).toHaveLength(1);
  expect(onDeviceCreated).toHaveBeenCalledTimes(1);
  screen.getByDisplayValue('x'.repeat(49));
  await press('Create link');
  await screen.findByText('Link is ready');
  // Still one device: the repeated press found the one already made and didn't take a second slot.
  expect(devices()).toHaveLength(1);
});

test('a link that is still being prepared is asked for again, then opened in a client', async () => {
  await openSheet();
  backend.turn('links-pending');
  await fillLinkForm();
  await screen.findByText('Access is still being prepared');
  backend.turn('links-ready');
  await press('Check again');
  await screen.findByText('Open in Happ');
  // With no foreign apps the attempt to open the client fails, which brings up the message; the
  // next successful opening must clear it.
  simulated.world.foreignApps = false;
  await press('Open in Happ');
  screen.getByText("Couldn't open Happ. Install the app and tap again.");
  simulated.world.foreignApps = true;
  await press('Open in INCY');
  expect(screen.queryByText(/^Couldn't open/)).toBeNull();
  await press('Copy link');
  // The client's link is its import prefix followed by the very address that Copy link put on the
  // clipboard.
  expect(simulated.world.openedLinks.at(-1)).toBe(`incy://import/${simulated.world.copied}`);
});

test('a full account names its limit; the plans open once the sheet has gone', async () => {
  backend.turn('slots-full');
  // `limitReached` stays false here, so the form opens and the block comes from the backend's
  // refusal. With `maxDevices` null the props give no number either.
  await openSheet({ maxDevices: null });
  await fillLinkForm();
  await screen.findByText('Buy another slot or remove a device you no longer use.');
  await press('Change plan');
  // Right after the press the sheet is still closing; the plans may open only when it has gone.
  expect(onChangePlan).not.toHaveBeenCalled();
  await waitFor(() => expect(onChangePlan).toHaveBeenCalledTimes(1));
});

// The first row sets both conditions and shows that missing access is told before taken slots.
test.each<[Host, string]>([
  [{ hasAccess: false, limitReached: true }, "Subscription isn't active"],
  [{ limitReached: true }, 'All slots are taken'],
  [{ isOnline: false }, 'Unavailable without internet'],
])('with %j it opens with "%s"', async (host, text) => {
  await openSheet(host);
  screen.getByText(text);
});

// Text that isn't an SVG, an event handler, an embedded image and a drawing without a usable size
// give null. Outer spaces are trimmed. Where viewBox is missing, width 12.5px and height 10 become
// `0 0 12.5 10`.
test.each([
  ['', null],
  ['<p>no</p>', null],
  ['<svg viewBox="0 0 1 1" onload = "x()"/>', null],
  ['<svg viewBox="0 0 1 1"><image href="x"/></svg>', null],
  ['<svg height="10"/>', null],
  [' <svg viewBox = "0 0 1 1"/> ', '<svg viewBox = "0 0 1 1"/>'],
  ['<svg width="12.5px" height="10"/>', '<svg viewBox="0 0 12.5 10" width="12.5px" height="10"/>'],
])('the drawing %j is shown as %j', (svg, shown) => expect(prepareQrSvg(svg)).toBe(shown));

test('links and clients are read as the service means them', () => {
  const isPending = (subscriptionUrl: string) =>
    isLinkPending({ subscriptionUrl } as SubscriptionDeviceConnect);
  // An address that ends in the number, with or without a slash, is still pending; a further
  // segment after it makes it a finished link.
  expect(['/api/subscription/12', '/api/subscription/12/', '/api/subscription/12/a'].map(isPending)).toEqual([
    true,
    true,
    false,
  ]);
  const clients = [{ id: 'a' }, { id: 'b' }, { id: 'c', recommended: true }];
  const connect = { clients, recommendedClientId: 'b' } as SubscriptionDeviceConnect;
  // The client named by `recommendedClientId` comes first, then the one flagged as recommended,
  // then the rest: b, c, a.
  expect(sortClients(connect).map(({ id }) => id)).toEqual(['b', 'c', 'a']);
});
