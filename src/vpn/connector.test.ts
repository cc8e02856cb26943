/*
 * Drives the connector against the simulated native module and looks at what arrived there: the
 * address, the settings, the access state and the log of calls. Aborts are tried both before and
 * after the native connect is called, because the connector answers at the abort while the start
 * it has begun runs on. The remaining tests follow a refusal or a plain false to the error or text
 * it becomes.
 */
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { VPN_ACCESS_VALID_UNTIL_KEY } from '@/core/subscription';
import { allowVpn } from '@/core/testing';
import { simulated } from '@/platform/testing';
import { DefaultVPNConnector, mapNativeConnectRejection, resolveConnectFailureMessage } from './connector';

const { vpn, background } = simulated;
const URI = 'vless://11111111-1111-4111-8111-111111111111@berlin.example:443';
const connector = new DefaultVPNConnector();
const called = () => vpn.controls.calls.map(({ operation }) => operation);

beforeEach(() => vpn.grant({ permission: true }));

it('prepares the native side and starts the tunnel', async () => {
  await allowVpn(60_000);
  const until = Number(await storage.getString(VPN_ACCESS_VALID_UNTIL_KEY));
  await storage.setString(APP_STORAGE_KEYS.autoFailoverEnabled, 'false');
  // One preparation fails on purpose: the connect must still succeed, and the flags below merely
  // lack disableIpv6Tun.
  vpn.controls.failNext('setDisableIpv6Tun');

  expect(await connector.connect(URI, 'xray', new AbortController().signal)).toBe(true);
  expect(vpn.connectedUri()).toBe(URI);
  expect(vpn.received().flags).toEqual({
    rejectQuicUdp443: true,
    forceFullTunnel: false,
    localNetworkAccess: true,
    autoFailover: false,
  });
  expect(background.accessState()).toEqual({ allowed: true, reason: 'allowed', untilMs: until });
});

it('gives a tunnel that comes up to ask the service an hour, and none while the account changes', async () => {
  // Gives whether access is allowed and for how many minutes from now. Rounding absorbs the
  // milliseconds that the connect takes, and an end at or before now counts as 0.
  const told = async (validUntil: string) => {
    await storage.setString(VPN_ACCESS_VALID_UNTIL_KEY, validUntil);
    const before = Date.now();
    await connector.connect(URI, 'xray', new AbortController().signal);
    const { allowed, untilMs } = background.accessState()!;
    return [allowed, Math.round(Math.max(0, untilMs - before) / 60_000)];
  };
  // Neither a text that is no number nor a time one second past refuses the tunnel: both give 60
  // minutes, and only '0' gives none.
  expect(await told('soon')).toEqual([true, 60]);
  expect(await told(String(Date.now() - 1000))).toEqual([true, 60]);
  expect(await told('0')).toEqual([false, 0]);
});

it('starts no tunnel after an abort', async () => {
  const early = new AbortController();
  const call = connector.connect(URI, 'xray', early.signal);
  early.abort();
  expect(await call).toBe(false);
  // The call has settled at the abort, but start may still be in its preparations; this gives it a
  // turn to reach its check of the signal.
  await new Promise(setImmediate);
  expect(called()).not.toContain('connect');
  expect(called()).toContain('disconnect');
});

it('takes back a tunnel that is starting', async () => {
  // setImmediate stays real because the loop below polls with it while the faked clock stands
  // still.
  jest.useFakeTimers({ doNotFake: ['setImmediate'] });
  vpn.configure({ latencyMs: 50 });
  vpn.grant({ permission: true });
  const late = new AbortController();
  const call = connector.connect(URI, 'xray', late.signal);
  // With connect in the log, the abort comes after the last check in start, so only the disconnect
  // can undo the tunnel.
  while (!called().includes('connect')) await new Promise(setImmediate);
  late.abort();
  expect(await call).toBe(false);
  await jest.advanceTimersByTimeAsync(100);
  expect(vpn.connectedUri()).toBeNull();
  jest.useRealTimers();
});

it('raises the refusals it knows and answers false to others', async () => {
  const { signal } = new AbortController();
  vpn.refuseNext('CONTROL_TRAFFIC_FAILED');
  await expect(connector.connect(URI, 'xray', signal)).rejects.toMatchObject({
    code: 'CONTROL_TRAFFIC_FAILED',
  });
  vpn.refuseNext('ELSE');
  expect(await connector.connect(URI, 'xray', signal)).toBe(false);
  expect(mapNativeConnectRejection({ userInfo: { reason: 'access_not_active' } })).toMatchObject({
    code: 'ACCESS_NOT_ACTIVE',
    retryable: false,
  });
  expect(mapNativeConnectRejection(undefined)).toBeNull();
});

it('blames the missing permission only when it is known to be missing', async () => {
  const granted = await resolveConnectFailureMessage();
  vpn.controls.failNext('hasVpnPermission');
  expect(await resolveConnectFailureMessage()).toBe(granted);
  vpn.grant({ permission: false });
  expect(await resolveConnectFailureMessage()).not.toBe(granted);
});
