/*
 * Runs the chat screen and the support page as a user meets them, with the calls to the support
 * desk answered by spies. A test first decides through serve what the desk knows, then renders a
 * screen with an account and route parameters, and checks what is drawn or which call went out.
 * Calling serve again during a test stands for news at the desk. Where the order of events
 * matters, the test holds a promise open and settles it by hand inside act.
 */
import { act, fireEvent, screen, userEvent, waitFor } from '@testing-library/react-native';
import { FlatList } from 'react-native';
import { apiService } from '@/api/apiService';
import type { SupportMessage, SupportTicket } from '@/api/endpoints/support';
import { storage } from '@/core/storage';
import { supportDraft } from '@/messaging/support/outbox';
import { simulated } from '@/platform/testing';
import * as manualBundle from '@/telemetry/manualBundle';
import { account, renderScreen } from '../testScreen';
import * as chatRows from './chatRows';
import { SupportChatScreen } from './SupportChatScreen';
import { SupportScreen } from './SupportScreen';

const user = userEvent.setup();
/**
 * The 100 unread messages are one more than the badge prints in full, so the row draws “99+” while
 * its spoken label keeps the whole number.
 */
const TICKET: SupportTicket = { id: 42, subject: 'Payment', status: 'answered', unreadForUser: 100 };
/**
 * Minutes count from one hour ago: at(0) is sixty minutes before now and at(60) would be now, so
 * small numbers stay in the past.
 */
const at = (minute: number) => new Date(Date.now() - 3_600_000 + minute * 60_000).toISOString();
/**
 * Ids and texts both count from 0, so messages(2000) ends with “Message 1999.”. A longer call
 * repeats the ids and texts of a shorter one, which makes messages(2) after messages(1) look like
 * one added message.
 */
const messages = (count: number): SupportMessage[] =>
  Array.from({ length: count }, (_, index) => ({
    id: index,
    senderType: 'user',
    text: `Message ${index}.`,
    createdAt: at(0),
  }));

/**
 * Must run before the screen is rendered, because loading starts on mount. A null ticket gives a
 * successful but empty list, not a failure. A second call in the same test replaces the answers on
 * the same spies, so later requests get the new ones.
 */
function serve(ticket: SupportTicket | null, sent: SupportMessage[] = []) {
  jest
    .spyOn(apiService, 'getSupportTickets')
    .mockResolvedValue({ success: true, data: ticket ? [ticket] : [] });
  jest.spyOn(apiService, 'getSupportMessages').mockResolvedValue({ success: true, data: sent });
  jest.spyOn(apiService, 'markSupportTicketRead').mockResolvedValue();
}
afterEach(() => jest.restoreAllMocks());

test('a long conversation draws its end only, and typing draws no message anew', async () => {
  serve(TICKET, messages(2000));
  await renderScreen('SupportChat', SupportChatScreen, account(), { ticketId: '42' });
  await screen.findByText('Message 1999.');
  // Message 1900 stands 99 places above the last one, far enough that a list drawing only its end
  // leaves it out.
  expect(screen.queryByText('Message 1900.')).toBeNull();

  // Watched only from here on, so that the first drawing doesn't count. A call after this means
  // that a keystroke made the list work out a message again.
  const build = jest.spyOn(chatRows, 'messageTime');
  const field = screen.getByLabelText('Message...');
  await user.type(field, 'Hello');
  // Shows that the typing did arrive; without it the next check could pass because nothing had
  // happened.
  expect(field).toHaveDisplayValue('Hello');
  expect(build).not.toHaveBeenCalled();
});

test.each([
  ['an empty chat is read from its beginning', 0],
  ['a written one from its end', 1],
])('%s', async (_, count) => {
  const scrollToEnd = jest.fn();
  // The stub is put on the prototype because the list doesn't exist yet. It has a single method,
  // hence the cast.
  jest.spyOn(FlatList.prototype, 'getScrollResponder').mockReturnValue({ scrollToEnd } as never);
  // With a count of 0 there is no ticket either, since a chat is new only when it has neither
  // ticket nor messages.
  serve(count ? TICKET : null, messages(count));
  await renderScreen('SupportChat', SupportChatScreen, account());
  await screen.findByText(count ? 'Message 0.' : 'Describe the issue');
  // Only whether it scrolled is compared, not how often: 0 messages expect no call, 1 message
  // expects at least one.
  expect(scrollToEnd.mock.calls.length > 0).toBe(count > 0);
});

test('a ticket is not called a new one while it loads', async () => {
  serve(TICKET);
  // A promise that never settles keeps the list of tickets loading for the whole test. It replaces
  // the answer that serve has just set.
  jest.spyOn(apiService, 'getSupportTickets').mockReturnValue(new Promise(() => undefined));
  await renderScreen('SupportChat', SupportChatScreen, account(), { ticketId: '42' });
  screen.getByText('Corvath Support');
  expect(screen.queryByText('New ticket')).toBeNull();
});

test('a reply shows at once when the application comes back, or a message leads to the open chat', async () => {
  serve(TICKET, messages(1));
  const { leaveFor } = await renderScreen('SupportChat', SupportChatScreen, account(), {});
  await screen.findByText('Message 0.');
  // Changed after the first message is on screen, so “Message 1.” can come only from a further
  // request.
  serve(TICKET, messages(2));
  // The lookup after this block doesn't wait, so the reply must come with the return itself and
  // not with the next poll, ten seconds later.
  await act(async () => {
    simulated.world.appState.set('background');
    simulated.world.appState.set('active');
  });
  screen.getByText('Message 1.');
  serve(TICKET, messages(3));
  // The chat is in front already. useConversation looks for messages again when its route
  // parameters change, not only when it is opened.
  await act(async () => leaveFor('SupportChat'));
  screen.getByText('Message 2.');
});

test('a reply that comes under another screen counts as read once the user is back', async () => {
  serve(TICKET, messages(1));
  let answer = () => {};
  // The executor runs at once, so answer is the real resolve before anyone can call it; the empty
  // function above only gives it a first value.
  const reply = new Promise<void>((resolve) => (answer = resolve));
  // Only the first request is held back. Later ones fall through to the answer set by serve.
  jest
    .spyOn(apiService, 'getSupportMessages')
    .mockReturnValueOnce(reply.then(() => ({ success: true, data: messages(1) })));
  const { leaveFor, goBack } = await renderScreen('SupportChat', SupportChatScreen, account());
  // The user has to be gone before the messages arrive: the conversation asks navigation.isFocused
  // at that moment, and must not mark as read what nobody saw.
  await leaveFor('Plans');
  await act(async () => answer());
  expect(apiService.markSupportTicketRead).not.toHaveBeenCalled();
  goBack();
  await waitFor(() => expect(apiService.markSupportTicketRead).toHaveBeenCalled());
});

test('who signs in while the chat is open sees nothing of the account before', async () => {
  serve(TICKET, messages(1));
  const { redrawWith } = await renderScreen('SupportChat', SupportChatScreen, account());
  await screen.findByText('Message 0.');
  // From here on the desk has no ticket for whoever asks, and a request for the old messages would
  // end in 404.
  serve(null);
  jest.spyOn(apiService, 'getSupportMessages').mockResolvedValue({ success: false, httpStatus: 404 });
  storage.invalidateSession();
  // Only the id differs from the first account. That is enough, because the id is the key of the
  // chat and a new key mounts it afresh.
  redrawWith(account({}, { user: { ...account().user!, id: '2' } }));
  await screen.findByText('Describe the issue');
  expect(screen.queryByText('Message 0.')).toBeNull();
});

test('a ticket that cannot be read is not taken for a new one', async () => {
  serve(TICKET);
  // The ticket itself is still found; only its messages fail. This keeps “unreadable” apart from
  // “new”, which would offer the quick topics.
  jest.spyOn(apiService, 'getSupportMessages').mockResolvedValue({ success: false });
  await renderScreen('SupportChat', SupportChatScreen, account(), { ticketId: '42' });
  await screen.findByText('Could not load messages');
  expect(screen.queryByText('Describe the issue')).toBeNull();
  expect(screen.queryByRole('button', { name: 'Other' })).toBeNull();
});

test('a quick topic leaves alone what the user is writing', async () => {
  serve(null);
  jest.spyOn(apiService, 'createSupportTicket').mockResolvedValue({ success: true, data: TICKET });
  await renderScreen('SupportChat', SupportChatScreen, account(), { forceNew: true });
  await user.type(screen.getByLabelText('Message...'), 'Since the update');
  await user.press(screen.getByRole('button', { name: 'Other' }));
  expect(apiService.createSupportTicket).toHaveBeenCalledWith('Other', 'Other');
  // The draft isn't empty and differs from “Other”, so sendText asks for it to be kept.
  expect(screen.getByLabelText('Message...')).toHaveDisplayValue('Since the update');
});

test('a text that grew too long by what came back into the field is not cut', async () => {
  serve(null);
  await renderScreen('SupportChat', SupportChatScreen, account(), { forceNew: true });
  // Makes 5,007 characters: 5,000 letters, a line break and “Hello?”. The words that a cut would
  // lose stand at the very end.
  act(() => supportDraft.set(`${'a'.repeat(5000)}\nHello?`));
  const { value, maxLength } = screen.getByLabelText('Message...').props;
  // Android does so with every text that the field gets.
  expect(value.slice(0, maxLength)).toContain('Hello?');
});

test('a picture that cannot be loaded gives way to the chat, which says so', async () => {
  const picture = { id: 1, kind: 'image', url: '/files/1', original_name: 'screen.png' };
  serve(TICKET, [{ id: 1, senderType: 'agent', createdAt: at(0), attachments: [picture] }]);
  await renderScreen('SupportChat', SupportChatScreen, account(), { ticketId: '42' });
  await user.press(await screen.findByRole('button', { name: 'screen.png' }));
  // The failure closes the viewer and puts the error into the chat, so both are looked for at
  // once, without waiting.
  fireEvent(screen.getByRole('img', { name: 'Chat image preview' }), 'error');
  screen.getByText('Could not open attachment');
  expect(screen.queryByRole('img', { name: 'Chat image preview' })).toBeNull();
});

test('the number of the technical report becomes a message; a failed report sends none', async () => {
  serve(null);
  // There is no ticket yet, so a message from this chat goes out by creating one. That makes this
  // spy the place to see whether the number was sent.
  const create = jest
    .spyOn(apiService, 'createSupportTicket')
    .mockResolvedValue({ success: true, data: TICKET });
  const send = jest
    .spyOn(manualBundle, 'sendManualBundle')
    .mockResolvedValueOnce({ ok: false, reason: 'network' });
  await renderScreen('SupportChat', SupportChatScreen, account(), { forceNew: true });
  // Takes two presses, one to open the question and one to agree. It then waits until the progress
  // text is gone, so that a second run starts from rest.
  const report = async () => {
    await user.press(screen.getByRole('button', { name: 'Send diagnostics' }));
    await user.press(await screen.findByRole('button', { name: 'Send report' }));
    await waitFor(() => expect(screen.queryByText('Sending logs…')).not.toBeOnTheScreen());
  };
  await report();
  expect(create).not.toHaveBeenCalled();

  // Queued only now, after the first run has used up the failure.
  send.mockResolvedValueOnce({ ok: true, shortId: 'A1B2C3' });
  await report();
  const text = 'Corvath technical report #A1B2C3';
  await waitFor(() => expect(create).toHaveBeenCalled());
  expect(create).toHaveBeenCalledWith(text, text);
  screen.getByText(/Report number: A1B2C3/);
});

test('the number of the report waits for a text that is on its way', async () => {
  serve(TICKET);
  let arrive = () => {};
  // Holds the first message back until arrive is called. The report below is held in the same way,
  // so the test decides which of the two ends first.
  const send = jest
    .spyOn(apiService, 'sendSupportMessage')
    .mockReturnValueOnce(new Promise((resolve) => (arrive = () => resolve({ success: true, data: TICKET }))));
  let report = () => {};
  jest
    .spyOn(manualBundle, 'sendManualBundle')
    .mockReturnValue(new Promise((resolve) => (report = () => resolve({ ok: true, shortId: 'A1B2C3' }))));
  await renderScreen('SupportChat', SupportChatScreen, account(), { ticketId: '42' });
  await user.press(await screen.findByRole('button', { name: 'Send diagnostics' }));
  await user.press(await screen.findByRole('button', { name: 'Send report' }));
  await user.type(screen.getByLabelText('Message...'), 'Hello');
  await user.press(screen.getByRole('button', { name: 'Send' }));
  await act(async () => report());
  // The report is finished but the text isn't, so the number has not been sent yet.
  expect(send).toHaveBeenCalledTimes(1);
  await act(async () => arrive());
  await waitFor(() => expect(send).toHaveBeenCalledTimes(2));
  // The chat already has ticket 42, so the number goes there as an ordinary message, with an empty
  // list of attachments.
  expect(send).toHaveBeenLastCalledWith(42, 'Corvath technical report #A1B2C3', []);
});

test('unread answers open the list of tickets; the questions can be searched', async () => {
  serve(TICKET);
  await renderScreen('Support', SupportScreen, account());
  await screen.findByRole('button', { name: 'Ticket “Payment”. Unread messages: 100' });
  screen.getByText('99+');
  screen.getByText('Answered');

  await user.press(screen.getByRole('button', { name: 'My tickets' }));
  expect(screen.queryByText('99+')).toBeNull();
  // Gives effects and pending answers a chance to run: the same unread count must not open the
  // list again after it was closed by hand.
  await act(async () => undefined);
  expect(screen.queryByText('99+')).toBeNull();

  const search = screen.getByLabelText('Search questions');
  // Spaces around the words and capitals must not matter to the search.
  await user.type(search, ' SLOW ');
  expect(screen.queryByText('How do I connect the VPN?')).toBeNull();
  await user.press(screen.getByText('The connection is slow'));
  screen.getByText('Try another location or another network.');
  await user.type(search, 'zzz');
  screen.getByText('Nothing found');
  // The answer opened before the search went astray must still be open when all questions return.
  await user.clear(search);
  screen.getByText('Try another location or another network.');
});
