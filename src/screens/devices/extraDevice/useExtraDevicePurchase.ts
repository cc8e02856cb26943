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
  /** As the screen counts them. `joining` is 1 when the slot is for a device that has none yet. */
  slots: { used: number; limit: number | null; joining: number };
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
  const { enabled, initialOffer = null, slots, source, onPaid } = options;
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { isAuthenticated, subscription } = useAuth();
  const { canUseYooKassa } = useStorePaymentPolicy();
  const isCheckoutOpen = canUseYooKassa && !subscription?.appleSubscriptionActive;
  const { used, limit, joining } = slots;
  // Where several slots are missing, one more would let nobody in.
  const isOneEnough = (taken?: number | null, total?: number | null) =>
    (taken ?? 0) + joining <= (total ?? Infinity) + 1;
  const isOnSale = isCheckoutOpen && isOneEnough(used, limit);

  const purchase = useForSession(createExtraDevicePurchase);
  const state = useStore(purchase.state);
  const offer = state.offer ?? initialOffer;
  const offerAgrees = isOneEnough(offer?.used, offer?.devicesTotal);
  const canBuy = isOnSale && offerAgrees && canBuyExtraDevice(offer);
  useEffect(() => purchase.open(), [purchase]);
  const loads = enabled && isCheckoutOpen;
  useFocusEffect(
    useCallback(() => {
      if (loads) void purchase.reloadOffer();
    }, [loads, purchase]),
  );
  const recount = useEffectEvent(() => {
    if (loads && isOnSale && !offerAgrees) void purchase.reloadOffer();
  });
  // Devices may have been removed, which the offer at hand still counts.
  useEffect(() => recount(), [used, joining]);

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
    canBuy,
    loadingOffer: isOnSale && state.loadingOffer,
    offerFailed: isOnSale && state.offerFailed,
    buying: state.buying,
    errorCode,
    error: errorKey && t(errorKey),
    clearError: purchase.clearError,
    reloadOffer: purchase.reloadOffer,
    async buy({ checkoutMode = 'hosted', navigateAfterClose = atOnce } = {}) {
      if (purchase.state.get().buying || !canBuy) return;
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
