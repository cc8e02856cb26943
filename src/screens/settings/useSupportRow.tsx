/*
 * Builds the props of the support row in one of two forms. With an unread reply waiting, a press
 * reports the tap and opens that conversation, and a badge shows how many are unread. Otherwise a
 * press opens the list of conversations. Both forms start from the same icon and label, so a
 * change to those belongs in the shared `row` object.
 */
import { useNavigation } from '@react-navigation/native';
import { StyleSheet, View } from 'react-native';
import type { Translate } from '@/i18n/useTranslation';
import { Text } from '@/platform/text';
import { useSupportInbox } from '@/queries/support';
import { analyticsService } from '@/telemetry/analyticsService';
import type { CRRowProps } from '@/ui/CRRow';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { FONT_SCALE, Fonts } from '@/ui/tokens';

/** Leads to the reply that waits to be read, else to the list of conversations. */
export function useSupportRow(t: Translate): CRRowProps {
  const navigation = useNavigation();
  const { latestUnreadTicket: ticket, unreadCount } = useSupportInbox();
  const row = { icon: 'headset', label: t('settings.support') } as const;
  // The ticket decides, not the count: without a ticket there is no conversation to open, so no
  // badge is drawn whatever `unreadCount` says.
  if (!ticket) {
    return { ...row, sub: t('settings.supportSub'), onPress: () => navigation.navigate('Support') };
  }
  const openReply = () => {
    // Converted once, so that the event and the route carry the same string.
    const ticketId = String(ticket.id);
    analyticsService.trackNow('support_unread_settings_tapped', {
      ticket_id: ticketId,
      unread_count: unreadCount,
    });
    navigation.navigate('SupportChat', { ticketId, source: 'settings_unread_reply' });
  };
  return {
    ...row,
    sub: t('supportInbox.settingsSub'),
    onPress: openReply,
    right: <UnreadBadge count={unreadCount} />,
  };
}

/**
 * Draws its own chevron after the number. 99 is shown as it is, 100 becomes "99+".
 */
function UnreadBadge({ count }: { count: number }) {
  const { danger, inkDim } = useRedesignTokens();
  return (
    <View style={styles.end}>
      <View style={[styles.badge, { backgroundColor: danger }]}>
        <Text maxFontSizeMultiplier={FONT_SCALE.dense} style={styles.count}>
          {count > 99 ? '99+' : count}
        </Text>
      </View>
      <SvgIcon name="chevron-right" size={18} color={inkDim} />
    </View>
  );
}

const styles = StyleSheet.create({
  end: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  badge: { minWidth: 24, minHeight: 24, borderRadius: 12, paddingHorizontal: 6, justifyContent: 'center' },
  count: {
    textAlign: 'center',
    color: '#FFFFFF',
    fontSize: 12,
    lineHeight: 16,
    fontWeight: '700',
    fontFamily: Fonts.bodySemibold,
  },
});
