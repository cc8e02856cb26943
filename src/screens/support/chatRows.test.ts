/*
 * Checks how messages become rows with day lines and groups, and how attachments get their address
 * and size text. The row tests build messages with said and compare the short strings that drawn
 * makes of the result. The clock stands at noon on 10 June 2026, so "today" and "yesterday" are
 * fixed days.
 */
import { buildChatRows, messageTime, type ChatMessage } from './chatRows';
import { attachmentAddress, openAttachmentOutside, sizeText } from './attachmentAddress';
import { simulated } from '@/platform/testing';

const t = (key: string) => key;
let nextId = 1;
const said = (senderType: string, createdAt: Date | string): ChatMessage => ({
  id: nextId++,
  senderType,
  createdAt: typeof createdAt === 'string' ? createdAt : createdAt.toISOString(),
});
/** A short picture of the rows: dates by their label, messages by their side and where they join a group. */
const drawn = (messages: ChatMessage[]) =>
  buildChatRows(messages, t, 'en').map((row) =>
    row.type === 'date'
      ? row.label
      : `${row.groupedAbove ? '^' : ''}${row.message.senderType}${row.groupedBelow ? 'v' : ''}${row.showAvatar ? ' @' : ''}`,
  );

beforeEach(() => jest.useFakeTimers({ now: new Date(2026, 5, 10, 12) }));
afterEach(() => jest.useRealTimers());

test('one side within five minutes is a group; the last of the desk has the picture', () => {
  // The first two are exactly 300,000 ms apart and still group; the third comes 300,001 ms after
  // the second and stands alone.
  const at = (ms: number) => new Date(new Date(2026, 5, 10, 10).getTime() + ms);
  expect(drawn([said('user', at(0)), said('user', at(300_000)), said('user', at(600_001))])).toEqual([
    'supportChat.today',
    'userv',
    '^user',
    'user',
  ]);
  // The times are equal here, so the side alone decides. Two system messages in a row stay apart,
  // and the picture waits for the last agent message of the group.
  expect(
    drawn([...['agent', 'agent', 'agent', 'user', 'system', 'system'].map((side) => said(side, at(0)))]),
  ).toEqual(['supportChat.today', 'agentv', '^agentv', '^agent @', 'user', 'system', 'system']);
});

// 23:59:30 and 00:00:30 are one minute apart, near enough for a group, yet midnight splits them.
// The unreadable time gets no day line and stays below today's.
test('each day begins with its name, also within a group', () => {
  expect(
    drawn([
      said('user', new Date(2025, 11, 31, 12)),
      said('user', new Date(2026, 0, 5, 12)),
      said('user', new Date(2026, 5, 9, 23, 59, 30)),
      said('user', new Date(2026, 5, 10, 0, 0, 30)),
      said('user', 'not a time'),
    ]),
  ).toEqual([
    'December 31, 2025',
    'user',
    'January 5',
    'user',
    'supportChat.yesterday',
    'user',
    'supportChat.today',
    'user',
    'user',
  ]);
  expect(messageTime('not a time', 'en')).toBe('');
});

test.each([
  [undefined, ''],
  [512, '512 B'],
  [1536, '1.5 KB'],
  [5 * 1024 * 1024, '5.0 MB'],
])('%s bytes read "%s"', (bytes, text) => expect(sizeText(bytes)).toBe(text));

test('attachments come encrypted and open only as pages', async () => {
  expect(attachmentAddress('http://files.example/7')).toBe('https://files.example/7');
  expect(attachmentAddress('/files/7')).toBe('https://corvath.example/files/7');
  await openAttachmentOutside('https://files.example/7');
  // These must be refused before anything opens: the list of opened links further down holds just
  // the https one.
  for (const address of ['tel:112', 'intent://pay', 'http://files.example/7', 'javascript:alert(1)']) {
    await expect(openAttachmentOutside(address)).rejects.toThrow();
  }
  expect(simulated.world.openedLinks).toEqual(['https://files.example/7']);
});
