/*
 * Connects the renewal logic to the app and to its modal. useRenewal builds the object with the
 * API, the session, the query cache and analytics, renewalPress picks what the owner's row does,
 * and RenewalDialog shows the object's store and sends the modal's presses back to it. Row and
 * dialog must be given the same renewal.
 */
import { apiService } from '@/api/apiService';
import { APP_STORE_SUBSCRIPTIONS_URL } from '@/core/appleLinks';
import { openExternal } from '@/core/openExternal';
import type { Subscription } from '@/core/records';
import { storage } from '@/core/storage';
import { useTranslation } from '@/i18n/useTranslation';
import { queryClient, SUBSCRIPTION_QUERY_KEY } from '@/queries/queryClient';
import { useAuth } from '@/session/useAuth';
import { useForSession } from '@/session/useForSession';
import { analyticsService } from '@/telemetry/analyticsService';
import { useStore } from '@/tools/store';
import { hasSavedMethod } from './profileTexts';
import { createRenewal, type Renewal, type RenewalServices } from './renewal';
import { RetentionFlowModal } from './RetentionFlowModal';

export function useRenewal(say: RenewalServices['say']): Renewal {
  const { applySubscriptionUpdate, refreshSubscription } = useAuth();
  return useForSession(() =>
    createRenewal({
      api: apiService,
      applySubscriptionUpdate,
      refreshSubscription,
      // Reads the cache at the moment of the call and fetches nothing; undefined when no
      // subscription is cached.
      lastRead: () => queryClient.getQueryData<Subscription>(SUBSCRIPTION_QUERY_KEY),
      sameSession: storage.sameSession,
      // Wrapped so that trackNow is called on its service and keeps its this.
      track: (name, payload, meta) => analyticsService.trackNow(name, payload, meta),
      say,
    }),
  );
}

/** What a press on the owner's renewal row does. Nothing renews without a payment method. */
export function renewalPress(
  subscription: Subscription,
  renewal: Renewal,
  addMethod: () => void,
): () => void {
  // Checked first, so such a subscription reaches neither the toggle nor the adding of a card.
  if (subscription.appleSubscriptionActive) {
    // A page that doesn't open leaves everything as it was.
    return () => void openExternal(APP_STORE_SUBSCRIPTIONS_URL).catch(() => undefined);
  }
  // A renewal that is on goes to the toggle even without a saved method, so it can still be
  // switched off.
  if (!subscription.autoRenew && !hasSavedMethod(subscription)) return addMethod;
  return () => void renewal.toggle(subscription);
}

interface RenewalDialogProps {
  renewal: Renewal;
  subscription: Subscription | null;
}

export function RenewalDialog({ renewal, subscription }: RenewalDialogProps) {
  const { t } = useTranslation();
  // The key is taken out to be translated; the rest of the state is spread as the modal's props. A
  // null key stays null and shows no banner.
  const { errorKey, ...state } = useStore(renewal);
  return (
    <RetentionFlowModal
      {...state}
      error={errorKey && t(errorKey)}
      onClose={renewal.close}
      onReasonSelect={renewal.chooseReason}
      onKeep={renewal.keep}
      onDisable={() => void renewal.disable(subscription)}
      onAccept={() => void renewal.accept()}
    />
  );
}
