export interface ErrorHook {
  /**
   * Calls the handler with every error that nobody caught, then the one that was there before. An error that ends
   * the application is passed on only when the handler's result has settled.
   */
  install(handler: (error: unknown, isFatal: boolean) => Promise<void> | void): void;
}
