/*
 * Plays a TV that is worked by arrow keys, Enter and Escape alone, next to the phone of the owner
 * who lets it in. Both are pages of one stage and meet in its backend, through a scanned challenge
 * or a typed code. The helpers walk the focus from control to control and check it on the way, so
 * a wrong neighbour in the layout fails by name. The tests then follow the TV through joining,
 * connecting, signing out and being removed.
 */
import type { Page } from 'playwright-core';
import { latestAccount, turnSwitch } from '../backend/switches';
import { until } from '../src/tools/testUntil';
import { onDevice, setStage } from './device';
import { connectedServer, openLink, readyPhone, shows } from './home';
import { inviteFrom, linkByEmail } from './joining';

const stage = setStage();

/** A TV whose user has read the first notice. Nobody ever touches it: there are only the keys. */
async function openTv(): Promise<Page> {
  const tv = await stage.open({ device: 'tv', query: { tv: '1' } });
  await tv.setViewportSize({ width: 1280, height: 720 });
  // Granted for the common case; the first test takes the consent back to see the question for it.
  await onDevice(tv, (device) => device.vpn.grant({ permission: true, dataConsent: true }));
  await press(tv, 'Continue without analytics');
  await shows(tv, 'Waiting for approval on your phone');
  return tv;
}

/**
 * Pairs of an arrow key without its prefix and the label that must have the focus afterwards:
 * ['Right', 'Account'] presses ArrowRight and expects 'Account'.
 */
type Way = [key: string, control: string][];

/** Presses the arrow keys, each of which leads to the next control named, and then the last of these. */
async function press(tv: Page, first: string, ...way: Way): Promise<void> {
  // The starting point is checked too, so that Enter can't land on a control other than the one
  // meant.
  await hasFocus(tv, first);
  for (const [key, control] of way) {
    await tv.keyboard.press(`Arrow${key}`);
    await hasFocus(tv, control);
  }
  await tv.keyboard.press('Enter');
}

/**
 * Asks repeatedly, as the focus may follow a key with a delay. When the time is up, it reads the
 * label once more to say where the focus really is. Controls are known by their aria-label, so one
 * without it can't be found here.
 */
const hasFocus = (tv: Page, control: string) =>
  until(
    async () => (await tv.evaluate("document.activeElement.getAttribute('aria-label')")) === control,
  ).catch(async () => {
    const actual = await tv.evaluate("document.activeElement.getAttribute('aria-label')");
    throw new Error(`The focus is on "${actual}", not on "${control}"`);
  });

/** The phone of an owner, signed in by the link in the e-mail. */
async function ownersPhone(email: string, plan = 'plan-paid'): Promise<Page> {
  const phone = await readyPhone(stage);
  await openLink(phone, await linkByEmail(stage, email));
  // The link alone doesn't sign in; the alert has to be confirmed. The plan is switched after the
  // greeting, when the sign-in is through.
  await phone.getByRole('alertdialog').getByRole('button', { name: 'Sign in' }).click();
  await shows(phone, new RegExp(email.split('@')[0]!, 'i')); // the greeting
  turnSwitch(stage.backend.state, plan);
  return phone;
}

/** Goes from digit to digit, and on to the button below them. */
async function typeCode(tv: Page, code: string): Promise<void> {
  // The rows of the keypad as they lie on the screen. The x only fills the first column, which
  // puts 0 at row 3, column 1.
  const keys = ['123', '456', '789', 'x0'];
  let [row, column] = [0, 0];
  await hasFocus(tv, '1');
  for (const digit of code) {
    // From 1 to 8 the row goes from 0 to 2 with two presses down, then the column from 0 to 1 with
    // one to the right. The position is kept between digits, and a character that isn't a digit
    // has no row to go to.
    const to = keys.findIndex((line) => line.includes(digit));
    for (; row !== to; row += Math.sign(to - row))
      await tv.keyboard.press(to > row ? 'ArrowDown' : 'ArrowUp');
    const place = keys[row]!.indexOf(digit);
    for (; column !== place; column += Math.sign(place - column)) {
      await tv.keyboard.press(place > column ? 'ArrowRight' : 'ArrowLeft');
    }
    await press(tv, digit);
  }
  // The button counts as one more row: from row 2 it takes two presses, one to the last row of
  // digits and one beyond it.
  for (; row < keys.length; row += 1) await tv.keyboard.press('ArrowDown');
  await press(tv, 'Link device');
}

/** What the phone's camera reads on the TV. */
const scan = (phone: Page) =>
  openLink(phone, `zavoruzazu://tv-pair?challenge=${[...stage.backend.state.pairings.keys()].at(-1)}`);

/**
 * The way begins at 'Back' in the account panel.
 */
const TO_LOGOUT: Way = [
  ['Down', 'Refresh subscription'],
  ['Down', 'Send logs to developers'],
  ['Down', 'Log out'],
];

test('the owner lets a TV in; it connects, moves to another location and signs out, all by its remote control', async () => {
  const phone = await ownersPhone('living-room@example.org');
  const tv = await openTv();
  // The last four characters on the TV have to come up again in the question on the phone.
  const letters = (await tv.getByText(/^Matching code/).textContent())!.slice(-4);
  await scan(phone);
  await shows(phone, new RegExp(`\\(Android TV\\)” will use one slot.* ${letters} matches`));
  await phone.getByRole('button', { name: 'Link TV' }).click();
  await shows(phone, 'Approved. Your TV will be linked to your subscription.');

  await onDevice(tv, (device) => device.vpn.grant({ dataConsent: false }));
  await press(tv, 'Connect VPN');
  await press(tv, 'Agree and connect');
  await shows(tv, 'Protected');
  expect(await connectedServer(tv)).toContain('Германия');

  await press(tv, 'Disconnect VPN', ['Right', 'Account'], ['Up', 'Choose server']);
  await shows(tv, 'Finland');
  await press(tv, 'Back', ['Down', 'Automatic'], ['Right', 'Finland']);
  await hasFocus(tv, 'Disconnect VPN');
  await until(async () => (await connectedServer(tv)).includes('Финляндия'));
  await shows(tv, 'Protected');

  await press(tv, 'Disconnect VPN', ['Right', 'Account']);
  await press(tv, 'Back', ...TO_LOGOUT);
  // The question opens on 'Cancel'. Escape then goes back one level at a time: to the account
  // panel, and from there to the first panel.
  await hasFocus(tv, 'Cancel');
  await tv.keyboard.press('Escape');
  await hasFocus(tv, 'Back');
  await tv.keyboard.press('Escape');
  await hasFocus(tv, 'Disconnect VPN');
  // From the first panel the key leaves the application.
  expect(await onDevice(tv, (device) => device.back())).toBe(false);

  await press(tv, 'Disconnect VPN', ['Right', 'Account']);
  await press(tv, 'Back', ...TO_LOGOUT);
  await press(tv, 'Cancel', ['Right', 'Log out']);
  await hasFocus(tv, 'Enter a code with the remote');
  // Signing out has to end the tunnel as well, so no server is left.
  expect(await connectedServer(tv)).toBe('');
});

test('an expired code says so and is renewed by one press; a phone without a plan is told why it cannot help', async () => {
  const phone = await ownersPhone('free@example.org', 'plan-free');
  const tv = await openTv();
  await scan(phone);
  await shows(phone, 'An active paid subscription is required to add a TV.');

  turnSwitch(stage.backend.state, 'pairings-run-out');
  await shows(tv, 'This QR code expired. Show a new code on the TV.');
  await press(tv, 'Enter a code with the remote', ['Right', 'Show a new QR code']);
  await shows(tv, 'Waiting for approval on your phone');
  await hasFocus(tv, 'Enter a code with the remote');
});

test('a TV joins by a code typed with the remote control; its owner removes it, and it can stop the tunnel', async () => {
  const code = await inviteFrom(stage, await ownersPhone('bedroom@example.org'));
  const { state } = stage.backend;
  const owner = latestAccount(state)!;
  const tv = await openTv();
  await press(tv, 'Enter a code with the remote');
  await hasFocus(tv, '1');
  // Leaves the keypad once and enters it again, which must put the focus back on 1, where typeCode
  // begins.
  await tv.keyboard.press('Escape');
  await press(tv, 'Enter a code with the remote');
  await typeCode(tv, code);
  await press(tv, 'Connect VPN');
  await shows(tv, 'Protected');

  owner.devices = owner.devices.filter(({ name }) => !name.includes('TV'));
  // The removal is played in the backend: the TV leaves the owner's list and the child sessions
  // end. The refresh below is where the TV has to notice. A Map allows deleting while it is walked
  // through.
  for (const [id, session] of state.sessions) if (session.role === 'child') state.sessions.delete(id);
  await press(tv, 'Disconnect VPN', ['Right', 'Account']);
  await press(tv, 'Back', ['Down', 'Refresh subscription']);
  await shows(tv, /^This device was signed out by the service/);
  // The tunnel outlives the lost sign-in, so the joining screen has to offer a way to stop it.
  await press(tv, 'Enter a code with the remote', ['Up', 'Disconnect VPN']);
  await until(async () => (await connectedServer(tv)) === '');
});
