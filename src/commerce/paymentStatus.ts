import { apiService } from '@/api/apiService';
import type { Payment } from '@/api/endpoints/commerce';
import { storage } from '@/core/storage';
import { i18n } from '@/i18n/i18n';
import { showAlert } from '@/platform/alerts';
import { analyticsService } from '@/telemetry/analyticsService';
import { delay } from '@/tools/withTimeout';
import { paymentAccount, type PaymentAccount } from './paymentAccount';
import { paymentErrorKey } from './paymentErrors';
import {
  extraDeviceJournal,
  purchaseJournal,
  type PaymentJournal,
  type PendingPayment,
} from './paymentJournals';
import { notifySubscriptionChanged } from './subscriptionChange';

const PAUSE_MS = 2000;

export interface PaymentPollOptions {
  /** How often to ask; 3 times by default. */
  attempts?: number;
  /** Once raised, the answer is "pending" and nothing that came is acted on. */
  signal?: AbortSignal;
  /** The payment is for a device slot. */
  extraDevice?: boolean;
  /** False for payments that leave the own subscription as it is. */
  invalidateSubscription?: boolean;
  onSuccess?: (payment: Payment) => void;
  /** The backend has answered that the payment is still open; without it "pending" may also mean no answer. */
  onOpen?: () => void;
}

type PaymentOutcome = 'succeeded' | 'canceled' | 'pending';

/** Asks how a payment went, and settles it when that is final. Fails when its account isn't there any more. */
export async function pollPaymentStatus(
  paymentId: string,
  options: PaymentPollOptions = {},
): Promise<PaymentOutcome> {
  const { attempts = 3, signal, extraDevice, invalidateSubscription, onSuccess, onOpen } = options;
  const account = await paymentAccount();
  if (!account) throw new Error('Войдите в исходный аккаунт для проверки оплаты');
  const journal = (extraDevice ? extraDeviceJournal : purchaseJournal)(account.ownerId);

  for (let attempt = 1; attempt <= attempts && !signal?.aborted; attempt++) {
    if (attempt > 1) await delay(PAUSE_MS);
    if (signal?.aborted) break;
    await requireAccount(account);
    const { data } = await apiService.getYooKassaPaymentStatus(paymentId);
    await requireAccount(account);
    if (signal?.aborted) return 'pending';

    const about = { payment_id: paymentId, poll_attempt: attempt };
    if (data?.status === 'succeeded') {
      await journal.notePaid(paymentId);
      analyticsService.trackNow('payment_succeeded', about, { status: 'success' });
      if (invalidateSubscription !== false) void notifySubscriptionChanged('payment_succeeded');
      onSuccess?.(data);
      return 'succeeded';
    }
    if (data?.status === 'canceled') {
      await journal.clearPayment(paymentId);
      analyticsService.trackNow('payment_canceled', about, {
        status: 'failed',
        errorCode: 'PAYMENT_CANCELED',
        severity: 'warning',
      });
      return 'canceled';
    }
    if (data?.status) onOpen?.();
  }
  if (attempts !== 1 && !signal?.aborted) {
    analyticsService.trackNow(
      'payment_timeout',
      { payment_id: paymentId, attempts },
      { status: 'pending', errorCode: 'PAYMENT_STATUS_PENDING', severity: 'info' },
    );
  }
  return 'pending';
}

async function requireAccount(account: PaymentAccount): Promise<void> {
  if (await account.isCurrent()) return;
  throw new Error('Аккаунт изменился. Проверьте оплату в исходном аккаунте.');
}

/** The question that is out, and for whom. */
let asking: { isSameSession(): boolean; answer: Promise<boolean> } | null = null;

/**
 * Asks once about the payments that the user left open; true when one has been paid since, which is told at once.
 * For the moments when no payment page is there to ask: a bank's application often ends this one. Who asks while
 * another does gets the same answer: it is told only once, and both must know.
 */
export function settleOpenPayments(): Promise<boolean> {
  if (asking?.isSameSession()) return asking.answer;
  const answer = askAndTell().finally(() => {
    if (asking?.answer === answer) asking = null;
  });
  asking = { isSameSession: storage.sameSession(), answer };
  return answer;
}

/** For a press on "Pay": true when the user is just being told that the last payment went through. */
export async function isPaidMeanwhile(): Promise<boolean> {
  return asking?.isSameSession() ? asking.answer : false;
}

type Journal = PaymentJournal<{ result?: PendingPayment }>;

async function askAndTell(): Promise<boolean> {
  const account = await paymentAccount().catch(() => null);
  if (!account) return false;
  const journals: Journal[] = [purchaseJournal, extraDeviceJournal].map((of) => of(account.ownerId));
  // What can't be settled now is asked about again the next time.
  const payments = await Promise.all(journals.map((journal) => readOpenPayment(journal).catch(() => null)));
  // Only now may a journal count as told of: the account can change while an answer is awaited.
  if (!(await account.isCurrent())) return false;
  const settled = await Promise.all(
    journals.map((journal, index) => settle(journal, payments[index]).catch(() => null)),
  );
  if (settled.includes('news') && account.isSameSession()) {
    tellOfEarlierPayment();
    void notifySubscriptionChanged('previous_succeeded');
  }
  return settled.some(Boolean);
}

async function readOpenPayment(journal: Journal) {
  const id = (await journal.read())?.result?.paymentId;
  return id ? { id, status: (await apiService.getYooKassaPaymentStatus(id)).data?.status } : null;
}

async function settle(journal: Journal, payment: Awaited<ReturnType<typeof readOpenPayment>> | undefined) {
  if (payment?.status === 'canceled') await journal.clearPayment(payment.id);
  if (payment?.status !== 'succeeded') return (await journal.takeNote()) ? 'news' : null;
  // The payment's own page may have found it out meanwhile, and tells of it.
  return (await journal.notePaid(payment.id)) ? 'news' : 'told';
}

/** Whether the news is open, and for the account of now. */
let isTelling = () => false;

/** Says it, and again at the next start unless the user has answered by then. Two may find it out at once. */
export function tellOfEarlierPayment(): void {
  if (isTelling()) return;
  isTelling = storage.sameSession();
  const account = paymentAccount().catch(() => null);
  showAlert(i18n.t(paymentErrorKey('PREVIOUS_SUCCEEDED')), undefined, undefined, () => {
    isTelling = () => false;
    void account.then(clearNotes);
  });
}

/** The user has seen what came of the last payment. */
export async function paymentIsSeen(): Promise<void> {
  await clearNotes(await paymentAccount().catch(() => null));
}

async function clearNotes(account: PaymentAccount | null): Promise<void> {
  // The next account may have answered for this one, whose owner knows nothing yet.
  if (!account?.isSameSession()) return;
  const journals = [purchaseJournal, extraDeviceJournal].map((of) => of(account.ownerId));
  // A note that can't be removed now is told of once more.
  await Promise.all(journals.map((journal) => journal.clearNote().catch(() => undefined)));
}
