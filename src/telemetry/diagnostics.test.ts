/*
 * Runs error reports from the moment they are raised to their arrival at a simulated backend, with
 * the waiting list read straight from the simulated key-value store. Raising a report doesn't wait
 * for its delivery, so the tests poll until a fault is used up or a list has changed before they
 * judge the result. Faults queued on the backend decide how a request ends, and each test begins
 * with consent given and no received reports.
 */
import { apiService } from '@/api/apiService';
import { backendForTests, signInAsGuest } from '@/api/testBackend';
import { appLog, flushAppLog } from '@/core/appLog';
import { emitDiagnosticsEvent } from '@/core/diagnosticsBus';
import { setTelemetryConsent } from '@/core/telemetryConsent';
import { simulated } from '@/platform/testing';
import { until } from '@/tools/testUntil';
import { VPNError } from '@/vpn/types';
import { flushPendingReports, installDiagnostics, reportError } from './diagnostics';
import type { DiagnosticsReport } from './diagnosticsReport';
import { pendingReports } from './pendingReports';
import { chooseTelemetry, everySecret, leaked } from './testConsent';
import { BERLIN, playMachine } from './testSnapshot';

const PENDING_KEY = '@corvath:diag_pending_reports_v1';
const PATH = '/diagnostics/reports/';
const backend = backendForTests();
const { entries } = simulated.keyValue;

type Sent = Record<string, unknown> & { error_code: string };
const received = () => backend.state.reported.diagnostics as unknown as Sent[];
const pending = (): Sent[] => JSON.parse(entries.get(PENDING_KEY) ?? '[]');
const codes = (reports: Sent[]) => reports.map(({ error_code }) => error_code);

/** Sends the waiting reports into a fault. A first delivery that is just ending may be in the way at first. */
async function flushInto(fault: { status: number }): Promise<void> {
  backend.failNext({ path: PATH, ...fault });
  // One flush may not be enough: it passes over a report whose first delivery is still running and
  // then never meets the fault.
  await until(async () => {
    await flushPendingReports();
    return backend.state.control.faults.length === 0;
  });
}

beforeEach(async () => {
  received().length = 0;
  await chooseTelemetry(true);
  await signInAsGuest();
});
afterEach(() => {
  // Also takes back the replaced global and the fake timers of the last test, even when a test
  // fails halfway.
  jest.restoreAllMocks();
  jest.useRealTimers();
});

afterAll(flushAppLog);

test('a report leaves without secrets, wherever they were', async () => {
  appLog.warn('vpn', everySecret());
  jest.spyOn(simulated.vpn.module, 'getDiagnosticLogs' as never).mockResolvedValue({
    native: everySecret(),
    xrayError: `dial tcp:198.51.100.7:443 failed\n${everySecret()}`,
  } as never);
  const outcome = await reportError('configTimeout', `Failed: ${everySecret()}`, {
    stack: everySecret(),
    accessToken: 'hidden-value',
    list: [everySecret(), { email: 'jo.doe@example.org' }],
  });
  expect(outcome).toBe('queued');
  // Both have to hold: the backend has the report before the answer is back, and the report leaves
  // the waiting list only after that.
  await until(() => received().length === 1 && pending().length === 0);
  expect(received()[0]).toMatchObject({
    kind: 'error',
    error_code: 'CONFIG_TIMEOUT',
    platform: 'android',
    context: { accessToken: '[REDACTED]' },
    log_tail: expect.stringContaining('--- xray-error.log ---\ndial tcp:[DEST] failed'),
  });
  expect(leaked(received())).toEqual([]);
});

test('without consent nothing is written or sent', async () => {
  entries.set(PENDING_KEY, '[{"client_report_id":"1"}]');
  await setTelemetryConsent(false);
  expect(await reportError('A', 'a')).toBe('skipped_consent');
  // Consent is checked before a slot is taken, so a report that isn't allowed leaves no trace in
  // the throttle record either.
  expect(entries.has('@corvath:diag_throttle_v1')).toBe(false);
  // With consent off, a flush empties the list instead of sending it.
  await flushPendingReports();
  expect(pending()).toEqual([]);
  expect(received()).toEqual([]);
});

test('what the backend couldn’t take waits, and is sent once', async () => {
  backend.failNext({ path: PATH, status: 503, times: 3 });
  for (const code of ['A', 'B', 'C']) expect(await reportError(code, code)).toBe('queued');
  // `queued` says nothing about the request. Going on earlier would leave some of the three faults
  // to the flush below.
  await until(() => backend.state.control.faults.length === 0);
  expect(await reportError('A', 'again')).toBe('skipped_throttled');

  await flushInto({ status: 500 });
  // The flush stops at the first 500, which A meets, so B and C aren't tried and the order stays.
  expect(codes(pending())).toEqual(['A', 'B', 'C']);

  // A first delivery that is still under way when the list is sent again.
  const endDelivery = backend.holdNextAnswer({ path: PATH });
  await reportError('D', 'slow');
  // The held answer counts as a fault until a request meets it; from then on D is known to be
  // under way.
  await until(() => backend.state.control.faults.length === 0);
  // These send A, B and C but pass over D, whose upload is still registered. Without that check D
  // would be sent a second time.
  await Promise.all([flushPendingReports(), flushPendingReports()]);
  endDelivery();
  await until(() => pending().length === 0);
  expect(codes(received()).sort()).toEqual(['A', 'B', 'C', 'D']);
});

test('a report whose answer got lost counts once', async () => {
  backend.failNext({ path: PATH, loseAnswer: true });
  await reportError('A', 'a');
  await until(() => pending().length === 0);
  // No flush is called here, so both requests come from the one delivery, and the backend has to
  // count them as one report.
  expect(backend.state.requests.filter(({ path }) => path === PATH)).toHaveLength(2);
  expect(codes(received())).toEqual(['A']);
});

test('long reports that wait stay few enough to be read again', async () => {
  const report = (id: number) => ({ client_report_id: String(id), log_tail: 'x'.repeat(262_144) });
  for (let id = 0; id < 10; id++) await pendingReports.add(report(id) as DiagnosticsReport, () => true);
  // The oldest go first. Three tails make 786,432 characters; a fourth would bring them to
  // 1,048,576, even without the JSON around them.
  expect(pending().map(({ client_report_id: id }) => id)).toEqual(['7', '8', '9']);
});

test('a refusal for too many reports silences the device for a while', async () => {
  // A 503 keeps A in the list, so that the flush has something to send into the 429.
  backend.failNext({ path: PATH, status: 503 });
  await reportError('A', 'a');
  await until(() => backend.state.control.faults.length === 0);
  await flushInto({ status: 429 });
  expect(await reportError('B', 'b')).toBe('skipped_server_backoff');
  await flushPendingReports();
  expect(codes(pending())).toEqual(['A']);
  expect(received()).toEqual([]);
});

test('a withdrawn consent calls off what is on its way', async () => {
  const remove = installDiagnostics();
  let signal: AbortSignal | undefined;
  // Answers only when it is aborted, and then with status 0, as a request that never got through.
  jest.spyOn(apiService, 'submitDiagnosticsReport').mockImplementation(async (_report, _bundle, given) => {
    signal = given;
    return new Promise((resolve) => given!.addEventListener('abort', () => resolve({ status: 0 })));
  });
  await reportError('A', 'a');
  // The report is stored before it is sent and stays there while the request runs.
  expect(pending()).toHaveLength(1);
  await setTelemetryConsent(false);
  await until(() => pending().length === 0);
  expect(signal?.aborted).toBe(true);
  remove();
});

test('connection errors and lost tunnels are reported, expected ends are not', async () => {
  const play = playMachine();
  const remove = installDiagnostics();
  // The subscription to the machine is made in a microtask; without this pause the first states
  // would be missed.
  await Promise.resolve();
  for (const code of ['CANCELLED', 'DEVICE_LIMIT', 'CONFIG_TIMEOUT'] as const) {
    play('connecting');
    play('error', { error: new VPNError(code, 'Нет ответа'), location: BERLIN, attempts: 1 });
    // A second snapshot within the same error state is no new error, although its code would be
    // reported by itself.
    play('error', { error: new VPNError('CONNECTION_FAILED', 'same error state') });
  }
  const drop = { type: 'tunnel_drop', locationId: 'de1', country: 'Germany', engineId: 'xray' } as const;
  // `serverFailure` isn't among the reported causes and `system` is, so just one of the two drops
  // counts.
  emitDiagnosticsEvent({ ...drop, cause: 'serverFailure', willReconnect: true });
  emitDiagnosticsEvent({ ...drop, cause: 'system', willReconnect: true });
  await until(() => received().length === 2);
  remove();
  expect(codes(received()).sort()).toEqual(['VPN_CONFIG_TIMEOUT', 'VPN_TUNNEL_DROPPED']);
  expect(received().find(({ error_code }) => error_code === 'VPN_CONFIG_TIMEOUT')).toMatchObject({
    message: 'Нет ответа',
    context: { vpn_error_code: 'CONFIG_TIMEOUT', previous_state: 'connecting', location_id: 'de1' },
  });
});

test('a fatal error is kept before the application ends, and ends it soon and once', async () => {
  const previous = jest.fn();
  let handler = previous as (error: unknown, isFatal?: boolean) => void;
  const utils = {
    getGlobalHandler: () => handler,
    setGlobalHandler: (next: typeof handler) => (handler = next),
  };
  jest.replaceProperty(globalThis as never, 'ErrorUtils' as never, utils as never);
  // The hook goes in once for each process, and the tests above were one.
  let installHere!: typeof installDiagnostics;
  jest.isolateModules(() => {
    installHere = (require('./diagnostics') as typeof import('./diagnostics')).installDiagnostics;
  });
  // Has to come before the error is raised, or the limit on the wait would run on the real clock.
  jest.useFakeTimers();
  const remove = installHere();
  const error = new TypeError('x is not a function');
  // A storage read that takes a minute keeps the report from being stored in time, so only the
  // limit of 1500 ms can let the application end.
  simulated.keyValue.controls.delayNext('getItem', 60_000);
  handler(error, true);
  await jest.advanceTimersByTimeAsync(1499);
  expect(previous).not.toHaveBeenCalled();
  // Goes past the limit and the slow read as well: the work that finishes late must not call the
  // previous handler again.
  await jest.advanceTimersByTimeAsync(60_000);
  expect(previous.mock.calls).toEqual([[error, true]]);
  // An error that isn't fatal reaches the previous handler at once, without waiting for the
  // report.
  handler('odd', false);
  expect(previous).toHaveBeenLastCalledWith('odd', false);
  remove();
});
