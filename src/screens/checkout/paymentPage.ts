import type { Payment } from '@/api/endpoints/commerce';
import { trackCheckoutAbandonedPushEvent } from '@/api/pushEvents';
import { pollPaymentStatus } from '@/commerce/paymentStatus';
import {
  getUrlScheme,
  isAllowedPaymentAppUrl,
  isHttpsUrl,
  isPaymentReturnUrl,
  isTrustedPaymentWebUrl,
} from '@/commerce/paymentUrls';
import { appEvents } from '@/core/events';
import { storage } from '@/core/storage';
import type { TextPart } from '@/i18n/textKey';
import type { PaymentWebViewRouteParams } from '@/navigation/routes';
import { appState } from '@/platform/appState';
import { onReturn } from '@/platform/appState/onReturn';
import { links } from '@/platform/links';
import { analyticsService } from '@/telemetry/analyticsService';
import { createStore } from '@/tools/store';
import { messageOf } from '@/tools/thrown';

const SILENT_PERIOD_MS = 2500;
const SILENT_FOR_MS = 600_000;
/** Nobody can leave a check that they wait for, be it to switch on the VPN that the service answers through. */
const LONGEST_WAIT_MS = 15_000;

export interface PaymentPageState {
  isChecking: boolean;
  feedback: PaymentFeedback | null;
}

/** Keys of the texts below "payment". */
interface PaymentFeedback {
  title: TextPart<'payment.'>;
  message: TextPart<'payment.'>;
  canRetry?: boolean;
  /** Closing it leaves the page. */
  isEnd?: boolean;
}

const PENDING: PaymentFeedback = { title: 'pendingTitle', message: 'pendingBody', canRetry: true };

interface Exits {
  back(): void;
  succeeded(payment: Payment | undefined): void;
  /** The user had left when the answer came. */
  succeededUnseen(): void;
}

/** Follows one payment on the provider's page, and finds out as early as it can how it went. */
export function createPaymentPage(params: PaymentWebViewRouteParams, exits: Exits) {
  const { paymentId = '', confirmationUrl = '', paymentKind, giftAttemptStorageKey } = params;
  const about = { payment_id: params.paymentId, plan_id: params.planId };
  const isTrusted = isTrustedPaymentWebUrl(confirmationUrl);
  const isSameSession = storage.sameSession();
  const state = createStore<PaymentPageState>({ isChecking: false, feedback: null });

  /** Raised when the page closes: what is found out later is left for whoever asks next. */
  let closing = new AbortController();
  let running: Promise<unknown> | null = null;
  /** The check that the user waits for. */
  let awaited: object | null = null;
  let isFinished = false;
  let isBankOpen = false;
  /** Nothing is left on the page that the user could go on with. */
  let isBroken = false;
  /** The user has gone on from the first page, or to a bank, and may have paid before the service knows. */
  let isUnderWay = false;
  let wasBlockedShown = false;
  let isAbandoned = false;

  const show = (feedback: PaymentFeedback | null) => state.patch({ feedback });

  function trackFailure(name: string, errorCode: string, details: object, severity = 'error'): void {
    analyticsService.trackNow(name, { ...about, ...details }, { status: 'failed', errorCode, severity });
  }

  function finishWith(title: PaymentFeedback['title'], message: PaymentFeedback['message']): void {
    if (isFinished) return;
    isFinished = true;
    show({ title, message, isEnd: true });
  }

  function run(check: () => Promise<unknown>): Promise<unknown> {
    running = check().finally(() => {
      running = null;
    });
    return running;
  }

  /** For a check that the user waits for: it follows the one that runs. What it finds out late still counts. */
  async function runInFront(check: (signal: AbortSignal) => Promise<unknown>): Promise<void> {
    const { signal } = closing;
    const mine = {};
    awaited = mine;
    const end = (feedback = state.get().feedback) => {
      if (awaited !== mine) return;
      awaited = null;
      state.set({ isChecking: false, feedback });
    };
    const timer = setTimeout(() => end(PENDING), LONGEST_WAIT_MS);
    state.patch({ isChecking: true });
    while (running) await running;
    if (awaited === mine && !isFinished && !signal.aborted) {
      state.set({ isChecking: true, feedback: null });
      await run(() => check(signal));
    }
    clearTimeout(timer);
    end();
  }

  /** Not over what the user has gone on to since. */
  const showPending = () => {
    if (awaited) show(PENDING);
  };

  /** Asks, and acts on a final answer; false when there is none. */
  async function settle(
    attempts: number | undefined,
    signal: AbortSignal,
    onOpen?: () => void,
  ): Promise<boolean> {
    let payment: Payment | undefined;
    const outcome = await pollPaymentStatus(paymentId, {
      attempts,
      signal,
      extraDevice: paymentKind === 'extra_device',
      invalidateSubscription: paymentKind !== 'gift',
      onOpen,
      onSuccess: (record) => {
        payment = record;
      },
    });
    if (signal.aborted) {
      // The journal has let go of the payment by now: nobody else would tell of it.
      if (outcome === 'succeeded' && isSameSession()) exits.succeededUnseen();
      return false;
    }
    if (outcome === 'pending') return false;
    if (outcome === 'canceled' && paymentKind === 'gift' && giftAttemptStorageKey) {
      // The next gift is another purchase. A paid one keeps its key until its code has been seen.
      storage.remove(giftAttemptStorageKey).catch(() => undefined);
    }
    if (outcome === 'succeeded') {
      isFinished = true;
      exits.succeeded(payment);
      return true;
    }
    trackFailure('payment_failed', 'PAYMENT_NOT_COMPLETED', { status: outcome }, 'warning');
    reportAbandoned(`payment_status_${outcome}`);
    finishWith('notCompletedTitle', 'notCompletedBody');
    return true;
  }

  function checkSilently(signal: AbortSignal): void {
    // A failed check leaves no trace: the next one comes in a moment.
    if (!isFinished && !running) void run(() => settle(1, signal).catch(() => false));
  }

  function checkVisibly(): void {
    if (isFinished || state.get().isChecking) return;
    void runInFront(async (signal) => {
      const { amountRub: amount_rub, method } = params;
      analyticsService.trackNow(
        'payment_status_check_started',
        { ...about, amount_rub, method },
        { status: 'started' },
      );
      try {
        const isSettled = await settle(undefined, signal);
        if (!isSettled && !signal.aborted) showPending();
      } catch (error) {
        if (signal.aborted) return;
        trackFailure('payment_failed', 'PAYMENT_STATUS_CHECK_FAILED', { reason: messageOf(error) });
        showPending();
      }
    });
  }

  /** The page can't go on, but the money may have left all the same: only an unpaid payment ends so. */
  const endUnlessPaid = (mayBePaid = false) =>
    runInFront(async (signal) => {
      let isUnpaid = false;
      const isSettled = await settle(1, signal, () => (isUnpaid = true)).catch(() => false);
      if (isSettled || signal.aborted) return;
      if (isUnpaid && !mayBePaid) finishWith('paymentErrorTitle', 'openPageFailed');
      else showPending();
    });

  async function openBank(url: string): Promise<void> {
    if (isBankOpen) return;
    isBankOpen = true;
    const url_scheme = url.split(':')[0];
    analyticsService.trackNow('payment_external_opened', { ...about, url_scheme });
    try {
      if (!(await links.canOpenURL(url))) throw new Error('Payment application is not available');
      await links.openURL(url);
      isUnderWay = true;
    } catch (error) {
      isBankOpen = false;
      trackFailure('payment_failed', 'PAYMENT_EXTERNAL_OPEN_FAILED', { reason: messageOf(error) });
      await endUnlessPaid();
    }
  }

  function reportAbandoned(reason: string): void {
    if (isAbandoned || isFinished || !isSameSession()) return;
    isAbandoned = true;
    const planId = params.planId === undefined ? undefined : String(params.planId);
    const context = params.context ?? 'manual';
    const payload = {
      reason,
      payment_id: params.paymentId,
      plan_id: planId,
      amount_rub: params.amountRub,
      devices: params.devices,
      method: params.method,
      context,
      source: params.source ?? context,
      checkout_session_id: params.checkoutSessionId,
      offer_id: params.offerId,
    };
    analyticsService.trackNow('checkout_abandoned', payload, { status: 'cancelled', severity: 'info' });
    void trackCheckoutAbandonedPushEvent(planId, params.checkoutSessionId, payload);
  }

  return {
    state,
    /** What the web view begins with. */
    firstUrl: isTrusted ? confirmationUrl : 'about:blank',
    check: checkVisibly,

    /** Follows what happens around the page until the result is called. */
    open(): () => void {
      closing = new AbortController();
      if (!isTrusted) finishWith('paymentErrorTitle', 'invalidConfirmationUrl');
      const stops = [
        appEvents.on('YooKassaReturn', ({ id }) => {
          if (id && id !== params.paymentId) return;
          analyticsService.trackNow('payment_return_received', {
            ...about,
            returned_payment_id: id,
            source: 'deep_link_event',
          });
          checkVisibly();
        }),
        onReturn(() => {
          if (!isBankOpen || isFinished) return;
          isBankOpen = false;
          checkVisibly();
        }),
      ];
      return () => {
        closing.abort();
        stops.forEach((stop) => stop());
        reportAbandoned('payment_webview_closed');
        // The user may have paid on the page, and left it before the service knew.
        appEvents.emit('YooKassaReturn', { id: params.paymentId });
      };
    },

    /** Asks quietly every few seconds, until the result is called or ten minutes have passed. */
    watch(): () => void {
      if (!isTrusted || !params.paymentId) return () => undefined;
      const focus = new AbortController();
      const deadline = Date.now() + SILENT_FOR_MS;
      const timer = setInterval(() => {
        if (isFinished || Date.now() >= deadline) clearInterval(timer);
        else if (appState.current() === 'active') checkSilently(focus.signal);
      }, SILENT_PERIOD_MS);
      return () => {
        clearInterval(timer);
        focus.abort();
      };
    },

    /** Whether the web view may go there; what it may not may have another way to go. */
    decide(url: string): boolean {
      if (!url || url === 'about:blank') return true;
      if (isPaymentReturnUrl(url)) {
        analyticsService.trackNow('payment_return_received', { ...about, source: 'webview_url' });
        checkVisibly();
        return false;
      }
      if (isAllowedPaymentAppUrl(url)) {
        void openBank(url);
        return false;
      }
      if (isHttpsUrl(url)) {
        isUnderWay ||= url !== confirmationUrl;
        return true;
      }
      const url_scheme = getUrlScheme(url) ?? 'invalid';
      trackFailure('payment_navigation_blocked', 'PAYMENT_URL_BLOCKED', { url_scheme }, 'warning');
      if (!wasBlockedShown) show({ title: 'paymentErrorTitle', message: 'blockedNavigation' });
      wasBlockedShown = true;
      return false;
    },

    fail(url: string): void {
      isBroken = true;
      if (isPaymentReturnUrl(url)) checkVisibly();
      else if (isAllowedPaymentAppUrl(url)) void openBank(url);
      else if (isHttpsUrl(url) && !awaited && !isFinished && !isBankOpen) {
        trackFailure('payment_failed', 'PAYMENT_WEBVIEW_ERROR', { url_scheme: getUrlScheme(url) });
        void endUnlessPaid(isUnderWay);
      }
    },

    closeFeedback(): void {
      const { feedback } = state.get();
      show(null);
      if (feedback?.isEnd || isBroken) exits.back();
    },
  };
}
