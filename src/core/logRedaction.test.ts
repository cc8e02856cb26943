import {
  isPrivateXrayLine,
  scrubLogText,
  scrubNativeLogText,
  tailLines,
  utf8ByteLength,
} from './logRedaction';

const UUID = '0b9d6a1e-5c1f-4e0a-9a57-3f2f8f0f1c11';
const JWT = 'eyJhbGciOiJIUzI1NiJ9.eyJzdWIiOiIxIn0.c2lnbmF0dXJl';

describe('scrubLogText', () => {
  test.each([
    [`using vless://${UUID}@198.51.100.7:443?pbk=abc#DE now`, 'using [VPN_CONFIG] now'],
    [`tuic://${UUID}:s3cr3t@203.0.113.7:443`, '[VPN_CONFIG]'],
    ['Authorization: Bearer abc.def', 'Authorization: [REDACTED] [REDACTED]'],
    [`got ${JWT}, next`, 'got [TOKEN], next'],
    ['from jo.doe+x@mail.example.org.', 'from [EMAIL].'],
    ['a@b.com.c@d.com', '[EMAIL][EMAIL]'],
    ['GET HTTPS://Api.Example:443/me/?token=1#x failed', 'GET https://api.example/me/ failed'],
    ['https://api.example:8443/ https://api.example?x=1', 'https://api.example:8443 https://api.example'],
    ['http://[broken?secret=1', 'http://[broken'],
    ['{"password":"hunter2","myToken": "x"}', '{"password":"[REDACTED]","myToken": "[REDACTED]"}'],
    ['private_key=abc&sid=12&other=1', 'private_key=[REDACTED]&sid=[REDACTED]&other=1'],
    ['код 123456, Код: 4321', 'код [REDACTED], Код: [REDACTED]'],
    ['verification code: 123456', 'verification code: [REDACTED]'],
    ['код 123456789, штрихкод 123456, code 123456', 'код 123456789, штрихкод 123456, code 123456'],
    [`device ${UUID.toUpperCase()}`, 'device [UUID]'],
    [
      `sha ${'a1'.repeat(20)} serial ${'7'.repeat(40)} -${'b2'.repeat(16)}-`,
      `sha [TOKEN] serial ${'7'.repeat(40)} -[TOKEN]-`,
    ],
    [
      'dial tcp: lookup www.clinic.example on 10.0.0.1:53: no such host',
      'dial tcp: lookup [DEST] on 10.0.0.1:53: no such host',
    ],
    ['lookup 7.2.0.192.in-addr.arpa: timeout, lookup failed.', 'lookup [DEST]: timeout, lookup failed.'],
    ['dial tcp 93.184.216.34:443: i/o timeout', 'dial tcp [DEST]: i/o timeout'],
    ['read tcp4 10.0.0.2:41234->93.184.216.34:443: reset', 'read tcp4 [DEST]: reset'],
    ['write udp [fd00::2]:5123->[2001:db8::1]:53: refused', 'write udp [DEST]: refused'],
    ['to tcp:www.clinic.example:443 over tcp or udp: 3 tries', 'to tcp:[DEST] over tcp or udp: 3 tries'],
    ['nothing to hide: 42 servers', 'nothing to hide: 42 servers'],
  ])('%s', (text, expected) => {
    expect(scrubLogText(text)).toBe(expected);
  });
});

test('the native log loses what shows the user’s traffic', () => {
  const log = [
    'from tcp:10.0.0.2:51234 accepted tcp:bank.example:443 [socks -> proxy]',
    'route [tun >> direct]',
    'app/dns: got answer',
    'sniffed domain: bank.example',
    '   ',
    'dial TCP:[2001:db8::1]:443 failed, retry udp:198.51.100.7:53\r',
    'started, [core] ready',
  ].join('\n');
  expect(scrubNativeLogText(log)).toBe('dial TCP:[DEST] failed, retry udp:[DEST]\nstarted, [core] ready');
  expect(isPrivateXrayLine('unaccepted, rerouted, dnsquery [a] -> b')).toBe(false);
});

test.each([
  ['one\ntwo\nthree\n\n', 9, undefined, 'three'],
  ['one\ntwo\nthree', 10, undefined, 'two\nthree'],
  ['one\n\nthree', 100, 2, '\nthree'],
  ['short\nпривет, мир', 12, undefined, ' мир'],
  ['whole line', 2, undefined, ''],
  [undefined, 10, undefined, ''],
])('tailLines(%j, %d, %s)', (text, bytes, lines, expected) => {
  expect(tailLines(text, bytes, lines)).toBe(expected);
});

test('utf8ByteLength counts as the encoder does', () => {
  const text = 'aé€😀я';
  expect(utf8ByteLength(text)).toBe(Buffer.byteLength(text));
});
