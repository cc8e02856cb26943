import { apiService } from '@/api/apiService';
import type { SupportMessage, SupportTicket } from '@/api/endpoints/support';
import type { ApiFailure, ApiResult } from '@/api/result';
import { storage } from '@/core/storage';
import { getCachedSupportTickets, isSameTicket, replaceSupportTicketsInCache } from '@/queries/support';
import { isWithinLast, isWithinNext } from '@/tools/dates';
import { delay, withTimeout } from '@/tools/withTimeout';
import {
  arrivals,
  changeSent,
  forgetSent,
  isWithin,
  noteArrival,
  openOutbox,
  outbox,
  type Arrival,
  type Sent,
} from './outbox';

const UNANSWERED: ApiFailure = { success: false };
/** So long the service may be at work on a message. */
const PATIENCE_MS = 20_000;
/** What fails sooner than that, as without a network, isn't with the service. */
const AT_ONCE_MS = 1000;
/** The service itself says that it didn't take the message; a gateway in front of it can't know. */
const NOT_TAKEN: readonly (number | undefined)[] = [500, 503];
const LOOK_AGAIN_MS = 3000;
/** Long enough for the other origin to answer when the first one is silent. */
const LOOK_LIMIT_MS = 12_000;
const SETTLE_LIMIT_MS = 3000;

/**
 * Sends one message, and never the same one twice: what got no answer is looked for, at once and whenever the user
 * sends it again. Without a ticket it begins one. Ends with the ticket that has it.
 */
export async function deliver(
  { id }: Sent,
  given: SupportTicket | null,
  /** What the ticket is known to hold. */
  messages: readonly SupportMessage[] = [],
): Promise<ApiResult<SupportTicket>> {
  const isSameSession = storage.sameSession();
  const found: Arrival[] = [];
  const stop = arrivals.subscribe((arrival) => found.push(arrival));
  const arrivalOf = (one: Sent) => found.find(({ sent }) => sent.id === one.id);
  const inOutbox = () => outbox.get().sent.find((one) => one.id === id);
  try {
    const sent = inOutbox();
    if (!sent) return UNANSWERED;
    // A ticket that was begun before takes this message too, whatever it says.
    const earlier = unclear().filter((one) => isWithin(one, sent) || (!given && one.ticketId === null));
    if (!(await areSettled(earlier, arrivalOf)) || !isSameSession()) return UNANSWERED;
    const begun = earlier.filter(({ ticketId }) => ticketId === null).map(arrivalOf);
    const ticket = given ?? begun.find(Boolean)?.ticket ?? null;
    // What has arrived was taken out of it.
    const left = inOutbox();
    if (!left) return UNANSWERED;
    if (left.state === 'arrived') return { success: true, data: ticketWith(left.ticketId!) };

    const ticketId = ticket && String(ticket.id);
    const known = await readKnown(left, ticket, messages);
    // Without it nobody could tell later whether this one has arrived.
    if (!isSameSession() || !known) return UNANSWERED;
    const leftAt = Date.now();
    const leaving: Sent = { ...left, ticketId, known, openUntil: leftAt + PATIENCE_MS };
    changeSent(id, leaving);
    const answer = ticket
      ? await apiService.sendSupportMessage(ticket.id, leaving.text, [...leaving.attachmentIds])
      : await apiService.createSupportTicket(leaving.text, leaving.subject);
    if (!isSameSession()) return UNANSWERED;
    if (answer.success) {
      noteArrival(leaving, answer.data);
      return answer;
    }
    if (answer.httpStatus !== undefined && answer.httpStatus < 500) return answer;

    const isOver = isWithinLast(AT_ONCE_MS, leftAt) || NOT_TAKEN.includes(answer.httpStatus);
    const openUntil = isOver ? 0 : leaving.openUntil;
    await search(ticketId, () => arrivalOf(leaving) !== undefined, openUntil);
    if (!isSameSession()) return UNANSWERED;
    const arrival = arrivalOf(leaving);
    if (arrival) return { success: true, data: arrival.ticket };
    changeSent(id, { state: 'unclear', openUntil });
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
  const ticket = ticketWith(ticketId);
  const seen = outbox
    .get()
    .sent.filter((sent) => isHere(sent) && answer.data.some((one) => isNews(sent, one)));
  for (const sent of seen) if (sent.state !== 'arrived') noteArrival(sent, ticket);
  forgetSent([...arrived, ...seen].map(({ id }) => id));
  return answer;
}

const unclear = () => outbox.get().sent.filter(({ state }) => state === 'unclear');
const placesOf = (sent: readonly Sent[]) => [...new Set(sent.map(({ ticketId }) => ticketId))];

async function look(place: string | null): Promise<ApiResult> {
  return place === null ? readTickets() : readMessages(place);
}

function ticketWith(ticketId: SupportTicket['id']): SupportTicket {
  return getCachedSupportTickets()?.find(({ id }) => isSameTicket(id, ticketId)) ?? { id: ticketId };
}

/** Whether each is found or can't arrive any more. */
async function areSettled(
  sent: readonly Sent[],
  arrivalOf: (one: Sent) => Arrival | undefined,
): Promise<boolean> {
  for (const place of placesOf(sent)) {
    const here = sent.filter(({ ticketId }) => ticketId === place);
    const areFound = () => here.every(arrivalOf);
    const openUntil = Math.max(...here.map((one) => one.openUntil));
    if (!(await search(place, areFound, openUntil)) && !areFound()) return false;
  }
  return true;
}

/** Looks until it is found, or can't arrive any more. False when nobody could tell. */
async function search(place: string | null, isFound: () => boolean, openUntil: number): Promise<boolean> {
  for (;;) {
    const { success, httpStatus } = await withTimeout(look(place), LOOK_LIMIT_MS, () => UNANSWERED);
    // A guest who has signed in may have left the ticket behind.
    if (httpStatus === 403 || httpStatus === 404) return true;
    if (!success || isFound() || !isWithinNext(PATIENCE_MS, openUntil)) return success;
    await delay(LOOK_AGAIN_MS);
  }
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
