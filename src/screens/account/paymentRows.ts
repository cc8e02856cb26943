/*
 * Turns payment records into texts for display: one function adds up the succeeded payments, the
 * other describes a single payment as a label, a line of details and an amount. Both print a dash
 * where no amount can be shown. Text keys come from the lookup tables, and values without an entry
 * there fall back to something readable.
 */
import type { PaymentHistoryItem } from '@/api/commerceRecords';
import { formatDate, formatMoney } from '@/i18n/formatting';
import type { TextKey } from '@/i18n/textKey';
import type { Translate } from '@/i18n/useTranslation';

const NONE = '—';

const STATUS_TEXTS = {
  succeeded: 'payHistory.paid',
  pending: 'payHistory.pending',
  canceled: 'payHistory.canceled',
  revoked: 'payHistory.revoked',
  failed: 'payHistory.failed',
} as const;

const METHOD_TEXTS: ReadonlyMap<string, TextKey> = new Map([
  ['sbp', 'common.sbp'],
  ['sberbank', 'common.sberPay'],
  ['bank_card', 'common.card'],
  ['app_store', 'payHistory.appStore'],
]);

const PERIOD_TEXTS: ReadonlyMap<string, TextKey> = new Map([
  ['month', 'payHistory.periodMonth'],
  ['three_months', 'payHistory.periodThreeMonths'],
  ['year', 'payHistory.periodYear'],
]);

/** What was really paid: each currency by itself, and how often. */
export function paidTotals(payments: readonly PaymentHistoryItem[]): { text: string; count: number } {
  const paid = payments.filter(({ status }) => status === 'succeeded');
  const sums = new Map<string, number>();
  for (const { amount, currency } of paid) {
    // A payment without amount or currency adds nothing here but still counts below. Payments of
    // 100 and 200 RUB and one of 5 USD give two sums, 300 and 5, in the order in which the
    // currencies first appear.
    if (amount !== null && currency) sums.set(currency, (sums.get(currency) ?? 0) + amount);
  }
  const text = [...sums].map(([currency, sum]) => formatMoney(sum, currency)).join(' · ');
  return { text: text || NONE, count: paid.length };
}

interface PaymentRow {
  label: string;
  details: string;
  amount: string;
}

export function describePayment(payment: PaymentHistoryItem, t: Translate): PaymentRow {
  const { status, amount, currency } = payment;
  // A status outside the table reads as failed.
  const statusText = t(STATUS_TEXTS[status] ?? STATUS_TEXTS.failed);
  const period = PERIOD_TEXTS.get(payment.period ?? '');
  const label = payment.tariffLabel || (period ? t(period) : statusText);
  const method = methodText(payment.method, t);
  // Nothing is said twice: the status is left out when the payment succeeded or the label already
  // shows it, the method when it equals the label in any letter case. Left-out parts are false or
  // empty, and the filter below drops them.
  const details = [
    formatDate(payment.createdAt),
    status !== 'succeeded' && statusText !== label && statusText,
    method.toLowerCase() !== label.toLowerCase() && method,
  ];
  return {
    label,
    details: details.filter(Boolean).join(' · '),
    amount: amount !== null && currency ? formatMoney(amount, currency) : NONE,
  };
}

function methodText(method: string | null, t: Translate): string {
  if (!method) return '';
  if (method.toLowerCase() === 'yookassa') return t('common.yooKassa');
  const key = METHOD_TEXTS.get(method);
  // An unknown method is shown as the service wrote it.
  return key ? t(key) : method;
}
