/*
 * Shows an unfinished purchase with its label, price and renewal choice, and one button that leads
 * on. What is known of its result selects both the explanation and the button's action: return to
 * the payment page if there is an address for it, otherwise check the payment. The card holds no
 * state; its parent supplies the purchase and does the work.
 */
import { StyleSheet, View } from 'react-native';
import type { Plan } from '@/api/commerceRecords';
import type { PendingPurchase } from '@/commerce/paymentJournals';
import { planOrderLabel } from '@/commerce/planLabels';
import { inOwnDirection, orderPrice } from '@/i18n/formatting';
import { useTranslation } from '@/i18n/useTranslation';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRText } from '@/ui/CRText';
import { ADDON } from './checkoutOrder';

interface PendingPurchaseCardProps {
  purchase: PendingPurchase;
  /** The price list, which names the plans. */
  plans?: readonly Plan[];
  isChecking: boolean;
  isPaying: boolean;
  onCheck: () => void;
  onReturn: () => void;
}

/** A purchase that was begun and not finished, with the way on. */
export function PendingPurchaseCard(props: PendingPurchaseCardProps) {
  const { purchase, plans, isChecking, isPaying, onCheck, onReturn } = props;
  const { t, language } = useTranslation();
  const { result, request } = purchase;
  const { tariffId: period, rateId, devices, autoRenew } = request;
  // Without a price list or a matching rate the title is undefined, and `planOrderLabel` has to
  // name the order from devices and period.
  const title = plans?.find((plan) => plan.rateId === rateId)?.title;
  const label =
    period === ADDON ? t('growth.addonTitle') : planOrderLabel(t, language, { title, devices, period });
  // An empty address counts as no page, just like a missing result.
  const hasPage = Boolean(result?.confirmationUrl);
  // Where there is no page to go back to, only the bank can still be at work.
  const created = hasPage ? 'paymentErrors.PAYMENT_PENDING' : 'payment.pendingBody';
  // The amount in the result wins over the requested one. `??` keeps a 0 from the result, where
  // `||` would fall back to the request.
  const amount = inOwnDirection(`${orderPrice(result?.amountRub ?? request.amountRub)} ₽`);
  // No result at all reads as an unknown outcome, in contrast to a pending one. An undefined
  // `autoRenew` hides its row, while `false` shows it as off.
  return (
    <CRCard accent padding={14} style={styles.card}>
      <View>
        <CRText tone="primary" strong>
          {label ? `${label} · ${amount}` : amount}
        </CRText>
        {autoRenew === undefined ? null : (
          <CRText style={styles.detail}>
            {`${t('checkout.autoRenewTitle')}: ${t(autoRenew ? 'profile.autoRenewOn' : 'profile.autoRenewOff')}`}
          </CRText>
        )}
      </View>
      <CRText tone="primary">{t(result ? created : 'paymentErrors.PAYMENT_UNKNOWN')}</CRText>
      <CRButton
        size="md"
        title={t(hasPage ? 'payment.resume' : 'checkout.checkAndContinue')}
        loading={isChecking}
        disabled={isPaying}
        onPress={hasPage ? onReturn : onCheck}
      />
    </CRCard>
  );
}

const styles = StyleSheet.create({
  card: { gap: 10 },
  detail: { fontSize: 13, lineHeight: 18 },
});
