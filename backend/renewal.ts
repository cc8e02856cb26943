import { createHash } from 'node:crypto';
import type { Json } from './http';
import { planStatus } from './plans';
import { Plan } from './state';

/** The summary of the next automatic charge; its revision changes with everything the user would agree to. */
export function renewalRecord(plan: Plan): Json | null {
  if (planStatus(plan) !== 'paid' || !plan.period) return null;
  const discount = plan.retention?.percent ?? 0;
  const charge = {
    enabled: plan.autoRenew,
    payment_method_available: plan.paymentMethod !== null,
    currency: 'RUB',
    amount_minor: Math.round(plan.period.amountRub * (100 - discount)),
    period_days: plan.period.days,
    next_charge_at: plan.endsAt,
  };
  const revision = createHash('sha256')
    .update(JSON.stringify([charge, plan.paymentMethod?.revision]))
    .digest('hex');
  return { ...charge, revision };
}
