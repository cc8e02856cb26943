import { createSecureValueStore, keychainService, readSecret } from '@/core/secureStore';
import { asRecord, type JsonRecord } from '@/tools/jsonRecord';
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
}

export interface PendingExtraDevicePurchase {
  key: string;
  body: ExtraDeviceCheckoutBody;
  result?: PendingPayment;
}

/** The one open payment of a kind that an owner may have. */
export interface PaymentJournal<E> {
  /** Fails when the keychain can't be read: an open payment must not pass for none. */
  read(): Promise<E | null>;
  write(entry: E): Promise<void>;
  clear(): Promise<void>;
  /** Leaves the entry of another payment alone; true when there was one of this. */
  clearPayment(paymentId: string): Promise<boolean>;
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

/** `isValid` tells whether there is an entry for this owner, and fails when that can't be told. */
function journalOf<E extends { result?: PendingPayment }>(
  name: string,
  isValid: (entry: JsonRecord | null, ownerId: string) => boolean,
) {
  return (ownerId: string): PaymentJournal<E> => {
    const service = keychainService(`${name}.${encodeURIComponent(ownerId)}`);
    const store = createSecureValueStore(service);
    const read = async () => {
      const text = await readSecret(service);
      if (!text) return null;
      const entry = recordIn(text);
      return isValid(entry, ownerId) ? (entry as unknown as E) : null;
    };
    return {
      read: () => inOrder(read),
      write: (entry) => inOrder(() => store.set(JSON.stringify(entry))),
      clear: () => inOrder(store.clear),
      clearPayment: (paymentId) =>
        inOrder(async () => {
          if ((await read())?.result?.paymentId !== paymentId) return false;
          await store.clear();
          return true;
        }),
    };
  };
}

function recordIn(text: string): JsonRecord | null {
  try {
    return asRecord(JSON.parse(text));
  } catch {
    return null;
  }
}
