/*
 * Shows the payment provider's page and turns what happens to the payment into navigation and app
 * events. The object from `createPaymentPage` holds the state and makes the decisions; the screen
 * passes it the web view's callbacks and the button presses, and draws its state through
 * `PaymentDialog`. On success `screenAfter` picks the result screen and `replacePage` rewrites the
 * stack, so the page disappears even when it is not on top. The page object is opened on mount and
 * watches while the screen has focus.
 */
import {
  CommonActions,
  useFocusEffect,
  useNavigation,
  useRoute,
  type NavigationProp,
  type RouteProp,
} from '@react-navigation/native';
import { useCallback, useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import type { Payment } from '@/api/endpoints/commerce';
import { EXTRA_DEVICE_PAID_EVENT } from '@/commerce/subscriptionChange';
import { tellOfEarlierPayment } from '@/commerce/paymentStatus';
import { PAYMENT_INTERCEPT_ORIGIN_WHITELIST } from '@/commerce/paymentUrls';
import { appEvents } from '@/core/events';
import { useTranslation } from '@/i18n/useTranslation';
import { tellOfUnseenGifts } from '@/messaging/unseenGifts';
import type { PaymentWebViewRouteParams, RouteParams } from '@/navigation/routes';
import { StatusBar } from '@/platform/statusBar';
import { WebPage } from '@/platform/webView';
import { useCloseForNextAccount } from '@/screens/shared/startOver';
import { useStore } from '@/tools/store';
import { AdaptiveModal } from '@/ui/AdaptiveModal';
import { CRButton } from '@/ui/CRButton';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { CRTopBar } from '@/ui/CRTopBar';
import { LiveRegion } from '@/ui/LiveRegion';
import { useRedesignTokens } from '@/ui/redesign';
import { layout } from '@/ui/tokens';
import { useWideLayout } from '@/ui/useWideLayout';
import { createPaymentPage, type PaymentPageState } from './paymentPage';

/** The payment provider's page. */
export function PaymentWebViewScreen() {
  const { t } = useTranslation();
  const { accent, line, paper, isDark } = useRedesignTokens();
  const { contentStyle } = useWideLayout();
  const navigation = useNavigation();
  const { key, params } = useRoute<RouteProp<RouteParams, 'PaymentWebView'>>();
  // Created once per mounted screen by the state initializer, so the callbacks keep the params and
  // route key of the first render. A second page object would have its own state and its own
  // checks of the same payment.
  const [page] = useState(() => {
    const { paymentKind, paymentId } = params;
    const tellOfSlot = () => appEvents.emit(EXTRA_DEVICE_PAID_EVENT, { paymentId });
    return createPaymentPage(params, {
      // Without a next screen, `replacePage` merely takes this route out and shows what remains on
      // top.
      back: () => replacePage(navigation, key),
      succeeded(payment) {
        // Listeners hear of the new slot before the stack changes.
        if (paymentKind === 'extra_device') tellOfSlot();
        replacePage(navigation, key, screenAfter(params, payment));
      },
      // For a success whose result screen won't be shown, such as one found after the user has
      // left. Nothing is navigated here; the user is told by an event or a message that suits the
      // purchase.
      succeededUnseen() {
        if (paymentKind === 'extra_device') tellOfSlot();
        else if (paymentKind === 'gift') void tellOfUnseenGifts();
        else tellOfEarlierPayment();
      },
    });
  });
  const state = useStore(page.state);
  // The arrow function returns the result of `open`, which React then runs as the cleanup on
  // unmount. Adding braces without a `return` would lose it.
  useEffect(() => page.open(), [page]);
  // `useCallback` keeps the effect the same between renders. With a new function each time,
  // watching would stop and start again on every state change.
  useFocusEffect(useCallback(() => page.watch(), [page]));
  useCloseForNextAccount();

  // `decide` is both asked before a load and told of navigation, so an address meets the same
  // rules on either path. The page's functions are passed on without their object and must
  // therefore work without `this`.
  return (
    <CRScreen scroll={false} keyboardAware contentStyle={styles.page}>
      <StatusBar
        translucent
        backgroundColor="transparent"
        barStyle={isDark ? 'light-content' : 'dark-content'}
      />
      <View style={[styles.head, contentStyle]}>
        <CRTopBar title={t('payment.title')} onBack={() => navigation.goBack()} />
        <CRButton
          kind="soft"
          size="md"
          title={t('payment.checkStatus')}
          onPress={page.check}
          disabled={state.isChecking}
        />
      </View>
      <View style={[styles.frame, { borderColor: line }]}>
        <WebPage
          url={page.firstUrl}
          originWhitelist={PAYMENT_INTERCEPT_ORIGIN_WHITELIST}
          shouldLoad={page.decide}
          onNavigate={page.decide}
          onError={page.fail}
          loading={
            <View style={[styles.loading, { backgroundColor: paper }]}>
              <ActivityIndicator size="large" color={accent} />
            </View>
          }
        />
      </View>
      <PaymentDialog state={state} onCheck={page.check} onClose={page.closeFeedback} />
    </CRScreen>
  );
}

interface PaymentDialogProps {
  state: PaymentPageState;
  onCheck: () => void;
  onClose: () => void;
}

/**
 * A running check takes precedence over feedback and can't be dismissed; the buttons appear when
 * it ends. With neither, the dialog is hidden, yet the texts still need a valid key, so they fall
 * back to those of checking.
 */
function PaymentDialog({ state: { isChecking, feedback }, onCheck, onClose }: PaymentDialogProps) {
  const { t } = useTranslation();
  const { accent } = useRedesignTokens();
  const title = t(`payment.${isChecking || !feedback ? 'checking' : feedback.title}`);
  const message = t(`payment.${isChecking || !feedback ? 'checkingSub' : feedback.message}`);
  return (
    <AdaptiveModal
      visible={isChecking || feedback !== null}
      onClose={onClose}
      dismissible={!isChecking}
      accessibilityLabel={title}
      scrollable
    >
      <View style={styles.dialog}>
        {isChecking ? <ActivityIndicator size="large" color={accent} /> : null}
        <CRTitle size="sm" heading style={styles.centred}>
          {title}
        </CRTitle>
        <LiveRegion>
          <CRText style={styles.centred}>{message}</CRText>
        </LiveRegion>
        {!isChecking && feedback?.canRetry ? (
          <CRButton title={t('payment.checkStatus')} onPress={onCheck} />
        ) : null}
        {isChecking ? null : <CRButton kind="soft" title={t('common.close')} onPress={onClose} />}
      </View>
    </AdaptiveModal>
  );
}

interface NextScreen {
  name: 'PaySuccess' | 'GiftSuccess';
  params: object;
}

/** Where a paid one leads depends on what was bought; back to where the user came from without a result. */
function screenAfter(
  params: PaymentWebViewRouteParams,
  payment: Payment | undefined,
): NextScreen | undefined {
  // A slot has no result screen, so its page just closes. A gift without an order id has nothing
  // to open 'GiftSuccess' with and falls through to 'PaySuccess'.
  const { paymentKind, giftOrderId, planId, devices, offerId } = params;
  if (paymentKind === 'extra_device') return undefined;
  if (paymentKind === 'gift' && giftOrderId) return { name: 'GiftSuccess', params: { orderId: giftOrderId } };
  // A missing payment gives NaN, which fails `paid > 0` just as 0 does, and the amount from the
  // route is used. An amount of "299.00" becomes 299 and takes precedence over it.
  const paid = Number(payment?.amount_rub);
  return {
    name: 'PaySuccess',
    params: {
      planId,
      amountRub: paid > 0 ? paid : params.amountRub,
      devices,
      method: payment?.payment_method_type ?? params.method,
      offerId,
    },
  };
}

/** Ends the page also under another screen, which a message from the bank or the service may have opened over it. */
function replacePage(
  navigation: Pick<NavigationProp<RouteParams>, 'dispatch'>,
  key: string,
  next?: NextScreen,
) {
  // Works on the stack as it is at the time of the dispatch and finds the page by its key, since
  // going back would close whatever lies on top instead. For a slot, [About, PaymentWebView,
  // Plans] becomes [About, Plans]. A gift's success also removes 'GiftCheckout', so that going
  // back doesn't lead to an order already paid.
  navigation.dispatch((state) => {
    const isOver = (route: { key: string; name: string }) =>
      route.key === key || (next?.name === 'GiftSuccess' && route.name === 'GiftCheckout');
    // Meanwhile this device may have lost its slot: then there is no screen for a gift, and it waits in the list.
    const follows = next && state.routeNames.includes(next.name) ? [next] : [];
    // The result screen goes last, above any screen that covered the page. The index must be set
    // anew, because the one copied from the old state counts the removed routes.
    const routes = [...state.routes.filter((route) => !isOver(route)), ...follows];
    return CommonActions.reset({ ...state, routes, index: routes.length - 1 } as never);
  });
}

const styles = StyleSheet.create({
  // The provider's page has a layout of its own for wide windows.
  page: { maxWidth: '100%', paddingHorizontal: 0, paddingBottom: 0, gap: 12 },
  head: { paddingHorizontal: layout.screenPaddingH, gap: 12 },
  frame: { flex: 1, borderTopWidth: StyleSheet.hairlineWidth },
  loading: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
  dialog: { gap: 12 },
  centred: { textAlign: 'center' },
});
