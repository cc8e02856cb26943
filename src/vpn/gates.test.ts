/*
 * Checks who may bring the tunnel up: the stored session, the account service where the device is
 * unsure, the user's consent and the system's permission. The tests set up stored records, a
 * simulated native module and an account reader, then look at the verdict and, for the account
 * service, at how many seconds it took. The gates keep the reader, the last silence of the service
 * and the last consent in module variables, so one test can colour the next unless that state is
 * cleared.
 */
import { storage } from '@/core/storage';
import { allowVpn } from '@/core/testing';
import {
  persistVpnSubscriptionAccess,
  reopenVpnAccess,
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

  // Every row spoils one condition of a session that would pass. An end of "soon" becomes NaN,
  // which is not greater than the present time, and a store that fails gives "unreadable"; neither
  // counts as "allowed".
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
    // The look has already noted its session before its first await, so this change falls in the
    // middle and turns the verdict into a refusal.
    storage.invalidateSession();
    expect(await look).toBe(false);
  });
});

describe('whoever the device is not sure about', () => {
  const DAY = 86_400_000;
  // A promise that doesn't settle, so that a time limit alone can end the wait.
  const silence = () => new Promise<never>(() => undefined);
  const free = { id: '1', status: 'free', canConnect: true };
  const paid = { id: '1', status: 'paid', isActive: true, autoRenew: true };
  const byHand = { ...paid, autoRenew: false };
  const unpaid = { id: '1', isActive: false, status: 'expired' };

  beforeEach(async () => {
    installPhoneTimers(Date.now());
    await storage.setAuthToken('token');
    setAccountReader(silence);
  });
  afterEach(() => {
    jest.useRealTimers();
    setAccountReader(null);
    simulated.world.appState.set('active');
    // A remembered silence counts for an hour within the same session. Without a new session, the
    // next test would be allowed after 0 seconds where it expects 7.
    storage.invalidateSession();
  });

  /** The service says this now, with an end so many milliseconds ahead. */
  const say = (subscription: object, ms: number) => {
    const end = new Date(Date.now() + ms).toISOString();
    return persistVpnSubscriptionAccess({ expiresAt: end, trafficResetAt: end, ...subscription });
  };
  /** The judgement, and after how long it came. */
  const judge = async (options?: { isTunnelUp: boolean }) => {
    const begin = Date.now();
    let seconds = NaN;
    const access = confirmVpnAccess(options).finally(() => {
      seconds = Math.round((Date.now() - begin) / 1000);
    });
    // Forty seconds outlast the longest limit, the 25 seconds of a running tunnel, so the verdict
    // is there before it is awaited.
    await jest.advanceTimersByTimeAsync(40_000);
    return [await access, seconds];
  };

  // The last column tells whether a running tunnel survives the service's silence: it does if the
  // last word was a yes to access that goes on by itself.
  it.each<[string, object, boolean]>([
    ['a free month that is over', free, true],
    ['used-up traffic', { ...free, trafficExhausted: true }, false],
    ['a plan that renews by itself', paid, true],
    ['a plan that was paid by hand', byHand, false],
    ['an ended trial', { ...paid, isTrial: true, status: 'trial' }, false],
    ['an unpaid plan', unpaid, false],
  ])('%s', async (_case, subscription, staysInSilence) => {
    await say(subscription, 1000);
    // Five days later the stored end has passed, so the device is unsure and the reader's answer
    // decides at once, first with a yes and then with a no.
    await jest.advanceTimersByTimeAsync(5 * DAY);
    setAccountReader(() => say(paid, DAY));
    expect(await judge()).toEqual(['allowed', 0]);
    await say(subscription, 0);
    setAccountReader(() => say(unpaid, -1));
    expect(await judge()).toEqual(['ended', 0]);

    // The service is silent: the tunnel comes up, and the service is asked there.
    await say(subscription, 0);
    setAccountReader(silence);
    // The first silence costs the full 7 seconds. The second connect finds it remembered and
    // doesn't wait, but a tunnel that is up asks again and gives the service 25 seconds.
    expect(await judge()).toEqual(['allowed', 7]);
    expect(await judge()).toEqual(['allowed', 0]);
    expect(await judge({ isTunnelUp: true })).toEqual([staysInSilence ? 'allowed' : 'ended', 25]);
    setAccountReader(() => say(paid, DAY));
    expect(await judge({ isTunnelUp: true })).toEqual(['allowed', 0]);
  });

  it('may connect when the service says so, whatever the clock makes of its date', async () => {
    // The end lies ten minutes back, so the stored record stays unsure even after the answer. The
    // yes that was heard has to carry the verdict.
    setAccountReader(() => say(byHand, -600_000));
    expect(await judge()).toEqual(['allowed', 0]);
    expect(await judge({ isTunnelUp: true })).toEqual(['allowed', 0]);
  });

  it('is asked about through the tunnel once more when the first request fails', async () => {
    await say(byHand, 0);
    setAccountReader(
      jest
        .fn(() => say(byHand, DAY))
        .mockRejectedValueOnce(new Error('no route'))
        .mockResolvedValueOnce(undefined),
    );
    // The first request fails and the second resolves without a word about access, which counts as
    // no answer. The third brings the yes after two rests of 2 seconds, hence 4.
    expect(await judge({ isTunnelUp: true })).toEqual(['allowed', 4]);
  });

  it('connects at once in the pocket', async () => {
    await say(byHand, 0);
    simulated.world.appState.set('background');
    // No timer is advanced here, so a wait for the service would hang the test.
    expect(await confirmVpnAccess()).toBe('allowed');
  });

  it.each([
    ['fails', () => Promise.reject(new Error('no route'))],
    ['hangs', silence],
  ])('keeps a tunnel whose question %s while the phone is locked', async (_how, answer) => {
    await say(byHand, 0);
    setAccountReader(answer);
    const locked = confirmVpnAccess({ isTunnelUp: true });
    // Lets the question begin in sight, so that the lock comes while it is being watched.
    await jest.advanceTimersByTimeAsync(10);
    simulated.world.appState.set('background');
    await jest.advanceTimersByTimeAsync(60_000);
    simulated.world.appState.set('active');
    await jest.advanceTimersByTimeAsync(10);
    expect(await locked).toBe('allowed');
    // In front again, the same silence does end the access: after 4 seconds when three tries fail,
    // after 25 when the first one hangs.
    expect(await judge({ isTunnelUp: true })).toEqual(['ended', expect.any(Number)]);
  });

  it.each<[string, () => Promise<unknown>, string]>([
    ['an account that was never heard of', () => allowVpn().then(forgetRecord), 'allowed'],
    ['a no without a date', () => persistVpnSubscriptionAccess({ id: '1' }), 'allowed'],
    ['an answer without a subscription', () => persistVpnSubscriptionAccess({}), 'allowed'],
    ['an account that is just changing', () => persistVpnSubscriptionAccess(null), 'refused'],
    [
      'an account that stayed after all',
      () => persistVpnSubscriptionAccess(null).then(reopenVpnAccess),
      'allowed',
    ],
    ['nobody', () => storage.clearAuth(), 'refused'],
  ])('%s', async (_who, prepare, access) => {
    await prepare();
    // A refusal comes from the stored state before the service is asked, so it takes no time; the
    // others sit out the 7 seconds of silence.
    expect(await judge()).toEqual([access, access === 'allowed' ? 7 : 0]);
  });
});

/**
 * Leaves the token in place, so somebody is signed in of whose access the device knows nothing.
 */
async function forgetRecord(): Promise<void> {
  await storage.remove(VPN_SUBSCRIPTION_ACCESS_KEY);
  await storage.remove(VPN_ACCESS_VALID_UNTIL_KEY);
}

describe('the consent gate', () => {
  it('asks once for everybody who waits', async () => {
    const heard = jest.fn();
    const unsubscribe = subscribeToVpnConsent(heard);
    const answers = Promise.all([requestAndroidVpnConsent(), requestAndroidVpnConsent()]);
    // The native side is asked first, and the request starts waiting after that. An answer given
    // before then would find nobody to take it.
    await new Promise(setImmediate);
    expect(isVpnConsentRequested()).toBe(true);
    resolveAndroidVpnConsent(true);
    expect(await answers).toEqual([true, true]);
    expect(isVpnConsentRequested()).toBe(false);
    // Once when the question appears and once when it is answered, although two callers waited.
    expect(heard).toHaveBeenCalledTimes(2);

    vpn.grant({ dataConsent: true });
    expect(await requestAndroidVpnConsent()).toBe(true);
    // With the native call failing, the yes heard just before still holds, and the user isn't
    // asked again.
    vpn.controls.failNext('hasVpnDataConsent');
    expect(await requestAndroidVpnConsent()).toBe(true);
    expect(heard).toHaveBeenCalledTimes(2);
    unsubscribe();
  });
});

describe('the permission gate', () => {
  // Without consent the request would wait for the user and not reach the system's question.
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
    // The system would answer after ten minutes, so the no at one minute can come from the time
    // limit alone.
    await jest.advanceTimersByTimeAsync(60_000);
    expect(await asked).toBe(false);
    jest.useRealTimers();
  });
});
