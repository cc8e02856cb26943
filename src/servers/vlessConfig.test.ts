/*
 * Runs links through two readers that treat gaps differently. parseVlessConfig fills in defaults
 * and throws when the scheme, user or server is missing, while validateVlessUriShape answers with
 * a reason or null. Both are given IPv6 addresses and links without a port, where 443 stands in.
 */
import { parseVlessConfig, validateVlessUriShape } from './vlessConfig';

const UUID = '0b9d6a1e-5c1f-4e0a-9a57-000000000001';

describe('parseVlessConfig', () => {
  it('reads every field and falls back to the usual values', () => {
    // %2F must come out as a slash and the comma list as an array.
    const query =
      'security=reality&type=grpc&encryption=none&flow=xtls&sni=s.example&alpn=h3,h2&fp=ios&pbk=K&sid=1&spx=%2F';
    expect(parseVlessConfig(`vless://${UUID}@h.example:8443/path?${query}#DE`)).toEqual({
      uuid: UUID,
      server: 'h.example',
      port: 8443,
      security: 'reality',
      type: 'grpc',
      encryption: 'none',
      flow: 'xtls',
      sni: 's.example',
      alpn: ['h3', 'h2'],
      fp: 'ios',
      pbk: 'K',
      sid: '1',
      spx: '/',
    });
    expect(parseVlessConfig(`vless://${UUID}@h.example`)).toMatchObject({
      security: 'none',
      type: 'tcp',
      sni: 'h.example',
      alpn: ['h2', 'http/1.1'],
      fp: 'chrome',
    });
  });

  // A bare colon leaves an empty port, which parseInt reads as NaN and which therefore becomes
  // 443, as with no colon at all.
  it.each([
    ['h.example', 'h.example', 443],
    ['h.example:', 'h.example', 443],
    ['h.example#DE', 'h.example', 443],
    ['h.example:8443#DE', 'h.example', 8443],
    ['[2001:db8::1]:8443?type=tcp', '2001:db8::1', 8443],
    ['[2001:db8::1]#DE', '2001:db8::1', 443],
  ])('finds the server of %s', (address, server, port) => {
    expect(parseVlessConfig(`vless://${UUID}@${address}`)).toMatchObject({ server, port });
  });

  it('refuses other schemes and links without a user or server', () => {
    expect(() => parseVlessConfig('https://h.example')).toThrow('Неверный протокол. Ожидается vless://');
    expect(() => parseVlessConfig(`vless://${UUID}`)).toThrow('Неверный формат VLESS конфигурации');
  });
});

// The first failing check gives the reason, so each bad link is well formed up to the part it is
// about. The port https becomes NaN, which isn't an integer.
test.each([
  [`vless://${UUID}@h.example:443?type=tcp#DE`, null],
  [`vless://${UUID.toUpperCase()}@h.example`, null],
  [`vless://${UUID}@h.example:`, null],
  [`vless://${UUID}@[2001:db8::1]:443`, null],
  [`vless://${UUID}@[2001:db8::1]`, null],
  ['trojan://x@h.example', 'not a vless:// URI'],
  ['vless://h.example:443', 'missing uuid@host segment'],
  [`vless://x${UUID}@h.example`, 'auth segment is not a well-formed UUID'],
  [`vless://${UUID}@:443`, 'missing or malformed host'],
  [`vless://${UUID}@h example:443`, 'missing or malformed host'],
  [`vless://${UUID}@h.example:0`, 'port out of range'],
  [`vless://${UUID}@h.example:65536`, 'port out of range'],
  [`vless://${UUID}@h.example:https`, 'port out of range'],
])('the shape of %s: %s', (uri, reason) => {
  expect(validateVlessUriShape(uri)).toBe(reason);
});
