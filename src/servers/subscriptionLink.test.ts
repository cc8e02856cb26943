/*
 * Feeds small subscriptions and single links to the parsers and compares what comes out. The cases
 * follow the path of a body: decoding, an id for each line, the list of servers, the header and
 * routing lines, and last the address inside one link. The language is set before each test,
 * because the reason given for an unsupported server is translated.
 */
import { i18n } from '@/i18n/i18n';
import {
  decodeBase64Utf8,
  decodeSubscriptionPayload,
  extractHappRoutingLink,
  parseHostPortFromVlessUri,
  parseLocationsFromSubscription,
  parseSubscriptionMeta,
  stableLocationIdFromSubscriptionUri,
  vlessEndpointsEqual,
} from './subscriptionLink';

beforeEach(() => i18n.changeLanguage('en'));

test('reads a subscription plain or in any form of base64', () => {
  // The 60 bytes before ~~~??? put these two triples on a base64 boundary, where they become fn5+
  // and Pz8/, so the base64url form really contains - and _.
  const text = 'vless://id@host:443?type=ws#Рига ➜ 🇱🇻\nhy2://x@y#~~~???';
  const base64 = Buffer.from(text).toString('base64');
  expect(decodeSubscriptionPayload(`\n${text} `)).toBe(text);
  expect(decodeSubscriptionPayload(base64.replace(/(.{20})/g, '$1\r\n'))).toBe(text);
  expect(decodeSubscriptionPayload(Buffer.from(text).toString('base64url'))).toBe(text);
  expect(decodeSubscriptionPayload(' <not base64> ')).toBe('<not base64>');
  expect(() => decodeBase64Utf8('<>')).toThrow();
});

test('gives a line the same id wherever it is read', () => {
  // A literal pins the algorithm: 5381 becomes 177604 after a, 5860902 after b and 0xb873285 after
  // c.
  expect(stableLocationIdFromSubscriptionUri('abc')).toBe('loc_b873285');
  // Both units of a character outside the basic plane count, with all of their bits.
  let hash = 5381n;
  // BigInt cuts each product to 32 bits and stays positive, whereas the code under test works with
  // signed numbers and makes only the result unsigned.
  for (const unit of [0xd83c, 0xdde9, 0x416]) hash = ((hash * 33n) % 2n ** 32n) ^ BigInt(unit);
  expect(stableLocationIdFromSubscriptionUri('\ud83c\udde9Ж')).toBe(`loc_${hash.toString(16)}`);
});

test('lists the servers of a subscription', () => {
  const lines = [
    '#profile-title: x',
    'vless://id@de.example:443?type=tcp#%F0%9F%87%A9%F0%9F%87%AA+Germany+-+Berlin+LTE',
    'vless://id@de.example:443?type=tcp#100%+fast',
    'vless://id@[2001:db8::1]:8443?type=tcp#',
    'VLESS://id@old.example#Old',
    'tuic://id@t.example:1#Riga',
    'trojan://id@t.example:1#No',
    'vless://id@de.example:443?type=tcp#100%+fast',
  ];
  // Each line but the last ends in a space and a carriage return here, which must be gone before
  // the line is hashed and stored.
  const { locations, uriById } = parseLocationsFromSubscription(lines.join(' \r\n'));
  // 100%+fast isn't valid percent encoding, so that label stays raw with its plus; an empty label
  // gives way to the address, which then serves as the country too.
  expect(locations).toEqual([
    {
      id: expect.stringMatching(/^loc_[0-9a-f]+$/),
      name: '🇩🇪 Germany - Berlin LTE',
      country: 'Germany',
      countryCode: 'DE',
      city: 'Berlin',
      emoji: '🇩🇪',
      isAvailable: true,
      isLte: true,
      protocolKind: 'vless-tcp',
    },
    expect.objectContaining({ name: '100%+fast', countryCode: 'XX' }),
    expect.objectContaining({ name: '[2001:db8::1]:8443', country: '[2001:db8::1]:8443' }),
    expect.objectContaining({ name: 'Old', isAvailable: false, protocolKind: 'unknown' }),
    expect.objectContaining({
      countryCode: 'LV',
      isAvailable: false,
      unsupportedReason: 'TUIC protocol is not yet available on mobile.',
    }),
  ]);
  // Five of the eight lines remain: the header and the trojan link match no listed scheme, and the
  // last line repeats the third.
  expect(locations.map(({ id }) => uriById[id])).toEqual(lines.slice(1, 6));
  expect(parseLocationsFromSubscription('Not found')).toEqual({ locations: [], uriById: {} });
});

test('reads the refresh interval and the routing profile', () => {
  const text = [
    ' #Profile-Update-Interval: +12 hours',
    '#PROFILE-UPDATE-INTERVAL:0',
    'happ://routing/onadd/AAA',
    'see HAPP://routing/OnAdd/BbB= ',
    'vless://a@b#c',
  ].join('\r\n');
  // The 0 comes later but isn't above zero, so 12 stays.
  expect(parseSubscriptionMeta(text)).toEqual({ profileUpdateIntervalH: 12 });
  expect(parseSubscriptionMeta(`${text}\n#profile-update-interval:24.5`)).toEqual({
    profileUpdateIntervalH: 24,
  });
  expect(extractHappRoutingLink(text)).toBe('HAPP://routing/OnAdd/BbB=');
  expect(parseSubscriptionMeta('vless://a')).toEqual({ profileUpdateIntervalH: null });
  expect(extractHappRoutingLink('vless://a')).toBeNull();
});

test.each([
  ['vless://id@[2001:DB8::1]:8443?x#y', '2001:DB8::1', 8443],
  ['VLESS://id@Host.example', 'Host.example', 443],
  ['vless://id@[::1]/path', '::1', 443],
  ['vless://id@host:80a/path:9?x', 'host', 80],
])('finds the server of %s', (uri, host, port) => {
  expect(parseHostPortFromVlessUri(uri)).toEqual({ host, port });
});

test.each(['', 'tuic://a@b:1', 'vless://host:1', 'vless://a@', 'vless://a@[::1', 'vless://a@:1'])(
  'finds no server in %j',
  (uri) => expect(parseHostPortFromVlessUri(uri)).toBeNull(),
);

// An empty port after a colon is refused; only a missing colon means 443.
test.each(['0', '65536', '', 'x'])('takes no port %j', (port) => {
  expect(parseHostPortFromVlessUri(`vless://a@host:${port}`)).toBeNull();
});

test('tells whether two URIs lead to the same server and user', () => {
  const uri = 'vless://ID@Host.example:443?type=ws#A';
  expect(vlessEndpointsEqual(uri, ' vless://id@host.EXAMPLE#B')).toBe(true);
  expect(vlessEndpointsEqual('vless://a@[::1]:8', 'vless://a@[::1]:8?x')).toBe(true);
  // Ports are compared as text, so 0443 differs from 443 even with the same host and user.
  for (const other of ['vless://id@host.example:0443', 'vless://other@host.example', '', null]) {
    expect(vlessEndpointsEqual(uri, other)).toBe(false);
  }
  // Without a user there is no key, and a missing key equals nothing, not even the same text.
  expect(vlessEndpointsEqual('vless://host', 'vless://host')).toBe(false);
});
