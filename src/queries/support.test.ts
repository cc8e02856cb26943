/*
 * Covers the inbox summary, a plain calculation over a list, and the functions that edit the
 * ticket list in the shared query cache. The cache is emptied before each test, so that the edits
 * start without an entry.
 */
import type { SupportTicket } from '@/api/endpoints/support';
import { queryClient, SUPPORT_TICKETS_QUERY_KEY } from './queryClient';
import {
  markSupportTicketReadInCache,
  replaceSupportTicketsInCache,
  summarizeSupportInbox,
  upsertSupportTicketInCache,
} from './support';

const cached = () => queryClient.getQueryData<SupportTicket[]>(SUPPORT_TICKETS_QUERY_KEY);

beforeEach(() => queryClient.clear());
// The last test leaves an entry whose garbage timer would otherwise run for a day.
afterAll(() => queryClient.clear());

test('the summary counts unread messages and names the ticket with the newest activity', () => {
  const today = { id: 2, unreadForUser: 3, updatedAt: '2026-12-23T08:00:00Z' };
  // Ticket 1 counts by its last message, a day before its update, so ticket 2 is newer. Ticket 4
  // is the newest but read, and the -1 isn't subtracted: 2 + 1 + 3 = 6.
  const tickets = [
    { id: 1, unreadForUser: 2, lastMessageAt: '2026-12-22T08:00:00Z', updatedAt: '2026-12-23T09:00:00Z' },
    { id: 3, unreadForUser: 1, lastMessageAt: 'soon' },
    today,
    { id: 4, unreadForUser: 0, lastMessageAt: '2026-12-23T10:00:00Z' },
    { id: 5, unreadForUser: -1 },
  ];
  expect(summarizeSupportInbox(tickets)).toEqual({
    latestUnreadTicket: today,
    unreadCount: 6,
    unreadTicketCount: 3,
  });
  expect(summarizeSupportInbox(undefined)).toEqual({
    latestUnreadTicket: null,
    unreadCount: 0,
    unreadTicketCount: 0,
  });
});

test('a changed ticket keeps its place whatever kind its id is; a new one comes first', () => {
  markSupportTicketReadInCache(7);
  // Marking as read must not create a list where none was loaded.
  expect(cached()).toBeUndefined();

  replaceSupportTicketsInCache([{ id: 1 }, { id: '7', unreadForUser: 4 }]);
  upsertSupportTicketInCache({ id: 7, status: 'closed', unreadForUser: 4 });
  upsertSupportTicketInCache({ id: 9 });
  markSupportTicketReadInCache('7');
  expect(cached()).toEqual([{ id: 9 }, { id: 1 }, { id: 7, status: 'closed', unreadForUser: 0 }]);
});
