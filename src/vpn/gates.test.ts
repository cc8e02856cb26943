import { storage } from '@/core/storage';
import { allowVpn } from '@/core/testing';
import { VPN_ACCESS_VALID_UNTIL_KEY, VPN_SUBSCRIPTION_ACCESS_KEY } from '@/core/subscription';
import { simulated } from '@/platform/testing';
import {
  isVpnConsentRequested,
  isVpnSessionAllowed,
  requestAndroidVpnConsent,
  requestVpnPermissionBeforeConnect,
  resolveAndroidVpnConsent,
  subscribeToVpnConsent,
} from './gates';

const { vpn } = simulated;

describe('the session gate', () => {
  beforeEach(async () => {
    await allowVpn(60_000);
  });

  it('opens for a session with access', async () => {
    expect(await isVpnSessionAllowed()).toBe(true);
  });

  it.each([
    ['without a token', () => storage.clearAuth()],
    ['without access', () => storage.setString(VPN_SUBSCRIPTION_ACCESS_KEY, 'false')],
    ['past its end', () => storage.setString(VPN_ACCESS_VALID_UNTIL_KEY, String(Date.now() - 1000))],
    ['with an unreadable end', () => storage.setString(VPN_ACCESS_VALID_UNTIL_KEY, 'soon')],
    ['when storage fails', async () => simulated.keyValue.controls.failNext('getItem')],
  ])('stays shut %s', async (_case, prepare) => {
    await prepare();
    expect(await isVpnSessionAllowed()).toBe(false);
  });

  it('stays shut when the session changes during the look', async () => {
    const look = isVpnSessionAllowed();
    storage.invalidateSession();
    expect(await look).toBe(false);
  });
});

describe('the consent gate', () => {
  it('asks once for everybody who waits', async () => {
    const heard = jest.fn();
    const unsubscribe = subscribeToVpnConsent(heard);
    const answers = Promise.all([requestAndroidVpnConsent(), requestAndroidVpnConsent()]);
    await new Promise(setImmediate);
    expect(isVpnConsentRequested()).toBe(true);
    resolveAndroidVpnConsent(true);
    expect(await answers).toEqual([true, true]);
    expect(isVpnConsentRequested()).toBe(false);
    expect(heard).toHaveBeenCalledTimes(2);

    vpn.grant({ dataConsent: true });
    expect(await requestAndroidVpnConsent()).toBe(true);
    vpn.controls.failNext('hasVpnDataConsent');
    expect(await requestAndroidVpnConsent()).toBe(true);
    expect(heard).toHaveBeenCalledTimes(2);
    unsubscribe();
  });
});

describe('the permission gate', () => {
  beforeEach(() => vpn.grant({ dataConsent: true }));

  it.each([true, false, null])('hands on the answer %s of the system', async (answer) => {
    vpn.configure({ askPermission: async () => answer });
    vpn.grant({ dataConsent: true });
    expect(await requestVpnPermissionBeforeConnect()).toBe(answer);
  });

  it('takes a failure or a minute of silence for a no', async () => {
    vpn.controls.failNext('prepareVpnPermission');
    expect(await requestVpnPermissionBeforeConnect()).toBe(false);

    jest.useFakeTimers();
    vpn.controls.delayNext('prepareVpnPermission', 600_000);
    const asked = requestVpnPermissionBeforeConnect();
    await jest.advanceTimersByTimeAsync(60_000);
    expect(await asked).toBe(false);
    jest.useRealTimers();
  });
});
