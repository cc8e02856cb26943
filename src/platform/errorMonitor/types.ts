export type MonitorLevel = 'debug' | 'info' | 'warning' | 'error' | 'fatal';

export interface MonitorOptions {
  dsn: string;
  environment: string;
  release: string;
  dist: string;
  /** Asked before anything is kept or sent. */
  isAllowed(): boolean;
  /** Cleans whatever the service has put together. */
  scrub(item: unknown): unknown;
}

/** The error-monitoring service. Until it has been started it keeps nothing but the user. */
export interface ErrorMonitor {
  start(options: MonitorOptions): void;
  /** Ends all sending and forgets the user and the breadcrumbs. */
  stop(): void;
  addBreadcrumb(breadcrumb: { category: string; message: string; level: MonitorLevel; data?: unknown }): void;
  captureError(error: Error, extra?: Record<string, unknown>): void;
  captureMessage(message: string, level: MonitorLevel, extra?: Record<string, unknown>): void;
  setUser(id: string | null): void;
}
