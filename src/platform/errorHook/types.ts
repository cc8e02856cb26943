export interface ErrorHook {
  /**
   * Hears every error that nobody caught. The handler that was there before has it next; where the error
   * ends the application, once the result has settled.
   */
  install(handler: (error: unknown, isFatal: boolean) => Promise<void> | void): void;
}
