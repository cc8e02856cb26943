import { useEffect, useEffectEvent, useRef, useState } from 'react';
import {
  FlatList,
  type ScrollView,
  StyleSheet,
  View,
  type FlatListProps,
  type NativeScrollEvent,
  type NativeSyntheticEvent,
} from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { CRRefreshControl } from '@/ui/CRRefreshControl';
import { CRText } from '@/ui/CRText';
import { AgentAvatar } from './AgentAvatar';
import { buildChatRows, type ChatMessage, type SupportChatRow } from './chatRows';
import { CentredNote, MessageRow, type OpenAttachment } from './ChatRow';

interface MessageListProps {
  /** Nothing was ever written here. */
  isNew: boolean;
  messages: ChatMessage[];
  /** Changes with everything that the user sends: the list then shows its end. */
  sent: number;
  refreshing: boolean;
  onRefresh: () => void;
  onOpenAttachment: OpenAttachment;
  frame: Partial<FlatListProps<SupportChatRow>>;
}

const FIRST_ROWS = 24;
const MORE_ROWS = 48;
const NEAR_END = 96;

/** Starts at its end. Older rows join when the user comes near them: a long history costs nothing until then. */
export function MessageList(props: MessageListProps) {
  const { isNew, messages, sent, refreshing, onRefresh, onOpenAttachment, frame } = props;
  const { t, language } = useTranslation();
  const [first, setFirst] = useState(() => Math.max(0, messages.length - FIRST_ROWS));
  const rows = buildChatRows(messages.slice(first), t, language);
  const list = useRef<FlatList<SupportChatRow>>(null);
  const isAtEnd = useRef(true);
  const lastOffset = useRef(0);
  const keepAtEnd = () => {
    // The list's own method guesses the height of what it hasn't measured yet.
    const scroller = list.current?.getScrollResponder() as unknown as ScrollView | undefined;
    // What an empty one says is read from its beginning.
    if (isAtEnd.current && rows.length > 0) scroller?.scrollToEnd({ animated: false });
  };
  const showEnd = useEffectEvent(() => {
    isAtEnd.current = true;
    keepAtEnd();
  });
  useEffect(() => showEnd(), [sent]);

  const onScroll = ({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) => {
    const { contentOffset, contentSize, layoutMeasurement } = nativeEvent;
    const isNearEnd = contentSize.height - contentOffset.y - layoutMeasurement.height < NEAR_END;
    // Only the user moves up. What grows meanwhile takes the end away for a moment.
    if (isNearEnd || contentOffset.y < lastOffset.current) isAtEnd.current = isNearEnd;
    lastOffset.current = contentOffset.y;
    if (first > 0 && !isAtEnd.current && contentOffset.y < layoutMeasurement.height) {
      setFirst(Math.max(0, first - MORE_ROWS));
    }
  };
  return (
    <FlatList
      {...frame}
      ref={list}
      data={rows}
      keyExtractor={({ id }) => id}
      renderItem={({ item }) =>
        item.type === 'date' ? (
          <CentredNote text={item.label} />
        ) : (
          <MessageRow
            message={item.message}
            groupedAbove={item.groupedAbove}
            groupedBelow={item.groupedBelow}
            showAvatar={item.showAvatar}
            onOpenAttachment={onOpenAttachment}
          />
        )
      }
      ListEmptyComponent={isNew ? <NoMessages /> : null}
      style={styles.list}
      contentContainerStyle={[frame.contentContainerStyle, rows.length === 0 && styles.empty]}
      // Each may bring the line of its day.
      initialNumToRender={2 * FIRST_ROWS}
      maxToRenderPerBatch={18}
      windowSize={9}
      maintainVisibleContentPosition={{ minIndexForVisible: 0 }}
      onScroll={onScroll}
      scrollEventThrottle={32}
      onContentSizeChange={keepAtEnd}
      onLayout={keepAtEnd}
      refreshControl={<CRRefreshControl refreshing={refreshing} onRefresh={onRefresh} />}
    />
  );
}

function NoMessages() {
  const { t } = useTranslation();
  return (
    <View style={styles.note}>
      <AgentAvatar size={56} />
      <CRText tone="primary" strong style={styles.title}>
        {t('supportChat.describeProblem')}
      </CRText>
      <CRText style={styles.centred}>{t('supportChat.emptySub')}</CRText>
    </View>
  );
}

const styles = StyleSheet.create({
  list: { flex: 1 },
  empty: { flexGrow: 1, justifyContent: 'center' },
  note: { alignItems: 'center', gap: 8, paddingVertical: 16 },
  title: { fontSize: 18, lineHeight: 24, textAlign: 'center' },
  centred: { textAlign: 'center' },
});
