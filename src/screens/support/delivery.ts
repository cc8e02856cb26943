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
  /** What was there before the first try. */
  known: Ids;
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

  async function deliver({ key, known, send, find }: Sending): Promise<ApiResult<SupportTicket>> {
    const isSameSession = storage.sameSession();
    let answer: ApiResult<SupportTicket> = UNANSWERED;
    for (let sends = 0; ; sends += 1) {
      const knownBefore = unclear.get(key);
      if (knownBefore) {
        const found = await find(knownBefore);
        if (found === undefined || !isSameSession()) return answer;
        unclear.delete(key);
        if (found) return { success: true, data: found };
      }
      if (sends === MAX_SENDS) return answer;
      answer = await send();
      if (answer.success || answer.httpStatus !== undefined || !isSameSession()) return answer;
      unclear.set(key, known);
    }
  }

  return {
    createTicket: (text: string, subject: string) =>
      deliver({
        key: JSON.stringify(['ticket', text]),
        known: idsOf(getCachedSupportTickets() ?? []),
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
        known: idsOf(messages),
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

function idsOf(records: readonly { id: Id }[]): Ids {
  return new Set(records.map(({ id }) => String(id)));
}
