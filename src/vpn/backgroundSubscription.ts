import { asRecord } from '@/tools/jsonRecord';
import { queryClient, SUBSCRIPTION_QUERY_KEY } from '@/queries/queryClient';
import { storage } from '@/core/storage';
import { normalizeSubscription } from '@/core/subscriptionRecord';
import { BackgroundSyncNativeModule } from '@/platform/backgroundSync';
import { ignoreFailure } from './steps';

/** Lets the background module refresh the subscription while the application is closed. */
export function scheduleSubscriptionRefresh(): void {
  ignoreFailure(handOverSubscription());
  ignoreFailure((async () => BackgroundSyncNativeModule?.scheduleSubscriptionRefresh?.())());
}

async function handOverSubscription(): Promise<void> {
  const data = queryClient.getQueryData(SUBSCRIPTION_QUERY_KEY);
  if (!BackgroundSyncNativeModule?.cacheSubscription || !data) return;
  const isSameSession = storage.sameSession();
  const accountId = await storage.getAccountId();
  if (!accountId || !isSameSession()) return;
  await BackgroundSyncNativeModule.cacheSubscription(JSON.stringify({ data, accountId }));
}

/** Shows what the background module fetched meanwhile, if it belongs to whoever is signed in. Never fails. */
export async function syncBackgroundSubscriptionToCache(): Promise<void> {
  const isSameSession = storage.sameSession();
  try {
    const text = await BackgroundSyncNativeModule?.getLastBackgroundSubscription?.();
    if (!text) return;
    const record = asRecord(JSON.parse(text));
    const accountId = await storage.getAccountId();
    if (!accountId || record?.accountId !== accountId || !isSameSession()) return;

    const subscription = normalizeSubscription(record.data ?? record);
    // Only for screens that have asked for it: a wiped cache stays empty.
    if (!subscription || !queryClient.getQueryState(SUBSCRIPTION_QUERY_KEY)) return;
    queryClient.setQueryData(SUBSCRIPTION_QUERY_KEY, subscription);
  } catch {
    // The next refresh brings the same.
  }
}
