import type { CrashReporter } from '../crashReporter/types';
import type { ErrorMonitor, MonitorOptions } from '../errorMonitor/types';
import { controlled } from './controls';

let monitorOptions: MonitorOptions | null = null;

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

/** Reports to outside services go nowhere: their calls are kept, for a look at what would have left. */
export const simulatedTelemetry = {
  crashReporter: crash.api,
  crash: crash.controls,
  errorMonitor: monitor.api,
  monitor: monitor.controls,
  monitorOptions: () => monitorOptions,
};
