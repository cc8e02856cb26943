import { useNavigation } from '@react-navigation/native';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import type { SupportTicket } from '@/api/endpoints/support';
import { HomeConnectionHeader } from './HomeConnectionHeader';
import type { User } from '@/core/records';
import { isUnboundGuest } from '@/core/subscription';
import { useTranslation } from '@/i18n/useTranslation';
import { useAuth } from '@/session/useAuth';
import { useUpsellState } from '@/session/upsell';
import { NOBODY } from '@/session/userName';
import { analyticsService } from '@/telemetry/analyticsService';
import type { Streak } from '@/api/endpoints/telemetry';
import { StreakChip } from '@/screens/shared/streak/StreakChip';
import StreakSheet from '@/screens/shared/streak/StreakSheet';
import { SupportReplyChip } from './SupportReplyChip';

interface HomeHeaderProps {
  /** The phone lies on its side, and there is no height to spare. */
  isLow: boolean;
  streak: Streak;
  /** Replies of the support that wait to be read. */
  inbox?: { latestUnreadTicket: SupportTicket | null; unreadCount: number };
}

export function HomeHeader({ isLow, streak, inbox }: HomeHeaderProps) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { user } = useAuth();
  const { isGuestMode } = useUpsellState();
  const [isStreakOpen, setStreakOpen] = useState(false);
  const name = isGuestMode ? '' : greetingName(user);
  const ticket = inbox?.latestUnreadTicket;

  const openTicket = (ticketId: string, unreadCount: number) => {
    analyticsService.trackNow('support_unread_home_tapped', {
      ticket_id: ticketId,
      unread_count: unreadCount,
    });
    navigation.navigate('SupportChat', { ticketId, source: 'home_unread_reply' });
  };
  return (
    <HomeConnectionHeader
      isLow={isLow}
      title={name ? t('home.greeting', { name }) : t('home.greetingNoName')}
    >
      {streak.current > 0 || ticket ? (
        <View style={styles.chips}>
          {streak.current > 0 ? (
            <StreakChip
              days={streak.current}
              state={streak.state}
              isShort={Boolean(ticket)}
              onPress={() => setStreakOpen(true)}
            />
          ) : null}
          {inbox && ticket ? (
            <SupportReplyChip
              count={inbox.unreadCount}
              subject={ticket.subject ?? ''}
              onPress={() => openTicket(String(ticket.id), inbox.unreadCount)}
            />
          ) : null}
        </View>
      ) : null}
      <StreakSheet visible={isStreakOpen} streak={streak} onClose={() => setStreakOpen(false)} />
    </HomeConnectionHeader>
  );
}

/** Empty where nobody has given a name: a guest account has only that of its device, or the word for any guest. */
export function greetingName(user: User | null): string {
  const name = (user?.name ?? '').trim();
  return isUnboundGuest(user) || name === NOBODY ? '' : name.split(' ', 1)[0]!;
}

const styles = StyleSheet.create({
  // The chips share one row, so that another one moves nothing below them.
  chips: { flexDirection: 'row', gap: 8 },
});
