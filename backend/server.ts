/*
 * Builds two Fastify servers over one shared state, so that an account made through one is known
 * to the other while each can misbehave by itself. Saved state is loaded first, then both servers
 * get the same routes, and only then do they listen. Requests under the API prefix pass through
 * the ordered behaviour to the endpoint families; pages lie outside it. Errors from either side
 * end in one handler, and closing stops both servers before the last save.
 */
import Fastify, { FastifyError, FastifyInstance } from 'fastify';
import { developerPage } from './developerPage';
import { accountEndpoints } from './endpoints/account';
import { configEndpoints } from './endpoints/config';
import { deviceEndpoints } from './endpoints/devices';
import { giftEndpoints } from './endpoints/gifts';
import { protectedEndpoints } from './endpoints/identities';
import { joiningEndpoints } from './endpoints/joining';
import { linkDeviceEndpoints } from './endpoints/linkDevices';
import { messagingEndpoints } from './endpoints/messaging';
import { paymentEndpoints } from './endpoints/payments';
import { renewalEndpoints } from './endpoints/renewal';
import { signInEndpoints } from './endpoints/signIn';
import { subscriptionEndpoints, subscriptionLinkPage } from './endpoints/subscription';
import { filePages, supportEndpoints } from './endpoints/support';
import { telemetryEndpoints } from './endpoints/telemetry';
import { acceptForms } from './forms';
import { answerRefusal, Backend, ok, Refusal } from './http';
import { allowOrigins, answerAsOrdered } from './origins';
import { providerPage } from './providerPage';
import { releasePages } from './releases';
import { keepState } from './savedState';
import { websitePages } from './websitePages';
import { BackendState, createState } from './state';
import { serveFiles } from './staticFiles';

/**
 * What a caller may choose; with no options both ports are free ones, no web files are served and
 * nothing is written to disk.
 */
interface BackendOptions {
  /** 0, the default, takes any free port. */
  port?: number;
  fallbackPort?: number;
  /** The built browser version, served at the primary address. */
  staticDir?: string;
  /** Where the state outlives this process; without it the state is gone with the backend. */
  stateFile?: string;
}

export interface RunningBackend {
  url: string;
  fallbackUrl: string;
  state: BackendState;
  close(): Promise<void>;
}

/** Starts the service's two origins over one state. */
export async function startBackend(options: BackendOptions = {}): Promise<RunningBackend> {
  const { port = 0, fallbackPort = 0, staticDir, stateFile } = options;
  const host = '127.0.0.1';
  const state = createState();
  // Loading replaces whole maps inside the state object, so it comes before anything that might
  // hold on to one of them.
  const stopSaving = stateFile ? keepState(state, stateFile) : () => {};
  const primary = createOrigin({ state, origin: 'primary' }, staticDir);
  const fallback = createOrigin({ state, origin: 'fallback' });
  // The ports are unknown until both servers listen, so the values are filled in later. The
  // handler below turns this same object into text for each request and thus sees the final
  // addresses.
  const addresses = { API_BASE_URL: '', API_FALLBACK_URL: '', UPDATE_ORIGIN: '', WEB_ORIGIN: '' };
  // The page reads this before the application's own script runs.
  primary.get('/settings.js', async (_request, reply) =>
    reply
      .type('text/javascript')
      .header('cache-control', 'no-cache')
      .send(`globalThis.corvathSettings = ${JSON.stringify(addresses)};`),
  );
  const close = async () => {
    // Both servers stop before the last save, so that it includes what their final requests
    // changed.
    await Promise.all([primary.close(), fallback.close()]);
    stopSaving();
  };
  try {
    const url = await primary.listen({ port, host });
    const fallbackUrl = await fallback.listen({ port: fallbackPort, host });
    Object.assign(addresses, {
      API_BASE_URL: url,
      API_FALLBACK_URL: fallbackUrl,
      UPDATE_ORIGIN: url,
      WEB_ORIGIN: url,
    });
    return { url, fallbackUrl, state, close };
  } catch (error) {
    // If the fallback port is taken, the primary already listens and the save timer may be
    // running. Closing here frees the port and lets the process end.
    await close();
    throw error;
  }
}

const FAMILIES = [
  accountEndpoints,
  signInEndpoints,
  subscriptionEndpoints,
  renewalEndpoints,
  deviceEndpoints,
  linkDeviceEndpoints,
  joiningEndpoints,
  paymentEndpoints,
  giftEndpoints,
  messagingEndpoints,
  telemetryEndpoints,
  configEndpoints,
  supportEndpoints,
  protectedEndpoints,
];
const PAGES = [subscriptionLinkPage, releasePages, providerPage, filePages, websitePages, developerPage];

function createOrigin(backend: Backend, staticDir?: string): FastifyInstance {
  // Closing drops open connections rather than waiting for them; a request to a silent origin
  // might otherwise hold it up. Bodies may have up to 30 MB.
  const app = Fastify({ forceCloseConnections: true, bodyLimit: 30_000_000 });
  allowOrigins(app);
  acceptForms(app);
  app.setErrorHandler((error: FastifyError | Refusal, _request, reply) => {
    if (error instanceof Refusal) return answerRefusal(reply, error);
    // Client errors raised by Fastify keep their status, such as 413 for too large a body.
    // Everything else, an error of 502 included, becomes 500 and is printed.
    const status = error.statusCode && error.statusCode < 500 ? error.statusCode : 500;
    if (status === 500) console.error('Fault of the development backend:', error);
    return answerRefusal(reply, new Refusal(status, 'server_error', error.message));
  });
  // Fastify keeps hooks added inside a registered scope within it, so the origin's mode governs
  // the API and leaves the pages reachable.
  app.register(
    async (api) => {
      answerAsOrdered(api, backend);
      for (const family of FAMILIES) family(api, backend);
      // A route of its own: the served application would answer an unknown path with its page.
      api.all('/*', async () => {
        throw new Refusal(404, 'not_found', 'Нет такого запроса');
      });
    },
    { prefix: API_PREFIX },
  );
  for (const page of PAGES) page(app, backend);
  app.get('/health', async () => ok({ origin: backend.origin }));
  if (staticDir) serveFiles(app, staticDir);
  return app;
}

/**
 * Declared below its use, which works because createOrigin runs only after the whole module has
 * loaded.
 */
const API_PREFIX = '/api/mobile/v1';
