/*
 * Checks the payment policy, then runs one gift purchase through the object made by
 * createGiftCheckout, drawing the screen from its state. Gaining focus calls prepare and the
 * button calls pay; the checkout answers through callbacks that open the payment page, show the
 * finished gift or mark the catalogue as stale. It keeps the product and account it was made with,
 * so a change of either needs a new one, which the key on Checkout brings about.
 */
import {
  StackActions,
  useFocusEffect,
  useNavigation,
  useRoute,
  type RouteProp,
} from '@react-navigation/native';
import { useCallback, useState, type ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import type { GiftProduct } from '@/api/commerceRecords';
import { isAppStoreBuild } from '@/core/paymentPolicy';
import { orderPrice } from '@/i18n/formatting';
import { useTranslation } from '@/i18n/useTranslation';
import type { RouteParams } from '@/navigation/routes';
import { GIFT_CATALOG_QUERY_KEY } from '@/queries/gifts';
import { queryClient } from '@/queries/queryClient';
import { useStorePaymentPolicy } from '@/queries/useStorePaymentPolicy';
import { refusalText } from '@/session/signInErrors';
import { useAccountId } from '@/session/useAccountId';
import { useStore } from '@/tools/store';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRChip } from '@/ui/CRChip';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { CRTopBar } from '@/ui/CRTopBar';
import { LiveRegion } from '@/ui/LiveRegion';
import { useRedesignTokens } from '@/ui/redesign';
import { useLargeText } from '@/ui/textScaling';
import { radius } from '@/ui/tokens';
import { createGiftCheckout } from './giftCheckout';
import { Present } from './Present';

/** Takes the payment for one gift, on the provider's page. */
export function GiftCheckoutScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { product } = useRoute<RouteProp<RouteParams, 'GiftCheckout'>>().params;
  const { canUseYooKassa } = useStorePaymentPolicy();
  // Empty while no account id is known; an id that arrives later changes the key below.
  const accountId = useAccountId() ?? '';
  const bar = <CRTopBar title={t('gifts.checkoutTitle')} onBack={() => navigation.goBack()} />;
  if (canUseYooKassa) {
    // Product and account together name the purchase. When either changes, React mounts a new
    // Checkout and the useState initializer runs again; without the key, the previous account's
    // checkout would stay in use.
    return <Checkout key={`${product.id} ${accountId}`} product={product} accountId={accountId} bar={bar} />;
  }
  return (
    <CRScreen>
      {bar}
      <CRText>
        {t(isAppStoreBuild ? 'storekit.giftCodeUnavailable' : 'storekit.giftPurchaseUnavailable')}
      </CRText>
    </CRScreen>
  );
}

interface CheckoutProps {
  product: GiftProduct;
  accountId: string;
  bar: ReactNode;
}

function Checkout({ product, accountId, bar }: CheckoutProps) {
  const { t } = useTranslation();
  const checkout = useGiftCheckout(product, accountId);
  // The price comes from the checkout's state and not from the product, whose amount dates from
  // when the route was opened. The button and the summary share it, so they cannot disagree.
  const { isReady, isBusy, amountRub, hasPriceMoved, failure } = useStore(checkout.state);
  const isLarge = useLargeText();
  const amount = orderPrice(amountRub);
  // The offer to save the account appears if "email" occurs in the error or its code, in any
  // letter case. A missing part turns into the text "undefined", which does not match. The price
  // notice and the failure are tested separately, so neither hides the other.
  return (
    <CRScreen
      dock={
        <CRButton
          title={t('gifts.payAndCreate', { amount })}
          loading={isBusy}
          disabled={!isReady}
          onPress={() => void checkout.pay()}
        />
      }
    >
      {bar}
      <CRCard style={styles.summary}>
        <View style={styles.picture}>
          <Present />
        </View>
        <View style={[styles.facts, isLarge && styles.stacked]}>
          <View style={styles.about}>
            <CRTitle size="sm">{product.title}</CRTitle>
            <CRText>{t('gifts.checkoutSummary')}</CRText>
          </View>
          <CRTitle size="sm" style={styles.price}>
            {t('gifts.priceRub', { amount })}
          </CRTitle>
        </View>
      </CRCard>
      <View style={styles.chips}>
        <CRChip tone="good">{t('gifts.noAutoRenew')}</CRChip>
        <CRChip>{t('gifts.codeAfterPayment')}</CRChip>
      </View>
      {hasPriceMoved ? <Failure text={t('paymentErrors.EXTRA_PRICE_CHANGED')} /> : null}
      {failure ? (
        <Failure
          text={refusalText(failure, 'gifts.paymentCreateError', t)}
          canSaveAccount={/email/i.test(`${failure.error} ${failure.errorCode}`)}
        />
      ) : null}
      <CRText tone="tertiary" style={styles.legal}>
        {t('gifts.checkoutLegal')}
      </CRText>
    </CRScreen>
  );
}

function useGiftCheckout(product: GiftProduct, accountId: string) {
  const navigation = useNavigation();
  // The initializer form makes one checkout per mount; a plain call would create another on each
  // render.
  const [checkout] = useState(() =>
    createGiftCheckout(product, accountId, {
      // Whoever has left meanwhile finds the payment again at the next press, and the gift among their own.
      pay({ paymentId, giftOrderId }, confirmationUrl, amountRub, storageKey) {
        if (!navigation.isFocused()) return;
        // amountRub is the figure handed over by the checkout, not product.amountRub, which may be
        // out of date by now.
        navigation.navigate('PaymentWebView', {
          paymentId,
          confirmationUrl,
          planId: product.id,
          amountRub,
          context: 'gift',
          source: 'gift_center',
          paymentKind: 'gift',
          giftOrderId,
          giftAttemptStorageKey: storageKey,
        });
      },
      // Replacing the checkout in the stack keeps the way back from leading to a gift that is
      // already paid for.
      paid(orderId) {
        if (navigation.isFocused()) navigation.dispatch(StackActions.replace('GiftSuccess', { orderId }));
      },
      // Invalidating the cached catalogue makes the gift centre fetch it again, and with it the
      // new price.
      priceMoved: () => void queryClient.invalidateQueries({ queryKey: GIFT_CATALOG_QUERY_KEY }),
    }),
  );
  // Runs on every return to the screen, from the payment page too, so prepare has to bear being
  // called repeatedly. void discards its result, since an effect may return nothing but a cleanup
  // function.
  useFocusEffect(useCallback(() => void checkout.prepare(), [checkout]));
  return checkout;
}

/**
 * Saving the account is offered only on request, so the notice about a moved price comes without
 * the button.
 */
function Failure({ text, canSaveAccount = false }: { text: string; canSaveAccount?: boolean }) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { dangerWash } = useRedesignTokens();
  return (
    <LiveRegion role="alert" style={[styles.failure, { backgroundColor: dangerWash }]}>
      <CRText tone="danger">{text}</CRText>
      {canSaveAccount ? (
        <CRButton
          kind="soft"
          size="md"
          title={t('accountAccess.saveAccount')}
          onPress={() => navigation.navigate('AccountAccess', { intent: 'save' })}
        />
      ) : null}
    </LiveRegion>
  );
}

/**
 * stacked follows facts in the style array and so overrides its direction and alignment: with
 * large text the price goes under the title instead of beside it.
 */
const styles = StyleSheet.create({
  summary: { gap: 16 },
  picture: { alignItems: 'center' },
  facts: { flexDirection: 'row', alignItems: 'center', gap: 14 },
  stacked: { flexDirection: 'column', alignItems: 'flex-start' },
  price: { flexShrink: 0 },
  about: { flexGrow: 1, flexShrink: 1, gap: 4 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  failure: { gap: 12, padding: 16, borderRadius: radius.md },
  legal: { fontSize: 13, lineHeight: 19 },
});
