import { useFocusEffect, useNavigation } from '@react-navigation/native';
import { useCallback, useEffect, useEffectEvent } from 'react';
import type { ExtraDeviceOffer } from '@/api/commerceRecords';
import { settleOpenPayments } from '@/commerce/paymentStatus';
import { EXTRA_DEVICE_PAID_EVENT } from '@/commerce/subscriptionChange';
import { paymentErrorKey, type PaymentErrorCode } from '@/commerce/paymentErrors';
import { appEvents } from '@/core/events';
import { useTranslation } from '@/i18n/useTranslation';
import { onReturn } from '@/platform/appState/onReturn';
import { useStorePaymentPolicy } from '@/queries/useStorePaymentPolicy';
import { useAuth } from '@/session/useAuth';
import { useForSession } from '@/session/useForSession';
import { analyticsService } from '@/telemetry/analyticsService';
import { useStore } from '@/tools/store';
import { canBuyExtraDevice, createExtraDevicePurchase } from './extraDevicePurchase';

interface ExtraDevicePurchaseOptions {
  /** Whether the price is asked for while the screen is in view. */
  enabled: boolean;
  /** Shown until there is a newer one. */
  initialOffer?: ExtraDeviceOffer | null;
  /** More devices are in use than there are slots: a single one is then not sold. */
  isOverfull: boolean;
  /** Where it is bought, for analytics. */
  source: string;
  onPaid: () => void;
}

/** For hosts that must close a sheet before the user can go elsewhere: runs the step after that. */
export type NavigateAfterClose = (step: () => void) => void;

export interface ExtraDevicePurchaseState {
  offer: ExtraDeviceOffer | null;
  canBuy: boolean;
  loadingOffer: boolean;
  offerFailed: boolean;
  buying: boolean;
  errorCode: PaymentErrorCode | null;
  /** What the error code says to the user. */
  error: string | null;
  clearError: () => void;
  buy: (options?: {
    checkoutMode?: 'hosted' | 'saved';
    navigateAfterClose?: NavigateAfterClose;
  }) => Promise<void>;
  reloadOffer: () => Promise<void>;
}

/** One more device slot for the rest of the paid time; drawn by `ExtraDevicePurchaseAction`. */
export function useExtraDevicePurchase(options: ExtraDevicePurchaseOptions): ExtraDevicePurchaseState {
  const { enabled, initialOffer = null, isOverfull, source, onPaid } = options;
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { isAuthenticated, subscription } = useAuth();
  const { canUseYooKassa } = useStorePaymentPolicy();
  const isCheckoutOpen = canUseYooKassa && !subscription?.appleSubscriptionActive;
  const isOnSale = isCheckoutOpen && !isOverfull;

  const purchase = useForSession(createExtraDevicePurchase);
  const state = useStore(purchase.state);
  const offer = state.offer ?? initialOffer;
  useEffect(() => purchase.open(), [purchase]);
  const loads = enabled && isCheckoutOpen;
  useFocusEffect(
    useCallback(() => {
      if (loads) void purchase.reloadOffer();
    }, [loads, purchase]),
  );
  const recount = useEffectEvent(() => {
    if (loads && state.offer && !canBuyExtraDevice(state.offer)) void purchase.reloadOffer();
  });
  useEffect(() => {
    // Devices were removed, which the offer at hand still counts.
    if (!isOverfull) recount();
  }, [isOverfull]);

  useFocusEffect(
    useCallback(() => {
      // A slot that was left open may have been paid meanwhile.
      const settle = () => void settleOpenPayments();
      settle();
      return onReturn(settle);
    }, []),
  );

  const paid = useEffectEvent(() => {
    analyticsService.trackNow('extra_device_paid', { source }, { status: 'success' });
    if (loads) void purchase.reloadOffer();
    purchase.clearError();
    onPaid();
  });
  useEffect(() => appEvents.on(EXTRA_DEVICE_PAID_EVENT, () => paid()), []);

  const { errorCode } = state;
  const errorKey =
    errorCode === 'AUTH_REQUIRED' && isAuthenticated
      ? 'extraDevice.sessionUnavailable'
      : errorCode && paymentErrorKey(errorCode);
  return {
    offer,
    canBuy: isOnSale && canBuyExtraDevice(offer),
    loadingOffer: isOnSale && state.loadingOffer,
    offerFailed: isOnSale && state.offerFailed,
    buying: state.buying,
    errorCode,
    error: errorKey && t(errorKey),
    clearError: purchase.clearError,
    reloadOffer: purchase.reloadOffer,
    async buy({ checkoutMode = 'hosted', navigateAfterClose = atOnce } = {}) {
      if (purchase.state.get().buying || !isOnSale || !canBuyExtraDevice(offer)) return;
      analyticsService.trackNow('extra_device_buy_tapped', { source, price_now: offer.priceNow });
      const pending = await purchase.buy(offer, checkoutMode);
      // A user who has left the screen meanwhile isn't brought back: the next tap finds the payment again.
      if (!pending || !navigation.isFocused()) return;
      const { paymentId, confirmationUrl, amountRub = offer.priceNow ?? undefined } = pending;
      navigateAfterClose(() =>
        navigation.navigate('PaymentWebView', {
          paymentId,
          confirmationUrl,
          planId: 'extra_device',
          amountRub,
          context: source,
          source,
          paymentKind: 'extra_device',
        }),
      );
    },
  };
}

const atOnce: NavigateAfterClose = (step) => step();
