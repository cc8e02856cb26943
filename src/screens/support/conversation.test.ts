/*
 * Plays whole support chats against a test backend: typing, sending, lost and slow answers,
 * restarts and changes of account. A test opens a conversation, makes the service, the clock or
 * the storage misbehave, and then compares three things: what the screen would show, what stands
 * in the draft, and which tickets the service really holds. The outbox, storage and query cache
 * are shared by the conversations, which is how a text survives from one chat to the next. That is
 * also why they are reset around each test, and why the order of spying, sending and restarting
 * matters.
 */
import { backendForTests, signInAsGuest, signInAsOwner } from '@/api/testBackend';
import { apiService } from '@/api/apiService';
import { storage } from '@/core/storage';
import type { SupportTicket } from '@/api/endpoints/support';
import type { ApiResult } from '@/api/result';
import { outbox } from '@/messaging/support/outbox';
import { queryClient } from '@/queries/queryClient';
import { getCachedSupportTickets } from '@/queries/support';
import { until } from '@/tools/testUntil';
import * as timing from '@/tools/withTimeout';
import { pendingIn } from './chatRows';
import { createConversation, type ConversationTarget } from './conversation';
import { subjectFromText } from './sending';

const backend = backendForTests();
/**
 * Neither target names a ticket. With forceNew the chat begins without one; otherwise it takes up
 * a ticket that exists, even a closed one if there is no other.
 */
const NEW: ConversationTarget = { ticketId: '', forceNew: true };
const NEWEST: ConversationTarget = { ticketId: '', forceNew: false };

/**
 * Leaves the chat opened before, so one at a time is attended. The new chat is attended before it
 * opens, and leave puts an empty function in its own place, so a second call does nothing.
 */
async function opened(target: ConversationTarget) {
  const chat = createConversation();
  leave();
  const stop = chat.attend();
  leave = () => {
    stop();
    leave = () => {};
  };
  await chat.open(target);
  return chat;
}
let leave = () => {};
/** Only what is stored counts after it. */
const restart = () => storage.invalidateSession();
/**
 * What the service holds for the account added last. Use this to prove that something arrived or
 * was sent once; texts also counts bubbles that are still pending.
 */
const tickets = () => [...backend.state.accounts.values()].at(-1)!.messaging.tickets;
const messagesPath = () => `/support/tickets/${tickets()[0]!.id}/messages/`;
/** As the screen shows them. */
const texts = (chat: ReturnType<typeof createConversation>) => {
  const { messages, ticket } = chat.store.get();
  return [...messages, ...pendingIn(ticket, outbox.get().sent)].map(({ text }) => text);
};

// The empty list tells the chat that this account has no tickets. Tests that need a chat which
// doesn't know this clear the cache again.
beforeEach(async () => {
  queryClient.clear();
  await signInAsGuest();
  queryClient.setQueryData(['support', 'tickets'], []);
});
// Drafts and sent texts are stored, so without the clearing one test's words would turn up in the
// next one's field. The chat is left first, because leaving can still change the draft.
afterEach(async () => {
  jest.useRealTimers();
  leave();
  jest.restoreAllMocks();
  storage.invalidateSession();
  await storage.clearAccountEntries();
});
afterAll(() => queryClient.clear());

test('the first message makes a ticket, the next ones join it, and a closed one gives way to a new one', async () => {
  const chat = await opened(NEW);
  chat.type('  No   connection\n\nsince noon ');
  await chat.sendText(chat.draft.get());
  await chat.sendText('Still nothing');
  // The subject has its white space folded into single spaces, while the message keeps its inner
  // spaces and line breaks and is merely trimmed at the ends.
  expect(tickets()).toMatchObject([{ subject: 'No connection since noon' }]);
  expect(texts(chat)).toEqual(['No   connection\n\nsince noon', 'Still nothing']);
  expect(chat.draft.get()).toBe('');

  const again = await opened({ ticketId: String(tickets()[0]!.id), forceNew: false });
  expect(texts(again)).toHaveLength(2);
  await again.close();
  expect(getCachedSupportTickets()).toMatchObject([{ status: 'closed' }]);
  expect((await opened(NEWEST)).store.get().ticket).toMatchObject({ status: 'closed' });
});

test.each([
  ['the first message', () => '/support/tickets/', 0],
  ['a later message', messagesPath, 1],
])('%s whose answer was lost is not sent a second time', async (_, pathOf, earlier) => {
  const chat = await opened(NEW);
  for (let count = 0; count < earlier; count += 1) await chat.sendText('Hello');
  // The service takes the text and just the answer is lost, so a plain second attempt would double
  // it. In the second case an equal "Hello" is already there, and the chat must still end with
  // two, not one or three. The path is a function because the ticket's id isn't known before the
  // first send.
  backend.failNext({ path: pathOf(), method: 'POST', loseAnswer: true });
  await chat.sendText('Hello');
  expect(outbox.get().error).toBeNull();
  expect(tickets()).toHaveLength(1);
  expect(texts(chat)).toEqual(Array(earlier + 1).fill('Hello'));
});

test('an older ticket about the same is not taken for one that never arrived; a closed one stays in sight', async () => {
  await (await opened(NEW)).sendText('Payment question');
  queryClient.clear();
  const chat = await opened(NEW);
  // This request never reaches the service, while a ticket with the same subject exists from
  // before. Taking that one for the new text would lose the text, so it has to come back to the
  // draft and make a second ticket when sent again.
  jest.spyOn(apiService, 'createSupportTicket').mockResolvedValueOnce({ success: false });
  await chat.sendText('Payment question');
  expect([chat.draft.get(), tickets().length]).toEqual(['Payment question', 1]);
  await chat.sendText(chat.draft.get());
  expect(tickets()).toHaveLength(2);
  await chat.close();
  await chat.refresh();
  expect(texts(chat)).toEqual(['Payment question']);
});

test.each([
  ['begins a ticket', 'createSupportTicket', 0],
  ['joins one', 'sendSupportMessage', 1],
] as const)('a slow service gets a text that %s once, also after a lost line', async (_, method, earlier) => {
  const chat = await opened(NEW);
  if (earlier) await chat.sendText('Hello');
  const send = apiService[method] as (...message: unknown[]) => Promise<ApiResult<SupportTicket>>;
  let finish = async () => {};
  // The real request is put aside in finish, the clock jumps 2 s ahead and the caller hears that
  // nothing answered. The text is thus on its way but not there yet.
  const post = jest.spyOn(apiService, method).mockImplementation(async (...message: unknown[]) => {
    finish = async () => void (await send(...message));
    const { now } = Date;
    jest.spyOn(Date, 'now').mockImplementation(() => now() + 2000);
    return { success: false, error: 'Network Error', unanswered: true };
  });
  // The first wait passes with nothing to find; during the second the text arrives. So there are
  // two waits but one post, and the text is found rather than sent again.
  const wait = jest
    .spyOn(timing, 'delay')
    .mockResolvedValueOnce()
    .mockImplementationOnce(() => finish());
  await chat.sendText('It is slow');
  expect(post).toHaveBeenCalledTimes(1);
  expect(wait).toHaveBeenCalledTimes(2);
  expect(texts(chat)).toEqual([...Array(earlier).fill('Hello'), 'It is slow']);
  expect([chat.draft.get(), outbox.get().error]).toEqual(['', null]);
});

test.each([
  [500, 0],
  [503, 0],
  [502, 1],
])(
  'after a slow answer with the status %i the text is looked for again %i times',
  async (httpStatus, waits) => {
    const chat = await opened(NEW);
    const { now } = Date;
    jest.spyOn(apiService, 'createSupportTicket').mockImplementation(async () => {
      jest.spyOn(Date, 'now').mockImplementation(() => now() + 2000);
      return { success: false, httpStatus };
    });
    // The wait moves the clock far enough to end the search. Here now is the function from before
    // the spies, so the clock then stands 30 s ahead of the real one, not 32. After a 500 or 503
    // there is no wait at all; after a 502 there is one, and then the text goes back to the draft.
    const wait = jest.spyOn(timing, 'delay').mockImplementation(async () => {
      jest.spyOn(Date, 'now').mockImplementation(() => now() + 30_000);
    });
    await chat.sendText('It is slow');
    expect(wait).toHaveBeenCalledTimes(waits);
    expect([chat.draft.get(), outbox.get().error]).toEqual(['It is slow', 'supportChat.createTicketFailed']);
  },
);

test('without any answer the text returns to the field; sent again it is found where it had arrived', async () => {
  const chat = await opened(NEW);
  await chat.sendText('Hello');
  backend.failNext({ path: messagesPath(), method: 'POST', loseAnswer: true });
  // The message arrives, but the look for it fails too, so the chat can't tell. It reports an
  // error, shows no bubble for the text and gives it back to the draft.
  const look = jest.spyOn(apiService, 'getSupportMessages').mockResolvedValue({ success: false });
  chat.type('Anybody?');
  await chat.sendText(chat.draft.get());
  expect(outbox.get()).toMatchObject({ error: 'supportChat.sendError', isSending: false });
  expect(texts(chat)).toEqual(['Hello']);
  expect(chat.draft.get()).toBe('Anybody?');

  look.mockRestore();
  // Now the messages can be read, and the text turns out to be there already: the service ends
  // with two messages, not three.
  await chat.sendText(chat.draft.get());
  expect(texts(chat)).toEqual(['Hello', 'Anybody?']);
  expect(tickets()[0]!.messages).toHaveLength(2);
});

test('once a text is found that was tried twice, nothing says any more that it could not be sent', async () => {
  const chat = await opened(NEW);
  await chat.sendText('Hello');
  const { getSupportMessages, sendSupportMessage } = apiService;
  let isSilent = false;
  jest
    .spyOn(apiService, 'getSupportMessages')
    .mockImplementation(async (id) => (isSilent ? { success: false } : getSupportMessages(id)));
  const post = jest.spyOn(apiService, 'sendSupportMessage');
  // The first attempt never arrives and the second does, but both end in a failure with the
  // service silent, so neither can be checked at once. The silence starts inside the post, so the
  // looks before it still work.
  for (const arrives of [false, true]) {
    post.mockImplementationOnce(async (...message) => {
      if (arrives) await sendSupportMessage(...message);
      isSilent = true;
      return { success: false };
    });
    await chat.sendText('Anybody?');
    isSilent = false;
  }
  expect(outbox.get().error).toBe('supportChat.sendError');
  // One look finds the text, and that has to clear the bubble's doubt, the draft and the error
  // together.
  await chat.poll();
  expect([texts(chat), chat.draft.get(), outbox.get().error]).toEqual([['Hello', 'Anybody?'], '', null]);
});

test('what was typed during a failed send stays; the failed text waits beside it until it is sent again', async () => {
  const chat = await opened(NEW);
  backend.failNext({ path: '/support/tickets/', method: 'POST', status: 500 });
  const first = chat.sendText('Lost');
  // The same text pressed twice. The backend fails one request, so a second one would have made a
  // ticket; the empty list further down shows that none went out.
  const second = chat.sendText('Lost');
  chat.type('Newer');
  await Promise.all([first, second]);
  chat.type('Newer words');
  expect(outbox.get().error).toBe('supportChat.createTicketFailed');
  expect(tickets()).toHaveLength(0);
  // The failed text waited outside the field because newer words stood there. With keepDraft it is
  // sent without touching them.
  await chat.retry((text) => chat.sendText(text, { keepDraft: true }));
  expect(texts(chat)).toEqual(['Lost']);
  expect([chat.draft.get(), outbox.get().error]).toEqual(['Newer words', null]);
});

test('a text whose traces nobody could tell later does not leave', async () => {
  queryClient.clear();
  // With the cache empty and the list failing, the chat doesn't know which tickets exist, and
  // later couldn't tell a new one from an old one. So the text stays in the draft and nothing is
  // posted.
  const list = jest.spyOn(apiService, 'getSupportTickets').mockResolvedValue({ success: false });
  const chat = await opened(NEW);
  await chat.sendText('It began at noon');
  expect([chat.draft.get(), tickets()]).toEqual(['It began at noon', []]);
  list.mockRestore();
  await chat.sendText(chat.draft.get());
  expect(tickets()).toHaveLength(1);
});

test('a text that has arrived is not sent again with what was typed below it', async () => {
  const chat = await opened(NEW);
  await chat.sendText('Hello');
  backend.failNext({ path: messagesPath(), method: 'POST', loseAnswer: true });
  const look = jest.spyOn(apiService, 'getSupportMessages').mockResolvedValue({ success: false });
  await chat.sendText('It began at noon');
  chat.type(`${chat.draft.get()}\nAnybody?`);
  // This attempt is still blind, so both lines stay in the field and are there after the restart.
  // Once the messages can be read, the first line is recognised as delivered and just "Anybody?"
  // is sent.
  await chat.sendText(chat.draft.get());
  restart();
  const next = await opened(NEWEST);
  expect(next.draft.get()).toBe('It began at noon\nAnybody?');
  look.mockRestore();
  await next.sendText(next.draft.get());
  expect(texts(next)).toEqual(['Hello', 'It began at noon', 'Anybody?']);
});

test('two presses on "Retry" lose none of two texts that wait', async () => {
  const chat = await opened(NEW);
  // Each round fails one text while the next is being typed, which leaves "First" and "Second"
  // waiting and "Third" in the field.
  for (const [text, typed] of [
    ['First', 'Second'],
    ['Second', 'Third'],
  ] as const) {
    backend.failNext({ path: '/support/tickets/', method: 'POST', status: 400 });
    const sending = chat.sendText(text);
    chat.type(typed);
    await sending;
  }
  const retry = () => chat.retry((text) => chat.sendText(text, { keepDraft: true }));
  // Two presses at the same moment and one after them must deliver both texts once and in order,
  // with the draft untouched.
  await Promise.all([retry(), retry()]);
  await retry();
  expect([texts(chat), chat.draft.get()]).toEqual([['First', 'Second'], 'Third']);
});

test('a text that waits joins the field once it is empty, or the chat is closed', async () => {
  const chat = await opened(NEW);
  const failWhileTyping = async (text: string, typed: string) => {
    // The pattern fits both ways of sending, since the first text would begin a ticket and the
    // later one joins it.
    backend.failNext({ path: /(tickets|messages)\/$/, method: 'POST', status: 400 });
    const sending = chat.sendText(text);
    chat.type(typed);
    await sending;
    expect(chat.draft.get()).toBe(typed);
  };
  await failWhileTyping('It began at noon', 'Hello?');
  // This send succeeds and empties the field, so the waiting text moves in. The error stays,
  // because that text still hasn't been sent.
  await chat.sendText('Hello?');
  expect([chat.draft.get(), outbox.get().error]).toEqual(['It began at noon', 'supportChat.sendError']);
  await failWhileTyping('It began at noon', 'Anybody?');
  // Leaving doesn't wait for an empty field: the waiting text is put above what was typed, joined
  // by a line break.
  leave();
  expect(chat.draft.get()).toBe('It began at noon\nAnybody?');
});

test('who leaves the chat during a send finds the text on its way, not in the field, and then in its ticket', async () => {
  // Holding the answer keeps the send open while the user leaves and comes back. The new chat
  // shows the text as pending from the shared outbox, and pressing send with the same words must
  // not make a second ticket.
  const release = backend.holdNextAnswer({ path: '/support/tickets/', method: 'POST' });
  const sending = (await opened(NEW)).sendText('It began at noon');
  leave();
  const chat = await opened(NEWEST);
  expect([texts(chat), chat.draft.get()]).toEqual([['It began at noon'], '']);
  await chat.sendText('It began at noon');
  release();
  await sending;
  await until(() => chat.store.get().messages.length === 1);
  await chat.sendText('Still');
  expect(tickets()).toHaveLength(1);
  expect(texts(chat)).toEqual(['It began at noon', 'Still']);
});

test.each([
  ['what has arrived is dropped', true, 'Anybody?'],
  ['what has not is offered', false, 'It began at noon\nAnybody?'],
])('after an application that ended during a send %s', async (_, hasArrived, draft) => {
  const { createSupportTicket } = apiService;
  const post = jest.spyOn(apiService, 'createSupportTicket').mockImplementation(async (...message) => {
    if (hasArrived) await createSupportTicket(...message);
    // The promise never settles, as if the application had ended before the answer. Whether the
    // ticket was made is decided one line earlier.
    return new Promise(() => undefined);
  });
  const chat = await opened(NEW);
  void chat.sendText('It began at noon');
  chat.type('Anybody?');
  // Waits for the post and, in the first case, for its ticket too; a restart before that would
  // test another moment.
  await until(() => post.mock.calls.length === 1 && tickets().length === Number(hasArrived));
  restart();
  const next = await opened(NEW);
  expect(next.draft.get()).toBe(draft);
});

test('what a guest had on its way when signing in to another account is offered there, and can be sent', async () => {
  const chat = await opened(NEW);
  await chat.sendText('Hello');
  jest.spyOn(apiService, 'sendSupportMessage').mockReturnValueOnce(new Promise(() => undefined));
  void chat.sendText('It began at noon');
  // The restart keeps just what is stored, so the entry for this text has to be written before it.
  await until(async () => (await storage.getString('@corvath:support_sent'))?.includes('"known":[]'));
  restart();
  // The account changes without its stored entries being cleared, so the unsent text comes along,
  // while "Hello", which had arrived, does not. The clock also moves 30 s on before the chat
  // opens.
  await signInAsOwner();
  const { now } = Date;
  jest.spyOn(Date, 'now').mockImplementation(() => now() + 30_000);
  const next = await opened(NEW);
  expect(next.draft.get()).toBe('It began at noon');
  await next.sendText(next.draft.get());
  expect(texts(next)).toEqual(['It began at noon']);
});

test('a ticket that the desk closes meanwhile takes no more; what was typed begins a new one', async () => {
  const chat = await opened(NEW);
  await chat.sendText('Hello');
  // The desk closes the ticket before the text is sent, while the chat still believes it is open.
  // The text returns to the draft and the retry puts it into a second ticket, so each ticket ends
  // with one message.
  backend.turn('support-closes');
  await chat.sendText('Still nothing');
  await until(() => chat.store.get().ticket!.status === 'closed');
  expect(chat.draft.get()).toBe('Still nothing');
  await chat.retry((text) => chat.sendText(text));
  expect(tickets().map(({ messages }) => messages.length)).toEqual([1, 1]);
  expect(texts(chat)).toEqual(['Still nothing']);

  // A failed close leaves an error. Once a poll shows that the ticket is closed anyway, that error
  // no longer applies and has to go.
  jest.spyOn(apiService, 'closeSupportTicket').mockResolvedValueOnce({ success: false });
  await chat.close();
  expect(chat.store.get().error).toBe('supportChat.closeTicketFailed');
  backend.turn('support-closes');
  await chat.poll();
  await until(() => chat.store.get().ticket!.status === 'closed');
  expect(chat.store.get().error).toBeNull();
});

test('a reply stays in its ticket when the chat was opened without a network', async () => {
  await (await opened(NEW)).sendText('Hello');
  // Just the request fails; the cached list still names the ticket, so the reply joins it. Without
  // that the text would begin a new ticket.
  const list = jest.spyOn(apiService, 'getSupportTickets').mockResolvedValue({ success: false });
  const chat = await opened(NEWEST);
  await chat.sendText('One more thing');
  expect(tickets()[0]!.messages).toHaveLength(2);

  // Nobody knows of any ticket: the text waits until somebody does.
  queryClient.clear();
  const blind = await opened(NEWEST);
  await blind.sendText('And another');
  expect([blind.draft.get(), tickets().length]).toEqual(['And another', 1]);
  list.mockRestore();
  await blind.sendText(blind.draft.get());
  expect(tickets().map(({ messages }) => messages.length)).toEqual([3]);
});

test('a text that storage could not read at first is not written over', async () => {
  (await opened(NEW)).type('It began at noon');
  storage.invalidateSession();
  // Reading keeps failing while "Hello?" is typed. Storing it over the unread text would lose the
  // older one, so once reading works again both are joined, the older first.
  const reading = jest.spyOn(storage, 'getString').mockRejectedValue(new Error('Busy'));
  (await opened(NEW)).type('Hello?');
  reading.mockRestore();
  const chat = await opened(NEW);
  await until(() => chat.draft.get() === 'It began at noon\nHello?');
});

test('a text is kept over a restart when the store is busy for a moment', async () => {
  // One failed read and one failed write, each followed by working ones: the draft has to get
  // through by further attempts. The pause before the restart gives the write its time.
  jest.spyOn(storage, 'getString').mockRejectedValueOnce(new Error('Busy'));
  const chat = await opened(NEW);
  jest.spyOn(storage, 'setStrings').mockRejectedValueOnce(new Error('Busy'));
  chat.type('It began at noon');
  await new Promise(setImmediate);
  restart();
  expect((await opened(NEW)).draft.get()).toBe('It began at noon');
});

test('the answer to a message does not take the user out of the ticket they went on to', async () => {
  const chat = await opened(NEW);
  await chat.sendText('First');
  const first = chat.store.get().ticket!;
  await chat.open(NEW);
  const { createSupportTicket } = apiService;
  // The user moves to the first ticket after the second text has left and before its answer is
  // back. The answer may add a ticket to the list but not change the one in view.
  jest.spyOn(apiService, 'createSupportTicket').mockImplementationOnce(async (...message) => {
    await chat.open({ ticketId: String(first.id), forceNew: false });
    return createSupportTicket(...message);
  });
  await chat.sendText('Second');
  expect(chat.store.get().ticket!.id).toBe(first.id);
  expect(texts(chat)).toEqual(['First']);
  expect(tickets()).toHaveLength(2);
});

test('what is typed while the account is leaving is not kept for the next one', async () => {
  const chat = await opened(NEW);
  storage.invalidateSession();
  await storage.clearAccountEntries();
  // The chat from before is still there when its session has ended. Words typed into it must not
  // be stored, or the next account would find them in its field.
  chat.type('My address is');
  const next = await opened(NEW);
  await new Promise(setImmediate);
  expect(next.draft.get()).toBe('');
});

test('what was typed and not sent is there again, after a restart as well; the next account never gets it', async () => {
  (await opened(NEW)).type('It began on the train');
  expect((await opened(NEWEST)).draft.get()).toBe('It began on the train');

  // As after a restart: only what is stored counts.
  storage.invalidateSession();
  const chat = await opened(NEWEST);
  await until(() => chat.draft.get() === 'It began on the train');
  backend.failNext({ path: '/support/tickets/', method: 'POST', status: 500 });
  // The send fails after the account has left. A failed text normally goes back to the draft, but
  // here that draft would belong to someone else.
  const sending = chat.sendText(chat.draft.get());
  storage.invalidateSession();
  await storage.clearAccountEntries();
  const next = await opened(NEW);
  await sending;
  expect(next.draft.get()).toBe('');
});

test('answers that come late reach neither another ticket nor the next account', async () => {
  const chat = await opened(NEW);
  await chat.sendText('First');
  const first = chat.store.get().ticket!;
  await chat.open(NEW);
  await chat.sendText('Second');

  const { getSupportMessages, getSupportTickets } = apiService;
  let release = () => {};
  const held = new Promise<void>((resolve) => (release = resolve));
  // The answers for the first ticket are fetched but held back, so they come after the user has
  // moved on.
  jest.spyOn(apiService, 'getSupportMessages').mockImplementation(async (id) => {
    const answer = await getSupportMessages(id);
    if (id === first.id) await held;
    return answer;
  });
  const toFirst = chat.open({ ticketId: String(first.id), forceNew: false });
  // Goes on once the chat has switched to the first ticket, so that the next open really
  // interrupts it.
  while (chat.store.get().ticket?.id !== first.id) await new Promise(setImmediate);
  const mark = jest.spyOn(apiService, 'markSupportTicketRead');
  await chat.open(NEWEST);
  release();
  await toFirst;
  expect(texts(chat)).toEqual(['Second']);
  expect(mark).not.toHaveBeenCalledWith(first.id);

  // Here the session ends while the list is on its way. The late list holds two tickets, so the
  // empty cache at the end shows that it was dropped and the list asked for again.
  jest
    .spyOn(apiService, 'getSupportTickets')
    .mockImplementationOnce(async () => {
      const answer = await getSupportTickets();
      storage.invalidateSession();
      queryClient.clear();
      return answer;
    })
    .mockResolvedValue({ success: true, data: [] });
  await chat.open(NEWEST);
  expect(chat.store.get()).toMatchObject({ ticket: null, messages: [] });
  expect(getCachedSupportTickets()).toEqual([]);
});

test('messages that cannot be loaded are not shown as none; the next look brings them', async () => {
  await (await opened(NEW)).sendText('Hello');
  // An empty chat without an error would look as if nothing had been written, so the failed load
  // sets one. The poll that succeeds takes it away again.
  jest.spyOn(apiService, 'getSupportMessages').mockResolvedValueOnce({ success: false });
  const chat = await opened(NEWEST);
  expect(chat.store.get()).toMatchObject({ messages: [], error: 'supportChat.loadMessagesFailed' });
  await chat.poll();
  expect(texts(chat)).toEqual(['Hello']);
  expect(chat.store.get().error).toBeNull();
});

test('a silent service holds the page for 12 s a list; what it answers later is shown beside what was typed', async () => {
  jest.spyOn(apiService, 'markSupportTicketRead').mockReturnValue(new Promise(() => undefined));
  await (await opened(NEW)).sendText('Hello');
  queryClient.clear();
  // The real answers are fetched before the fake clock starts, and the mocks then hand them out 15
  // s late.
  const [list, messages] = [
    await apiService.getSupportTickets(),
    await apiService.getSupportMessages(tickets()[0]!.id),
  ];
  jest.useFakeTimers();
  const after = <T>(ms: number, answer: T) => timing.delay(ms).then(() => answer);
  jest.spyOn(apiService, 'getSupportTickets').mockImplementation(() => after(15_000, list));
  jest.spyOn(apiService, 'getSupportMessages').mockImplementation(() => after(15_000, messages));
  const chat = createConversation();
  const seen = () => [chat.store.get().isLoading, chat.store.get().error, texts(chat)];
  // Not awaited, since the fake clock moves just when the test moves it. The list is given up at
  // 12 s but arrives at 15 s, which starts the load of the messages. That is given up at 27 s and
  // arrives at 30 s, with the draft still in place.
  void chat.open(NEWEST);
  await jest.advanceTimersByTimeAsync(12_000);
  expect(seen()).toEqual([false, 'supportChat.openSupportFailed', []]);
  chat.type('Anybody?');
  await jest.advanceTimersByTimeAsync(15_000);
  expect(seen()).toEqual([false, 'supportChat.loadMessagesFailed', []]);
  await jest.advanceTimersByTimeAsync(3000);
  expect([...seen(), chat.draft.get()]).toEqual([false, null, ['Hello'], 'Anybody?']);
});

test('a look from the background marks nothing as read', async () => {
  const chat = await opened(NEW);
  await chat.sendText('Hello');
  backend.turn('support-reply');
  // A poll in the background still fetches the reply but leaves it unread. After the mocks are
  // restored, the next poll marks it.
  jest.spyOn(require('@/platform/appState').appState, 'current').mockReturnValue('background');
  await chat.poll();
  expect(tickets()[0]!.unreadForUser).toBe(1);
  jest.restoreAllMocks();
  await chat.poll();
  await until(() => tickets()[0]!.unreadForUser === 0);
  expect(texts(chat)).toHaveLength(2);
});

test('a text that fails marks no reply as read that nobody has seen', async () => {
  const chat = await opened(NEW);
  await chat.sendText('Hello');
  // The spy starts after "Hello" is through, so it sees just what the failed send causes.
  const mark = jest.spyOn(apiService, 'markSupportTicketRead');
  backend.failNext({ path: messagesPath(), method: 'POST', status: 400 });
  await chat.sendText('Anybody?');
  expect(mark).not.toHaveBeenCalled();
});

test('the chat is ready and takes the next text while the service is silent about what was read', async () => {
  // Marking as read never gets an answer here, so anything that waited for it would hang: the
  // send, the opening, and with them this test.
  jest.spyOn(apiService, 'markSupportTicketRead').mockReturnValue(new Promise(() => undefined));
  const chat = await opened(NEW);
  await chat.sendText('Hello');
  const again = await opened(NEWEST);
  expect([again.store.get().isLoading, outbox.get().isSending]).toEqual([false, false]);
  expect(texts(again)).toEqual(['Hello']);
});

test('a subject is one line of at most 80 characters, all of them whole', () => {
  expect(subjectFromText('x'.repeat(200))).toBe('x'.repeat(80));
  // The 80th character is the space, which is trimmed away and leaves 79. The emoji in the next
  // line takes two UTF-16 units, and a cut at 80 would split it, so it is dropped whole.
  expect(subjectFromText(`${'x'.repeat(79)} yes`)).toBe('x'.repeat(79));
  expect(subjectFromText(`${'x'.repeat(79)}🙁 again`)).toBe('x'.repeat(79));
});
