/*
 * Follows a file from the picker through upload to its message, and checks what remains when a
 * step fails or the user leaves. Every test starts in a fresh chat whose calls all succeed; a test
 * then overrides single answers and picks files through choose. Several tests unmount the chat and
 * open it again, since the picked file and its text must outlive the screen.
 */
import { act, screen, userEvent, waitFor } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import type { SupportTicket } from '@/api/endpoints/support';
import { storage } from '@/core/storage';
import * as alerts from '@/platform/alerts';
import { pickers } from '@/platform/pickers';
import type { PickAnswer } from '@/platform/pickers/types';
import { simulated } from '@/platform/testing';
import { account, renderScreen } from '../testScreen';
import { SupportChatScreen } from './SupportChatScreen';

const user = userEvent.setup();
const TICKET: SupportTicket = { id: 42, status: 'open' };
/**
 * 25 × 1,024 × 1,024 bytes, the largest size that is still accepted; the tests use exactly this
 * and one byte more.
 */
const LIMIT = 26_214_400;
/**
 * Without an argument the file has no known size, which must not keep it from being attached.
 */
const file = (fileSize?: number): PickAnswer => ({
  status: 'picked',
  file: { uri: 'file:///log.txt', fileName: 'log.txt', fileSize, type: 'text/plain' },
});

/**
 * Goes the user's way: the button that opens the sheet, then the source whose name matches. The
 * answer has to be queued before the presses, because the second one calls the picker.
 */
async function choose(answer: PickAnswer, source = /^Files/) {
  jest.spyOn(pickers, 'pick').mockResolvedValueOnce(answer);
  // Counted afresh on each call, since a test may choose twice and the spy keeps its earlier
  // calls.
  const before = jest.mocked(pickers.pick).mock.calls.length;
  await user.press(screen.getByRole('button', { name: 'Attach file' }));
  await user.press(screen.getByRole('button', { name: source }));
  await waitFor(() => expect(pickers.pick).toHaveBeenCalledTimes(before + 1));
  // The picker having been called doesn't mean that its answer has been dealt with; this lets that
  // work finish.
  await act(async () => undefined);
}
const openChat = () => renderScreen('SupportChat', SupportChatScreen, account(), { forceNew: true });
const send = () => user.press(screen.getByRole('button', { name: 'Send' }));

// The spies come before openChat because the chat loads at once. Upload and message give ids 7 and
// 42, which the tests look for later.
beforeEach(async () => {
  jest.spyOn(apiService, 'getSupportTickets').mockResolvedValue({ success: true, data: [] });
  jest.spyOn(apiService, 'getSupportMessages').mockResolvedValue({ success: true, data: [] });
  jest.spyOn(apiService, 'markSupportTicketRead').mockResolvedValue();
  jest.spyOn(apiService, 'createSupportTicket').mockResolvedValue({ success: true, data: TICKET });
  jest.spyOn(apiService, 'uploadSupportAttachment').mockResolvedValue({ success: true, data: { id: 7 } });
  jest.spyOn(apiService, 'sendSupportMessage').mockResolvedValue({ success: true, data: TICKET });
  await openChat();
});
// Unmounting isn't enough between tests, as a picked file and its text outlive the screen; so the
// session is ended as well.
afterEach(() => {
  jest.restoreAllMocks();
  storage.invalidateSession();
});

test.each([
  ['failed', 500],
  ['came too soon', 429],
])('a file begins one conversation and goes up once, also when its message %s', async (_, httpStatus) => {
  await choose(file(LIMIT));
  // Only the first message fails. By then the conversation exists and the file is up, so the
  // second try has just the message left to do.
  jest
    .mocked(apiService.sendSupportMessage)
    .mockResolvedValueOnce({ success: false, httpStatus, error: 'Busy' });
  await send();
  await screen.findByText('Could not send message');
  screen.unmount();
  // The file must still be waiting in the newly opened chat, ready to be sent again.
  await openChat();
  await screen.findByText('log.txt');
  await send();
  await waitFor(() => expect(screen.queryByText('log.txt')).not.toBeOnTheScreen());

  // Two tries, but one conversation and one upload: the second try goes on with ticket 42 and file
  // 7.
  expect(apiService.createSupportTicket).toHaveBeenCalledTimes(1);
  expect(apiService.createSupportTicket).toHaveBeenCalledWith('📎 Attached a media file', 'Media file');
  expect(apiService.uploadSupportAttachment).toHaveBeenCalledTimes(1);
  // The text is empty both times because nothing was typed; the file alone makes the message.
  expect(jest.mocked(apiService.sendSupportMessage).mock.calls).toEqual([
    [42, '', [7]],
    [42, '', [7]],
  ]);

  // Another file must go up itself and not reuse the id of the one before.
  await choose(file());
  await send();
  await waitFor(() => expect(apiService.uploadSupportAttachment).toHaveBeenCalledTimes(2));
});

test('who leaves while a file goes up finds it on its way, and with its text again when it failed', async () => {
  let fail = () => {};
  // Holds the upload until fail is called. It then resolves with success false, the way the API
  // reports a failure, and doesn't reject.
  jest
    .mocked(apiService.uploadSupportAttachment)
    .mockReturnValueOnce(new Promise((resolve) => (fail = () => resolve({ success: false }))));
  await choose(file());
  await user.type(screen.getByLabelText('Message...'), 'It looks like this');
  await send();
  screen.unmount();

  await openChat();
  await screen.findByText('Uploading attachment…');
  // The text left together with the file, so the field is empty while both are on their way.
  expect(screen.getByLabelText('Message...')).toHaveDisplayValue('');
  await act(async () => fail());
  await screen.findByText('Could not upload file');
  screen.getByText('log.txt');
  expect(screen.getByLabelText('Message...')).toHaveDisplayValue('It looks like this');
  // Retry has to take file and text together again, and use the conversation that the first try
  // began.
  await user.press(screen.getByRole('button', { name: 'Retry' }));
  await waitFor(() => expect(screen.queryByText('log.txt')).not.toBeOnTheScreen());
  expect(apiService.createSupportTicket).toHaveBeenCalledTimes(1);
  expect(apiService.sendSupportMessage).toHaveBeenCalledWith(42, 'It looks like this', [7]);
});

test.each([
  ['is removed', () => user.press(screen.getByRole('button', { name: 'Remove attachment' }))],
  ['gives way to another', () => choose(file())],
])('the error of a file that could not go up goes when the file %s', async (_, goOn) => {
  jest.mocked(apiService.uploadSupportAttachment).mockResolvedValueOnce({ success: false });
  await choose(file());
  await send();
  await screen.findByText('Could not upload file');
  await goOn();
  // The error spoke of a file that is no longer picked, so it must be gone by now, without any
  // wait.
  expect(screen.queryByText('Could not upload file')).toBeNull();
});

// A null text means that no error is expected: cancelling is the user's choice. The refused camera
// has no isFinal here, so the chat itself shows the message.
test.each<[string, PickAnswer, RegExp, string | null]>([
  ['too large', file(LIMIT + 1), /^Files/, 'The file is larger than 25 MB. Choose a smaller file.'],
  ['refused', { status: 'failed', code: 'permission', message: '' }, /^Camera/, 'Camera access required'],
  ['broken', { status: 'failed', code: 'no_file', message: '' }, /^Gallery/, 'Could not attach file'],
  ['cancelled', { status: 'cancelled' }, /^Gallery/, null],
])('a pick that is %s attaches nothing', async (_, answer, source, text) => {
  await choose(answer, source);
  expect(screen.queryByText('log.txt')).toBeNull();
  if (text) screen.getByText(text);
  else expect(screen.queryByText('Could not attach file')).toBeNull();
});

test('a photo that outlived the application waits in the chat of the account that took it', async () => {
  const photo = { uri: 'file:///photo.jpg', fileName: 'photo.jpg' };
  // Answers every call with the photo, so the two renders below differ only in the stored entry.
  jest.spyOn(pickers, 'interrupted').mockResolvedValue(photo);
  await renderScreen('SupportChat', SupportChatScreen, account(), { forceNew: true });
  // Lets the search for a photo finish first; otherwise its absence would prove nothing.
  await act(async () => undefined);
  expect(screen.queryByText('photo.jpg')).toBeNull();

  // Marks that this account had the camera open. Only with this entry is the photo attached;
  // without it, as above, it is left out.
  simulated.keyValue.entries.set('@corvath:support_picking', 'camera');
  await renderScreen('SupportChat', SupportChatScreen, account(), { forceNew: true });
  await screen.findByText('photo.jpg');
});

test('the system’s settings are offered where it no longer asks for the camera', async () => {
  // Keeps the dialog from opening, so that its title and buttons can be read from the call.
  const ask = jest.spyOn(alerts, 'showAlert').mockImplementation(() => undefined);
  await choose({ status: 'failed', code: 'permission', message: '', isFinal: true }, /^Camera/);
  // The gap skips the message, the second argument.
  const [title, , buttons] = ask.mock.lastCall!;
  expect(title).toBe('Camera access required');
  // The last button is the one that leads to the system's settings.
  buttons!.at(-1)!.onPress!();
  expect(simulated.world.openedLinks).toEqual(['settings:']);
});
