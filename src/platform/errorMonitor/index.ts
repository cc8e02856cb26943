import type * as SentryLibrary from '@sentry/core';
import { errorHook } from '../errorHook';
import type { SentryParts } from './library';
import type { ErrorMonitor, MonitorOptions } from './types';

/** Loaded by the first start: most builds have no address to report to and never need it. */
let sentry: SentryParts | null = null;
let userId: string | null = null;

/**
 * The service's plain client. Its package for React Native would bring a native half, tracing, replay and
 * feedback forms along, of which nothing may run here.
 */
export const errorMonitor: ErrorMonitor = {
  start({ dsn, environment, release, dist, isAllowed, scrub }) {
    const { library } = require('./library') as typeof import('./library');
    const clean = <E extends SentryLibrary.Event>(event: E): E | null =>
      isAllowed() ? { ...scrubEvent(event, scrub), sdk: sdkInfo(library) } : null;
    const client = new library.ServerRuntimeClient({
      dsn,
      environment,
      release,
      dist,
      platform: 'javascript',
      sendDefaultPii: false,
      tracesSampleRate: 0,
      integrations: [library.dedupeIntegration()],
      stackParser: library.createStackParser([0, parseStackLine]),
      beforeSend: clean,
      beforeSendTransaction: clean,
      beforeBreadcrumb: (breadcrumb) => (isAllowed() ? (scrub(breadcrumb) as typeof breadcrumb) : null),
      transport: createGatedTransport(library, isAllowed),
    });
    library.setCurrentClient(client);
    client.init();
    if (!sentry) errorHook.install(reportUncaught);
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

const FLUSH_LIMIT_MS = 2000;

/** An error that ends the application waits until its report has left. */
async function reportUncaught(error: unknown, isFatal: boolean): Promise<void> {
  sentry?.captureException(error, {
    mechanism: { type: 'onerror', handled: false },
    captureContext: { level: isFatal ? 'fatal' : 'error' },
  });
  if (isFatal) await sentry?.flush(FLUSH_LIMIT_MS);
}

/** The library's own notes on an event never leave and hold half of its objects: they aren't copied. */
function scrubEvent<E extends SentryLibrary.Event>(
  { sdkProcessingMetadata, ...event }: E,
  scrub: MonitorOptions['scrub'],
): E {
  return { ...(scrub(event) as E), sdkProcessingMetadata };
}

/** Without this setting the service would note the address that a report came from. */
function sdkInfo({ SDK_VERSION }: SentryParts): SentryLibrary.SdkInfo {
  return { name: 'sentry.javascript.core', version: SDK_VERSION, settings: { infer_ip: 'never' } };
}

function createGatedTransport(
  { createTransport }: SentryParts,
  isAllowed: () => boolean,
): SentryLibrary.ServerRuntimeClientOptions['transport'] {
  return (options) => {
    const transport = createTransport(options, async ({ body }) => {
      const { status, headers } = await fetch(options.url, { method: 'POST', body: body as BodyInit });
      return {
        statusCode: status,
        headers: {
          'x-sentry-rate-limits': headers.get('X-Sentry-Rate-Limits'),
          'retry-after': headers.get('Retry-After'),
        },
      };
    });
    return {
      send: async (envelope) => (isAllowed() ? transport.send(envelope) : {}),
      flush: async (timeout) => (isAllowed() ? transport.flush(timeout) : true),
    };
  };
}

const STACK_LINE = /^\s*at (?:(.+?) \()?(?:address at )?(.+?):(\d+):(\d+)\)?$/;

/** Reads "at connect (address at index.android.bundle:1:2345)"; the engine counts columns from 0. */
function parseStackLine(line: string): SentryLibrary.StackFrame | undefined {
  const [, name, file, row, column] = STACK_LINE.exec(line) ?? [];
  if (!file) return undefined;
  return {
    function: name ?? '?',
    filename: `app:///${file.replace(/^\/+/, '')}`,
    lineno: Number(row),
    colno: Number(column) + 1,
    in_app: true,
  };
}
