/*
 * Pins down how a routing link, and the profile inside it, becomes a routing document. The link
 * tests start from text and cover decoding, while the rest hand a profile object straight to
 * buildOverlayFromHappProfile, so base64 plays no part in them. Expected rules are written out in
 * full, except for the geosite ones, which come from the same expandBundledGeositeRules that the
 * code calls.
 */
import { expandBundledGeositeRules } from './domainLists';
import { buildOverlayFromHappProfile, decodeHappRoutingLink, overlayFromHappLink } from './profileImport';

const base64 = (value: unknown) => Buffer.from(JSON.stringify(value)).toString('base64');
const rulesOf = (profile: Record<string, unknown>) => buildOverlayFromHappProfile(profile).rules;

describe('a routing link', () => {
  test('is read in any letter case, with the URL-safe alphabet and without padding', () => {
    // The name makes the alphabet matter: the bytes of "ÿ~" begin at offset 18, a multiple of
    // three, and their last six bits are 62, which is "-" here and "+" in plain base64. The JSON
    // has 44 bytes, so padding would be due as well.
    const profile = { Name: 'Сеть ÿ~?>', DirectIp: ['::1'] };
    const payload = Buffer.from(JSON.stringify(profile)).toString('base64url');
    expect(decodeHappRoutingLink(` see HAPP://Routing/OnAdd/ ${payload} `)).toEqual(profile);
  });

  // The number is valid JSON but no object. Null counts as an object for typeof, so it takes
  // another way to the same result.
  test.each([
    ['no link', base64({})],
    ['no payload', 'happ://routing/onadd/ '],
    ['a number', `happ://routing/onadd/${base64(5)}`],
    ['null', `happ://routing/onadd/${base64(null)}`],
    ['no JSON', 'happ://routing/onadd/aGVsbG8='],
    ['no base64', 'happ://routing/onadd/%%%'],
  ])('with %s gives nothing', (_name, link) => expect(overlayFromHappLink(link)).toBeNull());

  test('with an empty profile gives the default resolvers and no rules', () => {
    // An empty array passes as a profile too: it has none of the members that are looked up, so
    // each falls back to its default.
    expect(overlayFromHappLink(`happ://routing/onadd/${base64([])}`)).toEqual({
      version: 1,
      rules: [],
      final: 'proxy',
      domainStrategy: 'IPIfNonMatch',
      dns: { remote: { type: 'DoU', ip: '1.1.1.1' }, domestic: { type: 'DoU', ip: '8.8.8.8' } },
    });
  });
});

test('site selectors become rules by their kind', () => {
  const ProxySites = [
    ' plain.example ',
    '.dotted.example',
    'Domain:Capital.example',
    'domain:.sub.example',
    'FULL:one.example',
    'keyword:video',
    'regexp:^ads\\d+:',
    'geoip:ru',
    'geosite:youtube',
    'geosite:toString',
    'geosite:CATEGORY-RU',
    'keyword:',
    ' ',
  ];
  // The order follows the kind of selector, not the input: the geosite rules lead although their
  // selector stands near the end. A plain name gives an exact entry and a dotted suffix, "full"
  // only the first, a leading dot only the second. The expression keeps its own colon. The geoip
  // selector, the two geosite names without a bundled list and the empty entries leave no trace.
  expect(rulesOf({ ProxySites })).toEqual([
    ...expandBundledGeositeRules('category-ru', 'proxy'),
    { domain: ['plain.example', 'Capital.example', 'one.example'], outbound: 'proxy' },
    {
      domain_suffix: ['.plain.example', '.dotted.example', '.Capital.example', '.sub.example'],
      outbound: 'proxy',
    },
    { domain_keyword: ['video'], outbound: 'proxy' },
    { domain_regex: ['^ads\\d+:'], outbound: 'proxy' },
  ]);
});

test('long site lists are cut, address lists are completed, and blocked comes before direct and proxied', () => {
  const DirectSites = Array.from({ length: 1200 }, (_, index) => `s${index}.example`);
  const rules = rulesOf({
    ProxyIp: ['192.0.2.1', ' 2001:db8::1 ', '10.0.0.0/8', 'geoip:ru', 'fade', '10.0.0.0/1000'],
    DirectSites,
    BlockSites: ['full:ads.example'],
    DirectIp: null,
  });
  // Names without a leading dot go into both the exact and the suffix list, so 1200 sites give
  // 500, 500 and 200 twice.
  expect(
    rules.map((rule) => [rule.outbound, (rule.domain ?? rule.domain_suffix ?? rule.ip_cidr)?.length]),
  ).toEqual([['block', 1], ...[500, 500, 200, 500, 500, 200].map((size) => ['direct', size]), ['proxy', 3]]);
  // "fade" consists of hex digits but has no dot or colon, and "/1000" has one digit too many.
  expect(rules.at(-1)?.ip_cidr).toEqual(['192.0.2.1/32', '2001:db8::1/128', '10.0.0.0/8']);
});

test('a single text counts as a list of one; what is no list of texts fails', () => {
  expect(rulesOf({ BlockSites: '.ads.example', DirectIp: '10.0.0.1' })).toEqual([
    { domain_suffix: ['.ads.example'], outbound: 'block' },
    { ip_cidr: ['10.0.0.1/32'], outbound: 'direct' },
  ]);
  // One wrong entry is enough to refuse the whole list.
  for (const value of [5, {}, ['a.example', 5]])
    expect(() => rulesOf({ DirectSites: value })).toThrow(TypeError);
});

test.each([
  ['AsIs', 'AsIs'],
  ['IPOnDemand', 'IPOnDemand'],
  ['IPOnDemand ', 'IPIfNonMatch'],
  ['asis', 'IPIfNonMatch'],
])('the domain strategy "%s" gives %s', (DomainStrategy, expected) => {
  // The comparison is exact, so a trailing space or another letter case leads to the default.
  expect(buildOverlayFromHappProfile({ DomainStrategy }).domainStrategy).toBe(expected);
});

test.each([
  [
    'DOH',
    ' https://dns.example/q ',
    ' 192.0.2.1 ',
    { type: 'DoH', domain: 'https://dns.example/q', ip: '192.0.2.1' },
  ],
  [
    'doh',
    'HTTPS://dns.example',
    '192.0.2.0/24',
    { type: 'DoH', domain: 'HTTPS://dns.example', ip: '1.1.1.1' },
  ],
  ['DoH', 'http://dns.example/q', '192.0.2.1', { type: 'DoU', ip: '192.0.2.1' }],
  ['DoH', 'https://dns.example/a b', 'none', { type: 'DoU', ip: '1.1.1.1' }],
  ['DoU', 'https://dns.example/q', 5, { type: 'DoU', ip: '1.1.1.1' }],
])('a resolver of type %s at %j, %j', (RemoteDNSType, RemoteDNSDomain, RemoteDNSIP, expected) => {
  const { dns } = buildOverlayFromHappProfile({ RemoteDNSType, RemoteDNSDomain, RemoteDNSIP });
  // Type and address are judged apart: an address with a prefix length is replaced by the default
  // while the encrypted URL stays, and a refused URL leaves a good address in use.
  expect(dns?.remote).toEqual(expected);
});

test('fixed addresses are cleaned up, and useless ones left out', () => {
  const DnsHosts = {
    ' DNS.example ': ' 192.0.2.1 ',
    'a_b.example': '192.0.2.1',
    'c.example': 5,
    'd.example': '::/0',
  };
  expect(buildOverlayFromHappProfile({ DnsHosts }).dns?.hosts).toEqual({ 'dns.example': '192.0.2.1' });
  // As an entry of an object, the array's index "0" would pass for a host name.
  expect(buildOverlayFromHappProfile({ DnsHosts: ['192.0.2.1'] }).dns).not.toHaveProperty('hosts');
});
