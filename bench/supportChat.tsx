/*
 * Compares drawing the support conversation with drawing a plain `FlatList` of the same message
 * rows. Both go through `openAndReceive`, which mounts the list, adds one message and unmounts it.
 * The messages are made once and shared, so the ratio shows what `MessageList` costs beyond its
 * rows.
 */
import { render } from '@testing-library/react-native';
import type { ReactElement } from 'react';
import { FlatList } from 'react-native';
import { ThemeProvider } from '@/ui/theme';
import type { ChatMessage } from '@/screens/support/chatRows';
import { MessageRow } from '@/screens/support/ChatRow';
import { MessageList } from '@/screens/support/MessageList';
import { ratioToFloor } from './timing';

const ROWS = 2_000;
/**
 * One shared function, so the callbacks keep their identity between the two draws and don't cause
 * rows to render again.
 */
const nothing = () => undefined;

/**
 * One message more than `ROWS`, kept for the second draw. Senders go agent, user, user, and at ten
 * minutes apart the list spans almost fourteen days, so there are both groups and day changes.
 */
const messages = Array.from({ length: ROWS + 1 }, (_, index): ChatMessage => ({
  id: String(index),
  senderType: index % 3 === 0 ? 'agent' : 'user',
  text: `Message ${index}: the connection drops every few minutes.`,
  createdAt: new Date(1_760_000_000_000 + index * 600_000).toISOString(),
}));

/** Draws the list, then the same with one row more. */
function openAndReceive(draw: (shown: ChatMessage[]) => ReactElement): void {
  // `slice` copies the array but not the messages, so the second draw brings the same objects and
  // one new one.
  const view = render(draw(messages.slice(0, ROWS)));
  view.rerender(draw(messages));
  // Unmounted within the timed part, so that each round starts from nothing.
  view.unmount();
}

/** The same bubbles without days, groups and a place to begin. */
const plainList = (shown: ChatMessage[]) => (
  <ThemeProvider>
    <FlatList
      data={shown}
      initialNumToRender={24}
      keyExtractor={({ id }) => String(id)}
      renderItem={({ item }) => (
        <MessageRow
          message={item}
          groupedAbove={false}
          groupedBelow={false}
          showAvatar={false}
          onOpenAttachment={nothing}
        />
      )}
    />
  </ThemeProvider>
);

/**
 * Takes the same messages as `plainList`, with `sent` and `refreshing` at rest, so the added row
 * is the only change between the draws.
 */
const conversation = (shown: ChatMessage[]) => (
  <ThemeProvider>
    <MessageList
      isNew={false}
      messages={shown}
      sent={0}
      refreshing={false}
      onRefresh={nothing}
      onOpenAttachment={nothing}
      frame={{}}
    />
  </ThemeProvider>
);

export async function run(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const ratio = await ratioToFloor({
    rounds: 30,
    floor: () => openAndReceive(plainList),
    work: () => openAndReceive(conversation),
  });
  return [{ name: 'conversation of 2,000 messages / plain list of as many rows', ratio, limit: 2 }];
}
