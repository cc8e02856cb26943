import { apiService } from '@/api/apiService';
import { isTrustedPaymentWebUrl } from '@/commerce/paymentUrls';
import { openExternal } from '@/core/openExternal';
import { storage } from '@/core/storage';
import type { TextKey } from '@/i18n/textKey';
import { onReturn } from '@/platform/appState/onReturn';
import type { SessionActions } from '@/session/types';
import { createStore } from '@/tools/store';

interface CardBindingState {
  /** Null until the service has answered. */
  isAvailable: boolean | null;
  /** Waits for the user on the provider's page. */
  pending: { token: string; url: string } | null;
  busy: boolean;
  hasChanged: boolean;
  /** The key of the text that says what went wrong. */
  errorKey: TextKey | null;
}

const FAILED = 'profile.paymentMethodBindingFailed';

/** Binds the card of the automatic renewal, for the session in which it was made. */
export function createCardBinding(
  session: Pick<SessionActions, 'applySubscriptionUpdate' | 'refreshSubscription'>,
) {
  const epoch = storage.getSessionEpoch();
  const isCurrent = storage.sameSession();
  const state = createStore<CardBindingState>({
    isAvailable: null,
    pending: null,
    busy: false,
    hasChanged: false,
    errorKey: null,
  });
  const { patch } = state;

  async function openPage(): Promise<void> {
    const { pending } = state.get();
    if (!pending || !isCurrent()) return;
    await openExternal(pending.url).catch(() => patch({ errorKey: 'payment.openPageFailed' }));
  }

  /** Begins a binding, or asks how the one that waits has gone. */
  async function bind(): Promise<void> {
    const { busy, pending } = state.get();
    if (busy || !isCurrent()) return;
    patch({ busy: true, errorKey: null });
    const answer = await apiService.bindPaymentMethod(epoch, pending?.token);
    patch({ busy: false });
    if (!isCurrent()) return;

    if (!answer.success) {
      patch({ errorKey: FAILED });
      if (!['invalid_card_binding', 'saved_method_changed'].includes(answer.errorCode ?? '')) return;
      patch({ pending: null });
      showCurrentMethod();
      return;
    }
    const { data } = answer;
    if (data.status === 'canceled') {
      patch({ pending: null, errorKey: 'profile.paymentMethodCanceled' });
    } else if (data.status === 'active') {
      if (!data.subscription) return;
      session.applySubscriptionUpdate(data.subscription);
      patch({ pending: null, hasChanged: true });
      showCurrentMethod();
    } else if (!pending) {
      const { binding_token: token, confirmation_url: url } = data;
      if (!token || !url || !isTrustedPaymentWebUrl(url)) return patch({ errorKey: FAILED });
      patch({ pending: { token, url } });
      await openPage();
    }
  }

  /** The service names the bound card only as part of the subscription. */
  function showCurrentMethod(): void {
    session.refreshSubscription({ force: true }).catch(() => undefined);
  }

  return {
    state,
    bind,
    openPage,

    /** Follows the binding until the result is called: who comes back from the page needn't press anything. */
    open(): () => void {
      let isOpen = true;
      void apiService.getPaymentMethodBindingAvailability(epoch).then((isAvailable) => {
        if (isOpen && isCurrent()) patch({ isAvailable });
      });
      const stop = onReturn(() => {
        if (state.get().pending) void bind();
      });
      return () => {
        isOpen = false;
        stop();
      };
    },
  };
}
