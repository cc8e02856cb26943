/*
 * Talks to the support desk: lists tickets and messages, sends new ones, closes tickets and
 * uploads attachments. Lists pass through `recordsIn`, which drops entries without an id and hands
 * the others to a builder that copies only known fields. Answers to writes are handed on as sent.
 * A file is uploaded first, and the id returned for it then goes out with the message.
 */
import type { ApiResult } from '@/api/result';
import { api } from '@/api/transport';
import { uploadForm } from '@/api/upload';
import { asRecord, numberFrom, stringFrom, withoutAbsent, type JsonRecord } from '@/tools/jsonRecord';
import { apiPath } from '@/tools/path';
import { formParts } from '@/platform/formParts';
import type { FileReference } from '@/platform/formParts/types';

import { resultOf } from './envelope';

/** As the backend sends it; ids are compared as text. */
export interface SupportTicket {
  id: string | number;
  subject?: string;
  /** "open", "answered" or "closed". */
  status?: string;
  unreadForUser?: number;
  lastMessage?: { text?: string; createdAt?: string } | null;
  lastMessageAt?: string | null;
  updatedAt?: string | null;
}

export interface SupportAttachment {
  id: string | number;
  /** "image", "video" or whatever other files are called. */
  kind?: string;
  url?: string;
  thumbnailUrl?: string;
  original_name?: string;
  /** Bytes. */
  size?: number;
}

export interface SupportMessage {
  id: string | number;
  /** "user", "agent" or "system". */
  senderType?: string;
  text?: string;
  createdAt?: string;
  attachments?: SupportAttachment[];
}

/**
 * A message whose answer got lost may have arrived all the same, so these requests are never repeated by
 * themselves: without an HTTP status in the result, look what the service has before sending again.
 */
const postOnce = (path: string, body: unknown) =>
  api.request({ method: 'POST', path, body, timeout: 8000, _fallbackTried: true });

/**
 * An answer that is no list fails with the format text, while an empty list is a success with no
 * tickets.
 */
export function getSupportTickets(): Promise<ApiResult<SupportTicket[]>> {
  return resultOf(
    api.get('/support/tickets/', { timeout: 8000 }),
    (data) => recordsIn(data, ticketOf),
    'Неверный формат тикетов поддержки',
  );
}

/**
 * Sent through `postOnce`, since a repeat could open a second ticket. The ticket in the answer
 * does not go through `ticketOf`, so its fields are as the backend sent them.
 */
export function createSupportTicket(text: string, subject?: string): Promise<ApiResult<SupportTicket>> {
  return resultOf(
    postOnce('/support/tickets/', { text, subject }),
    undefined,
    'Неверный формат тикета поддержки',
  );
}

export function getSupportMessages(ticketId: string | number): Promise<ApiResult<SupportMessage[]>> {
  return resultOf(
    api.get(apiPath`/support/tickets/${ticketId}/messages/`, { timeout: 8000 }),
    (data) => recordsIn(data, messageOf),
    'Неверный формат сообщений поддержки',
  );
}

/**
 * The ids are those returned by `uploadSupportAttachment`, so uploads must be finished before this
 * call. The answer is the ticket, not the message, and a lost answer is not followed by an
 * automatic repeat.
 */
export function sendSupportMessage(
  ticketId: string | number,
  text: string,
  attachmentIds: (string | number)[] = [],
): Promise<ApiResult<SupportTicket>> {
  return resultOf(
    postOnce(apiPath`/support/tickets/${ticketId}/messages/`, { text, attachment_ids: attachmentIds }),
    undefined,
    'Неверный формат ответа поддержки',
  );
}

/**
 * One address serves both directions: false closes the ticket and true opens it again. The request
 * states the wanted state, so it does not need `postOnce`: sending it twice asks for the same
 * thing.
 */
export function closeSupportTicket(
  ticketId: string | number,
  reopen = false,
): Promise<ApiResult<SupportTicket>> {
  return resultOf(
    api.post(apiPath`/support/tickets/${ticketId}/close/`, { reopen }, { timeout: 8000 }),
    undefined,
    'Неверный формат тикета поддержки',
  );
}

export async function markSupportTicketRead(ticketId: string | number): Promise<void> {
  // A failed request is swallowed, because a missed read mark should not disturb the reading.
  // Callers get no sign of the failure.
  await api.post(apiPath`/support/tickets/${ticketId}/read/`).catch(() => undefined);
}

export function uploadSupportAttachment(
  ticketId: string | number,
  file: FileReference,
): Promise<ApiResult<{ id: string | number }>> {
  // The form is built inside the request function, so a file that cannot be read gives a failed
  // result like a failed upload does.
  return resultOf(
    async () => {
      const form = new FormData();
      // Form fields hold text, so a numeric id is converted first.
      form.append('ticket_id', String(ticketId));
      // Has to be awaited: otherwise the form could be sent before the file is in it.
      await formParts.appendFile(form, 'file', file);
      return uploadForm('/support/attachments/', form);
    },
    undefined,
    'Неверный формат вложения поддержки',
  );
}

/** Undefined for what is no list. What has no id is no record, and is left out. */
function recordsIn<T>(data: unknown, build: (record: JsonRecord, id: string | number) => T): T[] | undefined {
  // Undefined, unlike an empty list, tells `resultOf` that the format is wrong. For attachments
  // inside a message it merely leaves that field without a value.
  if (!Array.isArray(data)) return undefined;
  // Returning a list of one or none per item lets a single pass both convert and filter, with the
  // order kept.
  return data.flatMap((item) => {
    const record = asRecord(item);
    const id = record?.id;
    // Zero is a valid id but empty text is not: of `{ id: 0 }`, `{ id: '' }` and `{ id: 'a' }` the
    // first and the last remain. The id goes to the builder separately because its type has been
    // checked here.
    return record && (typeof id === 'number' || (typeof id === 'string' && id)) ? [build(record, id)] : [];
  });
}

/**
 * Only the fields named here get through, so anything else the backend adds to a ticket stays out
 * of the application.
 */
const ticketOf = (record: JsonRecord, id: string | number): SupportTicket => {
  // The last message is checked on its own, so a malformed one costs the preview but not the
  // ticket.
  const last = asRecord(record.lastMessage);
  return withoutAbsent<SupportTicket>({
    id,
    subject: stringFrom(record.subject),
    status: stringFrom(record.status),
    unreadForUser: numberFrom(record.unreadForUser),
    lastMessage:
      last && withoutAbsent({ text: stringFrom(last.text), createdAt: stringFrom(last.createdAt) }),
    lastMessageAt: stringFrom(record.lastMessageAt),
    updatedAt: stringFrom(record.updatedAt),
  });
};

/**
 * Attachments go through the same filter as the messages: one without an id is dropped, and the
 * message itself stays.
 */
const messageOf = (record: JsonRecord, id: string | number): SupportMessage =>
  withoutAbsent<SupportMessage>({
    id,
    senderType: stringFrom(record.senderType),
    // As it was sent: by its text the application knows its own message again.
    text: typeof record.text === 'string' ? record.text : undefined,
    createdAt: stringFrom(record.createdAt),
    attachments: recordsIn(record.attachments, attachmentOf),
  });

/**
 * Runs once per attachment that has an id. The other fields are optional, so a file without a
 * thumbnail or a size is still listed.
 */
const attachmentOf = (record: JsonRecord, id: string | number): SupportAttachment =>
  withoutAbsent<SupportAttachment>({
    id,
    kind: stringFrom(record.kind),
    url: stringFrom(record.url),
    thumbnailUrl: stringFrom(record.thumbnailUrl),
    original_name: stringFrom(record.original_name),
    size: numberFrom(record.size),
  });
