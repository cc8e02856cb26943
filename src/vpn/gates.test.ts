import { storage } from '@/core/storage';
import { allowVpn } from '@/core/testing';
import {
  denyRenewal,
  persistVpnSubscriptionAccess,
  VPN_ACCESS_VALID_UNTIL_KEY,
  VPN_SUBSCRIPTION_ACCESS_KEY,
} from '@/core/subscription';
import { simulated } from '@/platform/testing';
import { installPhoneTimers } from '@/platform/testTimers';
import {
  confirmVpnAccess,
  isVpnConsentRequested,
  isVpnSessionAllowed,
  requestAndroidVpnConsent,
  requestVpnPermissionBeforeConnect,
  resolveAndroidVpnConsent,
  setAccountReader,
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

describe('a plan whose time is over while the service is silent', () => {
  const DAY = 86_400_000;
  const silence = () => new Promise<never>(() => undefined);
  const free = { id: '1', status: 'free', canConnect: true };
  const paid = { id: '1', status: 'paid', isActive: true, autoRenew: true };

  beforeEach(async () => {
    installPhoneTimers(Date.now());
    await storage.setAuthToken('token');
    setAccountReader(silence);
  });
  afterEach(() => {
    jest.useRealTimers();
    setAccountReader(null);
    simulated.world.appState.set('active');
    storage.invalidateSession();
  });

  const isConfirmed = async () => {
    const access = confirmVpnAccess();
    await jest.advanceTimersByTimeAsync(12_000);
    return (await access) === 'allowed';
  };
  const learn = (subscription: object) => {
    const end = new Date(Date.now() + DAY).toISOString();
    return persistVpnSubscriptionAccess(
      { expiresAt: end, trafficResetAt: end, ...subscription },
      { isNews: true },
    );
  };

  it.each<[string, object, number, boolean]>([
    ['a free month', free, 40, true],
    ['used-up traffic', { ...free, canConnect: false, trafficExhausted: true }, 1, true],
    ['used-up traffic before its month is over', { ...free, trafficExhausted: true }, 0, false],
    ['a plan with auto-renewal', paid, 3, true],
    ['a plan that has not renewed for three days', paid, 4, false],
    ['a plan without auto-renewal', { ...paid, autoRenew: false }, 1, false],
    ['a trial', { ...paid, isTrial: true, status: 'trial' }, 1, false],
  ])('%s', async (_case, subscription, days, isAllowed) => {
    await learn(subscription);
    jest.setSystemTime(Date.now() + days * DAY);
    expect(await isConfirmed()).toBe(isAllowed);
  });

  it('waits for an hour, restarts included, where the service has said that traffic is still used up', async () => {
    const usedUp = {
      ...free,
      trafficExhausted: true,
      trafficResetAt: new Date(Date.now() - 1000).toISOString(),
    };
    await learn(usedUp);
    expect(await isConfirmed()).toBe(false);
    await persistVpnSubscriptionAccess(usedUp);
    expect(await isConfirmed()).toBe(false);
    jest.setSystemTime(Date.now() + 3_600_000);
    expect(await isConfirmed()).toBe(true);
  });

  it('does not hold up a phone in the pocket, nor the next press within the hour', async () => {
    await learn(free);
    jest.setSystemTime(Date.now() + DAY);
    simulated.world.appState.set('background');
    expect(await confirmVpnAccess()).toBe('allowed');
    simulated.world.appState.set('active');
    expect(await confirmVpnAccess()).toBe('allowed');
  });

  it.each<[string, () => Promise<unknown>]>([
    ['says that it has not renewed', () => learn({ ...paid, isActive: false, expiresAt: new Date() })],
    ['refuses to speak about the account', denyRenewal],
  ])('is over for good once the service %s', async (_case, answer) => {
    await learn(paid);
    const known = { ...paid, expiresAt: new Date(Date.now() + DAY).toISOString() };
    jest.setSystemTime(Date.now() + DAY);
    expect(await isConfirmed()).toBe(true);
    await answer();
    expect(await isConfirmed()).toBe(false);
    // After a restart the session hands on its last copy of the plan.
    await persistVpnSubscriptionAccess(known);
    expect(await isConfirmed()).toBe(false);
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
