import type { Location } from '@/core/records';
import { simulated } from '@/platform/testing';
import {
  applyTcpPingsToLocations,
  isLocalNetworkHost,
  isSameCountry,
  measureTcpRttMs,
  selectInitialLocation,
} from './pings';

const location = (id: string, fields: Partial<Location> = {}): Location => ({
  id,
  name: id,
  country: '',
  countryCode: 'XX',
  city: '',
  isAvailable: true,
  isLte: false,
  ...fields,
});

test('never measures hosts of the own network', async () => {
  const local =
    ' |LOCALHOST.|printer.local|100.64.0.1|172.16.0.1|192.168.1.1|169.254.0.9|224.0.0.1|0.0.0.0|[fd00::1]|fe80::1|ff02::1|::';
  for (const host of local.split('|')) expect([host, isLocalNetworkHost(host)]).toEqual([host, true]);
  const remote =
    '100.128.0.1|172.15.0.1|172.32.0.1|256.1.1.1|2001:db8::1|::ffff:10.0.0.1|fc.example|fedora.example|10.example.net';
  for (const host of remote.split('|')) expect([host, isLocalNetworkHost(host)]).toEqual([host, false]);
  expect(await measureTcpRttMs('10.0.0.1', 443)).toBeNull();
  expect(simulated.vpn.controls.calls).toEqual([]);
});

test.each([
  [0, 1],
  [0.4, 1],
  [12.5, 13],
  ['31', 31],
  [-1, null],
  [null, null],
  ['', null],
  [true, null],
  ['soon', null],
  [Infinity, null],
])('reads the native answer %j as %j', async (answer, ping) => {
  const measure = jest.spyOn(simulated.vpn.module, 'measureTcpPing').mockResolvedValue(answer as number);
  expect(await measureTcpRttMs('a.example', 443)).toBe(ping);
  measure.mockRestore();
});

test('measures a list, a few at a time, and forgets what no longer answers', async () => {
  let running = 0;
  let most = 0;
  const measure = jest.spyOn(simulated.vpn.module, 'measureTcpPing').mockImplementation(async (host) => {
    most = Math.max(most, ++running);
    await new Promise((resolve) => setTimeout(resolve, host === 'h0.example' ? 30 : 2));
    running--;
    if (host === 'h1.example') throw new Error('timeout');
    return Number(host.slice(1, 2)) + 10;
  });
  const list = Array.from({ length: 8 }, (_, index) => location(`l${index}`, { ping: 999 }));
  const uris = Object.fromEntries(list.map(({ id }, index) => [id, `vless://u@h${index}.example:443`]));
  uris.l2 = 'tuic://u@h2.example:443';
  list.push(location('constructor', { ping: 5 }));
  const measured = await applyTcpPingsToLocations(list, uris);
  expect(measured.map(({ ping }) => ping)).toEqual([10, undefined, undefined, 13, 14, 15, 16, 17, undefined]);
  expect(measured.map(({ id }) => id)).toEqual(list.map(({ id }) => id));
  expect(list[0]!.ping).toBe(999);
  expect(most).toBe(5);
  expect(await applyTcpPingsToLocations([], {})).toEqual([]);
  measure.mockRestore();
});

test('without the native operation earlier pings stay', async () => {
  const { measureTcpPing } = simulated.vpn.module;
  delete simulated.vpn.module.measureTcpPing;
  expect(await applyTcpPingsToLocations([location('a', { ping: 7 })], {})).toEqual([
    location('a', { ping: 7 }),
  ]);
  simulated.vpn.module.measureTcpPing = measureTcpPing;
});

test('an unrecognised country is the same as no other', () => {
  expect(isSameCountry({ countryCode: ' de' }, { countryCode: 'DE' })).toBe(true);
  expect(isSameCountry({ countryCode: 'XX' }, { countryCode: 'XX' })).toBe(false);
  expect(isSameCountry({}, {})).toBe(false);
  expect(isSameCountry(null, { countryCode: 'DE' })).toBe(false);
});

describe('the location to start with', () => {
  const list = [
    location('fast-lte', { countryCode: 'SE', isLte: true, ping: 20 }),
    location('unmeasured', { countryCode: 'SE' }),
    location('sweden', { countryCode: 'SE', ping: 80 }),
    location('off', { countryCode: 'DE', isAvailable: false, ping: 1 }),
    location('finland', { countryCode: 'FI', ping: 80 }),
  ];

  test.each([
    [' SWEDEN ', null, 'sweden'],
    ['off', null, 'sweden'],
    [null, 'FAST-lte', 'fast-lte'],
    [null, 'se', 'sweden'],
    [null, 'fi', 'finland'],
    [null, 'de', 'sweden'],
    [null, null, 'sweden'],
  ])('saved %j, preferred %j: %s', (saved, preferred, id) => {
    expect(selectInitialLocation(list, saved ? location(saved) : null, preferred)?.id).toBe(id);
  });

  test('stays in the country of a saved one that is gone', () => {
    const choose = (more: object) => selectInitialLocation(list, location('gone', more), 'se')?.id;
    expect(choose({ countryCode: 'FI' })).toBe('finland');
    expect(choose({ countryCode: 'SE', isLte: true })).toBe('fast-lte');
    expect(choose({ countryCode: 'DE' })).toBe('sweden');
  });

  test('takes what there is', () => {
    expect(selectInitialLocation([list[3]!])).toBeNull();
    expect(selectInitialLocation([location('a', { isLte: true, ping: 9 }), list[0]!])?.id).toBe('a');
    expect(selectInitialLocation([list[0]!, location('a'), location('b')])?.id).toBe('a');
  });
});
