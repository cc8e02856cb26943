/** Payments, gifts and prices. */
export interface Commerce {
  payments: Map<string, Payment>;
  gifts: Map<string, Gift>;
  /** A paid payment is reported as succeeded only this much later. */
  successDelayMs: number;
  /** Origin of the payment provider's pages, as the confirmation addresses name it. */
  providerOrigin: string;
}

export interface Payment {
  id: string;
  accountId: string;
  kind: 'plan' | 'addon' | 'extra_device' | 'gift' | 'card';
  status: 'pending' | 'succeeded' | 'canceled';
  amountRub: number;
  title: string;
  method: string;
  createdAt: string;
  /** The user paid; the success shows from this time on. */
  paidAt: number | null;
  /** What the payment brings once it succeeded. */
  order: Record<string, unknown>;
}

export interface Gift {
  id: string;
  accountId: string;
  paymentId: string;
  productId: string;
  days: number;
  amountRub: number;
  status: 'pending' | 'paid' | 'redeemed' | 'canceled';
  code: string;
  createdAt: string;
  purchasedAt: string | null;
  redeemedAt: string | null;
}

export function createCommerce(): Commerce {
  return {
    payments: new Map(),
    gifts: new Map(),
    successDelayMs: 0,
    providerOrigin: 'https://pay.corvath.example',
  };
}
