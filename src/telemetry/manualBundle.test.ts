import { apiService } from '@/api/apiService';
import { backendForTests, signInAsGuest } from '@/api/testBackend';
import { appLog, flushAppLog } from '@/core/appLog';
import { scrubLogText, scrubNativeLogText, tailLines, utf8ByteLength } from '@/core/logRedaction';
import { storage } from '@/core/storage';
import { simulated } from '@/platform/testing';
import { appLogTail, nativeLogTail } from './logTail';
import { buildManualBundle, composeBundle, MAX_BUNDLE_BYTES, sendManualBundle } from './manualBundle';
import { chooseTelemetry, everySecret, leaked, SECRETS } from './testConsent';
import { BERLIN } from './testSnapshot';

// The device's forms need the device's network stack; the browser's run here.
jest.mock('@/platform/formParts', () => jest.requireActual('@/platform/formParts/index.web'));

const backend = backendForTests();
const received = () => backend.state.reported.diagnostics as unknown as Record<string, string>[];

beforeEach(async () => {
  received().length = 0;
  await chooseTelemetry(false);
  await signInAsGuest();
});
afterEach(() => {
  jest.restoreAllMocks();
  jest.useRealTimers();
});

afterAll(flushAppLog);

test('the user’s bundle needs no consent and holds no secrets', async () => {
  appLog.info('vpn', 'state idle -> connecting');
  appLog.warn('vpn', everySecret());
  simulated.vpn.controls.reset();
  jest.spyOn(simulated.vpn.module, 'getDiagnosticLogs' as never).mockResolvedValue({
    native: `tunnel ready\naccepted tcp:secret.example:443\n${everySecret()}`,
    xrayError: null,
  } as never);
  const result = await sendManualBundle('support_chat');
  expect(result).toEqual({ ok: true, shortId: expect.stringMatching(/^\w+$/), id: expect.any(String) });
  const { bundle, context, ...fields } = received()[0]!;
  expect(fields).toMatchObject({ kind: 'manual', error_code: 'MANUAL_REPORT', platform: 'android' });
  expect(JSON.parse(context!)).toEqual({ source: 'support_chat', analytics_consent: false });
  expect(bundle).toMatch(/^===== diagnostics =====\ncreated_at: /);
  for (const part of [
    'vpn_state: idle\nvpn_error_code: unknown',
    'selected_server: not_selected\nmode_smart_location: false\nmode_auto_failover: default',
    'routing_default_mode: vpn-on',
    '\n\nCorvath connection diagnostics\n',
    '\n\n===== app.log =====\n',
    'state idle -> connecting',
    '\n\n===== native.log =====\ntunnel ready\n',
    '\n\n===== xray-error.log =====\n(empty)\n',
  ]) {
    expect(bundle).toContain(part);
  }
  expect(leaked(received())).toEqual([]);
  expect(bundle).not.toContain('secret.example');
});

test.each([
  [{ status: 429 }, 'throttled'],
  [{ status: 500 }, 'server'],
  [{ body: { success: true, data: {} } }, 'server'],
])('an answer of %j means "%s"', async (fault, reason) => {
  backend.failNext({ path: '/diagnostics/reports/', ...fault });
  expect(await sendManualBundle()).toEqual({ ok: false, reason });
});

test('a self-test that hangs costs 15 seconds, not the bundle', async () => {
  await storage.setSelectedLocation(BERLIN);
  jest.useFakeTimers();
  jest.spyOn(apiService, 'getLocations').mockResolvedValue({ success: false });
  jest.spyOn(storage, 'getVlessUriForLocationId').mockReturnValue(new Promise(() => undefined));
  const bundle = buildManualBundle();
  await jest.advanceTimersByTimeAsync(15_100);
  expect((await bundle).text).toContain('\n\nconnection diagnostics: timeout\n');
});

test.each([
  ['many lines', 'session closed, retry in 3 s\n', 500, 500],
  ['one endless line', 'session closed, retry in 3 s, ', 70_000, 70],
])('between the slices of a log of %s others get their turn', async (_case, text, times, leastTurns) => {
  let now = 0;
  // A machine on which every look at the clock costs a millisecond.
  jest.spyOn(Date, 'now').mockImplementation(() => (now += 1));
  let turns = 0;
  const others = setInterval(() => (turns += 1), 0);
  const log = text.repeat(times);
  await composeBundle('', log, log, log);
  clearInterval(others);
  expect(turns).toBeGreaterThan(leastTurns);
});

test('10 MiB of logs are cleaned and stay within the bound', async () => {
  const line = `2026-03-01T12:00:00.000+03:00 INFO  [vpn] connected in 240 ms, ${SECRETS.email}, ${SECRETS.uri}\n`;
  const log = line.repeat(Math.ceil(MAX_BUNDLE_BYTES / line.length));
  const native = 'session closed, retry in 3 s, '.repeat(70_000);
  const text = await composeBundle('vpn_state: idle', log, native, native);
  expect(leaked(text)).toEqual([]);
  expect(utf8ByteLength(text)).toBeLessThanOrEqual(MAX_BUNDLE_BYTES);
  expect(utf8ByteLength(text)).toBeGreaterThan(MAX_BUNDLE_BYTES / 2);
}, 60_000);

test('working in slices from the end gives what cleaning the whole would', async () => {
  const words = [
    '',
    'plain',
    'длинная строка',
    'token=abc',
    'proxy/dns: query',
    'x'.repeat(90),
    'tcp:a.example:443',
  ];
  let seed = 7;
  const next = (count: number) => (seed = (seed * 48_271) % 2_147_483_647) % count;
  for (let round = 0; round < 300; round++) {
    const log = Array.from({ length: next(12) }, () => words[next(words.length)]).join('\n');
    const maxBytes = 6 + next(200);
    const maxLines = 1 + next(8);
    const app = tailLines(log.split('\n').map(scrubLogText).join('\n'), maxBytes, maxLines);
    expect((await appLogTail(log, { maxBytes, maxLines })).text).toBe(app);
    const native = tailLines(scrubNativeLogText(log), maxBytes, maxLines);
    expect((await nativeLogTail(log, { maxBytes, maxLines })).text).toBe(native);
  }
});
