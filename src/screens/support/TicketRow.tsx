/*
 * Draws one ticket as a row that can be pressed: subject, last message, status and the number of
 * unread messages. It keeps no state and leaves to its parent what a press does.
 */
import { StyleSheet, View } from 'react-native';
import type { SupportTicket } from '@/api/endpoints/support';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/platform/text';
import { CRChip } from '@/ui/CRChip';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { Fonts } from '@/ui/tokens';

interface TicketRowProps {
  ticket: SupportTicket;
  /**
   * Takes away the line under the row, so that the list doesn't end in a divider.
   */
  last: boolean;
  onPress: () => void;
}

export function TicketRow({ ticket, last, onPress }: TicketRowProps) {
  const { t } = useTranslation();
  const { line, danger } = useRedesignTokens();
  // An empty subject gets the default too, not only a missing one.
  const title = ticket.subject || t('supportChat.defaultSubject');
  const unread = ticket.unreadForUser ?? 0;
  // The spoken label replaces the contents of the row and gives the full count, while the badge
  // stops at two digits: 99 is drawn as “99” and 100 as “99+”. The text of the badge doesn't grow
  // with the system's font size, because its height is fixed.
  return (
    <Pressable
      role="button"
      aria-label={unread > 0 ? t('supportInbox.ticketA11y', { subject: title, count: unread }) : title}
      onPress={onPress}
      style={({ pressed }) => [
        styles.row,
        { borderBottomColor: line, opacity: pressed ? 0.75 : 1 },
        last && styles.last,
      ]}
    >
      <View style={styles.texts}>
        <CRText tone="primary" strong numberOfLines={1} style={styles.title}>
          {title}
        </CRText>
        {ticket.lastMessage?.text ? <CRText numberOfLines={1}>{ticket.lastMessage.text}</CRText> : null}
      </View>
      <StatusChip status={ticket.status} />
      {unread > 0 ? (
        <View style={[styles.badge, { backgroundColor: danger }]}>
          <Text maxFontSizeMultiplier={1} style={styles.badgeText}>
            {unread > 99 ? '99+' : unread}
          </Text>
        </View>
      ) : null}
    </Pressable>
  );
}

/**
 * Whatever is neither answered nor closed shows as open, a missing status included.
 */
function StatusChip({ status }: { status: string | undefined }) {
  const { t } = useTranslation();
  if (status === 'answered') return <CRChip tone="good">{t('support.statusAnswered')}</CRChip>;
  if (status === 'closed') return <CRChip>{t('support.statusClosed')}</CRChip>;
  return <CRChip tone="warn">{t('support.statusOpen')}</CRChip>;
}

/**
 * The texts take the free width and may shrink below their content, so a long subject is cut
 * instead of pushing the chip and the badge out of the row. The style for the last row has to come
 * after the base style to override its border.
 */
const styles = StyleSheet.create({
  row: {
    minHeight: 64,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingVertical: 12,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  last: { borderBottomWidth: 0 },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  title: { fontSize: 15 },
  badge: {
    minWidth: 20,
    height: 20,
    paddingHorizontal: 5,
    borderRadius: 10,
    alignItems: 'center',
    justifyContent: 'center',
  },
  badgeText: { color: '#FFFFFF', fontSize: 11, lineHeight: 14, fontFamily: Fonts.bodySemibold },
});
