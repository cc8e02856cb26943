/** Everything that the service could collect by itself is named here, so that all of it can be off. */
export interface AnalyticsSdkSettings {
  apiKey: string;
  appVersion: string;
  firstActivationAsUpdate: boolean;
  logs: boolean;
  /** In seconds. */
  sessionTimeout: number;
  locationTracking: boolean;
  sessionsAutoTracking: boolean;
  activationAsSessionStart: boolean;
  appOpenTrackingEnabled: boolean;
  revenueAutoTrackingEnabled: boolean;
  advIdentifiersTracking: boolean;
  crashReporting: boolean;
  nativeCrashReporting: boolean;
}

/** The outside analytics service. Each call fails in a build without it. */
export interface AnalyticsSdk {
  /** Loads the service and lets it send; only with the user's consent. */
  activate(settings: AnalyticsSdkSettings): void;
  setDataSendingEnabled(on: boolean): void;
  reportEvent(name: string, attributes: Record<string, unknown>): void;
}
