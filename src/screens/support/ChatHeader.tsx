/*
 * Shows the top bar of the chat: back, the agent with a status line, and a menu button for the
 * ticket. The ticket has three states that must be kept apart: undefined shows a blank status,
 * null the text for a new ticket, and an object the text for its status. The bar keeps no state
 * and reports presses through its two callbacks.
 */
import { StyleSheet, View } from 'react-native';
import type { SupportTicket } from '@/api/endpoints/support';
import type { TextKey } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { AgentAvatar } from './AgentAvatar';
import { ScaleButton } from './ScaleButton';

interface ChatHeaderProps {
  /** Null for a new one, undefined until it is known which one is meant. */
  ticket: SupportTicket | null | undefined;
  onBack: () => void;
  /** Absent while there is no open ticket. */
  onActions?: () => void;
}

/**
 * The blank status is a space and not an empty text, so the line keeps its height and the name
 * doesn't jump once the ticket is known. Without onActions the button is left out entirely and the
 * agent's part takes over its width.
 */
export function ChatHeader({ ticket, onBack, onActions }: ChatHeaderProps) {
  const { t } = useTranslation();
  const { ink, line } = useRedesignTokens();
  const frame = [styles.frame, { borderColor: line }];
  return (
    <View style={styles.bar}>
      <ScaleButton label={t('supportChat.back')} onPress={onBack} style={frame}>
        <SvgIcon name="chevron-left" size={20} color={ink} />
      </ScaleButton>
      <View style={styles.agent}>
        <AgentAvatar size={38} />
        <View style={styles.texts}>
          <CRText tone="primary" strong numberOfLines={2} style={styles.name}>
            {t('support.agentName')}
          </CRText>
          <CRText numberOfLines={2} style={styles.status}>
            {ticket === undefined ? ' ' : t(statusKey(ticket))}
          </CRText>
        </View>
      </View>
      {onActions ? (
        <ScaleButton label={t('supportChat.ticketActions')} onPress={onActions} style={frame}>
          <SvgIcon name="ellipsis" size={20} color={ink} />
        </ScaleButton>
      ) : null}
    </View>
  );
}

/**
 * Must not be asked about an undefined ticket: it would be taken for a new one, as null is. The
 * caller sorts that case out first.
 */
function statusKey(ticket: SupportTicket | null): TextKey {
  if (!ticket) return 'supportChat.newTicket';
  if (ticket.status === 'answered') return 'supportChat.hasAnswer';
  // Whatever is neither answered nor closed gets the text about the response time.
  return ticket.status === 'closed' ? 'supportChat.closed' : 'supportChat.responseTime';
}

const styles = StyleSheet.create({
  bar: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: 10 },
  frame: { borderWidth: StyleSheet.hairlineWidth },
  agent: { flex: 1, minWidth: 0, flexDirection: 'row', alignItems: 'center', gap: 10 },
  texts: { flex: 1, minWidth: 0 },
  name: { fontSize: 15 },
  status: { fontSize: 12, lineHeight: 16 },
});
