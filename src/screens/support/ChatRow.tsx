/*
 * Draws the rows of the chat: centred notes, and bubbles for the user and for the support side.
 * The caller works out how a message is grouped with its neighbours, and a bubble turns those
 * flags into corner radii, spacing and the place of the avatar. Attachments are drawn inside the
 * bubble, and their presses go up through one callback.
 */
import { memo } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { Text } from '@/platform/text';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { Fonts } from '@/ui/tokens';
import { AgentAvatar, AVATAR_SIZE } from './AgentAvatar';
import { AttachmentView } from './AttachmentView';
import { messageTime, type ChatMessage } from './chatRows';

/**
 * The second value is true only for the kind image. A video with a thumbnail looks like a picture
 * in the bubble but arrives here with false.
 */
export type OpenAttachment = (address: string | undefined, isImage: boolean) => void;

/** A day's name or a note of the service. */
export function CentredNote({ text, small = false }: { text: string; small?: boolean }) {
  const { sunken, inkSoft } = useRedesignTokens();
  return (
    <View style={[styles.note, { backgroundColor: sunken }, small && styles.smallNote]}>
      <Text style={[styles.noteText, { color: inkSoft }]}>{text}</Text>
    </View>
  );
}

interface MessageRowProps {
  message: ChatMessage;
  groupedAbove: boolean;
  groupedBelow: boolean;
  /**
   * When false, an empty place of the avatar's width stays, so bubbles of one group line up.
   */
  showAvatar: boolean;
  onOpenAttachment: OpenAttachment;
}

/**
 * memo compares the props shallowly. It saves a redraw only while the parent passes the same
 * message object and the same onOpenAttachment function.
 */
export const MessageRow = memo(function MessageRow(props: MessageRowProps) {
  const { message, groupedAbove, groupedBelow, showAvatar, onOpenAttachment } = props;
  const { language } = useTranslation();
  const tk = useRedesignTokens();
  // With '' for a missing text, a message that has only attachments draws no text block and tells
  // its attachments that hasText is false.
  const { senderType, text = '', attachments, createdAt } = message;
  // Stands after the hooks, which have to run in the same order on each render.
  if (senderType === 'system') return <CentredNote text={text} small />;

  const isUser = senderType === 'user';
  // Only the corners on the sender's own side change. For a user message grouped above but not
  // below, the top end corner gets 7, the bottom end corner 19, and both start corners keep 19.
  const above = groupedAbove ? TIGHT : ROUND;
  const below = groupedBelow ? TIGHT : ROUND;
  const faint = isUser ? 'rgba(255,255,255,0.8)' : tk.inkDim;
  return (
    <View style={[styles.row, isUser && styles.userRow, { marginTop: groupedAbove ? 3 : 9 }]}>
      {isUser ? null : showAvatar ? <AgentAvatar /> : <View style={styles.avatarPlace} />}
      <View
        style={[
          styles.bubble,
          isUser
            ? { backgroundColor: tk.accent, borderTopEndRadius: above, borderBottomEndRadius: below }
            : {
                backgroundColor: tk.card,
                borderColor: tk.line,
                borderWidth: StyleSheet.hairlineWidth,
                borderTopStartRadius: above,
                borderBottomStartRadius: below,
              },
        ]}
      >
        {text ? (
          <Text selectable style={[styles.text, { color: isUser ? '#FFFFFF' : tk.ink }]}>
            {text}
          </Text>
        ) : null}
        {attachments?.map((attachment) => (
          <AttachmentView
            key={attachment.id}
            attachment={attachment}
            hasText={text !== ''}
            isUser={isUser}
            tk={tk}
            onPress={(address) => onOpenAttachment(address, attachment.kind === 'image')}
          />
        ))}
        <View style={styles.foot}>
          <Text style={[styles.time, { color: faint }]}>{messageTime(createdAt, language)}</Text>
          {!isUser ? null : message.deliveryStatus === 'pending' ? (
            <ActivityIndicator size={12} color={faint} testID="message-pending" />
          ) : (
            <SvgIcon name="check-check" size={14} color={faint} />
          )}
        </View>
      </View>
    </View>
  );
});

/**
 * Read by the style sheet below when the module loads, so it has to be declared before it.
 */
const ROUND = 19;
const TIGHT = 7;

const styles = StyleSheet.create({
  note: { alignSelf: 'center', borderRadius: 13, paddingHorizontal: 12, paddingVertical: 5, marginTop: 14 },
  smallNote: { maxWidth: '86%', marginTop: 9 },
  noteText: { fontSize: 12, lineHeight: 16, textAlign: 'center', fontFamily: Fonts.body },
  row: { flexDirection: 'row', alignItems: 'flex-end', gap: 8 },
  userRow: { justifyContent: 'flex-end' },
  avatarPlace: { width: AVATAR_SIZE },
  bubble: { maxWidth: '79%', borderRadius: ROUND, paddingHorizontal: 13, paddingTop: 9, paddingBottom: 7 },
  text: { fontSize: 15, lineHeight: 21, fontFamily: Fonts.body },
  foot: { alignSelf: 'flex-end', flexDirection: 'row', alignItems: 'center', gap: 4, marginTop: 2 },
  time: { fontSize: 11, lineHeight: 14, fontFamily: Fonts.body },
});
