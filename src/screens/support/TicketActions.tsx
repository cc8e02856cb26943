import { StyleSheet } from 'react-native';
import type { SupportTicket } from '@/api/endpoints/support';
import { useTranslation } from '@/i18n/useTranslation';
import { AdaptiveModal } from '@/ui/AdaptiveModal';
import { CRButton } from '@/ui/CRButton';
import { CRText } from '@/ui/CRText';
import { IconDisc } from '@/ui/IconDisc';

interface TicketActionsProps {
  visible: boolean;
  ticket: SupportTicket | null;
  isClosing: boolean;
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
      <CRText tone="primary" strong numberOfLines={2} style={styles.subject}>
        {ticket?.subject || t('supportChat.defaultSubject')}
      </CRText>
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
  subject: { fontSize: 18, lineHeight: 24, textAlign: 'center' },
  text: { textAlign: 'center', marginTop: 6, marginBottom: 18 },
});
