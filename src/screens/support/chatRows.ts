/*
 * Turns a ticket's messages into the rows that the chat draws. Texts still on their way come out
 * of pendingIn in the same shape as the service's messages, so both can be joined in one list.
 * buildChatRows walks its list once, puts in the day lines and asks sameMessageGroup about both
 * neighbours of a message. A time that can't be read gives no day line, no group and an empty
 * clock text.
 */
import type { SupportMessage, SupportTicket } from '@/api/endpoints/support';
import type { Translate } from '@/i18n/useTranslation';
import type { Sent } from '@/messaging/support/outbox';
import { parseValidDate } from '@/tools/dates';

export interface ChatMessage extends SupportMessage {
  /** On messages that the service doesn't have yet. */
  deliveryStatus?: 'pending';
}

export type SupportChatRow =
  | { type: 'date'; id: string; label: string }
  | {
      type: 'message';
      id: string;
      message: ChatMessage;
      groupedAbove: boolean;
      groupedBelow: boolean;
      showAvatar: boolean;
    };

const GROUP_MS = 300_000;

/** The bubbles of the user's own words that the service doesn't show yet. */
export function pendingIn(ticket: SupportTicket | null, sent: readonly Sent[]): ChatMessage[] {
  const ticketId = ticket && String(ticket.id);
  // Without a ticket the id is null, which matches the sent texts whose ticketId is null as well.
  return sent
    .filter((one) => one.ticketId === ticketId && one.state !== 'unclear' && one.isFromUser && one.text)
    .map(({ id, text, createdAt }) => ({
      id,
      senderType: 'user',
      text,
      createdAt,
      deliveryStatus: 'pending',
    }));
}

/** The messages in their order, with a line before each new day. */
export function buildChatRows(
  messages: readonly ChatMessage[],
  t: Translate,
  language: string,
): SupportChatRow[] {
  const rows: SupportChatRow[] = [];
  let lastDay: string | null = null;
  messages.forEach((message, index) => {
    const date = parseValidDate(message.createdAt);
    const day = date && dayKey(date);
    // An unreadable time leaves lastDay as it was, so the next message of the same day gets no
    // second line.
    if (day && day !== lastDay) {
      rows.push({ type: 'date', id: `date-${day}`, label: dayLabel(date, t, language) });
      lastDay = day;
    }
    // Beyond either end of the list the neighbour is undefined, which counts as no group. A
    // message's groupedBelow and the next one's groupedAbove come from the same pair, so they
    // agree.
    const groupedBelow = sameMessageGroup(message, messages[index + 1]);
    rows.push({
      type: 'message',
      id: `message-${message.id}`,
      message,
      groupedAbove: sameMessageGroup(messages[index - 1], message),
      groupedBelow,
      showAvatar: message.senderType === 'agent' && !groupedBelow,
    });
  });
  return rows;
}

/** What one side writes within a few minutes is drawn as one group. */
export function sameMessageGroup(earlier: ChatMessage | undefined, later: ChatMessage | undefined): boolean {
  // A later system message needs no check of its own: after any other side the next line turns it
  // down.
  if (!earlier || !later || earlier.senderType === 'system') return false;
  if (earlier.senderType !== later.senderType) return false;
  const [from, to] = [parseValidDate(earlier.createdAt), parseValidDate(later.createdAt)];
  if (!from || !to || dayKey(from) !== dayKey(to)) return false;
  // The limit itself still joins: 300,000 ms is a group, 300,001 is not. The absolute value also
  // covers messages whose times run backwards.
  return Math.abs(to.getTime() - from.getTime()) <= GROUP_MS;
}

/** Hour and minute; empty when the service sent no usable time. */
export function messageTime(createdAt: string | undefined, language: string): string {
  const date = parseValidDate(createdAt);
  return date?.toLocaleTimeString(tagOf(language), { hour: '2-digit', minute: '2-digit' }) ?? '';
}

/** In the device's time zone. */
function dayKey(date: Date): string {
  return `${date.getFullYear()}-${date.getMonth()}-${date.getDate()}`;
}

function dayLabel(date: Date, t: Translate, language: string): string {
  const now = new Date();
  // Date turns day 0 into the last day of the month before, so 1 March gives the end of February.
  // Going back 24 hours instead could miss the day when the clocks change.
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
  if (dayKey(date) === dayKey(now)) return t('supportChat.today');
  if (dayKey(date) === dayKey(yesterday)) return t('supportChat.yesterday');
  // With undefined the year is left out: seen from 2026, "January 5" but "December 31, 2025".
  const year = date.getFullYear() === now.getFullYear() ? undefined : 'numeric';
  return date.toLocaleDateString(tagOf(language), { day: 'numeric', month: 'long', year });
}

function tagOf(language: string): string {
  return language.startsWith('ru') ? 'ru-RU' : 'en-US';
}
