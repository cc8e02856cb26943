/*
 * Shows the pay button with either the terms of the purchase or the reason why it can't go on. The
 * component keeps no state: the checkout decides what is payable, busy or blocked and gets the
 * presses back through two callbacks.
 */
import { StyleSheet, View } from 'react-native';
import { orderPrice } from '@/i18n/formatting';
import { useTranslation } from '@/i18n/useTranslation';
import { Text } from '@/platform/text';
import { CRButton } from '@/ui/CRButton';
import { CRText } from '@/ui/CRText';
import { LiveRegion } from '@/ui/LiveRegion';
import { useRedesignTokens } from '@/ui/redesign';
import { FONT_SCALE, Fonts } from '@/ui/tokens';
import type { CheckoutOrder } from './checkoutOrder';

interface PayDockProps {
  order: CheckoutOrder;
  /** How long the purchase lasts; null for what has no term. */
  period: string | null;
  /**
   * Chooses only the wording here; the renewal that is paid for is passed on by the checkout
   * itself.
   */
  renews: boolean;
  /**
   * False while no price can be given: the button then carries the checkout's title instead of an
   * amount and can't be pressed.
   */
  isPayable: boolean;
  isBusy: boolean;
  /** Whether a plan may renew can't be settled now, so nothing may be bought. */
  isBlocked: boolean;
  onRetry: () => void;
  onPay: () => void;
}

/** The button that costs money, with its terms beside it. */
export function PayDock(props: PayDockProps) {
  const { order, period, renews, isPayable, isBusy, isBlocked, onRetry, onPay } = props;
  const { t } = useTranslation();
  const { inkSoft } = useRedesignTokens();
  const { amountRub, nextAmountRub } = order;
  const amount = orderPrice(amountRub);
  // Being blocked takes precedence over the terms. Otherwise 200 now and 399 later gives the
  // first-month caption if the plan renews, and the plain payment caption if it doesn't, since the
  // later price would never be charged. No caption appears without a term.
  return (
    <View style={styles.dock}>
      {isPayable && isBlocked ? (
        <>
          <LiveRegion role="alert">
            <CRText tone="danger" style={styles.text}>
              {t('checkout.renewalUnavailable')}
            </CRText>
          </LiveRegion>
          <CRButton kind="soft" size="md" title={t('common.retry')} onPress={onRetry} />
        </>
      ) : isPayable && period ? (
        <Text
          textBreakStrategy="balanced"
          maxFontSizeMultiplier={FONT_SCALE.dense}
          style={[styles.text, { color: inkSoft }]}
        >
          {nextAmountRub && renews
            ? t('plans.firstMonthCaption', { amount, full: orderPrice(nextAmountRub) })
            : t('plans.paymentCaption', { total: amount, period })}
        </Text>
      ) : null}
      <CRButton
        title={isPayable ? t('checkout.payAmount', { amount }) : t('checkout.title')}
        loading={isBusy}
        disabled={isBlocked || !isPayable}
        onPress={onPay}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  dock: { gap: 10 },
  text: { fontSize: 13, lineHeight: 17, textAlign: 'center', fontFamily: Fonts.body },
});
