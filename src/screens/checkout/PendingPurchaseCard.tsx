import { StyleSheet } from 'react-native';
import type { PendingPurchase } from '@/commerce/paymentJournals';
import { useTranslation } from '@/i18n/useTranslation';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRText } from '@/ui/CRText';

interface PendingPurchaseCardProps {
  purchase: PendingPurchase;
  isChecking: boolean;
  isPaying: boolean;
  onCheck: () => void;
  onReturn: () => void;
}

/** A purchase that was begun and not finished, with the way on. */
export function PendingPurchaseCard(props: PendingPurchaseCardProps) {
  const { purchase, isChecking, isPaying, onCheck, onReturn } = props;
  const { t } = useTranslation();
  const { result } = purchase;
  return (
    <CRCard accent padding={14} style={styles.card}>
      <CRText tone="primary">{t(result ? 'payment.pendingBody' : 'paymentErrors.PAYMENT_UNKNOWN')}</CRText>
      {result?.confirmationUrl ? (
        <CRButton size="md" title={t('payment.resume')} onPress={onReturn} disabled={isPaying} />
      ) : (
        <CRButton
          size="md"
          title={t('checkout.checkAndContinue')}
          loading={isChecking}
          disabled={isPaying}
          onPress={onCheck}
        />
      )}
    </CRCard>
  );
}

const styles = StyleSheet.create({ card: { gap: 10 } });
