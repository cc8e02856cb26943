import { apiService } from '@/api/apiService';
import type { SupportMessage, SupportTicket } from '@/api/endpoints/support';
import type { ApiFailure, ApiResult } from '@/api/result';
import { storage } from '@/core/storage';
import { getCachedSupportTickets } from '@/queries/support';

type Ids = ReadonlySet<string>;
type Id = string | number;

interface Sending {
  /** The same for every try to send the same thing. */
  key: string;
  /** What is there before this try; undefined when that can't be told. */
  readKnown: () => Promise<Ids | undefined>;
  send: () => Promise<ApiResult<SupportTicket>>;
  /** Looks for what was sent among what is new since then: null when it isn't there, undefined when that can't be told. */
  find: (known: Ids) => Promise<SupportTicket | null | undefined>;
}

const MAX_SENDS = 2;
const UNANSWERED: ApiFailure = { success: false };

/** Sends to the support desk. What arrived without the application hearing of it isn't sent a second time. */
export function createDelivery() {
  /** What may have arrived or not, with what was there before. */
  const unclear = new Map<string, Ids>();

  async function deliver({ key, readKnown, send, find }: Sending): Promise<ApiResult<SupportTicket>> {
    const isSameSession = storage.sameSession();
    const known = await readKnown();
    let answer: ApiResult<SupportTicket> = UNANSWERED;
    for (let sends = 0; ; sends += 1) {
      const knownBefore = unclear.get(key);
      if (knownBefore) {
        const found = await find(knownBefore);
        if (found === undefined || !isSameSession()) return answer;
        unclear.delete(key);
        if (found) return { success: true, data: found };
      }
      if (sends === MAX_SENDS || !isSameSession()) return answer;
      answer = await send();
      if (answer.success || answer.httpStatus !== undefined || !known) return answer;
      unclear.set(key, known);
    }
  }

  return {
    createTicket: (text: string, subject: string) =>
      deliver({
        key: JSON.stringify(['ticket', text]),
        readKnown: async () =>
          idsOf(getCachedSupportTickets() ?? (await apiService.getSupportTickets()).data),
        send: () => apiService.createSupportTicket(text, subject),
        async find(known) {
          const { data } = await apiService.getSupportTickets();
          const isIt = (one: SupportTicket) => one.subject === subject && !known.has(String(one.id));
          return data && (data.find(isIt) ?? null);
        },
      }),

    sendMessage: (
      ticket: SupportTicket,
      text: string,
      attachmentIds: Id[],
      messages: readonly SupportMessage[],
    ) =>
      deliver({
        key: JSON.stringify([String(ticket.id), text, attachmentIds]),
        // No ticket is without a message: an empty list is one that hasn't been read.
        readKnown: async () =>
          idsOf(messages.length > 0 ? messages : (await apiService.getSupportMessages(ticket.id)).data),
        send: () => apiService.sendSupportMessage(ticket.id, text, attachmentIds),
        async find(known) {
          const { data } = await apiService.getSupportMessages(ticket.id);
          const isIt = (one: SupportMessage | null) =>
            one?.senderType === 'user' &&
            (one.text ?? '') === text &&
            (one.attachments?.length ?? 0) === attachmentIds.length &&
            !known.has(String(one.id));
          return data && (data.some(isIt) ? ticket : null);
        },
      }),
  };
}

export type Delivery = ReturnType<typeof createDelivery>;

function idsOf(records: readonly ({ id: Id } | null)[] | undefined): Ids | undefined {
  return records && new Set(records.map((record) => String(record?.id)));
}
