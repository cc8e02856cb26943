/*
 * Keeps support conversations in the account's messaging.tickets and uploaded files in
 * state.files. The user's routes and the exported functions for the desk's side both write through
 * addMessage, and answer adds what an agent's message changes on the ticket. A file is uploaded
 * first and then named by its id in a message. The functions for the desk work on the newest
 * ticket that isn't closed and begin one if needed. A timer sends a first answer if no agent has
 * spoken by then.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { formOf } from '../forms';
import { Backend, bodyOf, callerOf, Json, ok, param, Refusal, text } from '../http';
import { now } from '../plans';
import { Account, BackendState, newId, Ticket, TicketMessage } from '../state';

/**
 * 25 MiB, as 25 * 1024 * 1024; a file of exactly this size is accepted.
 */
const MAX_BYTES = 26_214_400;
const ANSWER_DELAY_MS = 4000;
const FIRST_ANSWER = {
  ru: 'Здравствуйте! Получили ваше сообщение, уже смотрим.',
  en: 'Hello! We have your message and are looking into it.',
};

/** Conversations with the support desk. */
export function supportEndpoints(app: FastifyInstance, { state }: Backend): void {
  app.get('/support/tickets/', async (request) => {
    const { tickets } = callerOf(state, request).account.messaging;
    // map has made a new array, so reversing it puts the latest ticket first without disturbing
    // the stored order, which openTicket relies on.
    return ok(tickets.map(ticketRecord).reverse());
  });

  app.post('/support/tickets/', async (request) => {
    const { account } = callerOf(state, request);
    const body = bodyOf(request);
    const ticket: Ticket = {
      id: newId(state),
      subject: text(body, 'subject'),
      status: 'open',
      updatedAt: now(),
      unreadForUser: 0,
      messages: [],
    };
    account.messaging.tickets.push(ticket);
    addMessage(state, ticket, 'user', text(body, 'text'));
    answerSoon(state, ticket, request);
    return ok(ticketRecord(ticket));
  });

  app.get('/support/tickets/:id/messages/', async (request) => ok(ticketOf(state, request).messages));

  app.post('/support/tickets/:id/messages/', async (request) => {
    const ticket = ticketOf(state, request);
    // A closed ticket takes no messages until the close route has reopened it.
    if (ticket.status === 'closed') throw new Refusal(409, 'ticket_closed', 'Обращение закрыто');
    const body = bodyOf(request);
    // Anything but an array counts as no attachments. An empty text is allowed as long as at least
    // one attachment is named.
    const ids = Array.isArray(body.attachment_ids) ? body.attachment_ids.map(String) : [];
    if (!text(body, 'text') && ids.length === 0)
      throw new Refusal(400, 'empty_message', 'Напишите сообщение');
    // The attachment records are built before addMessage runs, so an unknown id throws while the
    // ticket is still unchanged.
    addMessage(
      state,
      ticket,
      'user',
      text(body, 'text'),
      ids.map((id) => attachmentRecord(state, request, id)),
    );
    // Puts an answered ticket back to "open", the status that the delayed answer looks for.
    ticket.status = 'open';
    answerSoon(state, ticket, request);
    return ok(ticketRecord(ticket));
  });

  app.post('/support/tickets/:id/close/', async (request) => {
    const ticket = ticketOf(state, request);
    // One route for both directions: reopen must be exactly true, and any other value closes the
    // ticket.
    ticket.status = bodyOf(request).reopen === true ? 'open' : 'closed';
    ticket.updatedAt = now();
    return ok(ticketRecord(ticket));
  });

  app.post('/support/tickets/:id/read/', async (request) => {
    ticketOf(state, request).unreadForUser = 0;
    return ok({});
  });

  app.post('/support/attachments/', async (request) => {
    callerOf(state, request);
    const form = await formOf(request);
    // A request that isn't a form and a form without a "file" part lead to the same refusal.
    const file = form?.files.file;
    if (!file) throw new Refusal(400, 'file_missing', 'Файл не получен');
    if (file.content.length > MAX_BYTES) throw new Refusal(413, 'file_too_large', 'Файл слишком большой');
    const id = newId(state);
    state.files.set(id, file);
    return ok(attachmentRecord(state, request, id));
  });
}

/** Uploaded files, as the chat shows them. */
export function filePages(app: FastifyInstance, { state }: Backend): void {
  app.get('/files/:id', async (request, reply) => {
    const file = state.files.get(param(request, 'id'));
    if (!file) return reply.status(404).type('text/plain').send('not found');
    // Listed pictures and videos keep their type and can be shown in the browser. The rest, such
    // as text/html or image/svg+xml, goes out as octet-stream, so that an uploaded page isn't
    // rendered under this host.
    const shown = /^(image\/(png|jpeg|gif|webp|heic)|video\/)/.test(file.type);
    return reply.type(shown ? file.type : 'application/octet-stream').send(file.content);
  });
}

/** The newest open conversation, or a new one that the desk begins. */
function openTicket(state: BackendState, { messaging: { tickets } }: Account): Ticket {
  // Tickets are pushed in order of creation, so the last match is the newest. "answered" counts as
  // open here.
  const known = tickets.findLast((one) => one.status !== 'closed');
  if (known) return known;
  const ticket: Ticket = {
    id: newId(state),
    subject: '',
    status: 'open',
    updatedAt: now(),
    unreadForUser: 0,
    messages: [],
  };
  // Stored before it is returned, so whatever the caller adds to it shows up in the account's
  // list.
  tickets.push(ticket);
  return ticket;
}

export function replyFromSupport(state: BackendState, account: Account, words: string): void {
  answer(state, openTicket(state, account), words);
}

export function sendPictureFromSupport(state: BackendState, account: Account): void {
  const id = newId(state);
  // The file must be stored under the id that the attachment's url names, or filePages would
  // answer 404. The attachment below has the same fields as attachmentRecord gives. PICTURE is
  // declared further down, which works because it is read when this function is called, after the
  // module has loaded.
  state.files.set(id, { name: 'settings.png', type: 'image/png', content: PICTURE });
  answer(state, openTicket(state, account), 'Вот где это находится:', [
    { id, kind: 'image', url: `/files/${id}`, original_name: 'settings.png', size: PICTURE.length },
  ]);
}

/**
 * A system message changes neither the status nor the unread count, and it isn't an agent's, so a
 * pending automatic answer still goes out after it.
 */
export function noteFromSystem(state: BackendState, account: Account): void {
  addMessage(state, openTicket(state, account), 'system', 'Обращение передано инженеру');
}

/**
 * Closing also stops a pending automatic answer, which is sent to open tickets alone.
 */
export function closeTicket(state: BackendState, account: Account): void {
  Object.assign(openTicket(state, account), { status: 'closed', updatedAt: now() });
}

/** What the desk sends as a picture: a violet field. */
const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAEAAAAAoCAIAAADBrGu+AAAAPUlEQVR42u3PQQkAAAgEsIttB9uawAw+hcEKLF3zWgQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQELhbLJpMeDlKz4AAAAABJRU5ErkJggg==',
  'base64',
);

/**
 * The agent's side of a conversation: besides the message it sets "answered" and raises the unread
 * count, which the read route sets back to zero.
 */
function answer(state: BackendState, ticket: Ticket, words: string, attachments: Json[] = []): void {
  addMessage(state, ticket, 'agent', words, attachments);
  ticket.status = 'answered';
  ticket.unreadForUser += 1;
}

/** The first message of a conversation gets an answer by itself, unless somebody was quicker. */
function answerSoon(state: BackendState, ticket: Ticket, { headers }: FastifyRequest): void {
  // Chosen while the request is at hand: "ru-RU,ru;q=0.9" gives Russian, another language or no
  // header gives English.
  const words = FIRST_ANSWER[headers['accept-language']?.startsWith('ru') ? 'ru' : 'en'];
  // Looks at the ticket when the timer fires, not when it is set. Two quick messages start two
  // timers; the first adds an agent's message, and the second finds it and does nothing.
  const answerIfWaiting = () => {
    const isAnswered = ticket.messages.some(({ senderType }) => senderType === 'agent');
    if (ticket.status === 'open' && !isAnswered) answer(state, ticket, words);
  };
  // unref lets the process exit without waiting for this timer.
  setTimeout(answerIfWaiting, ANSWER_DELAY_MS).unref();
}

/**
 * Appends a message and moves updatedAt. Status and unread count are left to the callers, since
 * they depend on who is speaking.
 */
function addMessage(
  state: BackendState,
  ticket: Ticket,
  senderType: TicketMessage['senderType'],
  words: string,
  attachments: Json[] = [],
): void {
  ticket.messages.push({ id: newId(state), senderType, text: words, createdAt: now(), attachments });
  ticket.updatedAt = now();
}

/**
 * Leaves out the messages, which have a route of their own, and puts the last one in their place;
 * a ticket without messages gets null in both fields.
 */
function ticketRecord({ messages, ...ticket }: Ticket): Json {
  const last = messages.at(-1);
  return {
    ...ticket,
    lastMessage: last ? { text: last.text, createdAt: last.createdAt } : null,
    lastMessageAt: last?.createdAt ?? null,
  };
}

/**
 * Describes a stored file for the chat and throws for an unknown id, so it also serves as the
 * check of the ids a client sends. "video/mp4" gives the kind "video", "application/pdf" gives
 * "file".
 */
function attachmentRecord(state: BackendState, request: FastifyRequest, id: string): Json {
  const file = state.files.get(id);
  if (!file) throw new Refusal(400, 'attachment_not_found', 'Вложение не найдено');
  const [family] = file.type.split('/');
  return {
    id,
    kind: family === 'image' || family === 'video' ? family : 'file',
    url: `/files/${id}`,
    original_name: file.name,
    size: file.content.length,
  };
}

/**
 * Searches the caller's own tickets, so another account's id gets the same 404 as one that doesn't
 * exist.
 */
function ticketOf(state: BackendState, request: FastifyRequest): Ticket {
  const { tickets } = callerOf(state, request).account.messaging;
  const ticket = tickets.find((one) => one.id === param(request, 'id'));
  if (!ticket) throw new Refusal(404, 'ticket_not_found', 'Обращение не найдено');
  return ticket;
}
