import type { Plan } from './state';

/** Payments, gifts and offers. */
export interface Commerce {
  payments: Map<string, Payment>;
  gifts: Map<string, Gift>;
  /** Discounts on the next charge, by account. */
  retentionOffers: Map<string, Record<string, unknown>>;
  /** When the first-month discount that an account was shown runs out. */
  firstMonthEnds: Map<string, string>;
  /** A paid payment is reported as succeeded only this much later. */
  successDelayMs: number;
  /** Origin of the payment provider's pages, as the confirmation addresses name it: one that the client trusts. */
  providerOrigin: string;
}

export interface Payment {
  id: string;
  accountId: string;
  kind: 'plan' | 'addon' | 'extra_device' | 'gift' | 'card';
  status: 'pending' | 'succeeded' | 'canceled';
  amountRub: number;
  title: string;
  period: string | null;
  method: 'bank_card' | 'sbp' | 'sberbank';
  createdAt: string;
  /** When the user paid; the success follows from there. */
  paidAt: number | null;
  /** What the payment brings once it has succeeded. */
  plan: (Plan['period'] & { devices: number; autoRenew: boolean; saveMethod: boolean }) | null;
  giftId: string | null;
}

export interface Gift {
  id: string;
  accountId: string;
  days: number;
  amountRub: number;
  title: string;
  status: 'pending' | 'ready' | 'redeemed' | 'canceled';
  code: string;
  createdAt: string;
  purchasedAt: string | null;
  redeemedAt: string | null;
}

export function createCommerce(): Commerce {
  return {
    payments: new Map(),
    gifts: new Map(),
    retentionOffers: new Map(),
    firstMonthEnds: new Map(),
    successDelayMs: 0,
    providerOrigin: 'https://pay.yookassa.ru',
  };
}
