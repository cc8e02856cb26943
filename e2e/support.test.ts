/*
 * Journeys through the support chat: tickets, unread answers, attachments, a covered screen and
 * sends that go wrong. The tests act on the page as a user would and compare it with the tickets
 * held in the stage's backend, whose state they also change directly to play the desk or a failing
 * service. The recurring rule is that a text is either in the field or in the chat: a failed send
 * gives it back, a successful one empties the field.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { latestAccount, turnSwitch } from '../backend/switches';
import { until } from '../src/tools/testUntil';
import { onDevice, setStage } from './device';
import { comeBack, openLink, press, readyPhone, shows } from './home';

const stage = setStage();

/**
 * A function, so that a call reads the tickets as they are at that moment. It needs an account, so
 * a phone has to be ready first.
 */
const tickets = () => latestAccount(stage.backend.state)!.messaging.tickets;

test('a question gets its answer; a closed ticket gives way to a new one', async () => {
  const page = await readyPhone(stage);
  await openLink(page, 'zavoruzazu://support');
  await press(page, "VPN won't connect");
  await shows(page, /We have your message/);
  await press(page, 'Ticket actions');
  await press(page, 'Close ticket');
  await shows(page, 'Ticket closed');
  await press(page, 'New ticket');
  await press(page, 'Payment question');
  await page.getByRole('button', { name: 'Ticket actions' }).waitFor();
  // Arrays have to match in length too: exactly two tickets, the closed one first.
  expect(tickets()).toMatchObject([
    { subject: "VPN won't connect", status: 'closed', unreadForUser: 0 },
    { subject: 'Payment question', status: 'open' },
  ]);
});

test('an unread answer shows on the home tab until it was read', async () => {
  const page = await readyPhone(stage);
  turnSwitch(stage.backend.state, 'support-reply');
  await comeBack(page);
  await page.getByText('Support replied').click();
  await shows(page, /Проверили, всё готово/);
  await press(page, 'Back to support');
  // Waits until the hint has left the page; a single count could come before the reading has taken
  // effect.
  await page.getByText('Support replied').waitFor({ state: 'detached' });
});

test('a text that fails is back in the field; a picture goes up, a file over 25 MB does not', async () => {
  const page = await readyPhone(stage);
  await openLink(page, 'zavoruzazu://support');
  const field = page.getByLabel('Message...');
  const send = page.getByRole('button', { name: 'Send', exact: true });
  // The next creation of a ticket is answered with 503, which must bring the text back to the
  // field.
  stage.backend.state.control.faults.push({ path: '/support/tickets/', method: 'POST', status: 503 });
  await field.fill('Nothing opens');
  await send.click();
  await shows(page, 'Could not create ticket');
  expect(await field.inputValue()).toBe('Nothing opens');

  const folder = await mkdtemp(join(tmpdir(), 'corvath-files-'));
  const attach = async (name: string, size: number) => {
    // The wait begins before the presses that open the chooser, as the event could otherwise pass
    // unheard. It is awaited once the file exists.
    const chooser = page.waitForEvent('filechooser');
    await press(page, 'Attach file');
    await press(page, /^Files/);
    // A path: a busy browser takes too long over 25 MB that are handed to it.
    const path = join(folder, name);
    await writeFile(path, Buffer.alloc(size));
    await (await chooser).setFiles(path);
  };
  // The limit is 25 × 1024 × 1024 = 26,214,400 bytes. One byte more is refused, and exactly that
  // size is taken below.
  await attach('film.mp4', 26_214_401);
  await shows(page, 'The file is larger than 25 MB. Choose a smaller file.');
  await attach('screen.png', 26_214_400);
  // The text of the failed send is still in the field, so this press sends it together with the
  // picture, and both are found in one message.
  await send.click();
  await page.getByRole('button', { name: 'screen.png' }).waitFor();
  expect(await field.inputValue()).toBe('');
  // Found by its text, since the desk may have answered meanwhile.
  expect(tickets()[0]!.messages.find(({ text }) => text === 'Nothing opens')).toMatchObject({
    attachments: [{ kind: 'image', size: 26_214_400 }],
  });
  await rm(folder, { recursive: true });
});

test('the keyboard leaves the last message and the field in sight; a picture of the desk opens', async () => {
  // The size is set before the phone is made ready, as the numbers below count on a height of 600.
  await stage.newPhone({ width: 320, height: 600 });
  const page = await readyPhone(stage);
  for (const name of ['support-reply', 'support-note', 'support-picture']) {
    turnSwitch(stage.backend.state, name);
  }
  await onDevice(page, (device) => {
    device.openLink('zavoruzazu://support');
    device.keyboard(260);
  });
  const picture = page.getByRole('button', { name: 'settings.png' });
  await picture.waitFor();
  await shows(page, 'Обращение передано инженеру');
  const field = page.getByLabel('Message...');
  const [above, below] = [await picture.boundingBox(), await field.boundingBox()];
  expect(above!.y).toBeGreaterThan(60);
  expect(above!.y + above!.height).toBeLessThan(below!.y);
  // The keyboard takes 260 of the 600 pixels, so the field has to end at 340 or above.
  expect(below!.y + below!.height).toBeLessThanOrEqual(340);
  await picture.click();
  await page.getByRole('dialog').getByRole('img').first().waitFor();
});

test('a text that found no network waits in the field', async () => {
  const page = await readyPhone(stage);
  await openLink(page, 'zavoruzazu://support');
  const field = page.getByLabel('Message...');
  const send = page.getByRole('button', { name: 'Send', exact: true });
  // This first message creates the ticket, so the later one goes into a chat that already exists.
  await field.fill('Is anybody there?');
  await send.click();
  await shows(page, /We have your message/);

  await onDevice(page, (device) => device.network('none'));
  await field.fill('Without a network');
  await send.click();
  await shows(page, 'Could not send message');
  expect(await field.inputValue()).toBe('Without a network');
  await onDevice(page, (device) => device.network('wifi'));
  // Nothing is typed again: the text that the failed send left in the field is what goes out now.
  await send.click();
  await page.getByText('Without a network').waitFor();
  expect(await field.inputValue()).toBe('');
  // The chat shows a message before the service has it.
  await until(() => tickets()[0]!.messages.some(({ text }) => text === 'Without a network'));
});

test('an application that ends during a send finds the text where it has arrived, not in the field', async () => {
  const page = await readyPhone(stage);
  await openLink(page, 'zavoruzazu://support');
  const field = page.getByLabel('Message...');
  // A promise that never settles. The backend takes the ticket but its answer stays away, so the
  // page is still sending when it is reloaded.
  const answerAfter = new Promise(() => undefined);
  stage.backend.state.control.faults.push({ path: '/support/tickets/', method: 'POST', answerAfter });
  await field.fill('It began at noon');
  await page.getByRole('button', { name: 'Send', exact: true }).click();
  await until(() => tickets().length === 1);
  // The browser stores a moment later that the text has left.
  await page.waitForTimeout(300);
  await page.reload();
  await shows(page, 'Ready to connect');
  await openLink(page, 'zavoruzazu://support');
  await shows(page, 'It began at noon');
  expect(await field.inputValue()).toBe('');
  // A second ticket would mean that the text was sent again after the restart.
  expect(tickets()).toHaveLength(1);
});
