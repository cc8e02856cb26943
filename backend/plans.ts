import { hex, type Plan } from './state';

export const DAY = 86_400_000;
export const GB = 1_073_741_824;

export const inFuture = (ms: number) => new Date(Date.now() + ms).toISOString();
export const now = () => new Date().toISOString();

/** What a first start gives: enough to try the service, for as long as one likes. */
export function freePlan(): Plan {
  return {
    status: 'free',
    endsAt: null,
    trialStartedAt: null,
    trialEndsAt: null,
    trafficLimitBytes: 3 * GB,
    trafficUsedBytes: 0,
    trafficResetAt: inFuture(30 * DAY),
    maxDevices: 1,
    period: null,
    autoRenew: false,
    paymentMethod: null,
    retention: null,
  };
}

export function trialPlan(): Plan {
  const end = inFuture(3 * DAY);
  return {
    ...freePlan(),
    status: 'trial',
    endsAt: end,
    trialStartedAt: now(),
    trialEndsAt: end,
    trafficLimitBytes: null,
    trafficResetAt: null,
  };
}

export function paidPlan(): Plan {
  return {
    ...freePlan(),
    status: 'paid',
    endsAt: inFuture(30 * DAY),
    trafficLimitBytes: null,
    trafficResetAt: null,
    maxDevices: 5,
    period: { id: 'month', days: 30, amountRub: 299, rateId: 2 },
    autoRenew: true,
    paymentMethod: {
      type: 'bank_card',
      last4: '4242',
      network: 'MIR',
      expMonth: '12',
      expYear: '2031',
      revision: hex(64),
    },
  };
}

/** What the plan is worth right now: a trial or paid time that has run out is "expired". */
export function planStatus(plan: Plan): Plan['status'] {
  const over = plan.endsAt !== null && Date.parse(plan.endsAt) <= Date.now();
  return over && plan.status !== 'free' ? 'expired' : plan.status;
}
