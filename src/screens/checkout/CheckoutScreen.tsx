/*
 * Turns the route's params, the account, the price list and a payment that may still be open into
 * one order with its terms, and hands these to the payment flow. The outer component only decides
 * when the inner one starts over. Inside, orderFrom settles what is bought and whether it can be
 * paid, and useYooKassaPayment tells what is running or pending. The renewal, the texts and the
 * choice of cards are derived from these on each render, and paying, checking and returning go
 * through the same flow object.
 */
import { StackActions, useNavigation, useRoute } from '@react-navigation/native';
import type { RouteProp } from '@react-navigation/native';
import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { planOrderLabel } from '@/commerce/planLabels';
import { inOwnDirection, orderPrice } from '@/i18n/formatting';
import { useTranslation } from '@/i18n/useTranslation';
import type { RouteParams } from '@/navigation/routes';
import { useTariffsQuery } from '@/queries/account';
import { useAppConfigQuery } from '@/queries/appConfig';
import { CheckoutEmailField } from '@/screens/shared/checkoutEmail/CheckoutEmailField';
import { useCheckoutEmail } from '@/screens/shared/checkoutEmail/useCheckoutEmail';
import { newCheckoutSessionId } from '@/screens/shared/purchaseOrigin';
import { useAuth } from '@/session/useAuth';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { CRTopBar } from '@/ui/CRTopBar';
import { LoadFailure } from '@/ui/LoadFailure';
import { agreedRenewal } from './checkoutFlow';
import { ADDON, needsPriceList, orderFrom, PRODUCT_NAMES } from './checkoutOrder';
import { OrderCard } from './OrderCard';
import { PayDock } from './PayDock';
import { PendingPurchaseCard } from './PendingPurchaseCard';
import { RenewalCard } from './RenewalCard';
import { useYooKassaPayment } from './useYooKassaPayment';

/**
 * The last step before the provider's page. Nothing that one account typed or left open is shown to the next, and a
 * link that brings another order doesn't find the renewal chosen.
 */
export function CheckoutScreen() {
  const { user } = useAuth();
  const { params } = useRoute();
  // A changed key makes React drop the inner component with its state. For user 7, going from
  // {"planId":"month"} to {"planId":"year"} changes the key, so the chosen renewal is gone; equal
  // params keep it.
  return <Checkout key={`${user?.id} ${JSON.stringify(params)}`} />;
}

function Checkout() {
  const { t, language } = useTranslation();
  const navigation = useNavigation();
  const { params } = useRoute<RouteProp<RouteParams, 'Checkout'>>();
  const { user, userRole, subscription } = useAuth();
  const prices = useTariffsQuery(needsPriceList(params));
  const { order, isPayable, isMissing } = orderFrom(params, {
    plans: prices.data,
    isFetching: prices.isFetching,
  });
  // The initialiser runs once per mount, so the id stays the same through all renders and attempts
  // of this checkout.
  const [sessionId] = useState(() => params?.checkoutSessionId || newCheckoutSessionId());
  const { running, pending, flow } = useYooKassaPayment(order, sessionId);
  const email = useCheckoutEmail();
  const [wantsRenewal, setWantsRenewal] = useState(false);
  // Undefined leaves the choice to the switch. An agreed false is an answer too, which is why it
  // is joined with ?? below and compared with undefined, not tested for truth.
  const agreed = agreedRenewal(pending, order);
  const config = useAppConfigQuery();
  // A configuration that is loading, failed or lacks the flag counts as no. The dock tells these
  // apart by isFetching: busy at first, blocked once the request has ended.
  const canChooseRenewal = config.data?.feature_flags?.mobile_explicit_auto_renew_v1 === true;

  const { planId, amountRub, devices, nextAmountRub, renewalRub } = order;
  // Nobody agrees to a price that can't be told.
  const autoRenew = agreed ?? (wantsRenewal && renewalRub !== undefined);
  const isPlan = planId !== ADDON;
  const isMember = userRole === 'child';
  // An address that isn't verified doesn't count, so its owner still sees the field and the typed
  // one gets saved.
  const hasOwnEmail = Boolean(user?.email && user.emailVerified);
  const isPaying = running === 'payment';
  const period = inOwnDirection(t(PRODUCT_NAMES.get(planId) ?? 'checkout.periodYear'));
  // The order's own label wins; otherwise a plan is described by title, devices and period, and an
  // add-on by its name alone.
  const label =
    order.label ??
    (isPlan ? planOrderLabel(t, language, { title: order.planTitle, devices, period: planId }) : period);

  // Locked while paying, so that the switch can't come to differ from what was sent, and whenever
  // an open purchase has already settled it.
  const canChangeRenewal = canChooseRenewal && !isPaying && agreed === undefined && renewalRub !== undefined;
  // With 399 now and 399 later the period is enough; with 1495 now and 2990 later the renewal
  // price is spelled out.
  const renewalText = () => {
    if (renewalRub === undefined) return t('plans.loading');
    const key = renewalRub === amountRub ? 'checkout.purchasePeriod' : 'checkout.renewalPrice';
    return t(key, { amount: orderPrice(renewalRub), period });
  };

  // The flow gets a way to save an address only when the account has no verified one. An
  // unverified address still counts as having one here.
  const pay = () =>
    flow.pay(order, {
      autoRenew,
      subscription,
      hasEmail: Boolean(user?.email || email.email.trim()),
      saveEmail: hasOwnEmail ? undefined : email.save,
    });
  // Replaces the checkout, so that going back from the plans doesn't return to an order that can't
  // be found.
  const choosePlan = () => {
    const { context, source } = order;
    navigation.dispatch(StackActions.replace('Plans', { context, source }));
  };

  // Built before the branch because both layouts show it: a purchase that waits can be finished
  // even when the new plan doesn't exist.
  const waiting = pending ? (
    <PendingPurchaseCard
      purchase={pending}
      plans={prices.data}
      isChecking={running === 'check'}
      isPaying={isPaying}
      onCheck={() => void flow.resume(order, subscription)}
      onReturn={() => void flow.returnToPage(subscription)}
    />
  ) : null;

  // Has to stay below the hooks above, since React needs them to run in the same order on each
  // render.
  if (isMissing) {
    return (
      <CRScreen dock={<CRButton title={t('common.choosePlan')} onPress={choosePlan} />}>
        <CRTopBar title={t('checkout.title')} onBack={() => navigation.goBack()} />
        <CRCard style={styles.missing}>
          <CRTitle size="sm" heading>
            {t('checkout.planNotFoundTitle')}
          </CRTitle>
          <CRText>{t('checkout.planNotFoundBody')}</CRText>
        </CRCard>
        {waiting}
      </CRScreen>
    );
  }
  // A member gets a sentence in place of the dock, and neither the address field nor the renewal.
  // An add-on has no renewal card either. If a plan can be paid but its renewal price is still
  // missing after loading, a retry stands in for the switch.
  return (
    <CRScreen
      keyboardAware
      dock={
        isMember ? (
          <CRText style={styles.centred}>{t('profile.ownerManagesSubscription')}</CRText>
        ) : (
          <PayDock
            order={order}
            period={isPlan ? period : null}
            renews={autoRenew}
            isPayable={isPayable}
            isBusy={isPaying || email.busy || (!canChooseRenewal && config.isFetching)}
            isBlocked={!canChooseRenewal && !config.isFetching}
            onRetry={() => void config.refetch()}
            onPay={() => void pay()}
          />
        )
      }
    >
      <CRTopBar title={t('checkout.title')} onBack={() => navigation.goBack()} />
      {isPayable || prices.isLoading ? null : (
        <LoadFailure
          text={t('checkout.priceUnavailable')}
          isRetrying={prices.isFetching}
          onRetry={() => void prices.refetch()}
        />
      )}
      <OrderCard
        label={label}
        amountRub={isPayable ? amountRub : undefined}
        nextAmountRub={nextAmountRub}
        isLoading={prices.isLoading}
      />
      {nextAmountRub ? (
        <CRText style={styles.note}>
          {t('checkout.firstMonthNote', { full: orderPrice(nextAmountRub) })}
        </CRText>
      ) : null}
      {waiting}
      {isPayable && !isMember && !hasOwnEmail ? (
        <CheckoutEmailField binding={email} disabled={isPaying} />
      ) : null}
      {!isPayable || isMember || !isPlan ? null : renewalRub === undefined && !prices.isLoading ? (
        <LoadFailure
          title={t('checkout.autoRenewTitle')}
          text={t('checkout.priceUnavailable')}
          isRetrying={prices.isFetching}
          onRetry={() => void prices.refetch()}
        />
      ) : (
        <RenewalCard
          text={renewalText()}
          isOn={autoRenew}
          onChange={canChangeRenewal ? setWantsRenewal : undefined}
        />
      )}
    </CRScreen>
  );
}

const styles = StyleSheet.create({
  missing: { gap: 8 },
  note: { fontSize: 13, lineHeight: 18, marginTop: -4 },
  centred: { textAlign: 'center', paddingVertical: 10 },
});
