import { apiService } from '@/api/apiService';
import { asRecord, textOf } from '@/tools/jsonRecord';
import { storage } from '@/core/storage';
import type { StoreKitModule, StoreTransaction } from '@/platform/storeKit';

interface StoreCatalogue {
  productIds: string[];
  /** False while the service's own subscription is active. */
  canPurchase: boolean;
  accountToken: string;
  hasAppleSubscription: boolean;
}

/** What the App Store may sell to this account; null when that can't be told. */
export async function fetchStoreCatalogue(): Promise<StoreCatalogue | null> {
  const data = await apiService.getStoreKitCatalog();
  if (!data) return null;
  const products = Array.isArray(data.products) ? data.products : [];
  return {
    productIds: products.map((product) => textOf(asRecord(product)?.id)).filter(Boolean),
    canPurchase: data.purchase_available === true,
    accountToken: textOf(data.app_account_token),
    hasAppleSubscription: data.has_apple_subscription === true,
  };
}

/** How it ended, as the name of its text under "storekit"; null when there is nothing to say. */
type StoreOutcome = 'active' | 'pending' | 'nothingToRestore' | 'unavailable' | null;

/**
 * Buys a product, or restores earlier purchases when none is named. What was paid before and never confirmed comes
 * first: nobody pays again for it.
 */
export async function purchaseInStore(store: StoreKitModule, productId?: string): Promise<StoreOutcome> {
  const epoch = storage.getSessionEpoch();
  const isSameSession = storage.sameSession();

  const confirm = async ({ id, signedTransaction }: StoreTransaction) => {
    if (!isSameSession() || !(await apiService.confirmStoreKitTransaction(signedTransaction, epoch))) {
      return false;
    }
    // What stays unfinished comes back and is confirmed again; the purchase stands.
    await store.finish(id).catch(() => undefined);
    return isSameSession();
  };

  try {
    const earlier = await store.transactions(productId === undefined);
    let isAnyConfirmed = false;
    for (const transaction of earlier) isAnyConfirmed = (await confirm(transaction)) || isAnyConfirmed;
    if (isAnyConfirmed) return 'active';
    if (earlier.length > 0) return 'pending';
    if (productId === undefined) return 'nothingToRestore';

    const catalogue = await fetchStoreCatalogue();
    if (!isSameSession()) return null;
    if (!catalogue?.canPurchase || !catalogue.productIds.includes(productId)) return 'unavailable';
    const { status, id, signedTransaction } = await store.purchase(productId, catalogue.accountToken);
    if (status === 'canceled') return null;
    const isConfirmed =
      status === 'purchased' && id && signedTransaction && (await confirm({ id, signedTransaction }));
    return isConfirmed ? 'active' : 'pending';
  } catch {
    return 'unavailable';
  }
}
