import { apiService } from '@/api/apiService';
import { storage } from '@/core/storage';
import { simulated } from '@/platform/testing';
import {
  buildConnectionDiagnosticReport,
  runConnectionDiagnostics,
  sanitizeDiagnosticValue,
} from './selfTest';
import { BERLIN, playMachine } from './testSnapshot';

const URI = 'vless://0b9d6a1e-5c1f-4e0a-9a57-3f2f8f0f1c11@berlin.example:443?type=tcp';

beforeEach(async () => {
  jest.spyOn(apiService, 'getLocations').mockResolvedValue({ success: true, data: [BERLIN] });
  await storage.setSelectedLocation(BERLIN);
  await storage.setVlessUriById({ de1: URI });
  simulated.vpn.grant({ permission: true });
});
afterEach(() => {
  jest.restoreAllMocks();
  jest.useRealTimers();
});

const checksOf = async () => {
  const { checks } = await runConnectionDiagnostics();
  return checks.map(({ status, value }) => (value ? `${status} ${value}` : status));
};

test('a healthy connection', async () => {
  playMachine()('connected', { location: BERLIN });
  simulated.vpn.startFromOutside(URI);
  simulated.vpn.setPing('berlin.example', 41.6);
  const result = await runConnectionDiagnostics();
  expect(result).toMatchObject({ location: 'Germany', serverLatencyMs: 42, nativeConnected: true });
  const report = buildConnectionDiagnosticReport(result);
  expect(report).toMatch(
    /^Corvath connection diagnostics\ncreated_at: \d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z\n/,
  );
  expect(report.split('\n').slice(-6)).toEqual([
    'check_network: pass (wifi)',
    'check_vpnModule: pass',
    'check_service: pass',
    'check_server: pass (42)',
    'check_tunnel: pass (connected)',
    'privacy: no IP address, browsing history, VPN key, token, email or message content included',
  ]);
  expect(report).toContain('cellular_generation: unknown');
});

test.each<[string, () => void, string[]]>([
  [
    'no network',
    () => simulated.setNetwork('none'),
    ['fail none', 'pass', 'warn', 'skipped', 'skipped idle'],
  ],
  [
    'an empty location list',
    () => jest.mocked(apiService.getLocations).mockResolvedValue({ success: true, data: [] }),
    ['pass wifi', 'pass', 'fail', 'pass 50', 'skipped idle'],
  ],
  [
    'a dead server',
    () => simulated.vpn.setHostDead('berlin.example'),
    ['pass wifi', 'pass', 'pass', 'fail', 'skipped idle'],
  ],
  [
    'a dead server that was chosen before the application was to choose',
    () => {
      simulated.vpn.setHostDead('berlin.example');
      simulated.keyValue.entries.set('@corvath:smart_location_mode', 'true');
    },
    ['pass wifi', 'pass', 'pass', 'skipped', 'skipped idle'],
  ],
  [
    'a tunnel that the machine doesn’t know of',
    () => simulated.vpn.startFromOutside(URI),
    ['pass wifi', 'pass', 'pass', 'pass 50', 'fail idle'],
  ],
  [
    'no permission, an unnamed kind of network',
    () => {
      simulated.vpn.grant({ permission: false });
      simulated.world.network.set({ ...simulated.world.network.get(), type: 'bluetooth' });
    },
    ['pass unknown', 'skipped', 'pass', 'pass 50', 'skipped idle'],
  ],
])('%s', async (_case, arrange, expected) => {
  simulated.vpn.setPing('berlin.example', 50);
  jest.mocked(apiService.getLocations).mockResolvedValue({ success: true, data: [BERLIN] });
  arrange();
  if (simulated.world.network.get().type === 'none') {
    jest.mocked(apiService.getLocations).mockResolvedValue({ success: false, error: 'offline' });
  }
  expect(await checksOf()).toEqual(expected);
});

test('probes that never answer give way after their time', async () => {
  jest.useFakeTimers();
  playMachine()('connected');
  await storage.setSelectedLocation(null);
  jest.spyOn(apiService, 'getLocations').mockReturnValue(new Promise(() => undefined));
  simulated.vpn.controls.delayNext('getStatus', 60_000);
  const result = runConnectionDiagnostics();
  await jest.advanceTimersByTimeAsync(6000);
  expect(await result).toMatchObject({
    location: 'not_selected',
    nativeConnected: null,
    checks: [
      { status: 'pass' },
      { status: 'pass' },
      { status: 'fail' },
      { status: 'skipped' },
      { status: 'skipped' },
    ],
  });
});

test.each([
  ['see vless://id@host:443?x=1 now', 'see [redacted-url] now'],
  [
    'from 192.168.1.1 to fe80::1 and 2001:db8:0:0:1:0:0:1',
    'from [redacted-ip] to [redacted-ip] and [redacted-ip]',
  ],
  ['ask jo.doe+x@mail.example.org', 'ask [redacted-email]'],
  ['0b9d6a1e-5c1f-4e0a-9a57-3f2f8f0f1c11', '[redacted-id]'],
  [`${'a'.repeat(20)}.${'b'.repeat(20)}.${'c'.repeat(20)}`, '[redacted-token]'],
  ['2026-03-01T12:00:00.000Z', '2026-03-01T12:00:00.000Z'],
  [' one\r\n\ttwo ', 'one two'],
  ['x'.repeat(130), 'x'.repeat(120)],
  [`fine ${'a-'.repeat(100_000)}`, 'fine'],
  [undefined, ''],
])('%j is shown as %j', (value, shown) => {
  expect(sanitizeDiagnosticValue(value)).toBe(shown);
});
