export interface ErrorHook {
  /** Hears every error that nobody caught, then lets the handler that was there before have it. */
  install(handler: (error: unknown, isFatal: boolean) => void): () => void;
}
