import type { SupportTicket } from '@/api/endpoints/support';
import { APP_STORAGE_KEYS, sessionEpoch, storage } from '@/core/storage';
import type { TextKey } from '@/i18n/textKey';
import type { PickedFile } from '@/platform/pickers/types';
import { createEmitter } from '@/tools/emitter';
import { createStore } from '@/tools/store';
import { parseList } from '@/tools/jsonRecord';

/** A message to the support desk that the service's own lists don't show yet. */
export interface Sent {
  id: string;
  text: string;
  createdAt: string;
  /** Null for one that begins a ticket. */
  ticketId: string | null;
  /** Of the ticket that it begins. */
  subject: string;
  hasFile: boolean;
  attachmentIds: readonly (string | number)[];
  /** The user gets it back when it fails; not what the application worded itself. */
  isFromUser: boolean;
  /** Ids of what looked like it before it left; null while it hasn't left, or when nobody could tell. */
  known: readonly string[] | null;
  /** Until then the service may still be at work on it. */
  openUntil: number;
  /** "unclear": it got no answer, and the user has the text back. It may have arrived all the same. */
  state: 'sending' | 'arrived' | 'unclear';
}

/** A message, as it was sent, and the ticket that has it. */
export interface Arrival {
  sent: Sent;
  ticket: SupportTicket;
}

interface AttachedFile extends PickedFile {
  /** Was begun for this file. */
  ticket?: SupportTicket;
  /** Went up already, while its message hasn't. */
  uploaded?: { ticketId: string; id: string | number };
}

interface Outbox {
  sent: readonly Sent[];
  /** Failed while the user was writing something else. */
  waiting: readonly Pick<Sent, 'text' | 'hasFile'>[];
  /** Goes with the next message. */
  file: AttachedFile | null;
  isSending: boolean;
  /** Key of the text that says what failed last. */
  error: TextKey | null;
}

const EMPTY: Outbox = { sent: [], waiting: [], file: null, isSending: false, error: null };

/** What the user has typed to the support desk and not sent. Apart from the rest: it changes with every letter. */
export const supportDraft = createStore('');
/** What is on its way to the desk, what may have arrived, and what waits to be sent again. It outlives the chat. */
export const outbox = createStore(EMPTY);
export const arrivals = createEmitter<Arrival>();

let epochOfOutbox: number | undefined;
/** Until then nothing is written over what a restart has left. */
let isRead = false;
let openChats = 0;

/** Nothing of one account may reach the next. */
function empty(): void {
  isRead = false;
  outbox.set(EMPTY);
  supportDraft.set('');
}
sessionEpoch.subscribe(empty);

/** Brings back what a restart has left. What was on its way then may have arrived. */
export async function openOutbox(): Promise<void> {
  const epoch = storage.getSessionEpoch();
  // Whoever was signing out could still type.
  if (epoch !== epochOfOutbox) empty();
  epochOfOutbox = epoch;
  if (isRead) return;
  const isSameSession = storage.sameSession();
  const read = () =>
    Promise.all([
      storage.getString(APP_STORAGE_KEYS.supportDraft),
      storage.getString(APP_STORAGE_KEYS.supportSent),
    ]);
  // What is typed is stored only after this, so that a busy store gets a second try.
  const kept = await read()
    .catch(read)
    .catch(() => null);
  if (!kept || isRead || !isSameSession()) return;
  isRead = true;
  const [draft, sent] = [kept[0] ?? '', parseList<Sent>(kept[1])];
  const cutOff = sent.filter(({ state, isFromUser }) => state === 'sending' && isFromUser);
  const offered = joined([...cutOff.map(({ text }) => text), draft]);
  supportDraft.set((typed) => joined([offered, typed]));
  // Whether a text arrived that the user has given up is no question any more, nor whether a file did: it is gone.
  const isOpen = ({ state, known, text }: Sent) =>
    known && text && (state === 'sending' || (state === 'unclear' && offered.includes(text)));
  const unclear = sent.filter(isOpen).map((one): Sent => ({ ...one, state: 'unclear' }));
  outbox.patch({ sent: [...unclear, ...outbox.get().sent] });
  keepOutbox();
}

export function keepOutbox(triesLeft = 1): void {
  if (!isRead) return;
  const { sent, waiting } = outbox.get();
  const unsent = joined([...waiting.map(({ text }) => text), supportDraft.get()]);
  // A busy store gets a second try. At worst a restart loses the text.
  storage
    .setStrings([
      [APP_STORAGE_KEYS.supportDraft, unsent],
      [APP_STORAGE_KEYS.supportSent, JSON.stringify(sent)],
    ])
    .catch(() => triesLeft > 0 && keepOutbox(triesLeft - 1));
}

/** A chat is in sight until the result is called. Then nobody sees what waits beside the field: it joins the text. */
export function attendOutbox(): () => void {
  openChats += 1;
  return () => {
    openChats -= 1;
    if (openChats === 0) returnWaiting();
  };
}

export function untilNothingIsSent(): Promise<void> {
  return new Promise((resolve) => {
    const look = () => {
      if (outbox.get().isSending) return;
      stop();
      resolve();
    };
    const stop = outbox.subscribe(look);
    look();
  });
}

let count = 0;

export function beginSending(
  message: Pick<Sent, 'text'> & Partial<Sent>,
  { keepDraft = true }: { keepDraft?: boolean } = {},
): Sent {
  const sent: Sent = {
    id: `local-${Date.now()}-${++count}`,
    createdAt: new Date().toISOString(),
    ticketId: null,
    subject: '',
    hasFile: false,
    attachmentIds: [],
    isFromUser: true,
    known: null,
    openUntil: 0,
    state: 'sending',
    ...message,
  };
  if (!keepDraft) supportDraft.set('');
  outbox.patch({ sent: [...outbox.get().sent, sent] });
  keepOutbox();
  return sent;
}

export function changeSent(id: string, changes: Partial<Sent>): void {
  outbox.patch({ sent: outbox.get().sent.map((one) => (one.id === id ? { ...one, ...changes } : one)) });
  keepOutbox();
}

export function forgetSent(ids: readonly string[]): void {
  if (ids.length === 0) return;
  outbox.patch({ sent: outbox.get().sent.filter(({ id }) => !ids.includes(id)) });
  keepOutbox();
}

/** The service has it. Its bubble stays until the ticket's messages are read. */
export function noteArrival(sent: Sent, ticket: SupportTicket): void {
  const now = outbox.get().sent.find(({ id }) => id === sent.id);
  if (!now) return;
  // Whether an earlier try has arrived is no question any more.
  const isEarlier = (one: Sent) => one !== now && one.state === 'unclear' && isWithin(one, now);
  const earlier = outbox.get().sent.filter(isEarlier);
  forgetSent(earlier.map(({ id }) => id));
  if (now.state === 'unclear') takeFromUser(now);
  changeSent(sent.id, { state: 'arrived', ticketId: String(ticket.id) });
  arrivals.emit({ sent, ticket });
  const repeated = outbox.get().sent.filter((one) => one.state === 'sending' && isEmpty(one));
  for (const one of repeated) noteArrival(one, ticket);
}

/**
 * It failed, and the user gets the text back. What was typed since stays in the field; the text then waits beside it,
 * unless nobody is there to see that.
 */
export function giveBack({ id }: Sent, error: TextKey | null): void {
  const { sent, waiting } = outbox.get();
  const failed = sent.find((one) => one.id === id);
  if (!failed || failed.state === 'arrived') return;
  const { text, hasFile, isFromUser } = failed;
  if (failed.state === 'sending') forgetSent([id]);
  if (!isFromUser) return;
  outbox.patch({ waiting: text ? [...waiting, { text, hasFile }] : waiting, error });
  if (supportDraft.get() === '' || openChats === 0) returnWaiting();
  keepOutbox();
}

/** Into the field, before what stands there. */
export function returnWaiting(): void {
  const { waiting } = outbox.get();
  if (waiting.length === 0) return;
  supportDraft.set((typed) => joined([...waiting.map(({ text }) => text), typed]));
  outbox.patch({ waiting: [] });
  keepOutbox();
}

/** What the user got back has arrived after all: it goes from where it stands by now. */
function takeFromUser({ id, text, attachmentIds }: Sent): void {
  const { sent, waiting, file, error } = outbox.get();
  let isTaken = false;
  const take = (whole: string) => {
    if (isTaken) return whole;
    const rest = without(text, whole);
    isTaken = rest !== whole;
    return rest;
  };
  const isFileSent = Boolean(file?.uploaded && attachmentIds.includes(file.uploaded.id));
  const takeAgain = (one: Sent): Sent => ({
    ...one,
    text: take(one.text),
    hasFile: one.hasFile && !isFileSent,
    attachmentIds: one.attachmentIds.filter((fileId) => !attachmentIds.includes(fileId)),
  });
  const left = {
    sent: sent.map((one) => (one.state === 'sending' && !one.known ? takeAgain(one) : one)),
    waiting: waiting.map((one) => ({ ...one, text: take(one.text) })).filter((one) => one.text),
  };
  supportDraft.set(take);
  const isOpen = left.waiting.length > 0 || sent.some((one) => one.id !== id && one.state === 'unclear');
  outbox.patch({ ...left, file: isFileSent ? null : file, error: isOpen ? error : null });
}

function isEmpty({ text, hasFile, attachmentIds }: Sent): boolean {
  return !text && !hasFile && attachmentIds.length === 0;
}

/** Whether the later message says it all again: texts that the user got back together stand line by line. */
export function isWithin(earlier: Sent, later: Sent): boolean {
  const isSaidAgain = earlier.text !== '' && without(earlier.text, later.text) !== later.text;
  return isSaidAgain || earlier.attachmentIds.some((id) => later.attachmentIds.includes(id));
}

function without(text: string, whole: string): string {
  if (!text) return whole;
  return `\n${whole}\n`.replace(`\n${text}\n`, () => '\n').slice(1, -1);
}

function joined(texts: readonly (string | null)[]): string {
  return texts.filter(Boolean).join('\n');
}
