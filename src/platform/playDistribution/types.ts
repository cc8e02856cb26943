/** Present only in builds distributed through the Play store. */
export interface PlayDistributionModule {
  /** Two-letter country of the store account. */
  getBillingCountry(): Promise<string | null>;
}
