import { createSecureValueStore, keychainService, readSecret } from '@/core/secureStore';
import { storage } from '@/core/storage';
import { asRecord, parseRecord, type JsonRecord } from '@/tools/jsonRecord';
import { createSerialChain } from '@/tools/serialChain';
import type { ExtraDeviceCheckoutBody, PaymentCreateBody, PurchaseRequest } from './purchaseRequests';

/** A payment that the backend has created and the user may still have to pay. */
export interface PendingPayment {
  ok: true;
  paymentId: string;
  status: 'pending';
  /** The provider's page; "" when the answer had none. */
  confirmationUrl: string;
  amountRub?: number;
}

/** Written before the request is sent; without `result` nobody knows what became of it. */
export interface PendingPurchase {
  ownerId: string;
  request: PurchaseRequest;
  key: string;
  body?: PaymentCreateBody;
  result?: PendingPayment;
  /** Nothing is open any more: the entry only stays until the user has been told. */
  isPaid?: true;
}

export interface PendingExtraDevicePurchase {
  key: string;
  body: ExtraDeviceCheckoutBody;
  result?: PendingPayment;
  /** Nothing is open any more: the entry only stays until the user has been told. */
  isPaid?: true;
}

/**
 * The one open payment of a kind that an owner may have. Once it has been paid, its entry stays as a note until the
 * user knows: who isn't told, because the application ended, would pay again.
 */
export interface PaymentJournal<E> {
  /** Fails when the keychain can't be read: an open payment must not pass for none. */
  read(): Promise<E | null>;
  write(entry: E): Promise<void>;
  clear(): Promise<void>;
  /** Leaves the entry of another payment alone; true when there was one of this. */
  clearPayment(paymentId: string): Promise<boolean>;
  /** The same for a payment that went through: its entry becomes the note, and the caller tells the user. */
  notePaid(paymentId: string): Promise<boolean>;
  /** True once for a note that an earlier start of the application left: the caller tells the user. */
  takeNote(): Promise<boolean>;
  /** The user knows. */
  clearNote(): Promise<void>;
}

export const purchaseJournal = journalOf<PendingPurchase>('pending-payment', (entry, ownerId) => {
  if (!entry) throw new Error('Не удалось прочитать незавершённую оплату. Обратитесь в поддержку.');
  return entry.ownerId === ownerId && Boolean(entry.key && entry.request);
});

export const extraDeviceJournal = journalOf<PendingExtraDevicePurchase>('pending-extra-device', (entry) => {
  if (entry?.key && typeof asRecord(entry.body)?.device_id === 'string') return true;
  throw new Error('Invalid extra-device payment journal');
});

/** A status check may settle a payment while a checkout writes the next: neither comes between the other's steps. */
const inOrder = createSerialChain();

/** The notes that somebody tells of since this start. Who signs in again may not have been told. */
const taken = new Set<string>();
const nameOf = ({ key }: { key: string }) => `${storage.getSessionEpoch()} ${key}`;

/** `isValid` tells whether there is an entry for this owner, and fails when that can't be told. */
function journalOf<E extends { key: string; result?: PendingPayment; isPaid?: true }>(
  name: string,
  isValid: (entry: JsonRecord | null, ownerId: string) => boolean,
) {
  return (ownerId: string): PaymentJournal<E> => {
    const service = keychainService(`${name}.${encodeURIComponent(ownerId)}`);
    const store = createSecureValueStore(service);
    const readAny = async () => {
      const text = await readSecret(service);
      if (!text) return null;
      const entry = parseRecord(text);
      return isValid(entry, ownerId) ? (entry as unknown as E) : null;
    };
    const readOpen = async () => {
      const entry = await readAny();
      return entry?.isPaid ? null : entry;
    };
    const write = async (entry: E) => {
      await store.set(JSON.stringify(entry));
      if (entry.isPaid) taken.add(nameOf(entry));
    };
    const settle = (paymentId: string, end: (entry: E) => Promise<void>) =>
      inOrder(async () => {
        const entry = await readOpen();
        if (entry?.result?.paymentId !== paymentId) return false;
        await end(entry);
        return true;
      });
    return {
      read: () => inOrder(readOpen),
      write: (entry) => inOrder(() => write(entry)),
      clear: () => inOrder(store.clear),
      clearPayment: (paymentId) => settle(paymentId, store.clear),
      notePaid: (paymentId) => settle(paymentId, (entry) => write({ ...entry, isPaid: true })),
      takeNote: () =>
        inOrder(async () => {
          const entry = await readAny();
          if (!entry?.isPaid || taken.has(nameOf(entry))) return false;
          taken.add(nameOf(entry));
          return true;
        }),
      clearNote: () =>
        inOrder(async () => {
          if ((await readAny())?.isPaid) await store.clear();
        }),
    };
  };
}
