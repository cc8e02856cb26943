import type * as SentryLibrary from '@sentry/react-native';
import type { ErrorMonitor, MonitorOptions } from './types';

/** Loaded by the first start: most builds have no address to report to and never need it. */
let sentry: typeof SentryLibrary | null = null;
let userId: string | null = null;

export const errorMonitor: ErrorMonitor = {
  start({ dsn, environment, release, dist, isAllowed, scrub }) {
    const library = require('@sentry/react-native') as typeof SentryLibrary;
    library.init({
      dsn,
      environment,
      release,
      dist,
      sendDefaultPii: false,
      // No trace is ever sent, so nothing has to be measured for one.
      tracesSampleRate: 0,
      enableAutoPerformanceTracing: false,
      enableStallTracking: false,
      enableNative: false,
      autoInitializeNativeSdk: false,
      enableNativeCrashHandling: false,
      enableAutoSessionTracking: false,
      patchGlobalPromise: false,
      beforeSend: (event) => (isAllowed() ? scrubEvent(event, scrub) : null),
      beforeSendTransaction: (event) => (isAllowed() ? scrubEvent(event, scrub) : null),
      beforeBreadcrumb: (breadcrumb) => (isAllowed() ? (scrub(breadcrumb) as typeof breadcrumb) : null),
      transport: createGatedTransport(isAllowed),
    });
    sentry = library;
    library.setUser(userId ? { id: userId } : null);
  },
  stop() {
    userId = null;
    if (!sentry) return;
    const client = sentry.getClient();
    if (client) client.getOptions().enabled = false;
    sentry.getCurrentScope().clear();
    sentry.getIsolationScope().clear();
    sentry.setUser(null);
  },
  addBreadcrumb: ({ data, ...breadcrumb }) =>
    sentry?.addBreadcrumb({ ...breadcrumb, data: data as Record<string, unknown> | undefined }),
  captureError: (error, extra) => void sentry?.captureException(error, { extra }),
  captureMessage: (message, level, extra) => void sentry?.captureMessage(message, { level, extra }),
  setUser(id) {
    userId = id;
    sentry?.setUser(id ? { id } : null);
  },
};

/** The library's own notes on an event never leave and hold half of its objects: they aren't copied. */
function scrubEvent<E extends { sdkProcessingMetadata?: unknown }>(
  { sdkProcessingMetadata, ...event }: E,
  scrub: MonitorOptions['scrub'],
): E {
  return { ...(scrub(event) as E), sdkProcessingMetadata };
}

function createGatedTransport(
  isAllowed: () => boolean,
): NonNullable<SentryLibrary.ReactNativeOptions['transport']> {
  const { makeFetchTransport } = require('@sentry/react') as typeof import('@sentry/react');
  return (options) => {
    const transport = makeFetchTransport(options);
    return {
      send: async (envelope) => (isAllowed() ? transport.send(envelope) : {}),
      flush: async (timeout) => (isAllowed() ? transport.flush(timeout) : true),
    };
  };
}
