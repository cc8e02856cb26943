/*
 * Drives a VPNStateMachine through connects, stops, drops, retries and tunnels it didn't start,
 * and compares its snapshots with the tunnel of a simulated device. Before each test the clock is
 * faked, access is granted and build() makes a new machine, whose snapshots are collected and to
 * which native status events are passed on. Time moves through pass(), so a typical test starts a
 * call without awaiting it, disturbs the native side, moves the clock and awaits the call last.
 * Failures and delays are queued for the next native call of that name, so they have to be set
 * just before the step they are meant for.
 */
import { apiService } from '@/api/apiService';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { subscribeDiagnosticsEvents } from '@/core/diagnosticsBus';
import type { Location } from '@/core/records';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { allowVpn, denyVpn, shutVpn } from '@/core/testing';
import { persistVpnSubscriptionAccess, VPN_ACCESS_VALID_UNTIL_KEY } from '@/core/subscription';
import { deviceTimeout } from '@/platform/simulated/deviceTimeout';
import { simulated } from '@/platform/testing';
import { installPhoneTimers } from '@/platform/testTimers';
import { subscribeVpnStatus } from '@/platform/vpnModule';
import { DefaultVPNConnector } from './connector';
import { setDeviceSlotBlocked, setSlotChecker } from './deviceSlot';
import { isVpnConsentRequested, resolveAndroidVpnConsent, setAccountReader } from './gates';
import { DEFAULT_RETRY_CONFIG, isUnderWay, timeoutsForPlatform } from './rules';
import { VPNError, type VPNSnapshot } from './types';
import { VPNStateMachine } from './VPNStateMachine';

const { vpn, world } = simulated;
const NOW = new Date('2026-03-01T12:00:00Z').getTime();

function place(id: string, countryCode: string): Location {
  const country = countryCode;
  return { id, name: id, country, countryCode, city: '', isAvailable: true, isLte: false };
}
/**
 * Three servers share a country and one stands apart: a failover from berlin has two places to go,
 * and a connect that ends in paris can't be mistaken for one.
 */
const berlin = place('berlin', 'DE');
const frankfurt = place('frankfurt', 'DE');
const munich = place('munich', 'DE');
const paris = place('paris', 'FR');
const catalogue = [berlin, frankfurt, munich, paris];

/**
 * The id becomes the host, so the URI of a running tunnel tells its server, and
 * setHostDead('berlin.example') hits berlin alone.
 */
const uriOf = ({ id }: Location) => `vless://11111111-1111-4111-8111-111111111111@${id}.example:443?type=tcp`;

const fetchConfig = jest.fn<Promise<string | null>, [Location | null, AbortSignal]>();
let machine: VPNStateMachine;
let states: string[];
let snapshots: VPNSnapshot[];
let unbind: () => void;

/**
 * A test may call this again to go on with a new machine that knows nothing of the earlier one, or
 * to get back the native events after unbind().
 */
function build(): void {
  machine = new VPNStateMachine(
    { fetch: fetchConfig },
    new DefaultVPNConnector(),
    DEFAULT_RETRY_CONFIG,
    timeoutsForPlatform('android'),
  );
  states = [];
  snapshots = [];
  machine.subscribe((snapshot) => {
    snapshots.push(snapshot);
    // Snapshots in a row with the same state leave one entry, so states reads as the path taken. A
    // subscriber is told the current state at once, hence the 'idle' at the head of the expected
    // paths.
    if (states[states.length - 1] !== snapshot.state) states.push(snapshot.state);
  });
  // The earlier machine is cut off first, or one native event would move two machines. At the very
  // first call there is nothing to cut off.
  unbind?.();
  unbind = subscribeVpnStatus(({ isConnected, ...details }) =>
    machine.notifyNativeVpnStatus(Boolean(isConnected), details),
  );
}

/**
 * With 0 ms this moves no time, but it runs what is due now and lets pending promises go on.
 */
const pass = (ms = 0) => jest.advanceTimersByTimeAsync(ms);
const never = () => new Promise<never>(() => undefined);
const state = () => machine.getSnapshot().state;
const context = () => machine.getSnapshot().context;
/**
 * Counts over the whole test, including its beforeEach: after a connect made there, 1 means that
 * no further one was tried.
 */
const nativeCalls = (operation: string) =>
  vpn.controls.calls.filter((call) => call.operation === operation).length;

async function connected(location: Location = berlin): Promise<void> {
  await machine.connect(location);
  expect(state()).toBe('connected');
}

/** Past the time in which a native stop counts as the echo of our own. */
const pastEcho = () => pass(9000);

// Permission, consent and access are all given, so a connect goes through unless the test takes
// one of them away. The best location is paris while most tests ask for berlin, which makes a
// fallback visible.
beforeEach(async () => {
  installPhoneTimers(NOW);
  vpn.grant({ permission: true, dataConsent: true });
  await allowVpn();
  jest.spyOn(subscriptionCache, 'getLocationsCachedSync').mockReturnValue(catalogue);
  jest.spyOn(subscriptionCache, 'bestLocation').mockResolvedValue(paris);
  jest.spyOn(subscriptionCache, 'refresh').mockResolvedValue(catalogue);
  jest.spyOn(subscriptionCache, 'syncNativeFailoverPool').mockResolvedValue(undefined);
  jest.spyOn(apiService, 'touchCurrentDeviceActivity').mockResolvedValue({ success: true, data: null });
  jest.spyOn(apiService, 'getPulseToken').mockResolvedValue({ success: false, error: 'none' });
  // The reset also drops one-time answers that an earlier test queued and didn't use.
  fetchConfig.mockReset().mockImplementation(async (location) => uriOf(location ?? paris));
  build();
});

// The machine is stopped before the mocks and the clock are given back, because its stop still
// reports to the stubbed service and may wait on timers. An open consent question is answered
// first, so that no connect is left hanging on it.
afterEach(async () => {
  setDeviceSlotBlocked(false);
  if (isVpnConsentRequested()) resolveAndroidVpnConsent(false);
  await machine.disconnect();
  // The next test's service hasn't been silent yet.
  storage.invalidateSession();
  jest.restoreAllMocks();
  jest.useRealTimers();
});

describe('connecting', () => {
  it('goes through the gates, the configuration and the tunnel', async () => {
    expect(await machine.connect(berlin)).toBe(true);

    expect(states).toEqual(['idle', 'loading_config', 'connecting', 'connected']);
    expect(context()).toMatchObject({ location: berlin, vlessConfig: uriOf(berlin), engineId: 'xray' });
    expect(vpn.connectedUri()).toBe(uriOf(berlin));
    expect(await storage.getSelectedLocation()).toEqual(berlin);
    expect(apiService.touchCurrentDeviceActivity).toHaveBeenCalledWith('connected', { force: true });
  });

  // While the location is being chosen the state is still 'idle', and isStarting alone tells that
  // something is under way. The disconnect clears it at once, and paris, which is found
  // afterwards, must not be connected to.
  it('is told from the start, also while the best location is still being measured', async () => {
    jest.mocked(subscriptionCache.bestLocation).mockImplementation(async () => {
      await pass(3000);
      return paris;
    });
    const call = machine.connect();
    expect(machine.getSnapshot()).toMatchObject({ state: 'idle', isStarting: true });
    await machine.disconnect();
    expect(machine.getSnapshot()).toMatchObject({ state: 'idle', isStarting: false });
    await call;
    expect(states).toEqual(['idle']);
  });

  // The first connect names no location. The second names one whose id is not in the catalogue and
  // whose country has no other server there, so it ends at the best location as well.
  it('takes the best location when none is asked for or the catalogue lost the last of its country', async () => {
    await machine.connect();
    expect(context().location).toBe(paris);
    await machine.disconnect();
    await machine.connect(place('gone', 'ES'));
    expect(context().location).toBe(paris);
  });

  // The second call joins the attempt under way and gets its result, though it asked for paris.
  // Changing the server takes switchLocation, or a disconnect before the connect.
  it('shares one attempt and changes nothing while connected', async () => {
    const first = machine.connect(berlin);
    const second = machine.connect(paris);
    expect(await Promise.all([first, second])).toEqual([true, true]);
    expect(await machine.connect(paris)).toBe(true);
    expect(context().location).toBe(berlin);
    expect(nativeCalls('connect')).toBe(1);
  });

  // Each gate has to refuse before a configuration is requested: the state stays 'idle' and
  // fetchConfig isn't called.
  it.each([
    ['nobody is signed in', () => storage.clearAuth()],
    ['the service says that the access has ended', () => denyVpn().then(() => setAccountReader(denyVpn))],
    ['the account is changing', shutVpn],
    ['the device holds no slot', async () => setDeviceSlotBlocked(true)],
  ])('refuses when %s', async (_case, prepare) => {
    await prepare();
    expect(await machine.connect(berlin)).toBe(false);
    expect(states).toEqual(['idle']);
    expect(fetchConfig).not.toHaveBeenCalled();
    // The account reader belongs to the gates module and not to the machine, so it would outlive
    // this test.
    setAccountReader(null);
  });

  // The block may be out of date. The checker lifts it here, and the same connect then goes
  // through instead of being refused.
  it('looks for a slot again before it refuses for want of one', async () => {
    setDeviceSlotBlocked(true);
    setSlotChecker(async () => setDeviceSlotBlocked(false));
    await connected();
    setSlotChecker(async () => undefined);
  });

  // Access is missing as well, yet the consent is asked for first. After the user's no,
  // getRefusal() stays null, so the missing access isn't reported as the reason.
  it('refuses when the user declines the consent, and blames nothing else for it', async () => {
    await denyVpn();
    vpn.grant({ dataConsent: false });
    const call = machine.connect(berlin);
    await pass();
    expect(isVpnConsentRequested()).toBe(true);
    resolveAndroidVpnConsent(false);
    expect(await call).toBe(false);
    expect(machine.getRefusal()).toBeNull();
    expect(state()).toBe('idle');
  });

  // The columns are the native code, the code shown and whether another try makes sense. An
  // unknown code becomes CONNECTION_FAILED and may be retried.
  it.each([
    ['VPN_PERMISSION_DENIED', 'VPN_PERMISSION_DENIED', false],
    ['VPN_PERMISSION_REQUIRED', 'CONNECTION_FAILED', true],
    ['CONNECTION_TIMEOUT', 'CONNECTION_TIMEOUT', true],
    ['access_not_active', 'ACCESS_NOT_ACTIVE', false],
    ['SOMETHING_ELSE', 'CONNECTION_FAILED', true],
  ])('shows the refusal %s as %s', async (refusal, code, retryable) => {
    vpn.refuseNext(refusal);
    // The result is true although the connect failed: it tells that the request got past the
    // gates, not that a tunnel is up. A gate that refuses gives false.
    expect(await machine.connect(berlin)).toBe(true);
    expect(state()).toBe('error');
    expect(context()).toMatchObject({ attempts: 1, vlessConfig: null, error: { code, retryable } });
    // A retryable failure sets the first wait of 2 s; any other leaves nothing scheduled.
    expect(machine.getSnapshot().reconnectScheduledAt).toBe(retryable ? Date.now() + 2000 : null);
  });

  // The refusal must not stick to the next press, and a single failed read of the store must not
  // count as missing access. The 3 s leave room for a wait of 2 s.
  it('connects at the next press after such a refusal, also when the store is busy just then', async () => {
    vpn.refuseNext('access_not_active');
    await machine.connect(berlin);
    simulated.keyValue.controls.failNext('getItem');
    await machine.connect(berlin);
    await pass(3000);
    expect(state()).toBe('connected');
  });

  // The failover pool and the remembered location serve later connects, so a failure to write
  // either of them must not stop this one.
  it('does without the notes for later that cannot be kept', async () => {
    jest.spyOn(subscriptionCache, 'syncNativeFailoverPool').mockRejectedValueOnce(new Error('disk full'));
    jest.spyOn(storage, 'setSelectedLocation').mockRejectedValueOnce(new Error('disk full'));
    await connected();
  });

  // The promise of the pool never settles, so the connect has to put a limit of its own on that
  // wait and be through within 5 s.
  it('does not wait for ever until the failover pool is stored', async () => {
    jest.spyOn(subscriptionCache, 'syncNativeFailoverPool').mockImplementationOnce(never);
    const call = machine.connect(berlin);
    await pass(5000);
    await call;
    expect(state()).toBe('connected');
  });

  // Unlike other failures of the configuration, this one leads back to 'idle' with no error and no
  // reconnect, although fetchConfig rejects.
  it('leaves a device limit to the session', async () => {
    fetchConfig.mockRejectedValue(new VPNError('DEVICE_LIMIT', 'full', false));
    await machine.connect(berlin);
    expect(states).toEqual(['idle', 'loading_config', 'idle']);
    expect(machine.getSnapshot()).toMatchObject({ reconnectScheduledAt: null, context: { error: null } });
  });

  // The native connect would take 200 s, so it is the machine's own limit that ends the second
  // attempt: still connecting at 99 s, failed at 100 s. The one native disconnect that follows
  // keeps the late tunnel from coming up behind an error.
  it('gives up on a configuration after 22 s and on a tunnel after 100 s', async () => {
    fetchConfig.mockImplementationOnce(never);
    const first = machine.connect(berlin);
    await pass(22_000);
    await first;
    expect(context().error).toMatchObject({ code: 'CONFIG_TIMEOUT', retryable: true });
    expect(context().error?.message).toContain('22000');

    vpn.controls.delayNext('connect', 200_000);
    const second = machine.connect(berlin);
    await pass(99_000);
    expect(state()).toBe('connecting');
    await pass(1000);
    await second;
    expect(context().error).toMatchObject({ code: 'CONNECTION_TIMEOUT' });
    expect(nativeCalls('disconnect')).toBe(1);
  });
});

describe('disconnecting', () => {
  // Each row holds a connect at a later step and gives the path of states after a cancel.
  // 'disconnecting' shows up once 'connecting' was reached; before that the machine goes straight
  // back to 'idle'.
  const stages: [string, () => void, string[]][] = [
    [
      'the location is chosen',
      () => jest.spyOn(subscriptionCache, 'bestLocation').mockImplementationOnce(never),
      ['idle'],
    ],
    [
      'the configuration loads',
      () => fetchConfig.mockImplementationOnce(never),
      ['idle', 'loading_config', 'idle'],
    ],
    [
      'the failover pool is handed over',
      () => jest.spyOn(subscriptionCache, 'syncNativeFailoverPool').mockImplementationOnce(never),
      ['idle', 'loading_config', 'connecting', 'disconnecting', 'idle'],
    ],
    [
      'the tunnel starts',
      () => vpn.controls.delayNext('connect', 60_000),
      ['idle', 'loading_config', 'connecting', 'disconnecting', 'idle'],
    ],
    [
      'the new tunnel is asked for its start',
      () => vpn.controls.delayNext('getStatus', 60_000),
      ['idle', 'loading_config', 'connecting', 'disconnecting', 'idle'],
    ],
  ];

  // The 500 ms bring the connect to the step that hangs. Some of those promises never settle, so
  // the second connect proves that the machine doesn't wait for them. A cancel is no failure,
  // hence no error.
  it.each(stages)('cancels cleanly while %s, and a new connect works', async (_stage, hang, path) => {
    hang();
    const call = machine.connect();
    await pass(500);
    const stopped = machine.disconnect();
    await pass();
    await stopped;
    expect(await call).toBe(true);
    expect(states).toEqual(path);
    expect(context().error).toBeNull();
    expect(vpn.connectedUri()).toBeNull();

    await connected(berlin);
    expect(vpn.connectedUri()).toBe(uriOf(berlin));
  });

  // The first connect is held at the consent question when the disconnect overtakes it. The second
  // must not join it as a parallel connect would: the late yes ends the first with false, while
  // the second goes on to paris.
  it('does not lose a connect that follows while the old one winds up', async () => {
    vpn.grant({ dataConsent: false });
    const first = machine.connect(berlin);
    await pass();
    void machine.disconnect();
    const second = machine.connect(paris);
    await pass();
    resolveAndroidVpnConsent(true);
    expect(await first).toBe(false);
    expect(await second).toBe(true);
    expect(context().location).toBe(paris);
  });

  // The new tunnel must not start before the old stop is through, or that stop could take it down.
  // At 4 s the machine is still disconnecting, and at 5 s the stop ends and paris comes up.
  it('lets a connect wait for a slow native stop', async () => {
    await connected();
    vpn.controls.delayNext('disconnect', 5000);
    const stopped = machine.disconnect();
    const again = machine.connect(paris);
    await pass(4000);
    expect(state()).toBe('disconnecting');
    await pass(1000);
    await Promise.all([stopped, again]);
    expect(context().location).toBe(paris);
    expect(vpn.connectedUri()).toBe(uriOf(paris));
    expect(machine.getSnapshot().reconnectScheduledAt).toBeNull();
  });

  // A disconnect has to reach the native side whatever the machine believes, or the user couldn't
  // switch off a tunnel it hasn't noticed.
  it('stops a tunnel that runs although the machine is idle', async () => {
    vpn.startFromOutside(uriOf(berlin));
    await machine.disconnect();
    expect(vpn.connectedUri()).toBeNull();
  });

  // The connect to paris had not reached the native side, so states shows no 'disconnecting'. The
  // tunnel to berlin was running all the same and has to go too.
  it('stops it too when a connect is called off before it got that far', async () => {
    vpn.startFromOutside(uriOf(berlin));
    fetchConfig.mockImplementationOnce(never);
    const call = machine.connect(paris);
    await pass(100);
    await machine.disconnect();
    await call;
    expect(states).toEqual(['idle', 'loading_config', 'idle']);
    expect(vpn.connectedUri()).toBeNull();
  });

  // A stop that can't be confirmed counts as not done. Even when the status question fails or
  // stays unanswered, the machine goes back to 'connected' with an error, since 'idle' would hide
  // a tunnel that may still run.
  it.each([
    ['does not answer', () => vpn.controls.delayNext('disconnect', 60_000)],
    ['fails', () => vpn.controls.failNext('disconnect')],
    [
      'fails, and the question after it',
      () => {
        vpn.controls.failNext('disconnect');
        vpn.controls.failNext('getStatus');
        vpn.controls.failNext('getStatus');
      },
    ],
    [
      'says nothing at all',
      () => {
        vpn.controls.delayNext('disconnect', 60_000);
        vpn.controls.delayNext('getStatus', 60_000);
      },
    ],
  ])('tells when the native stop %s', async (_case, disturb) => {
    await connected();
    disturb();
    const stopped = machine.disconnect();
    // 17 s outlast both the wait for the stop and the wait for the status asked after it.
    await pass(17_000);
    await stopped;
    expect(machine.getSnapshot()).toMatchObject({
      // The tunnel still runs, and a further press stops it.
      state: 'connected',
      context: { error: { code: 'DISCONNECTION_FAILED' } },
    });

    // Clears the queued delays and failures, so that the second press meets a working native side.
    vpn.controls.reset();
    await machine.disconnect();
    expect(vpn.connectedUri()).toBeNull();
    expect(snapshots.at(-1)?.context.error).toBeNull();
  });
});

// The connect made here counts in the tests below: one native connect and one fetched
// configuration are there before the drop.
describe('a tunnel that drops', () => {
  beforeEach(async () => {
    await connected();
    await pastEcho();
  });

  it('comes back after 2 s, then 4 and 8 s, and is given up after the third failure', async () => {
    const heard = jest.fn();
    const unsubscribe = subscribeDiagnosticsEvents(heard);
    vpn.setHostDead('berlin.example');
    fetchConfig.mockRejectedValue(new Error('no network'));
    // Drops the request made by beforeEach, so that the count starts with the drop.
    fetchConfig.mockClear();
    vpn.drop('serverFailure');
    expect(heard).toHaveBeenCalledWith({
      type: 'tunnel_drop',
      cause: 'serverFailure',
      locationId: 'berlin',
      country: 'DE',
      engineId: 'xray',
      willReconnect: true,
    });
    unsubscribe();

    // Each round ends 1 ms early to show that nothing was tried yet, then moves that 1 ms. The
    // tries thus come 2, 6 and 14 s after the drop.
    for (const [index, ms] of [2000, 4000, 8000].entries()) {
      expect(machine.getSnapshot().reconnectScheduledAt).toBe(Date.now() + ms);
      await pass(ms - 1);
      expect(fetchConfig).toHaveBeenCalledTimes(index);
      await pass(1);
      expect(fetchConfig).toHaveBeenCalledTimes(index + 1);
    }
    expect(machine.getSnapshot()).toMatchObject({ state: 'error', reconnectScheduledAt: null });
    const message = "Couldn't connect. Please try again.";
    expect(context().error).toMatchObject({ code: 'CONFIG_FETCH_FAILED', message });
    await pass(60_000);
    expect(fetchConfig).toHaveBeenCalledTimes(3);
  });

  // Without a network no try is spent: after a minute the one native connect is still that of
  // beforeEach. A reconnectScheduledAt that isn't null tells that the machine is still waiting,
  // though the state is 'idle' without an error.
  it('waits for a network before it is tried again', async () => {
    simulated.setNetwork('none');
    vpn.drop('unknown');
    await pass(60_000);
    expect(nativeCalls('connect')).toBe(1);
    expect(machine.getSnapshot()).toMatchObject({ state: 'idle', context: { error: null } });
    expect(machine.getSnapshot().reconnectScheduledAt).not.toBeNull();
    simulated.setNetwork('wifi');
    await pass(1000);
    expect(state()).toBe('connected');
  });

  // No event comes here, so the machine has to find out by asking. The loss shows after 2 s, and
  // the usual wait of 2 s follows before the tunnel is back.
  it('is noticed also when nobody tells of it', async () => {
    vpn.dieSilently();
    await pass(1000);
    expect(state()).toBe('connected');
    await pass(1000);
    expect(state()).toBe('idle');
    await pass(2000);
    expect(vpn.connectedUri()).toBe(uriOf(berlin));
  });

  // Silence means a loss only from a native side that has answered before. The first machine gets
  // its answers during one second, and then gives the tunnel up after 5 s of failures. The second
  // hears nothing from the start and stays connected for the whole minute.
  it('is noticed when the native side falls silent, which one that never spoke says nothing about', async () => {
    const fallSilent = () => {
      // One queued failure serves one question, so 100 of them cover the 60 s below at about one
      // question a second.
      for (let times = 0; times < 100; times++) vpn.controls.failNext('getStatus');
    };
    await pass(1000);
    fallSilent();
    await pass(4000);
    expect(state()).toBe('connected');
    await pass(1000);
    expect(state()).toBe('idle');

    await machine.disconnect();
    build();
    fallSilent();
    await machine.connect(berlin);
    await pass(60_000);
    expect(machine.getSnapshot()).toMatchObject({ state: 'connected', context: { connectionTime: 60 } });
  });

  // The reconnect falls due after 2 s and is refused. Its time has to be cleared as well, or
  // screens would go on announcing it.
  it('is no longer announced once the session refuses to bring it back', async () => {
    vpn.drop('serverFailure');
    await shutVpn();
    await pass(2000);
    expect(snapshots.at(-1)).toMatchObject({ state: 'idle', reconnectScheduledAt: null });
  });

  // The first try after 2 s goes to frankfurt and fails there, the next after 4 s reaches munich.
  // The stored selection stays berlin: a failover isn't a choice of the user.
  it('moves through the servers of the country when they pass no traffic', async () => {
    vpn.setHostDead('berlin.example');
    vpn.setHostDead('frankfurt.example');
    vpn.drop('control_traffic_failed');
    await pass(2000);
    expect(fetchConfig).toHaveBeenLastCalledWith(frankfurt, expect.anything());
    expect(context().error).toMatchObject({ code: 'CONTROL_TRAFFIC_FAILED' });
    await pass(4000);
    expect(machine.getSnapshot()).toMatchObject({ state: 'connected', context: { location: munich } });
    expect(await storage.getSelectedLocation()).toEqual(berlin);
  });

  // While the system restores the tunnel the machine schedules nothing, and no new configuration
  // is fetched. That holds for this drop alone: the next one without such a promise is scheduled
  // as usual.
  it('is left to the system when that reconnects by itself', async () => {
    vpn.dropAndRestore(3000);
    expect(machine.getSnapshot()).toMatchObject({ state: 'idle', reconnectScheduledAt: null });
    await pass(3000);
    expect(state()).toBe('connected');
    expect(fetchConfig).toHaveBeenCalledTimes(1);
    vpn.drop('serverFailure');
    expect(machine.getSnapshot().reconnectScheduledAt).not.toBeNull();
  });

  // The delayed call holds the switch to paris half-way while another tunnel comes up and drops.
  // The system's promise to restore that one must not keep the machine from finishing its own
  // connect.
  it('comes back by itself when the system wanted to restore it during a connect', async () => {
    vpn.controls.delayNext('setAutoFailover', 1000);
    void machine.switchLocation(paris);
    await pass(500);
    vpn.startFromOutside(uriOf(berlin));
    vpn.dropAndRestore(3000);
    await pass(3000);
    expect(vpn.connectedUri()).toBe(uriOf(paris));
  });

  // The promise to restore arrives while the connect still waits for the stop. When that connect
  // is then refused, the machine has to schedule its own retry instead of relying on the system.
  it('comes back by itself when the system wanted to restore it while a connect waited', async () => {
    vpn.controls.delayNext('disconnect', 1000);
    void machine.disconnect();
    void machine.connect(paris);
    await pass(500);
    vpn.dropAndRestore(3000);
    vpn.refuseNext('CONNECTION_TIMEOUT');
    await pass(5000);
    expect(vpn.connectedUri()).toBe(uriOf(paris));
  });

  // The state is 'idle' during the restore, yet isUnderWay() is true. The second drop ends the
  // promise, and the machine's own wait of 2 s begins.
  it('comes back also when the system gives up', async () => {
    vpn.dropAndRestore(60_000);
    expect(isUnderWay(machine.getSnapshot())).toBe(true);
    vpn.drop('unknown');
    await pass(2000);
    expect(state()).toBe('connected');
  });

  // The disconnect also has to call off the restore that is due after 3 s. The 10 s go well past
  // it, so a tunnel brought back by the system would show.
  it.each([
    ['', async () => undefined],
    [' and a connect was called off', async () => void machine.connect(paris)],
    [' and the native side refuses once', async () => vpn.controls.failNext('disconnect')],
  ])('stays down when the user switches off while the system brings it back%s', async (_case, before) => {
    vpn.dropAndRestore(3000);
    await before();
    await machine.disconnect();
    await pass(10_000);
    expect(vpn.connectedUri()).toBeNull();
    expect(state()).toBe('idle');
  });

  // This cause needs no wait: with 0 ms passed, the second native connect has already been made.
  it('reconnects at once after a change of configuration', async () => {
    vpn.drop('configChanged');
    await pass();
    expect(state()).toBe('connected');
    expect(nativeCalls('connect')).toBe(2);
  });

  // A stop by the user is no error, and the location is kept for the next connect. An ended access
  // is an error that can't be retried. Neither schedules a reconnect.
  it('stays down when the user stopped it or the access ended', async () => {
    vpn.drop('user');
    expect(machine.getSnapshot()).toMatchObject({
      state: 'idle',
      context: { error: null, location: berlin },
    });
    await pass(30_000);
    expect(nativeCalls('connect')).toBe(1);

    await connected();
    await pastEcho();
    vpn.drop('subscription_expired');
    expect(machine.getSnapshot()).toMatchObject({
      state: 'error',
      reconnectScheduledAt: null,
      context: { error: { code: 'ACCESS_NOT_ACTIVE', retryable: false } },
    });
  });
});

// In the background the waits of 2, 4 and 8 s give way to tries made at once, since a phone may
// hold back the timers of an application that isn't in front. Most tests therefore pass 0 ms
// before they look.
describe('a tunnel that drops while another application is in front', () => {
  const leave = () => world.appState.set('background');
  // Counts the requests for a configuration, whatever came of them; the one of beforeEach has been
  // cleared.
  const failures = () => fetchConfig.mock.calls.length;

  beforeEach(async () => {
    await connected();
    await pastEcho();
    fetchConfig.mockClear();
    leave();
  });

  it('comes back at once', async () => {
    vpn.drop('serverFailure');
    await pass();
    expect(state()).toBe('connected');
  });

  // Three reads in a row fail, and the reconnect still has to succeed without any time passing.
  it('comes back also when the store is busy just then', async () => {
    for (let times = 0; times < 3; times++) simulated.keyValue.controls.failNext('getItem');
    vpn.drop('serverFailure');
    await pass();
    expect(state()).toBe('connected');
  });

  // Five drops are more than the three tries allowed, so a tunnel that held for 60 s must start
  // the count anew. By the wall clock it would have held for 60 - 3600 = -3540 s, so that time
  // can't be taken from Date.now().
  it('comes back as often as it held, also where the clock was set back meanwhile', async () => {
    for (let drops = 0; drops < 5; drops++) {
      await pass(60_000);
      jest.setSystemTime(Date.now() - 3_600_000);
      vpn.drop('serverFailure');
      await pass();
      expect(state()).toBe('connected');
    }
  });

  it('comes back with the network', async () => {
    simulated.setNetwork('none');
    vpn.drop('unknown');
    await pass(600_000);
    expect(nativeCalls('connect')).toBe(1);
    simulated.setNetwork('cellular');
    await pass();
    expect(state()).toBe('connected');
  });

  // In front, the 2 s wait is running. Leaving after 500 ms has to replace it with a try at once,
  // rather than let it run on in the background.
  it('comes back as soon as the application is left during a wait', async () => {
    world.appState.set('active');
    vpn.drop('serverFailure');
    await pass(500);
    expect(state()).toBe('idle');
    leave();
    await pass();
    expect(state()).toBe('connected');
  });

  // Every try changes the network itself, to 'vpn' and back to 'wifi'. If these changes counted,
  // each failure would start the next try without end. An hour brings 3 tries, and the one real
  // change to 'cellular' brings exactly one more.
  it('is tried three times, then only when the network changes, and never because a try changed it', async () => {
    fetchConfig.mockImplementation(async () => {
      // What the system tells of a tunnel that came up and went down again.
      deviceTimeout(() => simulated.setNetwork('vpn'), 100);
      deviceTimeout(() => simulated.setNetwork('wifi'), 400);
      throw new Error('no answer');
    });
    vpn.drop('serverFailure');
    await pass(3_600_000);
    expect(failures()).toBe(3);
    expect(machine.getSnapshot().reconnectScheduledAt).not.toBeNull();

    simulated.setNetwork('cellular');
    await pass(3_600_000);
    expect(failures()).toBe(4);

    fetchConfig.mockResolvedValue(uriOf(berlin));
    simulated.setNetwork('wifi');
    await pass();
    expect(state()).toBe('connected');
  });

  // After the failures and the eight changes, a short loss of network no longer earns a try, since
  // a try could have caused it. Here the network goes away during a try that fails 1 s later: when
  // it returns after 3 s the machine tries again, after 2 s it doesn't.
  it.each([
    [3000, 'connected'],
    [2000, 'error'],
  ])(
    'rests no longer when the network was away for so long that no try was the cause: %s ms, %s',
    async (awayMs, expected) => {
      fetchConfig.mockRejectedValue(new Error('no answer'));
      vpn.drop('serverFailure');
      for (let changes = 0; changes < 8; changes++) {
        await pass(60_000);
        simulated.setNetwork(changes % 2 ? 'wifi' : 'cellular');
      }
      // The network often goes away while a try runs, and makes it fail.
      fetchConfig.mockImplementationOnce(async () => {
        simulated.setNetwork('none');
        await new Promise<void>((resolve) => deviceTimeout(resolve, 1000));
        throw new Error('no network');
      });
      await pass(awayMs);
      fetchConfig.mockResolvedValue(uriOf(berlin));
      simulated.setNetwork('wifi');
      await pass(30_000);
      expect(state()).toBe(expected);
    },
  );

  // Each connect succeeds here but holds for just 100 ms. Success alone must not reset the count,
  // so after three requests the machine stops, even over an hour.
  it('does not go up and down without end on a server that lets it drop', async () => {
    machine.subscribe((snapshot) => {
      if (snapshot.state === 'connected') deviceTimeout(() => vpn.drop('serverFailure'), 100);
    });
    await pass(3_600_000);
    expect(failures()).toBe(3);
  });

  // The system's question can't be put while another application is in front, so not even a change
  // of network starts a try. After the return a yes gives the second native connect; a no ends in
  // 'idle' with nothing scheduled.
  it.each([
    [true, 'connected', 2],
    [false, 'idle', 1],
  ])(
    'waits for the user where the system has to ask, who answers %s',
    async (permission, expected, tries) => {
      vpn.grant({ permission: false });
      vpn.drop('system');
      simulated.setNetwork('cellular');
      await pass(60_000);
      expect(nativeCalls('connect')).toBe(1);
      vpn.grant({ permission });
      world.appState.set('active');
      await pass(60_000);
      expect(machine.getSnapshot()).toMatchObject({ state: expected, reconnectScheduledAt: null });
      expect(nativeCalls('connect')).toBe(tries);
    },
  );

  // Three tries are used up in the background. The return brings one at once and then a full new
  // round with waits of 2, 4 and 8 s, which makes 7.
  it('is tried anew when the user returns', async () => {
    fetchConfig.mockRejectedValue(new Error('no answer'));
    vpn.drop('serverFailure');
    await pass(60_000);
    world.appState.set('active');
    await pass(2000 + 4000 + 8000);
    expect(failures()).toBe(3 + 1 + 3);
    expect(machine.getSnapshot()).toMatchObject({ state: 'error', reconnectScheduledAt: null });
  });
});

describe('native stops', () => {
  // The columns are the native cause, the code shown, the attempts counted and whether a reconnect
  // follows. 'system' and unknown causes mean an unstable tunnel and cost no attempt.
  it.each([
    ['serverFailure', 'CONNECTION_FAILED', 1, true],
    ['system', 'NATIVE_TUNNEL_UNSTABLE', 0, true],
    ['no such cause', 'NATIVE_TUNNEL_UNSTABLE', 0, true],
    ['control_traffic_failed', 'CONTROL_TRAFFIC_FAILED', 1, true],
    ['access_not_active', 'ACCESS_NOT_ACTIVE', 1, false],
    ['user', 'CONNECTION_FAILED', 1, false],
  ])('end a connect: %s gives %s', async (cause, code, attempts, reconnects) => {
    // The delay keeps the connect open, so that the stop arrives while the tunnel is still
    // starting.
    vpn.controls.delayNext('connect', 60_000);
    const call = machine.connect(berlin);
    await pass(100);
    vpn.drop(cause);
    await call;
    expect(machine.getSnapshot()).toMatchObject({ state: 'error', context: { attempts, error: { code } } });
    expect(machine.getSnapshot().reconnectScheduledAt !== null).toBe(reconnects);
  });

  // The first event only claims a stop while the tunnel to paris is up, so it is ignored. The
  // second carries the same cause just as soon, but the tunnel is really down. The cause alone
  // can't settle it; the native side has to be asked.
  it('are ignored as the echo of our own stop, unless the new tunnel is really down', async () => {
    await connected();
    await machine.disconnect();
    await connected(paris);
    await pass(3000);

    machine.notifyNativeVpnStatus(false, { disconnectCause: 'user' });
    await pass();
    expect(state()).toBe('connected');

    vpn.drop('user');
    await pass();
    expect(machine.getSnapshot()).toMatchObject({ state: 'idle', reconnectScheduledAt: null });
  });

  // A tunnel that comes up by itself right after such a stop is taken down instead of adopted. The
  // machine's own reconnect after 2 s counts as the next request and may bring it up.
  it('keep an unstable tunnel down until the next request', async () => {
    vpn.controls.delayNext('connect', 60_000);
    const call = machine.connect(berlin);
    await pass(100);
    vpn.drop('system');
    await call;
    vpn.startFromOutside(uriOf(berlin));
    await pass();
    expect(vpn.connectedUri()).toBeNull();
    expect(context().error?.code).toBe('NATIVE_TUNNEL_UNSTABLE');
    await pass(2000);
    expect(state()).toBe('connected');
  });
});

// The stored URIs let the machine find the location of a foreign tunnel. With unbind() no native
// events reach it, so it learns of the tunnel through syncWithNativeTunnelState() or during a
// connect; tests that need the events call build() again.
describe('a tunnel from outside', () => {
  beforeEach(async () => {
    await storage.setVlessUriById({ frankfurt: uriOf(frankfurt), paris: uriOf(paris) });
    unbind();
  });

  // The start is the one the native side reports, not the moment of adoption: after 90 s
  // connectionTime is 90 and connectedAt is still NOW.
  it('is adopted at the next look, with its start and location', async () => {
    vpn.startFromOutside(uriOf(frankfurt));
    await pass(90_000);
    await machine.syncWithNativeTunnelState();
    expect(machine.getSnapshot()).toMatchObject({
      state: 'connected',
      context: { location: frankfurt, vlessConfig: uriOf(frankfurt), connectionTime: 90 },
    });
    expect(context().connectedAt).toEqual(new Date(NOW));

    vpn.drop('system');
    await machine.syncWithNativeTunnelState();
    expect(machine.getSnapshot()).toMatchObject({ state: 'idle', reconnectScheduledAt: Date.now() + 2000 });
  });

  it('takes the selected location when its server is unknown', async () => {
    await storage.setSelectedLocation(berlin);
    vpn.startFromOutside('vless://somewhere');
    await machine.syncWithNativeTunnelState();
    expect(context().location).toEqual(berlin);
  });

  // The failed connect left the machine in 'error' after a request for paris. The adopted tunnel
  // has to replace location and configuration together, even though the first status question
  // fails.
  it('is shown with its own server, also after a failed connect to another one', async () => {
    build();
    fetchConfig.mockRejectedValue(new Error('no network'));
    await machine.connect(paris);
    expect(state()).toBe('error');
    vpn.controls.failNext('getStatus');
    vpn.startFromOutside(uriOf(frankfurt));
    await pass();
    expect(machine.getSnapshot()).toMatchObject({
      state: 'connected',
      context: { location: frankfurt, vlessConfig: uriOf(frankfurt) },
    });
  });

  // The tunnel came up just before the connect, whose refusal must not swallow that news.
  it('is shown when the connect that came right after it is refused', async () => {
    build();
    setDeviceSlotBlocked(true);
    vpn.startFromOutside(uriOf(frankfurt));
    expect(await machine.connect(paris)).toBe(false);
    await pass();
    expect(machine.getSnapshot()).toMatchObject({ state: 'connected', context: { location: frankfurt } });
  });

  // The refusal left the old tunnel running, so the state is 'connected' and the error stands
  // beside it. An error in the context therefore doesn't mean that no tunnel runs.
  it('is shown when the connect that should have replaced it fails, and why that failed', async () => {
    vpn.startFromOutside(uriOf(frankfurt));
    vpn.refuseNext('VPN_PERMISSION_DENIED');
    await machine.connect(paris);
    await pass();
    expect(machine.getSnapshot()).toMatchObject({
      state: 'connected',
      context: { location: frankfurt, error: { code: 'VPN_PERMISSION_DENIED' } },
    });
  });

  // The status question of the stop takes 6 s, and the tunnel to frankfurt comes up within that
  // time. It must not be taken for the one to berlin that was just stopped.
  it('is shown when it comes up while another one is still being stopped', async () => {
    build();
    await connected();
    vpn.controls.delayNext('getStatus', 6000);
    const stopped = machine.disconnect();
    await pass(1000);
    vpn.startFromOutside(uriOf(frankfurt));
    await pass(5000);
    await stopped;
    expect(machine.getSnapshot()).toMatchObject({ state: 'connected', context: { location: frankfurt } });
  });

  // The first question is still 3.9 s from its answer when the user switches off. The disconnect
  // settles the matter by itself, so isTunnelKnown is true without that answer.
  it('is known not to run once the user has switched off, however early', async () => {
    vpn.controls.delayNext('getStatus', 4000);
    void machine.syncWithNativeTunnelState();
    await pass(100);
    await machine.disconnect();
    expect(machine.getSnapshot()).toMatchObject({ state: 'idle', isTunnelKnown: true });
  });

  // A stored end that has passed isn't enough to stop the tunnel: the account is asked. First it
  // grants a further second, so the tunnel runs on; once that is over and the account says no, the
  // tunnel is stopped.
  it('runs on over the end of a plan that has renewed, and stops when the account confirms the end', async () => {
    vpn.startFromOutside(uriOf(berlin));
    await storage.setString(VPN_ACCESS_VALID_UNTIL_KEY, String(Date.now() - 1000));
    setAccountReader(() => allowVpn(1000));
    await machine.syncWithNativeTunnelState();
    expect(state()).toBe('connected');

    await pass(1000);
    setAccountReader(denyVpn);
    await machine.syncWithNativeTunnelState();
    expect(context().error?.code).toBe('ACCESS_NOT_ACTIVE');
    expect(vpn.connectedUri()).toBeNull();
  });

  // The tunnel is shown before the account has answered, so a slow service doesn't leave the
  // screen without a state. With no answer after 25 s in all, the ended access counts and the
  // tunnel is stopped.
  it('is shown while a slow account is still asked whether the plan has renewed', async () => {
    vpn.startFromOutside(uriOf(berlin));
    await storage.setString(VPN_ACCESS_VALID_UNTIL_KEY, String(Date.now() - 1000));
    setAccountReader(never);
    const sync = machine.syncWithNativeTunnelState();
    await pass(1000);
    expect(machine.getSnapshot()).toMatchObject({ state: 'connected', isTunnelKnown: true });
    await pass(24_000);
    await sync;
    expect(vpn.connectedUri()).toBeNull();
  });

  // A failed read is not a no: stopping here would cut off a user whose access is in order.
  it('runs on while nobody can read whose it is', async () => {
    vpn.startFromOutside(uriOf(berlin));
    simulated.keyValue.controls.failNext('getItem');
    await machine.syncWithNativeTunnelState();
    expect(state()).toBe('connected');
  });

  // It is stopped without ever being shown, so states holds nothing but 'idle'.
  it('is stopped when nobody may use it', async () => {
    await shutVpn();
    vpn.startFromOutside(uriOf(frankfurt));
    await machine.syncWithNativeTunnelState();
    expect(vpn.connectedUri()).toBeNull();
    expect(states).toEqual(['idle']);
  });
});

describe('changing the server', () => {
  // A caller can pass the version of the request it acted on. If a newer one exists, it gets
  // 'superseded' and nothing is touched. The same answer goes to a switch that a connect overtakes
  // while the old tunnel is still stopping.
  it('switches by disconnecting first, unless a newer request came in', async () => {
    await connected();
    const stale = machine.getConnectionIntentVersion() - 1;
    expect(await machine.switchLocation(paris, { expectedIntentVersion: stale })).toBe('superseded');
    expect(state()).toBe('connected');

    expect(await machine.switchLocation(paris)).toBe(true);
    expect(vpn.connectedUri()).toBe(uriOf(paris));

    vpn.controls.delayNext('disconnect', 1000);
    const overtaken = machine.switchLocation(berlin);
    const newer = machine.connect(frankfurt);
    await pass(1000);
    expect(await overtaken).toBe('superseded');
    await newer;
    expect(context().location).toBe(frankfurt);
  });

  it('is under way from the start, so that a newer choice takes its place', async () => {
    await connected();
    vpn.controls.delayNext('disconnect', 1000);
    const switched = machine.switchLocation(paris);
    expect(state()).toBe('disconnecting');
    expect(isUnderWay(machine.getSnapshot())).toBe(true);
    await pass(1000);
    await switched;
    expect(machine.getSnapshot()).toMatchObject({ state: 'connected', isStarting: false });
  });

  // The old tunnel is already being stopped when the read fails. Giving up there would leave the
  // user with none, so the switch has to recover by itself within 3 s.
  it('brings the tunnel back up also when the store is busy just then', async () => {
    await connected();
    vpn.controls.delayNext('disconnect', 1000);
    void machine.switchLocation(paris);
    await pass(500);
    simulated.keyValue.controls.failNext('getItem');
    await pass(3000);
    expect(vpn.connectedUri()).toBe(uriOf(paris));
  });

  // The native side moved the tunnel itself, so location and configuration change while the state
  // stays 'connected': states gets no further entry.
  it('follows the tunnel to another server', async () => {
    await storage.setVlessUriById({ paris: uriOf(paris) });
    await connected();
    await vpn.module.switchServer?.(uriOf(paris));
    await pass();
    expect(snapshots.at(-1)!.context).toMatchObject({ location: paris, vlessConfig: uriOf(paris) });
    expect(states).toEqual(['idle', 'loading_config', 'connecting', 'connected']);
  });

  // The result is false because nothing is connected yet, but the news is kept. When the tunnel is
  // up the context shows frankfurt, not the berlin that was asked for.
  it('applies a switch that was reported before the tunnel was up', async () => {
    vpn.controls.delayNext('connect', 100);
    const call = machine.connect(berlin);
    await pass(50);
    expect(machine.applyNativeServerSwitch(frankfurt, uriOf(frankfurt))).toBe(false);
    await pass(50);
    await call;
    expect(context()).toMatchObject({ location: frankfurt, vlessConfig: uriOf(frankfurt) });
  });

  // Another fingerprint or name leaves the endpoint as it was, so the tunnel stays. A new host
  // does not, and the reconnect uses the configuration that fetchConfig then returns.
  it('reconnects when the location moved to another endpoint only', async () => {
    await connected();
    machine.applySubscriptionUriMapUpdated({ berlin: `${uriOf(berlin)}&fp=chrome#Berlin` });
    await pass();
    expect(nativeCalls('connect')).toBe(1);

    const moved = uriOf(berlin).replace('berlin.example', 'new.example');
    fetchConfig.mockResolvedValue(moved);
    machine.applySubscriptionUriMapUpdated({ berlin: moved });
    await pass();
    expect(vpn.connectedUri()).toBe(moved);
  });
});

describe('an access that ends', () => {
  // The configuration arrives a second after the access was shut and must not start a tunnel any
  // more. The foreign tunnel to paris, running since before, has to go as well.
  it('calls off a connect on its way', async () => {
    vpn.startFromOutside(uriOf(paris));
    fetchConfig.mockImplementationOnce(() => pass(1000).then(() => uriOf(berlin)));
    const call = machine.connect(berlin);
    await pass();
    await shutVpn();
    await machine.syncWithNativeTunnelState();
    await call;
    await pass(5000);
    expect(states).toEqual(['idle', 'loading_config', 'idle']);
    expect(vpn.connectedUri()).toBeNull();
  });

  // The stored month is over, and the account answers only through a running tunnel. Refusing
  // until it answers would lock the user out, so the machine connects without its word: after 7 s
  // of silence in front, at once in the background.
  it.each([
    ['active', 7000],
    ['background', 0],
  ] as const)(
    'lets the tunnel bring the news of a new month where nothing else can, and obeys it (%s)',
    async (place, silenceMs) => {
      const plan = { id: '1', status: 'free', canConnect: true };
      const learn = (news: object) => persistVpnSubscriptionAccess({ ...plan, ...news });
      let news = { canConnect: true, trafficResetAt: new Date(NOW + 1000).toISOString() };
      await learn(news);
      // Reads news at the time of each call, so changing that variable changes what the account
      // says next.
      setAccountReader(() => (vpn.connectedUri() ? learn(news) : never()));
      await pass(1000);
      world.appState.set(place);
      void machine.connect(berlin);
      news = { canConnect: true, trafficResetAt: new Date(NOW + 60_000).toISOString() };
      await pass(silenceMs + 100);
      expect(state()).toBe('connected');

      await machine.disconnect();
      await pass(60_000);
      void machine.connect(berlin);
      // The second new month brings a no. The tunnel that fetched this news has to be taken down
      // by it.
      Object.assign(news, { canConnect: false, trafficExhausted: true });
      await pass(silenceMs + 100);
      expect(machine.getSnapshot()).toMatchObject({
        state: 'error',
        context: { error: { code: 'ACCESS_NOT_ACTIVE' } },
      });
      expect(vpn.connectedUri()).toBeNull();
      world.appState.set('active');
      setAccountReader(null);
    },
  );

  // For an access marked as renewing, a service that stays silent doesn't count as a no: two hours
  // after the stored end the tunnel still runs.
  it('leaves a tunnel alone that crosses the end of a free month without a word of the service', async () => {
    await storage.setString(APP_STORAGE_KEYS.vpnAccessRenews, 'true');
    await storage.setString(VPN_ACCESS_VALID_UNTIL_KEY, String(NOW + 30_000));
    setAccountReader(never);
    await connected();
    await pass(2 * 3_600_000);
    expect(state()).toBe('connected');
    setAccountReader(null);
  });
});

describe('while connected', () => {
  // Ten seconds may bring ten snapshots and no more, although time and traffic change together.
  // Once the access is denied, the tunnel has to end within 50 s, and the service is told that the
  // device has disconnected.
  it('tells about one snapshot a second and ends the tunnel with the access', async () => {
    await connected();
    snapshots.length = 0;
    await pass(10_000);
    expect(snapshots).toHaveLength(10);
    expect(context().connectionTime).toBe(10);
    expect(context().stats.bytesReceived).toBeGreaterThan(0);

    await denyVpn();
    setAccountReader(denyVpn);
    await pass(50_000);
    expect(context().error?.code).toBe('ACCESS_NOT_ACTIVE');
    setAccountReader(null);
    expect(vpn.connectedUri()).toBeNull();
    expect(apiService.touchCurrentDeviceActivity).toHaveBeenLastCalledWith('disconnected', { force: true });
  });
});

describe('retrying by hand', () => {
  beforeEach(async () => {
    // A stop by the user ends the automatic reconnects, so that only the one by hand is left.
    vpn.controls.delayNext('connect', 60_000);
    const call = machine.connect(berlin);
    await pass(100);
    vpn.drop('user');
    await call;
    expect(machine.getSnapshot()).toMatchObject({ state: 'error', reconnectScheduledAt: null });
  });

  it('connects after the wait and shows when', async () => {
    const call = machine.retry();
    await pass();
    expect(machine.getSnapshot().reconnectScheduledAt).toBe(Date.now() + 2000);
    await pass(2000);
    await call;
    expect(machine.getSnapshot()).toMatchObject({ state: 'connected', reconnectScheduledAt: null });
  });

  // The scheduled reconnect needs a retryable failure first, which the refused connect supplies.
  // Either way the new error replaces the old one, and getRefusal() stays null.
  it.each(['by hand', 'by itself'])(
    'says when the access has ended since the last failure: %s',
    async (how) => {
      if (how === 'by itself') {
        vpn.refuseNext('CONNECTION_TIMEOUT');
        await machine.connect(berlin);
      }
      await denyVpn();
      setAccountReader(denyVpn);
      // When the reconnect comes by itself this is false, and awaiting it below does nothing.
      const call = how === 'by hand' && machine.retry();
      await pass(2000);
      await call;
      expect(state()).toBe('error');
      expect(context().error).toMatchObject({ code: 'ACCESS_NOT_ACTIVE', retryable: false });
      // Screens would say the same twice.
      expect(machine.getRefusal()).toBeNull();
      setAccountReader(null);
    },
  );

  // The retry is still waiting when another tunnel comes up, drops and is left to the system. When
  // its 2 s are over it has to withdraw its time, or a reconnect that won't come would stay
  // announced.
  it('is told to be over when a tunnel came up meanwhile', async () => {
    const call = machine.retry();
    await pass(500);
    vpn.startFromOutside(uriOf(berlin));
    await pass();
    vpn.dropAndRestore(60_000);
    await pass(2000);
    await call;
    expect(snapshots.at(-1)).toMatchObject({ state: 'idle', reconnectScheduledAt: null });
  });

  // The one native connect is that of beforeEach: the retry makes none, even 10 s later.
  it('is given up by a disconnect', async () => {
    const call = machine.retry();
    await pass(500);
    await machine.disconnect();
    await call;
    await pass(10_000);
    expect(machine.getSnapshot()).toMatchObject({ state: 'idle', reconnectScheduledAt: null });
    expect(nativeCalls('connect')).toBe(1);
  });
});

describe('subscribers', () => {
  // The first subscriber disconnects from within a notification, and the second throws on most of
  // them. The third must still hear 'connected' before 'disconnecting', so a change made during a
  // notification has to wait until all have been told of the current one.
  it('hear everything in one order, whatever the others do', async () => {
    const heard: string[] = [];
    machine.subscribe((snapshot) => {
      if (snapshot.state === 'connected') void machine.disconnect();
    });
    machine.subscribe((snapshot) => {
      if (snapshot.state !== 'idle') throw new Error('broken screen');
    });
    machine.subscribe(({ state, isStarting }) => heard.push(isStarting ? 'starting' : state));
    await machine.connect(berlin);
    await pass();
    expect(heard.join(' ')).toBe('idle starting loading_config connecting connected disconnecting idle');
    expect(vpn.connectedUri()).toBeNull();
  });

  // The context is frozen, so assigning to it throws. Its stats accept the write, but it must not
  // reach the machine's own numbers.
  it('cannot change the machine through a snapshot', async () => {
    const before = machine.getSnapshot();
    expect(() => Object.assign(before.context, { attempts: 9 })).toThrow();
    before.context.stats.bytesSent = 9;
    expect(context()).toMatchObject({ attempts: 0, stats: { bytesSent: 0 } });
  });
});
