/*
 * Carries payments from opening to delivery, all in the shared state. A payment is pending with no
 * paidAt, then pending with paidAt set, then succeeded; or it ends as canceled. No timer runs
 * here: time takes effect only when settlePayments is called, so code that depends on a fresh
 * status must call it first.
 */
import { randomUUID } from 'node:crypto';
import type { FastifyRequest } from 'fastify';
import type { Commerce, Payment } from './commerceState';
import { Caller, once } from './http';
import { DAY, GB, now, planStatus } from './plans';
import { Account, BackendState, hex, PaymentMethod } from './state';

/** How long a payment waits to be paid. */
const OPEN_MS = 3_600_000;

type Order = Pick<Payment, 'kind' | 'amountRub' | 'title'> & Partial<Payment>;

/**
 * The order is spread last, so its fields replace the defaults.
 */
export function openPayment(state: BackendState, account: Account, order: Order): Payment {
  const payment: Payment = {
    id: randomUUID(),
    accountId: account.id,
    status: 'pending',
    period: null,
    method: 'bank_card',
    createdAt: now(),
    paidAt: null,
    plan: null,
    giftId: null,
    ...order,
  };
  state.commerce.payments.set(payment.id, payment);
  return payment;
}

/** Makes one payment for each key. A repeated request gets the same payment, as it stands now. */
export function payOnce(
  state: BackendState,
  request: FastifyRequest,
  caller: Caller,
  open: () => Payment,
): Payment {
  // Only the id is remembered under the key, so a repeat looks up the payment's current state;
  // open must have stored the payment in the map, as openPayment does.
  const id = once(state, request, caller, () => open().id) as string;
  return state.commerce.payments.get(id)!;
}

/** The provider's answer to the user: paid, or declined. */
export function payOrDecline(state: BackendState, payment: Payment, paid: boolean): void {
  // Settling first cancels a payment whose hour is over, so a late click can't pay it.
  settlePayments(state);
  if (payment.status !== 'pending' || payment.paidAt !== null) return;
  if (paid) payment.paidAt = Date.now();
  else cancel(state, payment);
  // With no success delay, this delivers at once.
  settlePayments(state);
}

/**
 * Ages the payment by a whole hour; the next settling then cancels it if it is still pending and
 * unpaid.
 */
export function runOut(payment: Payment): void {
  payment.createdAt = new Date(Date.parse(payment.createdAt) - OPEN_MS).toISOString();
}

function cancel(state: BackendState, payment: Payment): void {
  payment.status = 'canceled';
  const gift = payment.giftId && state.commerce.gifts.get(payment.giftId);
  if (gift) gift.status = 'canceled';
}

/** Delivers what has been paid for, once its success is due, and ends what nobody paid in time. */
export function settlePayments(state: BackendState): void {
  const { payments, successDelayMs } = state.commerce;
  for (const payment of payments.values()) {
    if (payment.status !== 'pending') continue;
    if (payment.paidAt === null) {
      if (Date.parse(payment.createdAt) + OPEN_MS <= Date.now()) cancel(state, payment);
      continue;
    }
    if (payment.paidAt + successDelayMs > Date.now()) continue;
    // Set before delivery; the pending check above then keeps later runs from delivering twice.
    payment.status = 'succeeded';
    const account = state.accounts.get(payment.accountId);
    if (account) deliver(state, account, payment);
  }
}

export function paymentRecord(payment: Payment, { providerOrigin }: Commerce) {
  return {
    payment_id: payment.id,
    status: payment.status,
    amount_rub: payment.amountRub,
    payment_method_type: payment.method,
    ...(payment.status === 'pending' && {
      confirmation: { type: 'redirect', confirmation_url: `${providerOrigin}/pay/${payment.id}` },
    }),
  };
}

function savedMethod(type: PaymentMethod['type'] = 'bank_card'): PaymentMethod {
  return { type, last4: '4242', network: 'MIR', expMonth: '12', expYear: '2031', revision: hex(64) };
}

/**
 * Paid time still left is extended, any other plan starts from now: 10 days left plus 30 gives 40,
 * while a trial gives 30.
 */
export function addDays(account: Account, days: number): void {
  const { plan } = account;
  const paid = planStatus(plan) === 'paid' && plan.endsAt;
  const from = paid ? Date.parse(plan.endsAt!) : Date.now();
  plan.endsAt = new Date(from + days * DAY).toISOString();
  plan.status = 'paid';
  Object.assign(plan, { trafficLimitBytes: null, trafficUsedBytes: 0, trafficResetAt: null });
}

function deliver(state: BackendState, account: Account, payment: Payment): void {
  const { plan } = account;
  // An unlimited plan has a null limit and gains nothing; a limit of 3 GB becomes 6.
  if (payment.kind === 'addon' && plan.trafficLimitBytes !== null) plan.trafficLimitBytes += 3 * GB;
  if (payment.kind === 'extra_device') plan.maxDevices += 1;
  if (payment.kind === 'card') plan.paymentMethod = savedMethod(payment.method);
  const gift = payment.giftId && state.commerce.gifts.get(payment.giftId);
  if (gift) Object.assign(gift, { status: 'ready', purchasedAt: now() });
  if (payment.plan) {
    const { devices, autoRenew, saveMethod, ...period } = payment.plan;
    // Slots that were bought beside the plan stay with it.
    const isRenewal = plan.period?.rateId === period.rateId;
    // A 5-device plan with one extra slot stays at 6 on renewal; moving to a 1-device rate gives
    // 1.
    plan.maxDevices = isRenewal ? Math.max(plan.maxDevices, devices) : devices;
    addDays(account, period.days);
    plan.period = period;
    if (saveMethod) plan.paymentMethod = savedMethod(payment.method);
    // Read after the method is saved, so a card stored by this very payment allows renewal.
    plan.autoRenew = autoRenew && plan.paymentMethod !== null;
  }
}
