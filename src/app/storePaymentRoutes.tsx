/*
 * Puts one of several things in the place of a sales screen: the StoreKit screen, the wanted
 * screen, or a notice that buying is unavailable. The exported routes differ only in the key they
 * pass, and the payment policy is read anew on each render. When the policy changes, the content
 * is swapped in place without any navigation.
 */
import { useNavigation } from '@react-navigation/native';
import { createElement } from 'react';
import { isGooglePlayBuild } from '@/core/paymentPolicy';
import { useTranslation } from '@/i18n/useTranslation';
import { useStorePaymentPolicy } from '@/queries/useStorePaymentPolicy';
import { CheckoutScreen } from '@/screens/checkout/CheckoutScreen';
import { PaymentWebViewScreen } from '@/screens/checkout/PaymentWebViewScreen';
import { StoreKitScreen } from '@/screens/checkout/StoreKitScreen';
import { GrowthOfferScreen } from '@/screens/plans/GrowthOfferScreen';
import { PlansScreen } from '@/screens/plans/PlansScreen';
import { CRButton } from '@/ui/CRButton';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTopBar } from '@/ui/CRTopBar';
import { LiveRegion } from '@/ui/LiveRegion';

/**
 * Functions put off reading the imported screens until one is rendered, so loading this module
 * doesn't need them to be ready.
 */
const SCREENS = {
  offer: () => GrowthOfferScreen,
  plans: () => PlansScreen,
  checkout: () => CheckoutScreen,
  webview: () => PaymentWebViewScreen,
};

/** The screens that sell access, for the navigator: what stands there depends on how this build may be paid. */
export const GrowthOfferRoute = () => <StorePaymentRoute screen="offer" />;
export const SubscriptionPlansRoute = () => <StorePaymentRoute screen="plans" />;
export const SubscriptionCheckoutRoute = () => <StorePaymentRoute screen="checkout" />;
export const PaymentWebViewRoute = () => <StorePaymentRoute screen="webview" />;

function StorePaymentRoute({ screen }: { screen: keyof typeof SCREENS }) {
  const policy = useStorePaymentPolicy();
  // StoreKit is asked about first, so a build that uses it sells there even if canUseYooKassa is
  // false. The web payment page has no StoreKit counterpart and always goes on to the next check.
  if (policy.useStoreKit && screen !== 'webview') {
    return <StoreKitScreen />;
  }
  if (!policy.canUseYooKassa) return <Unavailable {...policy} />;
  return createElement(SCREENS[screen]());
}

interface UnavailableProps {
  checkingCountry: boolean;
  retryCountry: () => void;
}

/**
 * Leads nowhere by itself: once retryCountry brings a policy that allows payment,
 * StorePaymentRoute renders the wanted screen instead. Only Google Play builds get the button, and
 * while the country is being checked both the text and the button show that.
 */
function Unavailable({ checkingCountry, retryCountry }: UnavailableProps) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  return (
    <CRScreen>
      <CRTopBar title={t('plans.comparisonTitle')} onBack={() => navigation.goBack()} />
      <LiveRegion role="alert">
        <CRText>{t(checkingCountry ? 'plans.loading' : 'storekit.checkoutUnavailable')}</CRText>
      </LiveRegion>
      {isGooglePlayBuild ? (
        <CRButton kind="soft" title={t('common.retry')} loading={checkingCountry} onPress={retryCountry} />
      ) : null}
    </CRScreen>
  );
}
