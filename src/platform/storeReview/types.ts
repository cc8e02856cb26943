/** The store's own window for a rating, inside the application. */
export interface StoreReview {
  /** Never fails: where the store is missing, so is its window. */
  isAvailable(): Promise<boolean>;
  /** True when the store says that the user rated. Fails when the window could not be shown. */
  request(): Promise<boolean>;
}
