/** A purchase as the store has signed it. */
export interface StoreTransaction {
  id: string;
  signedTransaction: string;
}

export interface StoreProduct {
  id: string;
  name: string;
  description: string;
  /** With its currency, as the store writes it. */
  price: string;
}

export interface StoreKitModule {
  products(ids: readonly string[]): Promise<StoreProduct[]>;
  /** What hasn't been finished; with `restore` also what was bought before. */
  transactions(restore: boolean): Promise<StoreTransaction[]>;
  /** The token ties the purchase to an account of the service. */
  purchase(
    productId: string,
    accountToken: string,
  ): Promise<Partial<StoreTransaction> & { status: 'purchased' | 'canceled' | 'pending' }>;
  finish(transactionId: string): Promise<void>;
}
