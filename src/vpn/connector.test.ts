import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { VPN_ACCESS_VALID_UNTIL_KEY } from '@/core/subscription';
import { simulated } from '@/platform/testing';
import { DefaultVPNConnector, mapNativeConnectRejection, resolveConnectFailureMessage } from './connector';

const { vpn, background } = simulated;
const URI = 'vless://11111111-1111-4111-8111-111111111111@berlin.example:443';
const connector = new DefaultVPNConnector();
const called = () => vpn.controls.calls.map(({ operation }) => operation);

beforeEach(() => vpn.grant({ permission: true }));

it('prepares the native side and starts the tunnel', async () => {
  const until = Date.now() + 60_000;
  await storage.setString(VPN_ACCESS_VALID_UNTIL_KEY, String(until));
  await storage.setString(APP_STORAGE_KEYS.autoFailoverEnabled, 'false');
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

it('never hands over an end that is no number', async () => {
  await storage.setString(VPN_ACCESS_VALID_UNTIL_KEY, 'soon');
  await connector.connect(URI, 'xray', new AbortController().signal);
  expect(background.accessState()).toEqual({ allowed: false, reason: 'subscription_expired', untilMs: 0 });
});

it('starts no tunnel after an abort', async () => {
  const early = new AbortController();
  const call = connector.connect(URI, 'xray', early.signal);
  early.abort();
  expect(await call).toBe(false);
  await new Promise(setImmediate);
  expect(called()).not.toContain('connect');
  expect(called()).toContain('disconnect');
});

it('takes back a tunnel that is starting', async () => {
  jest.useFakeTimers({ doNotFake: ['setImmediate'] });
  vpn.configure({ latencyMs: 50 });
  vpn.grant({ permission: true });
  const late = new AbortController();
  const call = connector.connect(URI, 'xray', late.signal);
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
