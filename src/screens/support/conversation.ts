import { replaceEqualDeep } from '@tanstack/react-query';
import { apiService } from '@/api/apiService';
import type { SupportTicket } from '@/api/endpoints/support';
import { storage } from '@/core/storage';
import { appState } from '@/platform/appState';
import {
  getCachedSupportTickets,
  isSameTicket,
  markSupportTicketReadInCache,
  replaceSupportTicketsInCache,
  upsertSupportTicketInCache,
} from '@/queries/support';
import { analyticsService } from '@/telemetry/analyticsService';
import { createStore } from '@/tools/store';
import { triggerHaptic } from '@/ui/haptics';
import type { ChatMessage } from './chatRows';
import { createDelivery } from './delivery';
import { keepOnItsWay, keepSupportDraft, openSupportDraft, supportDraft } from './supportDraft';

interface ConversationState {
  /** None until the first message has made one. */
  ticket: SupportTicket | null;
  messages: ChatMessage[];
  isLoading: boolean;
  isRefreshing: boolean;
  isSending: boolean;
  isClosing: boolean;
  /** Key of the text that says what went wrong last. */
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

/** One conversation with the support desk, as its screen shows it. */
export function createConversation() {
  const store = createStore<ConversationState>({
    ticket: null,
    messages: [],
    isLoading: true,
    isRefreshing: false,
    isSending: false,
    isClosing: false,
    error: null,
    sent: 0,
  });
  /** Apart from the rest, so that typing redraws only the field. */
  const draft = supportDraft;
  const delivery = createDelivery();
  let target: ConversationTarget = { ticketId: '', forceNew: false };
  let isLocked = false;
  let hasLeft = false;
  let openings = 0;
  let loads = 0;
  let lastShownLoad = 0;

  const patch = (changes: Partial<ConversationState>) => store.set((now) => ({ ...now, ...changes }));
  const isCurrent = ({ id }: SupportTicket) => {
    const { ticket } = store.get();
    return ticket !== null && isSameTicket(ticket.id, id);
  };
  const activeTicket = () => activeTicketOf(store.get());

  async function open(wanted = target): Promise<void> {
    target = wanted;
    hasLeft = false;
    const opening = ++openings;
    void openSupportDraft();
    if (target.forceNew) return patch({ ticket: null, messages: [], isLoading: false });
    patch({ isLoading: true, error: null });
    const isSameSession = storage.sameSession();
    const answer = await apiService.getSupportTickets();
    if (opening !== openings) return;
    // Somebody else has signed in: their tickets are the ones to show.
    if (!isSameSession()) return open();
    if (!answer.success) return patch({ isLoading: false, error: 'supportChat.openSupportFailed' });

    const tickets = answer.data;
    replaceSupportTicketsInCache(tickets);
    const ticket = target.ticketId
      ? tickets.find(({ id }) => isSameTicket(id, target.ticketId))
      : (tickets.find(({ status }) => status !== 'closed') ?? tickets[0]);
    if (!ticket || !isCurrent(ticket)) patch({ messages: [] });
    patch({ ticket: ticket ?? null });
    const isLoaded = !ticket || (await loadMessages(ticket));
    if (opening !== openings) return;
    // An empty page would say that nothing was ever written.
    const isMissing = !isLoaded && store.get().messages.length === 0;
    patch({ isLoading: false, ...(isMissing && { error: LOAD_FAILED }) });
  }

  /** Late answers never replace what a later request has shown, nor stand under another ticket. */
  async function loadMessages(ticket: SupportTicket): Promise<boolean> {
    const load = ++loads;
    const isSameSession = storage.sameSession();
    const answer = await apiService.getSupportMessages(ticket.id);
    if (!answer.success || !isSameSession()) return false;
    if (isCurrent(ticket) && load > lastShownLoad) {
      lastShownLoad = load;
      const messages = answer.data.filter((message) => message !== null);
      // What hasn't changed keeps its identity and isn't drawn again.
      const { messages: shown, error } = store.get();
      patch({
        messages: replaceEqualDeep(shown, messages),
        error: error === LOAD_FAILED ? null : error,
      });
    }
    // Nobody has read what came in the background. Neither the messages nor the next text wait for this.
    if (appState.current() === 'active') void markRead(ticket);
    return true;
  }

  async function markRead(ticket: SupportTicket): Promise<void> {
    const isSameSession = storage.sameSession();
    await apiService.markSupportTicketRead(ticket.id);
    if (!isSameSession()) return;
    markSupportTicketReadInCache(ticket.id);
    // The inbox hears first of what the desk has done with the ticket.
    const latest = getCachedSupportTickets()?.find(({ id }) => isSameTicket(id, ticket.id));
    if (isCurrent(ticket)) patch({ ticket: { ...(latest ?? store.get().ticket!), unreadForUser: 0 } });
  }

  async function refresh(): Promise<void> {
    patch({ error: null });
    // A closed ticket that was begun here stays in sight: opening anew would begin another.
    const ticket = activeTicket() ?? (target.forceNew ? store.get().ticket : null);
    // The first message is about to make one, which an older list doesn't have.
    if (!ticket) return isLocked ? undefined : open();
    patch({ isRefreshing: true });
    const isLoaded = await loadMessages(ticket);
    patch({ isRefreshing: false });
    if (!isLoaded && isCurrent(ticket)) patch({ error: LOAD_FAILED });
  }

  async function poll(): Promise<void> {
    const ticket = activeTicket();
    if (ticket && appState.current() === 'active') await loadMessages(ticket);
  }

  /** One send at a time, of whatever kind: a second one does nothing. */
  async function whileLocked(send: () => Promise<void>): Promise<void> {
    if (isLocked) return;
    isLocked = true;
    patch({ isSending: true, error: null });
    try {
      await send();
    } finally {
      isLocked = false;
      patch({ isSending: false });
    }
  }

  function fail(error: string): void {
    patch({ error });
    triggerHaptic('error');
  }

  /** What the service answers to a message is its ticket. The user may look at another one by now. */
  function showTicket(ticket: SupportTicket, wanted: ConversationTarget): void {
    upsertSupportTicketInCache(ticket);
    if (wanted === target) patch({ ticket });
  }

  /** What was typed since stays in the field. Nobody sees a closed chat's failure: there both texts stay. */
  function returnToDraft(words: string): void {
    const typedSince = draft.get();
    if (typedSince && !hasLeft) return;
    draft.set(typedSince ? `${words}\n${typedSince}` : words);
  }

  async function sendText(text: string, { keepDraft = false } = {}): Promise<void> {
    const words = text.trim();
    if (!words) return;
    await whileLocked(async () => {
      triggerHaptic('light');
      if (!keepDraft) draft.set('');
      const forget = keepOnItsWay(words);
      const { messages, sent } = store.get();
      const bubble = pendingMessage(words, sent);
      patch({ messages: [...messages, bubble], sent: sent + 1 });

      const isSameSession = storage.sameSession();
      const wanted = target;
      const ticket = activeTicket();
      const answer = ticket
        ? await delivery.sendMessage(ticket, words, [], messages)
        : await delivery.createTicket(words, subjectFromText(words));
      if (!answer.success || !isSameSession()) {
        patch({ messages: store.get().messages.filter(({ id }) => id !== bubble.id) });
        if (!keepDraft && isSameSession()) returnToDraft(words);
        forget();
        reportFailure(ticket, answer.error);
        return fail(ticket ? 'supportChat.sendError' : 'supportChat.createTicketFailed');
      }
      // A closed ticket's messages don't belong to the one that follows it.
      if (!ticket && wanted === target) patch({ messages: [bubble] });
      forget();
      showTicket(answer.data, wanted);
      analyticsService.trackNow(
        ticket ? 'support_message_sent' : 'support_ticket_created',
        { ticket_id: answer.data.id, text_length: words.length },
        { status: 'success' },
      );
      await loadMessages(answer.data);
      triggerHaptic('success');
    });
  }

  /** The file goes up first, then the message that carries it. True when both arrived. */
  async function sendFile(
    upload: (ticket: SupportTicket) => Promise<SupportTicket['id'] | null>,
    firstMessage: { text: string; subject: string },
  ): Promise<boolean> {
    let isSent = false;
    await whileLocked(async () => {
      const typed = draft.get();
      const isSameSession = storage.sameSession();
      const wanted = target;
      let ticket = activeTicket();
      if (!ticket) {
        const made = await delivery.createTicket(firstMessage.text, firstMessage.subject);
        if (!isSameSession()) return;
        if (!made.success) return fail('supportChat.createTicketFailed');
        ticket = made.data;
        showTicket(ticket, wanted);
      }
      const attachmentId = await upload(ticket);
      if (!isSameSession()) return;
      if (attachmentId === null) return fail('supportChat.uploadFailed');
      const answer = await delivery.sendMessage(ticket, typed.trim(), [attachmentId], store.get().messages);
      if (!isSameSession()) return;
      if (!answer.success) return fail('supportChat.sendError');
      isSent = true;
      showTicket(answer.data, wanted);
      if (draft.get() === typed) draft.set('');
      keepSupportDraft();
      await loadMessages(answer.data);
      patch({ sent: store.get().sent + 1 });
      triggerHaptic('success');
    });
    return isSent;
  }

  async function close(): Promise<void> {
    const ticket = activeTicket();
    if (!ticket || store.get().isClosing) return;
    patch({ isClosing: true });
    const isSameSession = storage.sameSession();
    const answer = await apiService.closeSupportTicket(ticket.id);
    patch({ isClosing: false });
    if (!isSameSession()) return;
    if (!answer.success) return fail('supportChat.closeTicketFailed');
    upsertSupportTicketInCache(answer.data);
    if (isCurrent(ticket)) patch({ ticket: answer.data });
    triggerHaptic('success');
  }

  return {
    store,
    draft,
    open,
    refresh,
    poll,
    sendText,
    sendFile,
    close,
    /** The user has left the chat. What is on its way goes on. */
    leave(): void {
      hasLeft = true;
    },
    type(text: string): void {
      draft.set(text);
      keepSupportDraft();
      if (store.get().error) patch({ error: null });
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

function pendingMessage(text: string, count: number): ChatMessage {
  return {
    id: `local-${Date.now()}-${count}`,
    senderType: 'user',
    text,
    createdAt: new Date().toISOString(),
    attachments: [],
    deliveryStatus: 'pending',
  };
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
