/*
 * Draws the support page: the ways to write, the user's tickets if there are any, and the
 * questions with their search. The tickets come from one query, which is asked again each time the
 * page gets focus, so counts that changed in the chat are renewed on return. From that list
 * TicketSection decides whether to open by itself, and useHistoryReport sends its single report.
 * Both ways into the chat go through the route: forceNew for a fresh conversation, ticketId for an
 * existing one.
 */
import { useFocusEffect, useNavigation } from '@react-navigation/native';
import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import type { SupportTicket } from '@/api/endpoints/support';
import { SUPPORT_TELEGRAM_URL } from '@/core/config';
import { openExternal } from '@/core/openExternal';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { useSupportTicketsQuery } from '@/queries/support';
import { analyticsService } from '@/telemetry/analyticsService';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CREyebrow } from '@/ui/CREyebrow';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTopBar } from '@/ui/CRTopBar';
import { triggerHaptic } from '@/ui/haptics';
import { IconDisc } from '@/ui/IconDisc';
import { useRedesignTokens } from '@/ui/redesign';
import { SearchBox } from '@/ui/SearchBox';
import { SvgIcon } from '@/ui/SvgIcon';
import { useLayoutAnimation } from '@/ui/useLayoutAnimation';
import { FaqCard } from './FaqCard';
import { TicketRow } from './TicketRow';

/**
 * Used until the query has data. One constant keeps the same identity from draw to draw, which a
 * literal in the component would not.
 */
const NO_TICKETS: SupportTicket[] = [];

/** The ways to reach support, the user's conversations and the frequent questions. */
export function SupportScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const [search, setSearch] = useState('');
  const { data: tickets = NO_TICKETS, refetch } = useSupportTicketsQuery();
  // Runs at every focus, not only on mount. The void keeps the promise from being taken for a
  // cleanup function.
  useFocusEffect(useCallback(() => void refetch(), [refetch]));
  useHistoryReport(tickets.length);

  const writeInChat = () => {
    analyticsService.trackNow('support_new_chat_tapped');
    // Without forceNew the chat may open a ticket the user already has.
    navigation.navigate('SupportChat', { forceNew: true });
  };
  const openTelegram = () => {
    analyticsService.trackNow('support_telegram_tapped');
    // The chat is there for those without Telegram.
    openExternal(SUPPORT_TELEGRAM_URL).catch(() => undefined);
  };
  return (
    <CRScreen keyboardAware>
      <CRTopBar title={t('support.title')} onBack={() => navigation.goBack()} />
      <CRCard style={styles.agent}>
        <IconDisc name="headset" style={styles.disc} />
        <CRText tone="primary" strong style={styles.name}>
          {t('support.agentName')}
        </CRText>
        <CRText style={styles.centred}>{t('support.agentDesc')}</CRText>
        <CRButton title={t('support.writeChat')} onPress={writeInChat} style={styles.button} />
        <CRButton kind="ghost" icon="telegram" title={t('support.telegramSupport')} onPress={openTelegram} />
      </CRCard>
      {tickets.length > 0 ? <TicketSection tickets={tickets} /> : null}
      <View style={styles.section}>
        <CREyebrow>{t('support.faqTitle')}</CREyebrow>
        <SearchBox text={search} placeholder={t('support.searchPlaceholder')} onChange={setSearch} />
        <FaqCard search={search} />
      </View>
    </CRScreen>
  );
}

/** Opens by itself when something new waits to be read; closed by hand it stays closed until then. */
function TicketSection({ tickets }: { tickets: SupportTicket[] }) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { inkDim } = useRedesignTokens();
  const animateLayout = useLayoutAnimation();
  const [isOpen, setOpen] = useState(false);
  // Sums up what is unread as text: ticket 42 with 3 messages and ticket 50 with 1 give
  // “42:3|50:1”, and read tickets are left out. Text compares by value, so a refetch that brings a
  // new array with the same counts doesn't run the effect again. Empty means that nothing waits.
  const unread = tickets
    .filter(({ unreadForUser = 0 }) => unreadForUser > 0)
    .map(({ id, unreadForUser }) => `${id}:${unreadForUser}`)
    .join('|');
  // The last state of unread that was dealt with. A ref will do, since nothing drawn depends on
  // it.
  const lastUnread = useRef('');
  // An effect event sees the current isOpen, although the effect depends on unread alone. Traced:
  // “42:100” arrives and opens the list; the user closes it; a refetch brings “42:100” again and
  // nothing happens; “42:101” opens it once more.
  const showNews = useEffectEvent(() => {
    if (!unread || unread === lastUnread.current) return;
    // Noted before the look at isOpen. What arrives while the list is open thus counts as shown,
    // and doesn't open it again after the user closes it.
    lastUnread.current = unread;
    if (isOpen) return;
    // Called before the state changes, as in toggle, so that the layout which follows is the one
    // to be animated.
    animateLayout();
    setOpen(true);
  });
  useEffect(() => {
    // Waits for the next frame instead of opening within the effect. If unread changes or the
    // section goes away before that, the cleanup cancels the call.
    const frame = requestAnimationFrame(showNews);
    return () => cancelAnimationFrame(frame);
  }, [unread]);

  const toggle = () => {
    triggerHaptic('selection');
    animateLayout();
    setOpen(!isOpen);
  };
  const open = ({ id, status }: SupportTicket) => {
    analyticsService.trackNow('support_ticket_opened', { ticket_id: id, status });
    // The route carries the id as text, while the analytics event above keeps it as it came.
    navigation.navigate('SupportChat', { ticketId: String(id) });
  };
  return (
    <View style={styles.section}>
      <Pressable
        role="button"
        aria-label={t('support.myTickets')}
        aria-expanded={isOpen}
        onPress={toggle}
        style={({ pressed }) => [styles.sectionHead, pressed && styles.pressed]}
      >
        <CREyebrow>{t('support.myTickets')}</CREyebrow>
        <SvgIcon name={isOpen ? 'chevron-up' : 'chevron-down'} size={20} color={inkDim} />
      </Pressable>
      {isOpen ? (
        <CRCard style={styles.list}>
          {tickets.map((ticket, index) => (
            <TicketRow
              key={ticket.id}
              ticket={ticket}
              last={index === tickets.length - 1}
              onPress={() => open(ticket)}
            />
          ))}
        </CRCard>
      ) : null}
    </View>
  );
}

/** Once a visit, when the first list arrives. */
function useHistoryReport(count: number): void {
  // Lives as long as the page is mounted. Returning to it from the chat doesn't reset it, so a
  // refetch on focus reports nothing further.
  const isSent = useRef(false);
  useEffect(() => {
    // A count of 0 means either that the list is still loading or that there are no tickets;
    // neither is reported, and the chance isn't used up. If 3 tickets come first and 4 later, only
    // the 3 are sent.
    if (count === 0 || isSent.current) return;
    isSent.current = true;
    analyticsService.trackNow('support_history_loaded', { tickets_count: count });
  }, [count]);
}

const styles = StyleSheet.create({
  agent: { gap: 8 },
  disc: { marginBottom: 4 },
  name: { fontSize: 18, lineHeight: 24, textAlign: 'center' },
  centred: { textAlign: 'center' },
  button: { marginTop: 8 },
  section: { gap: 10 },
  sectionHead: { minHeight: 44, flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  pressed: { opacity: 0.75 },
  list: { paddingVertical: 4 },
});
