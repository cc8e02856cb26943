import { apiService } from '@/api/apiService';
import type { ExtraDeviceOffer } from '@/api/commerceRecords';
import { createExtraDeviceCheckout } from '@/commerce/extraDeviceCheckout';
import { isPaidMeanwhile, tellOfEarlierPayment } from '@/commerce/paymentStatus';
import { EXTRA_DEVICE_PAID_EVENT } from '@/commerce/subscriptionChange';
import { paymentErrorCode, type PaymentErrorCode } from '@/commerce/paymentErrors';
import { appEvents } from '@/core/events';
import { createStore } from '@/tools/store';

interface PurchaseState {
  offer: ExtraDeviceOffer | null;
  loadingOffer: boolean;
  offerFailed: boolean;
  buying: boolean;
  errorCode: PaymentErrorCode | null;
}

/** What follows from an offer that is no longer the one the user saw. */
const OUTDATED: readonly PaymentErrorCode[] = ['EXTRA_PRICE_CHANGED', 'SAVED_METHOD_CHANGED'];

export function canBuyExtraDevice(offer: ExtraDeviceOffer | null): offer is ExtraDeviceOffer {
  return offer !== null && offer.available && (offer.priceNow ?? 0) > 0;
}

/** The price of one more device slot, and its purchase, for one screen and one session. */
export function createExtraDevicePurchase() {
  const state = createStore<PurchaseState>({
    offer: null,
    loadingOffer: false,
    offerFailed: false,
    buying: false,
    errorCode: null,
  });
  const { patch } = state;
  let isOpen = false;
  let latestLoad = 0;

  async function reloadOffer(): Promise<void> {
    const load = ++latestLoad;
    patch({ loadingOffer: true, offerFailed: false });
    const { data: offer = null } = await apiService.getExtraDeviceOffer();
    if (isOpen && load === latestLoad) patch({ offer, offerFailed: !offer, loadingOffer: false });
  }

  return {
    state,
    reloadOffer,
    clearError: () => patch({ errorCode: null }),

    /** The result is a payment that waits for the user on the provider's page. */
    async buy(offer: ExtraDeviceOffer, checkoutMode: 'hosted' | 'saved') {
      patch({ buying: true, errorCode: null });
      // This press was for the same slot.
      if (await isPaidMeanwhile()) {
        patch({ buying: false });
        return null;
      }
      const result = await createExtraDeviceCheckout({
        amountRub: offer.priceNow ?? undefined,
        checkoutMode,
        savedMethodRevision: offer.savedMethodRevision,
        expectedSubEnd: offer.subEnd ?? undefined,
      });
      const isPaid = result.ok && result.status === 'succeeded';
      // Told even when this screen has closed: another one that sells slots must not sell the same one again.
      if (isPaid) appEvents.emit(EXTRA_DEVICE_PAID_EVENT, { paymentId: result.paymentId });
      const isPaidBefore = !result.ok && paymentErrorCode(result.code) === 'PREVIOUS_SUCCEEDED';
      if (isPaidBefore) tellOfEarlierPayment();
      if (!isOpen) return null;
      patch({ buying: false });
      if (!result.ok && !isPaidBefore) showFailure(result.code);
      return result.ok && result.status === 'pending' ? result : null;
    },

    /** Answers count until the result is called: after that nobody is there to see them. */
    open(): () => void {
      isOpen = true;
      return () => {
        isOpen = false;
      };
    },
  };

  function showFailure(code: string): void {
    if (code === 'IN_PROGRESS') return;
    const errorCode = paymentErrorCode(code);
    patch({ errorCode });
    if (OUTDATED.includes(errorCode)) void reloadOffer();
  }
}
