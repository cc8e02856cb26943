import type { Page } from 'playwright-core';
import type { Payment } from '../backend/commerceState';
import type { BackendState } from '../backend/state';

/**
 * Watches what one device buys. It may begin a payment only when it has learnt how its last one for the same thing
 * has ended: otherwise somebody may pay twice.
 */
export class Purchases {
  /** Every key that was sent, with the payments that the device had reason to think open by then. */
  private readonly openBefore = new Map<string, Payment[]>();
  private readonly knownToBeOver = new Set<string>();

  constructor(
    page: Page,
    private readonly state: BackendState,
  ) {
    page.on('request', (request) => {
      const key = request.headers()['idempotency-key'];
      if (!key || this.openBefore.has(key)) return;
      const open = [...this.openBefore.keys()].flatMap((earlier) => this.paymentsOf(earlier));
      this.openBefore.set(
        key,
        open.filter(({ id }) => !this.knownToBeOver.has(id)),
      );
    });
    page.on('response', (response) => {
      if (!response.ok()) return;
      const [, id] = /payments\/yookassa\/([^/]{30,})\/$/.exec(response.url()) ?? [];
      const key = response.request().headers()['idempotency-key'];
      const [, giftId] = /gifts\/orders\/(\w+)\/$/.exec(response.url()) ?? [];
      const ofGift = [...state.commerce.payments.values()].filter((payment) => payment.giftId === giftId);
      const told = id ? [state.commerce.payments.get(id)] : key ? this.paymentsOf(key) : giftId ? ofGift : [];
      for (const one of told) if (one && one.status !== 'pending') this.knownToBeOver.add(one.id);
    });
  }

  /** Two payments where there should be one. */
  findDouble(): [Payment, Payment] | null {
    for (const [key, open] of this.openBefore) {
      for (const one of this.paymentsOf(key)) {
        const isSame = ({ accountId, kind, giftId, title }: Payment) =>
          accountId === one.accountId && kind === one.kind && (!giftId || title === one.title);
        const earlier = open.find(isSame);
        if (earlier) return [earlier, one];
      }
    }
    return null;
  }

  /** The payments that were made for the key: one for each account that sent it. */
  private paymentsOf(key: string): Payment[] {
    const { answered, commerce, accounts } = this.state;
    const ids = [...accounts.keys()].map((account) => answered.get(`${account} ${key}`)?.body);
    return ids.flatMap((id) => commerce.payments.get(id as string) ?? []);
  }
}
