import type { ApiService } from '@/api/apiService';
import type { RenewalChange } from '@/api/endpoints/subscription';
import type { RenewalRetentionOffer, Subscription } from '@/core/records';
import type { TextKey } from '@/i18n/textKey';
import type { SessionActions } from '@/session/types';
import { createStore } from '@/tools/store';
import { withTimeout } from '@/tools/withTimeout';

export const RETENTION_REASONS = {
  expensive: 'profile.retentionReasonExpensive',
  not_using: 'profile.retentionReasonNotUsing',
  speed: 'profile.retentionReasonSpeed',
  location: 'profile.retentionReasonLocation',
  temporary: 'profile.retentionReasonTemporary',
} as const;

export type RetentionReason = keyof typeof RETENTION_REASONS;

interface RenewalState {
  /** The retention dialog is shown. */
  visible: boolean;
  offer: RenewalRetentionOffer | null;
  reason: RetentionReason | null;
  saving: boolean;
  /** The key of the text to show inside the dialog. */
  errorKey: TextKey | null;
}

export interface RenewalServices extends Pick<
  SessionActions,
  'applySubscriptionUpdate' | 'refreshSubscription'
> {
  api: Pick<ApiService, 'getRenewalRetentionOffer' | 'updateSubscription'>;
  /** The subscription as the account's last answer had it. */
  lastRead(): Subscription | null | undefined;
  /** Tells whether the session is still the one of this call. */
  sameSession(): () => boolean;
  track(name: string, payload?: Record<string, unknown>, meta?: { status: string }): void;
  say(type: 'success' | 'error', textKey: TextKey): void;
}

const CLOSED: RenewalState = { visible: false, offer: null, reason: null, saving: false, errorKey: null };
const FAILED = 'profile.autoRenewUpdateFailed';
/** A slow service may delay the dialog by this much. */
const OFFER_WAIT_MS = 8000;

/** Switches the automatic renewal, after one offer to keep it. Made for one session: a late answer changes nothing. */
export function createRenewal(services: RenewalServices) {
  const { api, track, say } = services;
  const state = createStore(CLOSED);
  const { patch } = state;

  /** The revision is the one that the user was shown. */
  async function change(autoRenew: boolean, revision?: string, extra: RenewalChange = {}): Promise<void> {
    if (state.get().saving) return;
    const isCurrent = services.sameSession();
    patch({ errorKey: null, saving: true });
    const answer = await api.updateSubscription(autoRenew, {
      ...extra,
      ...(revision && { expectedRenewalRevision: revision }),
    });
    if (!isCurrent()) return;
    const flag = answer.success ? services.applySubscriptionUpdate(answer.data) : undefined;
    // Also after a failure: the answer may have been lost on its way back, and the next change needs the new revision.
    await services.refreshSubscription({ force: true }).catch(() => undefined);
    if (!isCurrent()) return;

    if (answer.success || isInForce(autoRenew, revision, extra)) {
      state.set(CLOSED);
      if (answer.success && flag !== autoRenew) say('error', 'profile.renewalStateChanged');
      else say('success', autoRenew ? 'profile.autoRenewEnabledToast' : 'profile.autoRenewDisabledToast');
      return;
    }
    const { visible, offer } = state.get();
    const isOfferOpen = offer?.source_revision === services.lastRead()?.renewalSummary?.revision;
    patch({ saving: false, errorKey: visible ? FAILED : null, offer: isOfferOpen ? offer : null });
    if (!visible) say('error', FAILED);
  }

  /** Whether the account, read anew, shows the change whose answer failed. */
  function isInForce(
    autoRenew: boolean,
    revision?: string,
    { retentionOfferId }: RenewalChange = {},
  ): boolean {
    const subscription = services.lastRead();
    if (!subscription || subscription.autoRenew !== autoRenew) return false;
    if (!retentionOfferId) return true;
    const isChanged = subscription.renewalSummary?.revision !== revision;
    return isChanged && Boolean(subscription.retentionDiscountPercent);
  }

  const reasonOf = () => {
    const { reason } = state.get();
    return reason ? { retentionReason: reason } : {};
  };

  return {
    ...state,

    /** A press on the switch. To switch it off, the dialog is asked first. */
    async toggle(subscription: Subscription): Promise<void> {
      if (state.get().saving) return;
      if (!subscription.autoRenew) {
        track('auto_renew_enabled_from_profile', {}, { status: 'started' });
        return change(true, subscription.renewalSummary?.revision);
      }
      track('auto_renew_cancel_started');
      const isCurrent = services.sameSession();
      state.set({ ...CLOSED, saving: true });
      // An offer is never a condition for cancelling.
      const answer = await withTimeout(api.getRenewalRetentionOffer(), OFFER_WAIT_MS, () => null);
      if (isCurrent()) state.set({ ...CLOSED, visible: true, offer: answer?.data ?? null });
    },

    close(): void {
      if (!state.get().saving) patch({ visible: false });
    },

    chooseReason(reason: RetentionReason): void {
      patch({ reason });
      track('auto_renew_cancel_reason_selected', { reason });
    },

    keep(): void {
      track('auto_renew_cancel_kept', { reason: state.get().reason });
      state.set(CLOSED);
    },

    disable(subscription: Subscription | null): Promise<void> {
      track('auto_renew_disabled_from_profile', { reason: state.get().reason });
      return change(false, subscription?.renewalSummary?.revision, reasonOf());
    },

    async accept(): Promise<void> {
      const { offer } = state.get();
      if (!offer) return;
      await change(true, offer.source_revision, { retentionOfferId: offer.offer_id, ...reasonOf() });
    },
  };
}

export type Renewal = ReturnType<typeof createRenewal>;
