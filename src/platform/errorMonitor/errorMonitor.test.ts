/*
 * Runs the monitor against a local HTTP server, so that the tests see exactly what would leave the
 * device. The server, the monitor and the consent are shared, and the tests build on each other in
 * their order: each takes its events off the list, and the last one relies on finding it empty.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { scrubTelemetry } from '@/core/telemetryScrub';
import { errorMonitor } from '.';

/** Stands for the service: keeps the events that arrive, as their JSON texts. */
const arrived: string[] = [];
let server: Server;
let allowed = true;
let reportUncaught: (error: unknown, isFatal?: boolean) => unknown;

function start() {
  errorMonitor.start({
    dsn: `http://key@127.0.0.1:${(server.address() as AddressInfo).port}/1`,
    environment: 'test',
    release: 'corvath-mobile@1.0.0+0',
    dist: 'android',
    // Asked through a function, so that a test can withdraw the consent while the monitor runs.
    isAllowed: () => allowed,
    scrub: scrubTelemetry,
  });
}

/**
 * Long enough for an unwanted event to arrive before a test checks that none did.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve, 50));

/**
 * Takes the oldest event off the list. It has no limit of its own: if nothing arrives, Jest's
 * timeout fails the test.
 */
async function nextEvent() {
  while (arrived.length === 0) await settled();
  return JSON.parse(arrived.shift()!);
}

beforeAll(async () => {
  server = createServer(async (request, response) => {
    let body = '';
    for await (const chunk of request) body += chunk;
    // An envelope is made of lines: its own header, the item's header, and then at index 2 the
    // event.
    if (request.url?.startsWith('/api/1/envelope/')) arrived.push(body.split('\n')[2]!);
    response.end('{}');
  });
  // Port 0 lets the system pick a free one. `start` reads it from the server's address, so the
  // server has to listen first.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const utils = {
    getGlobalHandler: () => undefined,
    setGlobalHandler: (handler: typeof reportUncaught) => (reportUncaught = handler),
  };
  // Catches the handler that the monitor installs, through which a test can then report an
  // uncaught error.
  jest.replaceProperty(globalThis as never, 'ErrorUtils' as never, utils as never);
  // React Native's `fetch` needs its native half. Its polyfill keeps Node's own under this name.
  globalThis.fetch = (globalThis as unknown as { originalfetch: typeof fetch }).originalfetch;
  // Comes before the start, and the first event has to carry this user all the same.
  errorMonitor.setUser('7');
  start();
});
afterAll(() => {
  jest.restoreAllMocks();
  server.close();
  // `close` only refuses new connections; those kept alive would hold the server open.
  server.closeAllConnections();
});

test('sends scrubbed events', async () => {
  const error = new RangeError('no answer for jo@example.org');
  error.stack = `RangeError: no answer\n    at connect (address at index.android.bundle:1:2345)\n    at native`;
  errorMonitor.addBreadcrumb({ category: 'vpn', message: 'connected', level: 'info' });
  errorMonitor.captureError(error, { token: 'abc', attempt: 2 });
  const event = await nextEvent();
  expect(event).toMatchObject({
    level: 'error',
    extra: { token: '[REDACTED]', attempt: 2 },
    user: { id: '7' },
    breadcrumbs: [{ category: 'vpn', message: 'connected' }],
    release: 'corvath-mobile@1.0.0+0',
    dist: 'android',
    environment: 'test',
    sdk: { settings: { infer_ip: 'never' } },
  });
  const [{ type, value, stacktrace }] = event.exception.values;
  expect([type, value]).toEqual(['RangeError', 'no answer for [EMAIL]']);
  // The column 2345 of the stack is expected as 2346, and the line "at native" leaves no frame.
  expect(stacktrace.frames).toEqual([
    { function: 'connect', filename: 'app:///index.android.bundle', lineno: 1, colno: 2346, in_app: true },
  ]);
});

test('sends what nobody caught before the application ends', async () => {
  // The timer that limits the wait for the report would keep the test's process from ending.
  const realSetTimeout = setTimeout;
  jest.spyOn(globalThis, 'setTimeout').mockImplementation((...args) => realSetTimeout(...args).unref());
  reportUncaught(new Error('token=abc'), true);
  expect(await nextEvent()).toMatchObject({
    level: 'fatal',
    exception: { values: [{ value: 'token=[REDACTED]', mechanism: { handled: false } }] },
  });
});

test('sends nothing without consent, and starts afresh with the next', async () => {
  allowed = false;
  errorMonitor.captureMessage('withdrawn', 'warning');
  await settled();
  allowed = true;
  errorMonitor.stop();
  errorMonitor.captureMessage('stopped', 'warning');
  await settled();
  // Speaks for both messages: the one without consent and the one after the stop.
  expect(arrived).toEqual([]);

  start();
  errorMonitor.captureMessage('back', 'warning', { attempt: 1 });
  const event = await nextEvent();
  expect(event).toMatchObject({ message: 'back', level: 'warning', extra: { attempt: 1 } });
  // The stop also forgot user 7 and the breadcrumb of the first test, so nothing ties the new
  // consent to the old one.
  expect([event.user?.id, event.breadcrumbs]).toEqual([undefined, undefined]);
});
