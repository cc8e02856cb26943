/*
 * Turns the state of an extra device purchase into one of several views: a loading note, a retry
 * link, a form for the receipt email, the buy button, or nothing. The offer and the error come
 * from the hook through the purchase prop, and the one thing kept here is what the user has agreed
 * to. The first press stores the price and the term, the second one buys. After an unclear payment
 * a single press is enough, since it follows up a purchase that was already agreed to.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { formatDate } from '@/i18n/formatting';
import { useTranslation } from '@/i18n/useTranslation';
import { Text } from '@/platform/text';
import { CheckoutEmailField } from '@/screens/shared/checkoutEmail/CheckoutEmailField';
import { useCheckoutEmail } from '@/screens/shared/checkoutEmail/useCheckoutEmail';
import { CRButton, type CRButtonProps } from '@/ui/CRButton';
import { CRText } from '@/ui/CRText';
import { InlineBanner } from '@/ui/InlineBanner';
import { LiveRegion } from '@/ui/LiveRegion';
import { useRedesignTokens } from '@/ui/redesign';
import { sizes } from '@/ui/tokens';
import type { ExtraDevicePurchaseState, NavigateAfterClose } from './useExtraDevicePurchase';

interface ExtraDevicePurchaseActionProps {
  purchase: ExtraDevicePurchaseState;
  disabled?: boolean;
  kind?: CRButtonProps['kind'];
  /**
   * Passed on both to the hosted checkout and to the sign-in of the email form. Without it the
   * checkout step runs at once, and the form gets no sign-in handler.
   */
  navigateAfterClose?: NavigateAfterClose;
}

/** Sells one more device slot: the price, a confirmation, and what went wrong. Draws nothing where none is sold. */
export function ExtraDevicePurchaseAction(props: ExtraDevicePurchaseActionProps) {
  const { purchase, disabled = false, kind = 'solid', navigateAfterClose } = props;
  const { canBuy, loadingOffer, offerFailed, offer, buying, errorCode, error } = purchase;
  const { t } = useTranslation();
  const { accentInk } = useRedesignTokens();
  const [confirmed, setConfirmed] = useState<{ price: number; term: string | null } | null>(null);

  // Asking for canBuy as well keeps the button in place while a newer price loads over an offer
  // that can still be bought.
  if (!canBuy && loadingOffer) {
    return (
      <LiveRegion style={styles.note}>
        <CRText>{t('extraDevice.loadingOffer')}</CRText>
      </LiveRegion>
    );
  }
  // A failed load empties the store's offer, but the hook may fall back on the initial one. If
  // that can be bought, the button stays and this note is skipped.
  if (!canBuy && offerFailed) {
    return (
      <View style={styles.note}>
        <CRText>
          {`${t('extraDevice.offerFailedShort')} `}
          <Text
            role="link"
            style={[styles.link, { color: accentInk }]}
            onPress={disabled ? undefined : () => void purchase.reloadOffer()}
          >
            {t('common.retry')}
          </Text>
        </CRText>
      </View>
    );
  }
  if (canBuy && errorCode === 'EMAIL_REQUIRED') {
    return (
      <ReceiptEmail
        disabled={disabled}
        navigateAfterClose={navigateAfterClose}
        onSaved={purchase.clearError}
      />
    );
  }
  if (!canBuy || !offer?.priceNow) return null;

  const { priceNow: price, subEnd: term } = offer;
  const isUnknown = errorCode === 'PAYMENT_UNKNOWN';
  // What was agreed to is this price and this term, not whatever the next answer says.
  const isConfirming = !isUnknown && confirmed?.price === price && confirmed.term === term;
  const press = () => {
    if (!isConfirming && !isUnknown) return setConfirmed({ price, term });
    // Cleared before the purchase starts, so that after a failure the user has to agree again.
    setConfirmed(null);
    void purchase.buy({ navigateAfterClose });
  };
  return (
    <View style={styles.block}>
      {isConfirming ? (
        <LiveRegion>
          <CRText tone="primary">
            {t('extraDevice.confirmHostedBody', { price })}
            {term ? ` ${t('extraDevice.currentTermEnds', { date: formatDate(term) })}` : ''}
          </CRText>
        </LiveRegion>
      ) : null}
      <CRButton
        kind={kind}
        size="md"
        icon={isUnknown ? undefined : 'plus'}
        title={
          isUnknown
            ? t('checkout.checkAndContinue')
            : isConfirming
              ? t('extraDevice.confirmHosted')
              : t('extraDevice.buy', { price })
        }
        loading={buying}
        disabled={disabled || buying || loadingOffer}
        onPress={press}
      />
      {isConfirming ? (
        <CRButton kind="ghost" size="md" title={t('common.cancel')} onPress={() => setConfirmed(null)} />
      ) : null}
      {error ? <InlineBanner type="error" message={error} style={styles.banner} /> : null}
    </View>
  );
}

interface ReceiptEmailProps extends Pick<ExtraDevicePurchaseActionProps, 'disabled' | 'navigateAfterClose'> {
  onSaved: () => void;
}

/**
 * A component of its own, so that useCheckoutEmail is set up just while an address is being asked
 * for.
 */
function ReceiptEmail({ disabled = false, navigateAfterClose, onSaved }: ReceiptEmailProps) {
  const { t } = useTranslation();
  const binding = useCheckoutEmail();
  // onSaved clears EMAIL_REQUIRED, which takes this form away and brings the buy button back. If
  // saving fails, the error code stays and so does the form.
  const save = async () => {
    if (await binding.save()) onSaved();
  };
  return (
    <View style={styles.block}>
      <CheckoutEmailField
        binding={binding}
        disabled={disabled}
        onSignIn={navigateAfterClose && (() => navigateAfterClose(binding.signIn))}
      />
      <CRButton
        size="md"
        title={t('checkout.saveEmail')}
        loading={binding.busy}
        disabled={disabled}
        onPress={() => void save()}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  block: { gap: 10 },
  // As high as the button that follows.
  note: { minHeight: sizes.buttonHeightMedium, justifyContent: 'center' },
  link: { fontWeight: '600' },
  banner: { marginVertical: 0 },
});
