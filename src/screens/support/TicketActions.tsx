/*
 * Draws the sheet in which the user confirms that a ticket is to be closed. It holds no state: the
 * parent says whether it is visible and whether closing is under way, and hears of presses through
 * two callbacks. While closing runs, the sheet can't be dismissed and its button shows the
 * progress.
 */
import { StyleSheet } from 'react-native';
import type { SupportTicket } from '@/api/endpoints/support';
import { useTranslation } from '@/i18n/useTranslation';
import { AdaptiveModal } from '@/ui/AdaptiveModal';
import { CRButton } from '@/ui/CRButton';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { IconDisc } from '@/ui/IconDisc';

interface TicketActionsProps {
  visible: boolean;
  /**
   * Null while the conversation has no ticket; the heading then falls back to the default subject,
   * as it does for an empty one.
   */
  ticket: SupportTicket | null;
  isClosing: boolean;
  /**
   * This one closes the ticket, whereas onClose only puts the sheet away.
   */
  onCloseTicket: () => void;
  onClose: () => void;
}

export function TicketActions({ visible, ticket, isClosing, onCloseTicket, onClose }: TicketActionsProps) {
  const { t } = useTranslation();
  return (
    <AdaptiveModal
      visible={visible}
      variant="sheet"
      dismissible={!isClosing}
      onClose={onClose}
      accessibilityLabel={t('supportChat.ticketActions')}
      scrollable
    >
      <IconDisc name="headset" />
      <CRTitle size="sm" heading numberOfLines={2} style={styles.centred}>
        {ticket?.subject || t('supportChat.defaultSubject')}
      </CRTitle>
      <CRText style={styles.text}>{t('supportChat.closeTicketBody')}</CRText>
      <CRButton
        icon="check"
        title={t(isClosing ? 'supportChat.closingTicket' : 'supportChat.closeTicket')}
        loading={isClosing}
        onPress={onCloseTicket}
      />
    </AdaptiveModal>
  );
}

const styles = StyleSheet.create({
  centred: { textAlign: 'center' },
  text: { textAlign: 'center', marginTop: 6, marginBottom: 18 },
});
