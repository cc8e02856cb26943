import { replaceEqualDeep } from '@tanstack/react-query';
import { apiService } from '@/api/apiService';
import type { SupportMessage, SupportTicket } from '@/api/endpoints/support';
import { storage } from '@/core/storage';
import type { TextKey } from '@/i18n/textKey';
import { readMessages, readTickets, settleOutbox } from '@/messaging/support/delivery';
import {
  arrivals,
  attendOutbox,
  keepOutbox,
  outbox,
  supportDraft,
  type Arrival,
} from '@/messaging/support/outbox';
import { appState } from '@/platform/appState';
import {
  getCachedSupportTickets,
  isSameTicket,
  markSupportTicketReadInCache,
  upsertSupportTicketInCache,
} from '@/queries/support';
import { createStore } from '@/tools/store';
import { withTimeout } from '@/tools/withTimeout';
import { triggerHaptic } from '@/ui/haptics';
import { createSending } from './sending';

interface ConversationState {
  /** None until the first message has made one. */
  ticket: SupportTicket | null;
  /** Else nobody could tell which ticket is meant, and a reply could begin a new one. */
  isTicketKnown: boolean;
  /** As the service has them; what is on its way stands in the outbox. */
  messages: SupportMessage[];
  isLoading: boolean;
  isRefreshing: boolean;
  isClosing: boolean;
  /** Key of the text that says what went wrong last, other than with a message of the user. */
  error: TextKey | null;
  /** Grows with everything that the user sends. */
  sent: number;
}

/** The ticket to show: without an id the newest open one, or none when a new one is to be made. */
export interface ConversationTarget {
  ticketId: string;
  forceNew: boolean;
}

const LOAD_FAILED = 'supportChat.loadMessagesFailed';
const OPEN_FAILED = 'supportChat.openSupportFailed';
const CLOSE_FAILED = 'supportChat.closeTicketFailed';
/** Nobody looks at an empty page for longer. Long enough for the other origin to answer when the first is silent. */
const READ_LIMIT_MS = 12_000;

/** One conversation with the support desk, as its screen shows it. What the user sends belongs to the outbox. */
export function createConversation(isInFront = () => true) {
  const store = createStore<ConversationState>({
    ticket: null,
    isTicketKnown: false,
    messages: [],
    isLoading: true,
    isRefreshing: false,
    isClosing: false,
    error: null,
    sent: 0,
  });
  let target: ConversationTarget = { ticketId: '', forceNew: false };
  let openings = 0;
  let loads = 0;
  let lastShownLoad = 0;

  const { patch } = store;
  const isInSight = () => appState.current() === 'active' && isInFront();
  const isCurrent = ({ id }: SupportTicket) => {
    const { ticket } = store.get();
    return ticket !== null && isSameTicket(ticket.id, id);
  };
  const activeTicket = () => activeTicketOf(store.get());
  function showTicket(ticket: SupportTicket | null): void {
    if (!ticket || !isCurrent(ticket)) patch({ messages: [] });
    if (ticket?.status === 'closed' && store.get().error === CLOSE_FAILED) patch({ error: null });
    patch({ ticket: replaceEqualDeep(store.get().ticket, ticket) });
  }

  async function open(wanted = target): Promise<void> {
    target = wanted;
    const opening = ++openings;
    patch({ isLoading: true, isTicketKnown: target.forceNew, error: null });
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
    await showMessages();
  }

  async function showMessages(): Promise<void> {
    const opening = openings;
    const { ticket, isTicketKnown } = store.get();
    if (!isTicketKnown) return patch({ isLoading: false, error: OPEN_FAILED });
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
    const isOver = () => opening !== openings || !isSameSession();
    const reading = readTickets();
    const answer = await withTimeout(reading, READ_LIMIT_MS, () => null);
    if (isOver()) return;
    chooseTicket(answer?.data);
    if (answer) return;
    void reading.then(({ data }) => {
      // Whoever sees a ticket by now, or is about to begin one, stays there.
      if (!data || isOver() || store.get().ticket || outbox.get().isSending) return;
      chooseTicket(data);
      void showMessages();
    });
  }

  function chooseTicket(answer: SupportTicket[] | undefined): void {
    const tickets = answer ?? getCachedSupportTickets();
    // What a chat before this one is sending shows here, and makes the ticket.
    const isBeginning =
      !sending.isHere() && outbox.get().sent.some((one) => one.state === 'sending' && one.ticketId === null);
    const newest = tickets?.find(({ status }) => status !== 'closed') ?? tickets?.[0];
    const ticket = target.ticketId
      ? tickets?.find(({ id }) => isSameTicket(id, target.ticketId))
      : isBeginning
        ? undefined
        : newest;
    const isTicketKnown =
      answer !== undefined || ticket !== undefined || (tickets !== undefined && !target.ticketId);
    const { error } = store.get();
    patch({ isTicketKnown, error: isTicketKnown && error === OPEN_FAILED ? null : error });
    showTicket(ticket ?? null);
  }

  /** Late answers never replace what a later request has shown, nor stand under another ticket. */
  async function loadMessages(ticket: SupportTicket): Promise<boolean> {
    const load = ++loads;
    const reading = readMessages(ticket.id, (messages) => {
      if (!isCurrent(ticket) || load < lastShownLoad) return;
      lastShownLoad = load;
      const { messages: shown, error } = store.get();
      patch({
        // What hasn't changed keeps its identity and isn't drawn again.
        messages: replaceEqualDeep(shown, messages),
        error: error === LOAD_FAILED ? null : error,
      });
      // Nobody has read what came out of sight. Neither the messages nor the next text wait for this.
      if (isInSight()) void markRead(ticket);
    });
    const loading = reading.then(({ success }) => success);
    return withTimeout(loading, READ_LIMIT_MS, () => false);
  }

  async function markRead(ticket: SupportTicket): Promise<void> {
    const isSameSession = storage.sameSession();
    await apiService.markSupportTicketRead(ticket.id);
    if (!isSameSession()) return;
    markSupportTicketReadInCache(ticket.id);
    await followTicket(ticket);
  }

  /** Learns what the desk has done with it. */
  async function followTicket(ticket: SupportTicket): Promise<void> {
    const before = store.get().ticket;
    const { data } = await readTickets();
    const latest = data?.find(({ id }) => isSameTicket(id, ticket.id));
    // What was sent or closed meanwhile has brought a newer one.
    if (!latest || !isCurrent(ticket) || before !== store.get().ticket) return;
    showTicket(latest);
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

  /** Also a closed ticket may have got a reply while nobody looked. */
  async function look(ticket = store.get().ticket): Promise<void> {
    if (!isInSight() || store.get().isLoading) return;
    if (ticket) await loadMessages(ticket);
    else if (outbox.get().sent.some(({ state }) => state === 'unclear')) await settleOutbox();
  }

  /** The ticket that the next message joins: null when it begins one, undefined when nobody can tell. */
  async function findPlace(): Promise<SupportTicket | null | undefined> {
    if (!store.get().isTicketKnown) await findTicket();
    return store.get().isTicketKnown ? activeTicket() : undefined;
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

  /** A message that was sent from a chat before this one has arrived, here or in the ticket that it began. */
  function followArrival({ sent, ticket }: Arrival): void {
    const { ticket: shown, isLoading } = store.get();
    const isHere = shown ? isCurrent(ticket) : sent.ticketId === null;
    if (sending.isHere() || isLoading || !isHere) return;
    showTicket(ticket);
    void loadMessages(ticket);
  }

  /** For a user who goes on. A text that waits to be sent again still needs its error: "Retry" stands there. */
  function clearError(): void {
    if (store.get().error) patch({ error: null });
    const { error, waiting } = outbox.get();
    if (error && waiting.length === 0) outbox.patch({ error: null });
  }

  const sending = createSending({
    begin() {
      patch({ error: null, sent: store.get().sent + 1 });
      // What follows a closed ticket begins a new one.
      if (!activeTicket()) showTicket(null);
      const begunFor = target;
      return (ticket) => {
        upsertSupportTicketInCache(ticket);
        // The user may look at another one by now.
        if (begunFor === target) showTicket(ticket);
      };
    },
    activeTicket,
    findPlace,
    messagesOf: (ticket) => (isCurrent(ticket) ? store.get().messages : []),
    loadMessages,
    followTicket,
  });

  return {
    store,
    draft: supportDraft,
    open,
    refresh,
    look: () => look(),
    poll: () => look(activeTicket()),
    sendText: sending.sendText,
    sendFile: sending.sendFile,
    close,
    /** The chat is in sight until the result is called. What is on its way goes on after that. */
    attend(): () => void {
      const leaveOutbox = attendOutbox();
      const stopFollowing = arrivals.subscribe(followArrival);
      return () => {
        stopFollowing();
        leaveOutbox();
      };
    },
    type(text: string): void {
      supportDraft.set(text);
      keepOutbox();
      clearError();
    },
    clearError,
    /** Does again what has failed; what failed last comes first. */
    async retry(sendTyped: (text: string, hasFile: boolean) => Promise<void>): Promise<void> {
      const { error } = store.get();
      if (error) return error === CLOSE_FAILED ? close() : refresh();
      // A second press would take the next text and send nothing.
      if (outbox.get().isSending) return;
      const { waiting } = outbox.get();
      const [next] = waiting;
      if (!next) return sendTyped(supportDraft.get(), true);
      outbox.patch({ waiting: waiting.slice(1) });
      return sendTyped(next.text, next.hasFile);
    },
    showError: (error: TextKey) => patch({ error }),
  };
}

export type Conversation = ReturnType<typeof createConversation>;

/** The one that messages go to: a closed ticket takes none. */
export function activeTicketOf({ ticket }: ConversationState): SupportTicket | null {
  return ticket?.status === 'closed' ? null : ticket;
}
