import { appEvents } from '@/core/events';
import { queryClient, SUBSCRIPTION_QUERY_KEY } from '@/queries/queryClient';

export const SUBSCRIPTION_CHANGED_EVENT = 'CorvathSubscriptionChanged';
export const EXTRA_DEVICE_PAID_EVENT = 'CorvathExtraDevicePaid';

/** Tells the session and the screens that something has been paid for. */
export async function notifySubscriptionChanged(
  reason: 'payment_succeeded' | 'previous_succeeded' | 'extra_device',
): Promise<void> {
  appEvents.emit(SUBSCRIPTION_CHANGED_EVENT, { reason });
  // Whoever shows the subscription asks again; the payment is a fact without that.
  await queryClient.invalidateQueries({ queryKey: SUBSCRIPTION_QUERY_KEY }).catch(() => undefined);
}
