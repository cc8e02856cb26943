/*
 * Brings the session up to date after a purchase: it leaves guest mode, reads the account again,
 * then renews cached queries and configs and schedules a later reading. The account is checked
 * again between the steps, so that a run begun for one account stops once another has taken its
 * place. Calls made during a run share it, and a failure goes to analytics instead of the caller.
 */
import {
  DEVICES_QUERY_KEY,
  PAYMENT_HISTORY_QUERY_KEY,
  TARIFFS_QUERY_KEY,
  queryClient,
} from '@/queries/queryClient';
import { writeFlag } from '@/core/flags';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { delay } from '@/tools/withTimeout';
import { messageOf } from '@/tools/thrown';
import { oncePerAccount } from './oncePerAccount';
import type { Session } from './session';
import type { SessionActions } from './types';

const RETRY_MS = 2000;
const FOLLOW_UP_DELAY_MS = 500;

export type PurchaseRefresh = Pick<SessionActions, 'refreshSessionAfterPurchase'>;

export function purchaseRefresh(session: Session): PurchaseRefresh {
  const { services } = session;

  function reportFailure(reason: string, errorCode: string): void {
    services.analytics.trackNow(
      'purchase_session_refresh_failed',
      { reason },
      { status: 'failed', errorCode, severity: 'error' },
    );
  }

  async function refresh(): Promise<void> {
    // Taken before the first await, because later the session may already belong to somebody else.
    const same = session.sameAccount();
    // These writes may fail: a purchase counts on a device without free space too.
    await Promise.allSettled([
      writeFlag(APP_STORAGE_KEYS.guestMode, false),
      storage.remove(APP_STORAGE_KEYS.trialStart),
    ]);
    if (!same()) return;
    session.set({ isGuestMode: false });

    // If either call throws, the rest is skipped and the catch at the end reports it. An answer
    // without success doesn't throw: a missing user leaves the state's user alone, a missing
    // account leads to the retry.
    const [me, user] = await Promise.all([services.api.getMobileMe(), services.api.getUser()]);
    if (!same()) return;
    if (user.success) session.set({ user: user.data });
    if (me.success) {
      await session.applyMobileMeByUser(me.data);
    } else {
      services.analytics.trackNow(
        'purchase_session_refresh_empty',
        {},
        { status: 'failed', errorCode: 'PURCHASE_REFRESH_EMPTY_RESPONSE', severity: 'warning' },
      );
      await delay(RETRY_MS);
      if (!same()) return;
      const retried = await services.api.getMobileMe();
      if (!same()) return;
      // A second empty answer is reported but doesn't end the run, so the follow-up reading below
      // is still scheduled.
      if (retried.success) await session.applyMobileMeByUser(retried.data);
      else reportFailure('empty response after retry', 'PURCHASE_REFRESH_RETRY_FAILED');
    }
    if (!same()) return;

    await Promise.allSettled(
      [DEVICES_QUERY_KEY, PAYMENT_HISTORY_QUERY_KEY, TARIFFS_QUERY_KEY].map((queryKey) =>
        queryClient.invalidateQueries({ queryKey }),
      ),
    );
    if (!same()) return;
    await session.syncVlessConfigs();
    if (!same()) return;
    session.scheduleMeRefresh(FOLLOW_UP_DELAY_MS);
    services.scheduleSubscriptionRefresh();
    services.analytics.trackNow('purchase_session_refreshed', {}, { status: 'success' });
  }

  return {
    refreshSessionAfterPurchase: oncePerAccount(async () => {
      try {
        // The await keeps a rejection inside this try; returning the bare promise would pass it on
        // to callers that don't handle it.
        await refresh();
      } catch (error) {
        reportFailure(messageOf(error), 'PURCHASE_REFRESH_FAILED');
      }
    }),
  };
}
