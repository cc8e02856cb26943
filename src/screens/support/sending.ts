import { apiService } from '@/api/apiService';
import type { SupportMessage, SupportTicket } from '@/api/endpoints/support';
import { isRefused } from '@/api/result';
import { storage } from '@/core/storage';
import type { TextKey } from '@/i18n/textKey';
import { deliver } from '@/messaging/support/delivery';
import {
  beginSending,
  changeSent,
  giveBack,
  outbox,
  returnWaiting,
  supportDraft,
  type Sent,
} from '@/messaging/support/outbox';
import type { PickedFile } from '@/platform/pickers/types';
import { analyticsService } from '@/telemetry/analyticsService';
import { triggerHaptic } from '@/ui/haptics';
import { cutText } from '@/tools/halfCharacters';

/** The chat that messages are sent from. */
interface Chat {
  /** The result shows the ticket that took the message. */
  begin(): (ticket: SupportTicket) => void;
  activeTicket(): SupportTicket | null;
  /** The ticket that the next message joins: null when it begins one, undefined when nobody can tell. */
  findPlace(): Promise<SupportTicket | null | undefined>;
  messagesOf(ticket: SupportTicket): readonly SupportMessage[];
  loadMessages(ticket: SupportTicket): Promise<boolean>;
  /** Learns what the desk has done with it. */
  followTicket(ticket: SupportTicket): Promise<void>;
}

const SUBJECT_LENGTH = 80;
const SEND_FAILED = 'supportChat.sendError';
const CREATE_FAILED = 'supportChat.createTicketFailed';

/** Sends texts and files from a chat. It goes on when the chat is left. */
export function createSending(chat: Chat) {
  let isSendingHere = false;

  /** One send at a time, of whatever kind and from whatever chat: a second one does nothing. */
  async function whileSending(send: (show: (ticket: SupportTicket) => void) => Promise<void>): Promise<void> {
    if (outbox.get().isSending) return;
    const isSameSession = storage.sameSession();
    isSendingHere = true;
    outbox.patch({ isSending: true, error: null });
    try {
      await send(chat.begin());
    } finally {
      isSendingHere = false;
      if (isSameSession()) endSending();
    }
  }

  /** What waits is offered again as soon as the field is free. */
  function endSending(): void {
    outbox.patch({ isSending: false });
    const { waiting, error } = outbox.get();
    if (waiting.length === 0) return;
    outbox.patch({ error: error ?? SEND_FAILED });
    if (supportDraft.get() === '') returnWaiting();
  }

  function fail(sent: Sent, error: TextKey): void {
    giveBack(sent, error);
    triggerHaptic('error');
  }

  async function findPlace(sent: Sent): Promise<SupportTicket | null | undefined> {
    const ticket = await chat.findPlace();
    if (ticket && sent.ticketId === null) changeSent(sent.id, { ticketId: String(ticket.id) });
    return ticket;
  }

  async function sendText(text: string, { keepDraft = false } = {}): Promise<void> {
    const words = text.trim();
    if (!words) return;
    await whileSending(async (show) => {
      triggerHaptic('light');
      const isSameSession = storage.sameSession();
      const sent = beginSending(
        { text: words, subject: subjectFromText(words), ticketId: idOf(chat.activeTicket()) },
        { keepDraft },
      );
      const ticket = await findPlace(sent);
      if (!isSameSession()) return;
      if (ticket === undefined) return fail(sent, SEND_FAILED);
      const answer = await deliver(sent, ticket, ticket ? chat.messagesOf(ticket) : []);
      if (!isSameSession()) return;
      if (!answer.success) {
        fail(sent, ticket ? SEND_FAILED : CREATE_FAILED);
        reportFailure(ticket, answer.error);
        // The desk may have closed it.
        if (ticket) void chat.followTicket(ticket);
        return;
      }
      show(answer.data);
      analyticsService.trackNow(
        ticket ? 'support_message_sent' : 'support_ticket_created',
        { ticket_id: answer.data.id, text_length: words.length },
        { status: 'success' },
      );
      await chat.loadMessages(answer.data);
      triggerHaptic('success');
    });
  }

  /** The file goes up first, then the message that carries it. Without a ticket `firstMessage` begins one. */
  async function sendFile(
    text: string,
    file: PickedFile,
    firstMessage: { text: string; subject: string },
  ): Promise<void> {
    await whileSending(async (show) => {
      const isSameSession = storage.sameSession();
      const sent = beginSending(
        { text: text.trim(), hasFile: true, ticketId: idOf(chat.activeTicket()) },
        { keepDraft: text !== supportDraft.get() },
      );
      let ticket = await findPlace(sent);
      if (!isSameSession()) return;
      if (ticket === undefined) return fail(sent, SEND_FAILED);
      if (!ticket) {
        const begun = outbox.get().file?.ticket ?? (await beginTicket(firstMessage));
        if (!isSameSession()) return;
        if (!begun) return fail(sent, CREATE_FAILED);
        ticket = begun;
        outbox.patch({ file: { ...file, ...outbox.get().file, ticket } });
        changeSent(sent.id, { ticketId: idOf(ticket) });
        show(ticket);
      }
      const attachmentId = await upload(ticket, file);
      if (!isSameSession()) return;
      if (attachmentId === null) return fail(sent, 'supportChat.uploadFailed');
      changeSent(sent.id, { attachmentIds: [attachmentId] });
      const answer = await deliver(sent, ticket, chat.messagesOf(ticket));
      if (!isSameSession()) return;
      if (!answer.success) {
        // The desk may have closed it: the next try begins another one.
        if (isRefused(answer)) outbox.patch({ file: { ...file, ...outbox.get().file, ticket: undefined } });
        void chat.followTicket(ticket);
        return fail(sent, SEND_FAILED);
      }
      outbox.patch({ file: null });
      show(answer.data);
      await chat.loadMessages(answer.data);
      triggerHaptic('success');
    });
  }

  return { sendText, sendFile, isHere: () => isSendingHere };
}

/** Half an emoji at its end could make the service refuse the whole message. */
export function subjectFromText(text: string): string {
  const line = text.trim().replace(/\s+/g, ' ');
  return cutText(line, SUBJECT_LENGTH).trimEnd();
}

const idOf = (ticket: SupportTicket | null) => ticket && String(ticket.id);

async function beginTicket(message: { text: string; subject: string }): Promise<SupportTicket | null> {
  const sent = beginSending({ ...message, isFromUser: false });
  const { data } = await deliver(sent, null);
  if (!data) giveBack(sent, CREATE_FAILED);
  return data ?? null;
}

/** What went up already doesn't go up again. */
async function upload(ticket: SupportTicket, file: PickedFile): Promise<string | number | null> {
  const isSameSession = storage.sameSession();
  const ticketId = String(ticket.id);
  const earlier = outbox.get().file?.uploaded;
  if (earlier?.ticketId === ticketId) return earlier.id;
  const { data } = await apiService.uploadSupportAttachment(ticket.id, {
    uri: file.uri,
    name: file.fileName || 'attachment',
    type: file.type || 'application/octet-stream',
  });
  if (!data || !isSameSession()) return null;
  outbox.patch({ file: { ...file, ...outbox.get().file, uploaded: { ticketId, id: data.id } } });
  return data.id;
}

function reportFailure(ticket: SupportTicket | null, reason: string | undefined): void {
  analyticsService.trackNow(
    'support_error',
    ticket ? { action: 'send_message', ticket_id: ticket.id, reason } : { action: 'create_ticket', reason },
    {
      status: 'failed',
      errorCode: ticket ? 'SUPPORT_SEND_FAILED' : 'SUPPORT_CREATE_FAILED',
      severity: 'error',
    },
  );
}
