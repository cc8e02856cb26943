import { apiService } from '@/api/apiService';
import type { GiftOrder } from '@/api/commerceRecords';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { keyValueStore } from '@/platform/keyValueStore';
import { createSerialChain } from '@/tools/serialChain';
import { paymentAccount } from './paymentAccount';

/**
 * A gift that the account began to buy. It is kept until its code has been seen or nobody can get one any more:
 * whoever doesn't know of the gift would pay for it again.
 */
export interface GiftAttempt {
  /** Makes repeated requests the same payment. */
  key: string;
  /** Known once the service has taken the order. */
  orderId?: string;
}

const PREFIX = `${APP_STORAGE_KEYS.giftCheckoutAttemptPrefix}:`;
/** After them a gift needs nobody's attention: it has been used, or there will never be one. */
const OVER = ['redeemed', 'canceled', 'refunded'];

/** Each account has its own: the next one's payment must not end the attempt of somebody who comes back to it. */
export function giftAttemptStorageKey(productId: string, accountId: string): string {
  return `${PREFIX}${productId}:hosted:${accountId}`;
}

export async function readGiftAttempt(storageKey: string): Promise<GiftAttempt | null> {
  const [key, orderId] = (await storage.getString(storageKey))?.split('\n') ?? [];
  return key ? { key, orderId } : null;
}

/** An attempt may end while the next one is being written: neither comes between the other's steps. */
const inOrder = createSerialChain();

export function writeGiftAttempt(storageKey: string, { key, orderId }: GiftAttempt): Promise<void> {
  return inOrder(() => storage.setString(storageKey, orderId ? `${key}\n${orderId}` : key));
}

/** Ids of the orders whose attempt has ended, also where the store doesn't let go of it. */
const ended = new Set<string>();

/** The next gift is another purchase. */
export async function endGiftAttempt(orderId: string): Promise<void> {
  ended.add(orderId);
  const keys = await keyValueStore.getAllKeys();
  for (const key of keys.filter((one) => one.startsWith(PREFIX))) {
    await inOrder(async () => {
      if ((await readGiftAttempt(key))?.orderId === orderId) await storage.remove(key);
    });
  }
}

/** "over" when the next press is for another gift. Null while nobody can tell. */
export async function giftOutcome(orderId: string): Promise<'pending' | 'ready' | 'over' | null> {
  if (ended.has(orderId)) return 'over';
  const { data: order } = await apiService.getGiftOrder(orderId);
  if (!order) return null;
  if (OVER.includes(order.status)) return 'over';
  return order.status === 'ready' ? 'ready' : 'pending';
}

/** The gifts that were begun here and whose code this account hasn't seen. */
export async function findUnseenGifts(): Promise<Pick<GiftOrder, 'id' | 'days' | 'status'>[]> {
  const account = await paymentAccount();
  if (!account) return [];
  const keys = await keyValueStore.getAllKeys();
  const own = keys.filter((key) => key.startsWith(PREFIX) && key.endsWith(`:hosted:${account.ownerId}`));
  const orders = await Promise.all(
    own.map(async (key) => {
      const orderId = (await readGiftAttempt(key))?.orderId;
      if (!orderId) return [];
      // One that can't be asked about now may have been paid as well.
      const unknown = { id: orderId, days: 0, status: 'pending' };
      const { data: order = unknown } = await apiService.getGiftOrder(orderId);
      // It may have been seen while the question was out, or the store didn't let go of it then.
      if (!ended.has(orderId) && !OVER.includes(order.status)) return [order];
      await endGiftAttempt(orderId);
      return [];
    }),
  );
  return account.isSameSession() ? orders.flat() : [];
}
