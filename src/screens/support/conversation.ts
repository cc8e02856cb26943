import { replaceEqualDeep } from '@tanstack/react-query';
import { apiService } from '@/api/apiService';
import type { SupportMessage, SupportTicket } from '@/api/endpoints/support';
import { storage } from '@/core/storage';
import { appState } from '@/platform/appState';
import type { PickedFile } from '@/platform/pickers/types';
import {
  getCachedSupportTickets,
  isSameTicket,
  markSupportTicketReadInCache,
  upsertSupportTicketInCache,
} from '@/queries/support';
import { analyticsService } from '@/telemetry/analyticsService';
import { createStore } from '@/tools/store';
import { triggerHaptic } from '@/ui/haptics';
import { deliver, readMessages, readTickets, settleOutbox } from './delivery';
import {
  arrivals,
  attendOutbox,
  beginSending,
  changeSent,
  giveBack,
  keepOutbox,
  outbox,
  patchOutbox,
  returnWaiting,
  supportDraft,
  type Sent,
} from './outbox';

interface ConversationState {
  /** None until the first message has made one. */
  ticket: SupportTicket | null;
  /** As the service has them; what is on its way stands in the outbox. */
  messages: SupportMessage[];
  isLoading: boolean;
  isRefreshing: boolean;
  isClosing: boolean;
  /** Key of the text that says what went wrong last, other than with a message of the user. */
  error: string | null;
  /** Grows with everything that the user sends. */
  sent: number;
}

/** The ticket to show: without an id the newest open one, or none when a new one is to be made. */
export interface ConversationTarget {
  ticketId: string;
  forceNew: boolean;
}

const SUBJECT_LENGTH = 80;
const LOAD_FAILED = 'supportChat.loadMessagesFailed';
const OPEN_FAILED = 'supportChat.openSupportFailed';
const CLOSE_FAILED = 'supportChat.closeTicketFailed';
const SEND_FAILED = 'supportChat.sendError';
const CREATE_FAILED = 'supportChat.createTicketFailed';

/** One conversation with the support desk, as its screen shows it. What the user sends belongs to the outbox. */
export function createConversation() {
  const store = createStore<ConversationState>({
    ticket: null,
    messages: [],
    isLoading: true,
    isRefreshing: false,
    isClosing: false,
    error: null,
    sent: 0,
  });
  let target: ConversationTarget = { ticketId: '', forceNew: false };
  /** Without it a reply could begin a new ticket. */
  let isTicketKnown = false;
  let isSendingHere = false;
  let openings = 0;
  let loads = 0;
  let lastShownLoad = 0;

  const patch = (changes: Partial<ConversationState>) => store.set((now) => ({ ...now, ...changes }));
  const isCurrent = ({ id }: SupportTicket) => {
    const { ticket } = store.get();
    return ticket !== null && isSameTicket(ticket.id, id);
  };
  const activeTicket = () => activeTicketOf(store.get());
  function showTicket(ticket: SupportTicket | null): void {
    if (!ticket || !isCurrent(ticket)) patch({ messages: [] });
    patch({ ticket: replaceEqualDeep(store.get().ticket, ticket) });
  }

  async function open(wanted = target): Promise<void> {
    target = wanted;
    isTicketKnown = target.forceNew;
    const opening = ++openings;
    patch({ isLoading: true, error: null });
    const settled = settleOutbox();
    if (target.forceNew) {
      showTicket(null);
      await settled;
      if (opening === openings) patch({ isLoading: false });
      return;
    }
    const isSameSession = storage.sameSession();
    await Promise.all([findTicket(), settled]);
    if (opening !== openings) return;
    // Somebody else has signed in: their tickets are the ones to show.
    if (!isSameSession()) return open();
    if (!isTicketKnown) return patch({ isLoading: false, error: OPEN_FAILED });
    const { ticket } = store.get();
    const isLoaded = !ticket || (await loadMessages(ticket));
    if (opening !== openings) return;
    // An empty page would say that nothing was ever written.
    const isMissing = !isLoaded && store.get().messages.length === 0;
    patch({ isLoading: false, ...(isMissing && { error: LOAD_FAILED }) });
  }

  /** Shows the ticket that is meant. Without an answer the known list serves. */
  async function findTicket(): Promise<void> {
    const opening = openings;
    const isSameSession = storage.sameSession();
    const answer = await readTickets();
    if (opening !== openings || !isSameSession()) return;
    const tickets = answer.success ? answer.data : getCachedSupportTickets();
    // What a chat before this one is sending shows here, and makes the ticket.
    const isBeginning =
      !isSendingHere && outbox.get().sent.some((one) => one.state === 'sending' && one.ticketId === null);
    const newest = tickets?.find(({ status }) => status !== 'closed') ?? tickets?.[0];
    const ticket = target.ticketId
      ? tickets?.find(({ id }) => isSameTicket(id, target.ticketId))
      : isBeginning
        ? undefined
        : newest;
    isTicketKnown = answer.success || ticket !== undefined || (tickets !== undefined && !target.ticketId);
    showTicket(ticket ?? null);
  }

  /** Late answers never replace what a later request has shown, nor stand under another ticket. */
  async function loadMessages(ticket: SupportTicket): Promise<boolean> {
    const load = ++loads;
    const answer = await readMessages(ticket.id, (messages) => {
      if (!isCurrent(ticket) || load < lastShownLoad) return;
      lastShownLoad = load;
      const { messages: shown, error } = store.get();
      patch({
        // What hasn't changed keeps its identity and isn't drawn again.
        messages: replaceEqualDeep(shown, messages),
        error: error === LOAD_FAILED ? null : error,
      });
    });
    // Nobody has read what came in the background. Neither the messages nor the next text wait for this.
    if (answer.success && appState.current() === 'active') void followTicket(ticket);
    return answer.success;
  }

  /** Marks it as read, then learns what the desk has done with it. */
  async function followTicket(ticket: SupportTicket): Promise<void> {
    const isSameSession = storage.sameSession();
    await apiService.markSupportTicketRead(ticket.id);
    if (!isSameSession()) return;
    markSupportTicketReadInCache(ticket.id);
    const before = store.get().ticket;
    const { data } = await readTickets();
    const latest = data?.find(({ id }) => isSameTicket(id, ticket.id));
    // What was sent or closed meanwhile has brought a newer one.
    if (!latest || !isCurrent(ticket) || before !== store.get().ticket) return;
    showTicket({ ...latest, unreadForUser: 0 });
  }

  async function refresh(): Promise<void> {
    patch({ error: null });
    // A closed ticket that was begun here stays in sight: opening anew would begin another.
    const ticket = activeTicket() ?? (target.forceNew ? store.get().ticket : null);
    // The first message is about to make one, which an older list doesn't have.
    if (!ticket) return outbox.get().isSending ? undefined : open();
    patch({ isRefreshing: true });
    const isLoaded = await loadMessages(ticket);
    patch({ isRefreshing: false });
    if (!isLoaded && isCurrent(ticket)) patch({ error: LOAD_FAILED });
  }

  async function poll(): Promise<void> {
    if (appState.current() !== 'active') return;
    const ticket = activeTicket();
    if (ticket) await loadMessages(ticket);
    else if (outbox.get().sent.some(({ state }) => state === 'unclear')) await settleOutbox();
  }

  /** One send at a time, of whatever kind and from whatever chat: a second one does nothing. */
  async function whileSending(send: () => Promise<void>): Promise<void> {
    if (outbox.get().isSending) return;
    const isSameSession = storage.sameSession();
    isSendingHere = true;
    patch({ error: null, sent: store.get().sent + 1 });
    patchOutbox({ isSending: true, error: null });
    try {
      await send();
    } finally {
      isSendingHere = false;
      if (isSameSession()) endSending();
    }
  }

  function endSending(): void {
    patchOutbox({ isSending: false });
    const { waiting, error } = outbox.get();
    if (waiting.length === 0) return;
    patchOutbox({ error: error ?? SEND_FAILED });
    if (supportDraft.get() === '') returnWaiting();
  }

  function fail(sent: Sent, error: string): void {
    giveBack(sent, error);
    triggerHaptic('error');
  }

  /** The ticket that the next message joins: null when it begins one, undefined when nobody can tell. */
  async function findPlace(sent: Sent): Promise<SupportTicket | null | undefined> {
    if (!isTicketKnown) {
      await findTicket();
      changeSent(sent.id, { ticketId: idOf(activeTicket()) });
    }
    return isTicketKnown ? activeTicket() : undefined;
  }

  /** The answer to a message is its ticket. The user may look at another one by now. */
  function followMessage(ticket: SupportTicket, wanted: ConversationTarget): void {
    upsertSupportTicketInCache(ticket);
    if (wanted === target) showTicket(ticket);
  }

  async function sendText(text: string, { keepDraft = false } = {}): Promise<void> {
    const words = text.trim();
    if (!words) return;
    await whileSending(async () => {
      triggerHaptic('light');
      const isSameSession = storage.sameSession();
      const wanted = target;
      const sent = beginSending(
        { text: words, subject: subjectFromText(words), ticketId: idOf(activeTicket()) },
        { keepDraft },
      );
      const ticket = await findPlace(sent);
      if (!isSameSession()) return;
      if (ticket === undefined) return fail(sent, SEND_FAILED);
      const answer = await deliver(sent, ticket, store.get().messages);
      if (!isSameSession()) return;
      if (!answer.success) {
        fail(sent, ticket ? SEND_FAILED : CREATE_FAILED);
        reportFailure(ticket, answer.error);
        // The desk may have closed it.
        if (ticket) void followTicket(ticket);
        return;
      }
      followMessage(answer.data, wanted);
      analyticsService.trackNow(
        ticket ? 'support_message_sent' : 'support_ticket_created',
        { ticket_id: answer.data.id, text_length: words.length },
        { status: 'success' },
      );
      await loadMessages(answer.data);
      triggerHaptic('success');
    });
  }

  /** The file goes up first, then the message that carries it. */
  async function sendFile(
    text: string,
    file: PickedFile,
    firstMessage: { text: string; subject: string },
  ): Promise<void> {
    await whileSending(async () => {
      const isSameSession = storage.sameSession();
      const wanted = target;
      const sent = beginSending(
        { text: text.trim(), hasFile: true, ticketId: idOf(activeTicket()) },
        { keepDraft: text !== supportDraft.get() },
      );
      let ticket = await findPlace(sent);
      if (!isSameSession()) return;
      if (ticket === undefined) return fail(sent, SEND_FAILED);
      if (!ticket) {
        const first = beginSending({ ...firstMessage, isFromUser: false });
        const made = await deliver(first, null);
        if (!isSameSession()) return;
        if (!made.success) {
          giveBack(first, CREATE_FAILED);
          return fail(sent, CREATE_FAILED);
        }
        ticket = made.data;
        changeSent(sent.id, { ticketId: idOf(ticket) });
        followMessage(ticket, wanted);
      }
      const attachmentId = await upload(ticket, file);
      if (!isSameSession()) return;
      if (attachmentId === null) return fail(sent, 'supportChat.uploadFailed');
      const whole = { ...sent, ticketId: idOf(ticket), attachmentIds: [attachmentId] };
      const answer = await deliver(whole, ticket, store.get().messages);
      if (!isSameSession()) return;
      if (!answer.success) {
        void followTicket(ticket);
        return fail(sent, SEND_FAILED);
      }
      patchOutbox({ file: null });
      followMessage(answer.data, wanted);
      await loadMessages(answer.data);
      triggerHaptic('success');
    });
  }

  async function close(): Promise<void> {
    const ticket = activeTicket();
    if (!ticket || store.get().isClosing) return;
    patch({ isClosing: true, error: null });
    const isSameSession = storage.sameSession();
    const answer = await apiService.closeSupportTicket(ticket.id);
    patch({ isClosing: false });
    if (!isSameSession()) return;
    if (!answer.success) {
      patch({ error: CLOSE_FAILED });
      return triggerHaptic('error');
    }
    upsertSupportTicketInCache(answer.data);
    if (isCurrent(ticket)) showTicket(answer.data);
    triggerHaptic('success');
  }

  /** A message that was sent from a chat before this one has arrived. */
  function followArrival(ticket: SupportTicket): void {
    const { ticket: shown, isLoading } = store.get();
    if (isSendingHere || isLoading || (shown && !isCurrent(ticket))) return;
    showTicket(ticket);
    void loadMessages(ticket);
  }

  return {
    store,
    draft: supportDraft,
    open,
    refresh,
    poll,
    sendText,
    sendFile,
    close,
    /** The chat is in sight until the result is called. What is on its way goes on after that. */
    attend(): () => void {
      const leaveOutbox = attendOutbox();
      const stopFollowing = arrivals.subscribe(({ ticket }) => followArrival(ticket));
      return () => {
        stopFollowing();
        leaveOutbox();
      };
    },
    type(text: string): void {
      supportDraft.set(text);
      keepOutbox();
      if (store.get().error) patch({ error: null });
      const { error, waiting } = outbox.get();
      if (error && waiting.length === 0) patchOutbox({ error: null });
    },
    /** Does again what has failed; what failed last comes first. */
    async retry(sendTyped: (text: string, hasFile: boolean) => Promise<void>): Promise<void> {
      const { error } = store.get();
      if (error) return error === CLOSE_FAILED ? close() : refresh();
      const { waiting } = outbox.get();
      const [next] = waiting;
      if (!next) return sendTyped(supportDraft.get(), true);
      patchOutbox({ waiting: waiting.slice(1) });
      return sendTyped(next.text, next.hasFile);
    },
    showError: (error: string | null) => patch({ error }),
  };
}

export type Conversation = ReturnType<typeof createConversation>;

/** The one that messages go to: a closed ticket takes none. */
export function activeTicketOf({ ticket }: ConversationState): SupportTicket | null {
  return ticket?.status === 'closed' ? null : ticket;
}

/** Half an emoji at its end could make the service refuse the whole message. */
export function subjectFromText(text: string): string {
  const line = text.trim().replace(/\s+/g, ' ');
  return line.slice(0, SUBJECT_LENGTH).replace(/[\uD800-\uDBFF]$/, '');
}

const idOf = (ticket: SupportTicket | null) => ticket && String(ticket.id);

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
  patchOutbox({ file: { ...file, uploaded: { ticketId, id: data.id } } });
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
