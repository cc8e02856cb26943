import { scrubTelemetry, scrubTelemetryError, scrubTelemetryText } from './telemetryScrub';

const UUID = '0b9d6a1e-5c1f-4e0a-9a57-3f2f8f0f1c11';

test.each([
  [`tuic://${UUID}:s3cr3t@203.0.113.7:443 failed`, '[VPN_CONFIG] failed'],
  ['Authorization: Bearer abc', 'Authorization: [REDACTED] [REDACTED]'],
  ['eyJhbGciOiJIUzI1NiJ9.eyJzdWIiOiIxIn0.c2lnbmF0dXJl-', '[TOKEN]-'],
  ['email=jo@example.org, to jo@example.org', 'email=[REDACTED], to [EMAIL]'],
  ['{"error_code":"limit","n":1}', '{"error_code":"[REDACTED]","n":1}'],
  [
    'Код  123456, otp 1234, code 123456789, code 12345x',
    'Код [REDACTED], otp [REDACTED], code 123456789, code 12345x',
  ],
  [
    'GET https://U:p@Api.example:443/me?a=1 and http://api.example',
    'GET [URL] and http://api.example/[REDACTED_PATH]',
  ],
  ['https://Api.example:443/me?token=1 http://[x', 'https://api.example/[REDACTED_PATH] [URL]'],
  [`device ${UUID}`, `device ${UUID}`],
])('%s', (text, expected) => {
  expect(scrubTelemetryText(text)).toBe(expected);
});

test('copies deeply, without what a name gives away', () => {
  const shared = { note: 'mail jo@example.org' };
  const input = {
    password: 5,
    user: { email: 'x', id: 7, invite_code: '1', VlessUri: 'x', vpn_config: {}, configured: true },
    first: shared,
    second: shared,
    list: [null, undefined, new TypeError('code 123456')],
    ['__proto__x']: 1,
  };
  const result = scrubTelemetry(input) as Record<string, unknown>;
  expect(result).toMatchObject({
    password: '[REDACTED]',
    user: {
      email: '[REDACTED]',
      id: 7,
      invite_code: '[REDACTED]',
      VlessUri: '[REDACTED]',
      vpn_config: '[REDACTED]',
      configured: true,
    },
    first: { note: 'mail [EMAIL]' },
    second: '[OMITTED]',
    list: [null, undefined, { name: 'TypeError', message: 'code [REDACTED]' }],
  });
  expect(input.password).toBe(5);
});

test('ends at depth and at cycles', () => {
  const nested = (levels: number): object => (levels > 1 ? { next: nested(levels - 1) } : { end: true });
  expect(JSON.stringify(scrubTelemetry(nested(13)))).toContain('"end":true');
  expect(JSON.stringify(scrubTelemetry(nested(14)))).toContain('{"next":"[OMITTED]"}');
  const loop: Record<string, unknown> = {};
  loop.self = loop;
  expect(scrubTelemetry(loop)).toEqual({ self: '[OMITTED]' });
});

test('makes an error of anything', () => {
  const original = new RangeError('token=abc');
  const scrubbed = scrubTelemetryError(original);
  expect([scrubbed.name, scrubbed.message]).toEqual(['RangeError', 'token=[REDACTED]']);
  expect(scrubbed.stack).not.toContain('abc');
  expect(scrubbed.stack).toContain('telemetryScrub.test');
  expect(scrubTelemetryError('code 1234').message).toBe('code [REDACTED]');
  expect(scrubTelemetryError(7).message).toBe('Unknown error');
});
