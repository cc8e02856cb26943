import type * as SentryLibrary from '@sentry/core';

export type SentryParts = Pick<
  typeof SentryLibrary,
  | 'ServerRuntimeClient'
  | 'SDK_VERSION'
  | 'addBreadcrumb'
  | 'captureException'
  | 'captureMessage'
  | 'createStackParser'
  | 'createTransport'
  | 'dedupeIntegration'
  | 'flush'
  | 'getClient'
  | 'getCurrentScope'
  | 'getIsolationScope'
  | 'setCurrentClient'
  | 'setUser'
>;

/**
 * Each part from its own file: the package's index loads everything that it has for servers and language
 * models, 0.3 MB of byte code. It names no other way in, hence the paths.
 */
export const library: SentryParts = {
  ...(require('../../../node_modules/@sentry/core/build/cjs/breadcrumbs.js') as SentryParts),
  ...(require('../../../node_modules/@sentry/core/build/cjs/currentScopes.js') as SentryParts),
  ...(require('../../../node_modules/@sentry/core/build/cjs/exports.js') as SentryParts),
  ...(require('../../../node_modules/@sentry/core/build/cjs/integrations/dedupe.js') as SentryParts),
  ...(require('../../../node_modules/@sentry/core/build/cjs/sdk.js') as SentryParts),
  ...(require('../../../node_modules/@sentry/core/build/cjs/server-runtime-client.js') as SentryParts),
  ...(require('../../../node_modules/@sentry/core/build/cjs/transports/base.js') as SentryParts),
  ...(require('../../../node_modules/@sentry/core/build/cjs/utils/stacktrace.js') as SentryParts),
  ...(require('../../../node_modules/@sentry/core/build/cjs/utils/version.js') as SentryParts),
};
