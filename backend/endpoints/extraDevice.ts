/*
 * Prices one more device slot for the rest of a plan and tells how it would be paid.
 */
import type { Json } from '../http';
import { usedSlots } from '../accounts';
import { DAY, planStatus } from '../plans';
import { Account } from '../state';

const MONTH_RUB = 99;

/** What one more device slot costs until the end of the paid time. */
export function extraDeviceOffer({ plan, devices }: Account): Json {
  // A begun day counts in full: 10.2 days left make 11, and 99 * 11 / 30 = 36.3 is rounded up to
  // 37. Two days would come to 7 and are raised to 10.
  const daysLeft = plan.endsAt ? Math.max(0, Math.ceil((Date.parse(plan.endsAt) - Date.now()) / DAY)) : 0;
  const available = planStatus(plan) === 'paid';
  return {
    available,
    reason: available ? null : 'no_paid_subscription',
    priceNow: available ? Math.max(10, Math.ceil((MONTH_RUB * daysLeft) / 30)) : null,
    priceMonth: MONTH_RUB,
    daysLeft,
    devicesTotal: plan.maxDevices,
    used: usedSlots({ devices, plan } as Account),
    subEnd: plan.endsAt,
    ...(plan.paymentMethod
      ? { checkoutMode: 'saved', savedMethodRevision: plan.paymentMethod.revision }
      : { checkoutMode: 'hosted' }),
  };
}
