/*
 * Passes four simulated services through `controlled`: crash reports, error monitoring, analytics
 * and the install referrer. Each gives an `api` with the service's own methods and `controls` to
 * steer it from outside. Most methods do nothing; only two values travel through module state:
 * `start` leaves its options for `monitorOptions()`, and `setInstallReferrer` sets the text that
 * `read` resolves to.
 */
import type { AnalyticsSdk } from '../analyticsSdk/types';
import type { CrashReporter } from '../crashReporter/types';
import type { ErrorMonitor, MonitorOptions } from '../errorMonitor/types';
import type { InstallReferrer } from '../installReferrer/types';
import { controlled } from './controls';

let monitorOptions: MonitorOptions | null = null;
let referrerText = '';

const crash = controlled<CrashReporter>({
  async setCollectionEnabled() {},
  log() {},
  async recordError() {},
  sendUnsentReports() {},
  async deleteUnsentReports() {},
  async setUserId() {},
});

const monitor = controlled<ErrorMonitor>({
  start(options) {
    monitorOptions = options;
  },
  stop() {},
  addBreadcrumb() {},
  captureError() {},
  captureMessage() {},
  setUser() {},
});

const analytics = controlled<AnalyticsSdk>({
  activate() {},
  setDataSendingEnabled() {},
  reportEvent() {},
});

/**
 * Looks the variable up at each call, so a text set after this line still reaches the next `read`.
 */
const referrer = controlled<InstallReferrer>({ read: async () => referrerText });

/** Reports to outside services go nowhere: their calls are kept, for a look at what would have left. */
export const simulatedTelemetry = {
  crashReporter: crash.api,
  crash: crash.controls,
  errorMonitor: monitor.api,
  monitor: monitor.controls,
  monitorOptions: () => monitorOptions,
  analyticsSdk: analytics.api,
  analytics: analytics.controls,
  installReferrer: referrer.api,
  referrer: referrer.controls,
  setInstallReferrer(text: string): void {
    referrerText = text;
  },
  reset(): void {
    for (const { controls } of [crash, monitor, analytics, referrer]) controls.reset();
    referrerText = '';
  },
};
