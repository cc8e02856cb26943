/*
 * Polls the support tickets into the shared query cache and derives the unread summary from them.
 * The hooks subscribe to that entry, while the cache functions edit the same entry directly, so a
 * change made there reaches the mounted screens without a request. The next successful fetch
 * replaces the whole list, local edits included.
 */
import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { apiService } from '@/api/apiService';
import type { SupportTicket } from '@/api/endpoints/support';
import { parseValidDate } from '@/tools/dates';
import { queryClient, SUPPORT_TICKETS_QUERY_KEY } from './queryClient';

/**
 * A screen mounted within these ten seconds shows the cached list without asking; polling goes on
 * regardless.
 */
const FRESH_MS = 10_000;
const REFRESH_MS = 30_000;
const DAY_MS = 86_400_000;

export interface SupportInboxSummary {
  /** The one with the newest activity. */
  latestUnreadTicket: SupportTicket | null;
  /** Messages, in all unread tickets together. */
  unreadCount: number;
  unreadTicketCount: number;
}

/** The user's conversations with support, in the service's order. */
export function useSupportTicketsQuery(enabled = true) {
  return useQuery({
    queryKey: SUPPORT_TICKETS_QUERY_KEY,
    queryFn: fetchTickets,
    enabled,
    staleTime: FRESH_MS,
    gcTime: DAY_MS,
    refetchInterval: REFRESH_MS,
    refetchIntervalInBackground: false,
  });
}

/** What waits to be read, for the places that show a badge. */
export function useSupportInbox(enabled = true) {
  const { data, refetch } = useSupportTicketsQuery(enabled);
  // The summary is worked out again only when the list itself changes, so edits of the cache must
  // produce a new array, as the functions below do.
  const summary = useMemo(() => summarizeSupportInbox(data), [data]);
  return { ...summary, refetch };
}

export function summarizeSupportInbox(tickets: readonly SupportTicket[] | undefined): SupportInboxSummary {
  // A missing count is taken as 0, and a negative one is dropped here, so neither reaches the sum.
  const unread = (tickets ?? []).filter(({ unreadForUser = 0 }) => unreadForUser > 0);
  // With nothing unread the default turns the missing first element into null. Tickets of equal
  // activity stay in the service's order, because the sort is stable.
  const [latestUnreadTicket = null] = [...unread].sort((one, other) => activityOf(other) - activityOf(one));
  return {
    latestUnreadTicket,
    unreadCount: unread.reduce((sum, { unreadForUser = 0 }) => sum + unreadForUser, 0),
    unreadTicketCount: unread.length,
  };
}

export function getCachedSupportTickets(): SupportTicket[] | undefined {
  return queryClient.getQueryData<SupportTicket[]>(SUPPORT_TICKETS_QUERY_KEY);
}

/** Replaces the ticket where it stands; a new one comes first. */
export function upsertSupportTicketInCache(ticket: SupportTicket): void {
  // Without a cached list this starts one that holds just this ticket, unlike marking as read,
  // which leaves an absent list absent.
  queryClient.setQueryData<SupportTicket[]>(SUPPORT_TICKETS_QUERY_KEY, (tickets = []) =>
    tickets.some((one) => isSameTicket(one.id, ticket.id))
      ? tickets.map((one) => (isSameTicket(one.id, ticket.id) ? ticket : one))
      : [ticket, ...tickets],
  );
}

export function markSupportTicketReadInCache(ticketId: SupportTicket['id']): void {
  // An updater that gives undefined makes the client leave the cache untouched.
  queryClient.setQueryData<SupportTicket[]>(SUPPORT_TICKETS_QUERY_KEY, (tickets) =>
    tickets?.map((one) => (isSameTicket(one.id, ticketId) ? { ...one, unreadForUser: 0 } : one)),
  );
}

export function replaceSupportTicketsInCache(tickets: SupportTicket[]): void {
  queryClient.setQueryData<SupportTicket[]>(SUPPORT_TICKETS_QUERY_KEY, tickets);
}

/** The service sends ids as numbers or texts, links always as texts. */
export function isSameTicket(one: SupportTicket['id'], other: SupportTicket['id']): boolean {
  return String(one) === String(other);
}

async function fetchTickets(): Promise<SupportTicket[]> {
  const answer = await apiService.getSupportTickets();
  // Thrown rather than returned, so that the query counts it as a failure and keeps the list it
  // had.
  if (!answer.success) throw new Error('SUPPORT_TICKETS_UNAVAILABLE');
  return answer.data;
}

/**
 * The first non-empty value decides, even if it can't be read as a date: the ticket then gets 0
 * and sorts last, without a look at the later fields.
 */
function activityOf({ lastMessageAt, lastMessage, updatedAt }: SupportTicket): number {
  return parseValidDate(lastMessageAt || lastMessage?.createdAt || updatedAt)?.getTime() ?? 0;
}
