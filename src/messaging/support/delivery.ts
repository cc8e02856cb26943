import { apiService } from '@/api/apiService';
import type { SupportMessage, SupportTicket } from '@/api/endpoints/support';
import type { ApiFailure, ApiResult } from '@/api/result';
import { storage } from '@/core/storage';
import { getCachedSupportTickets, isSameTicket, replaceSupportTicketsInCache } from '@/queries/support';
import { isWithinNext } from '@/tools/dates';
import { delay, withTimeout } from '@/tools/withTimeout';
import {
  arrivals,
  changeSent,
  forgetSent,
  noteArrival,
  openOutbox,
  outbox,
  type Arrival,
  type Sent,
} from './outbox';

const UNANSWERED: ApiFailure = { success: false };
/** So long the service may be at work on a message. */
const PATIENCE_MS = 20_000;
const LOOK_AGAIN_MS = 3000;
/** Long enough for the other origin to answer when the first one is silent. */
const LOOK_LIMIT_MS = 12_000;
const SETTLE_LIMIT_MS = 3000;

/**
 * Sends one message, and never the same one twice: what got no answer is looked for, at once and whenever the user
 * sends it again. Without a ticket it begins one. Ends with the ticket that has it.
 */
export async function deliver(
  sent: Sent,
  given: SupportTicket | null,
  /** What the ticket is known to hold. */
  messages: readonly SupportMessage[] = [],
): Promise<ApiResult<SupportTicket>> {
  const isSameSession = storage.sameSession();
  const found: Arrival[] = [];
  const stop = arrivals.subscribe((arrival) => found.push(arrival));
  const own = () => found.find((one) => one.sent.id === sent.id || isTwin(one.sent, sent));
  try {
    let ticket = given;
    // A ticket that was begun before takes this message too, whatever it says.
    const earlier = unclear().filter((one) => isTwin(one, sent) || (!given && one.ticketId === null));
    for (const place of placesOf(earlier)) {
      const here = earlier.filter(({ ticketId }) => ticketId === place);
      const isTold = await search(
        place,
        () => found.length > 0,
        Math.max(...here.map((one) => one.openUntil)),
      );
      if (!isSameSession()) return UNANSWERED;
      const twin = own();
      if (twin) {
        forgetSent([sent.id]);
        return { success: true, data: twin.ticket };
      }
      if (!isTold) return UNANSWERED;
      ticket ??= found.find((one) => one.sent.ticketId === null)?.ticket ?? null;
    }

    const ticketId = ticket && String(ticket.id);
    const known = await readKnown(sent, ticket, messages);
    if (!isSameSession()) return UNANSWERED;
    const leaving: Sent = { ...sent, ticketId, known, openUntil: Date.now() + PATIENCE_MS };
    changeSent(sent.id, leaving);
    const answer = ticket
      ? await apiService.sendSupportMessage(ticket.id, sent.text, [...sent.attachmentIds])
      : await apiService.createSupportTicket(sent.text, sent.subject);
    if (!isSameSession()) return UNANSWERED;
    if (answer.success) {
      forgetTwins(sent);
      noteArrival(leaving, answer.data);
      return answer;
    }
    const isRefused = answer.httpStatus !== undefined && answer.httpStatus < 500;
    if (isRefused || !known) return answer;

    const openUntil = /timeout/i.test(answer.error ?? '') ? leaving.openUntil : 0;
    await search(ticketId, () => own() !== undefined, openUntil);
    if (!isSameSession()) return UNANSWERED;
    const arrival = own();
    if (arrival) return { success: true, data: arrival.ticket };
    changeSent(sent.id, { state: 'unclear', openUntil });
    return answer;
  } finally {
    stop();
  }
}

/** Looks for everything that may have arrived. A silent service doesn't keep the chat closed. */
export async function settleOutbox(): Promise<void> {
  await openOutbox();
  const looks = Promise.all(placesOf(unclear()).map(look));
  await withTimeout(looks, SETTLE_LIMIT_MS, () => undefined);
}

/** Everybody reads the lists here, so that what has arrived is found with whatever is read. */
export async function readTickets(): Promise<ApiResult<SupportTicket[]>> {
  const isSameSession = storage.sameSession();
  const cached = getCachedSupportTickets();
  const answer = await apiService.getSupportTickets();
  if (!isSameSession()) return UNANSWERED;
  if (!answer.success) return answer;
  // What was written meanwhile is newer.
  if (cached === getCachedSupportTickets()) replaceSupportTicketsInCache(answer.data);
  for (const sent of outbox.get().sent) {
    if (sent.ticketId !== null) continue;
    const ticket = answer.data.find((one) => isNews(sent, one));
    if (ticket) noteArrival(sent, ticket);
  }
  return answer;
}

/** `show` gets the messages in the moment in which the bubbles of those that have arrived go. */
export async function readMessages(
  ticketId: SupportTicket['id'],
  show: (messages: SupportMessage[]) => void = () => undefined,
): Promise<ApiResult<SupportMessage[]>> {
  const isSameSession = storage.sameSession();
  const isHere = (one: Sent) => one.ticketId === String(ticketId);
  const arrived = outbox.get().sent.filter((one) => isHere(one) && one.state === 'arrived');
  const answer = await apiService.getSupportMessages(ticketId);
  if (!isSameSession()) return UNANSWERED;
  if (!answer.success) return answer;
  show(answer.data);
  const ticket = getCachedSupportTickets()?.find(({ id }) => isSameTicket(id, ticketId)) ?? { id: ticketId };
  const seen = outbox
    .get()
    .sent.filter((sent) => isHere(sent) && answer.data.some((one) => isNews(sent, one)));
  for (const sent of seen) if (sent.state !== 'arrived') noteArrival(sent, ticket);
  forgetSent([...arrived, ...seen].map(({ id }) => id));
  return answer;
}

const unclear = () => outbox.get().sent.filter(({ state }) => state === 'unclear');
const placesOf = (sent: readonly Sent[]) => [...new Set(sent.map(({ ticketId }) => ticketId))];

async function look(place: string | null): Promise<boolean> {
  const answer = await (place === null ? readTickets() : readMessages(place));
  // A guest who has signed in may have left the ticket behind.
  return answer.success || answer.httpStatus === 403 || answer.httpStatus === 404;
}

/** Looks until it is found, or can't arrive any more. False when nobody could tell. */
async function search(place: string | null, isFound: () => boolean, openUntil: number): Promise<boolean> {
  for (;;) {
    const isTold = await withTimeout(look(place), LOOK_LIMIT_MS, () => false);
    if (!isTold || isFound() || !isWithinNext(PATIENCE_MS, openUntil)) return isTold;
    await delay(LOOK_AGAIN_MS);
  }
}

function isTwin(one: Sent, other: Sent): boolean {
  return one.text === other.text && String(one.attachmentIds) === String(other.attachmentIds);
}

/** Once it has arrived, an earlier try is no question any more. */
function forgetTwins(sent: Sent): void {
  const twins = unclear().filter((one) => isTwin(one, sent));
  forgetSent(twins.map(({ id }) => id));
}

function isLike(sent: Sent, one: SupportTicket | SupportMessage): boolean {
  if (sent.ticketId === null) return (one as SupportTicket).subject === sent.subject;
  const { senderType, text = '', attachments = [] } = one as SupportMessage;
  return senderType === 'user' && text === sent.text && attachments.length === sent.attachmentIds.length;
}

function isNews(sent: Sent, one: SupportTicket | SupportMessage): boolean {
  return sent.known !== null && !sent.known.includes(String(one.id)) && isLike(sent, one);
}

async function readKnown(
  sent: Sent,
  ticket: SupportTicket | null,
  messages: readonly SupportMessage[],
): Promise<string[] | null> {
  const ticketId = ticket && String(ticket.id);
  // No ticket is without a message, and one that has just arrived isn't in the list yet.
  const isRead =
    messages.length > 0 &&
    !outbox.get().sent.some((one) => one.ticketId === ticketId && one.state === 'arrived');
  const there = ticket
    ? isRead
      ? messages
      : (await apiService.getSupportMessages(ticket.id)).data
    : (getCachedSupportTickets() ?? (await apiService.getSupportTickets()).data);
  const place = { ...sent, ticketId };
  return there ? there.filter((one) => isLike(place, one)).map(({ id }) => String(id)) : null;
}
