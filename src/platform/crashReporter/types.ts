/** The crash-reporting service. Nothing leaves the device before `sendUnsentReports`. */
export interface CrashReporter {
  setCollectionEnabled(on: boolean): Promise<void>;
  /** A line that goes along with the next recorded error. */
  log(line: string): void;
  /** Resolves when the report lies on the device. */
  recordError(error: Error): Promise<void>;
  sendUnsentReports(): void;
  deleteUnsentReports(): Promise<void>;
  setUserId(id: string): Promise<void>;
}
