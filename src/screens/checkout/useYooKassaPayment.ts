/*
 * Creates a checkout flow when the screen mounts and gives it the navigation, alerts and query
 * invalidation through which it acts on the app. The flow holds the state; the hook subscribes to
 * that state and returns it together with the flow. Effects tie the flow to the screen: open after
 * mounting, refresh on focus, close on unmounting.
 */
import { StackActions, useFocusEffect, useNavigation } from '@react-navigation/native';
import { useCallback, useEffect, useEffectEvent, useState } from 'react';
import { paymentErrorCode, paymentErrorKey } from '@/commerce/paymentErrors';
import { tellOfEarlierPayment } from '@/commerce/paymentStatus';
import { useTranslation } from '@/i18n/useTranslation';
import { navigateRoot } from '@/navigation/navigate';
import { showAlert } from '@/platform/alerts';
import { GROWTH_OFFERS_QUERY_KEY, queryClient, TARIFFS_QUERY_KEY } from '@/queries/queryClient';
import { useStore } from '@/tools/store';
import { createCheckoutFlow } from './checkoutFlow';
import type { CheckoutOrder } from './checkoutOrder';

/** The payment of an order, bound to the screen that shows it. */
export function useYooKassaPayment(order: CheckoutOrder, checkoutSessionId: string) {
  const navigation = useNavigation();
  const { t } = useTranslation();
  // The lazy initializer runs for the first render alone, so the flow keeps the session id,
  // navigation and translator it saw then.
  const [flow] = useState(() =>
    createCheckoutFlow(checkoutSessionId, {
      // Who has gone elsewhere meanwhile finds the payment here again.
      toPage: (params) => {
        if (navigation.isFocused()) navigation.navigate('PaymentWebView', params);
      },
      toSuccess: (params) => {
        if (navigation.isFocused()) navigation.dispatch(StackActions.replace('PaySuccess', params));
        else navigateRoot('PaySuccess', params);
      },
      toNewPrices: ({ context, source }) => {
        for (const queryKey of [TARIFFS_QUERY_KEY, GROWTH_OFFERS_QUERY_KEY]) {
          void queryClient.invalidateQueries({ queryKey });
        }
        if (!navigation.isFocused()) return;
        const { routes, index } = navigation.getState()!;
        // With Plans directly beneath, going back reveals it; otherwise checkout is replaced, so
        // that it doesn't stay in the stack under the new Plans screen.
        if (routes[index - 1]?.name === 'Plans') navigation.goBack();
        else navigation.dispatch(StackActions.replace('Plans', { context, source }));
      },
      // Who has gone elsewhere meanwhile leaves it on the way back.
      leave: () => {
        if (navigation.isFocused()) navigation.goBack();
      },
      say: (textKey) => showAlert(t('checkout.paymentError'), t(textKey)),
      sayFailure: (code) => {
        // An earlier payment that went through is no error.
        if (paymentErrorCode(code) === 'PREVIOUS_SUCCEEDED') tellOfEarlierPayment();
        else showAlert(t('checkout.paymentError'), t(paymentErrorKey(code)));
      },
    }),
  );
  useEffect(() => flow.open(), [flow]);
  useFocusEffect(useCallback(() => flow.refresh(), [flow]));
  // An effect event sees the latest render, so closing uses the current order although the effect
  // below has no dependencies.
  const close = useEffectEvent(() => flow.close(order));
  useEffect(() => () => close(), []);
  return { ...useStore(flow.state), flow };
}
