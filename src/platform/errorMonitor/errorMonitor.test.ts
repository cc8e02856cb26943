import { scrubTelemetry } from '@/core/telemetryScrub';
import { errorMonitor } from '.';

/** The real library, with only its way out replaced. */
test('sends scrubbed events while allowed, and nothing after a stop', async () => {
  const sent: string[] = [];
  const realFetch = globalThis.fetch;
  globalThis.fetch = (async (_url: unknown, init?: { body?: unknown }) => {
    const { body } = init ?? {};
    sent.push(typeof body === 'string' ? body : Buffer.from(body as Uint8Array).toString());
    return new Response('');
  }) as typeof fetch;
  // The library tidies up for as long as the process lives, which would keep the test running.
  jest.spyOn(globalThis, 'setInterval').mockReturnValue(0 as never);
  let allowed = true;
  const settled = () => new Promise((resolve) => setTimeout(resolve, 50));

  errorMonitor.setUser('7');
  errorMonitor.start({
    dsn: 'https://key@monitor.example/1',
    environment: 'test',
    release: 'corvath-mobile@1.0.0+0',
    dist: 'android',
    isAllowed: () => allowed,
    scrub: scrubTelemetry,
  });
  errorMonitor.addBreadcrumb({ category: 'vpn', message: 'connected', level: 'info' });
  errorMonitor.captureError(new Error('no answer for jo@example.org'), { token: 'abc', attempt: 2 });
  while (sent.length === 0) await settled();
  const event = JSON.parse(sent[0]!.split('\n')[2]!);
  expect(event).toMatchObject({
    exception: { values: [{ type: 'Error', value: 'no answer for [EMAIL]' }] },
    extra: { token: '[REDACTED]', attempt: 2 },
    user: { id: '7' },
    breadcrumbs: [{ category: 'vpn', message: 'connected' }],
    release: 'corvath-mobile@1.0.0+0',
  });
  expect(sent.join()).not.toContain('jo@example.org');

  sent.length = 0;
  allowed = false;
  errorMonitor.captureMessage('withdrawn', 'warning');
  await settled();
  allowed = true;
  errorMonitor.stop();
  errorMonitor.captureMessage('stopped', 'warning');
  await settled();
  expect(sent).toEqual([]);
  globalThis.fetch = realFetch;
  jest.restoreAllMocks();
}, 30_000);
