/*
 * Tests how pings are obtained through the simulated native module and laid on a list. A local
 * host gets null without a native call, and other answers become whole milliseconds or null. Tests
 * that replace or delete the native operation put it back at the end, because the module object is
 * shared.
 */
import { place } from '@/core/testing';
import { simulated } from '@/platform/testing';
import { applyTcpPingsToLocations, isLocalNetworkHost, measureTcpRttMs } from './pings';

test('never measures hosts of the own network', async () => {
  const local =
    ' |LOCALHOST.|printer.local|100.64.0.1|172.16.0.1|192.168.1.1|169.254.0.9|224.0.0.1|0.0.0.0|[fd00::1]|fe80::1|ff02::1|::';
  for (const host of local.split('|')) expect([host, isLocalNetworkHost(host)]).toEqual([host, true]);
  // These sit just outside the local ranges or only resemble them: 172.15 and 172.32 enclose
  // 172.16 to 172.31, and "fc.example" has no colon, so it isn't read as IPv6.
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
  // The first host is slow, so later ones finish before it; the result must still follow the list.
  const measure = jest.spyOn(simulated.vpn.module, 'measureTcpPing').mockImplementation(async (host) => {
    most = Math.max(most, ++running);
    await new Promise((resolve) => setTimeout(resolve, host === 'h0.example' ? 30 : 2));
    running--;
    if (host === 'h1.example') throw new Error('timeout');
    return Number(host.slice(1, 2)) + 10;
  });
  const list = Array.from({ length: 8 }, (_, index) => place(`l${index}`, 'XX', { ping: 999 }));
  const uris = Object.fromEntries(list.map(({ id }, index) => [id, `vless://u@h${index}.example:443`]));
  uris.l2 = 'tuic://u@h2.example:443';
  // This id is also a property that plain objects inherit, so the URI lookup must accept own keys
  // only.
  list.push(place('constructor', 'XX', { ping: 5 }));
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
  // Deleting the function makes the availability check fail, so the copies return with their pings
  // kept.
  delete simulated.vpn.module.measureTcpPing;
  expect(await applyTcpPingsToLocations([place('a', 'XX', { ping: 7 })], {})).toEqual([
    place('a', 'XX', { ping: 7 }),
  ]);
  simulated.vpn.module.measureTcpPing = measureTcpPing;
});
