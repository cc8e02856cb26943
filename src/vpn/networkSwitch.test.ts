/*
 * Takes a simulated tunnel through changes between Wi-Fi and cellular, and checks where it ends
 * up, what is recorded and what is announced. `watchFrom` connects and then starts the watcher,
 * and `change` sets the network and gives the watcher time to act. The outcome is read from the
 * native side's address, the machine's location, the stored origin and the analytics events, which
 * are collected anew for each test.
 */
import { apiService } from '@/api/apiService';
import { forgetFailure, markFailed } from '@/catalogue/failedServers';
import { setAnalytics } from '@/core/analyticsPort';
import { saveOfflineSession } from '@/core/offlineSession';
import type { Location, Subscription } from '@/core/records';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { shutVpn } from '@/core/testing';
import { simulated } from '@/platform/testing';
import { registerNetworkSwitchWatcher } from './networkSwitch';
import { done, endConnection, hostOf, pass, place, prepareConnection, uriOf } from './testConnection';
import { vpnMachine } from './vpnMachine';

const { vpn, setNetwork } = simulated;
/**
 * The pings decide the outcomes: `mobile` at 120 is within the allowance of 100 * 1.25 = 125 for a
 * tunnel at `berlin`, and `frankfurt` is the fastest regular server. `paris` beats them all but
 * lies in another country, so no move may lead there.
 */
const berlin = place('berlin', 'DE', { ping: 100 });
const frankfurt = place('frankfurt', 'DE', { ping: 60 });
const mobile = place('mobile', 'DE', { ping: 120, isLte: true });
const paris = place('paris', 'FR', { ping: 10, isLte: true });

type Properties = Record<string, unknown>;
let events: [string, Properties][];
let remove = () => {};

const decisions = () =>
  events
    .filter(([name]) => name === 'network_switch_decision')
    .map(([, { action, reason, current_reachable }]) => [action, reason, current_reachable]);
const results = () =>
  events
    .filter(([name]) => name === 'network_switch_result')
    .map(([, { method, error_code }]) => [method, error_code]);
/**
 * Counts the attempts at delivery, not the moves: an event that is sent again shows up again.
 */
const announced = () =>
  jest
    .mocked(apiService.ingestUserEvent)
    .mock.calls.filter(([type]) => type === 'network_switched_to_lte')
    .map(([, payload]) => payload as Properties);
const origin = () => storage.getString(APP_STORAGE_KEYS.networkSwitchOriginLocationId);
const usedLocation = () => vpnMachine.getSnapshot().context.location?.id;
const setPing = (location: Location, ping: number) => vpn.setPing(hostOf(location), ping);

/** The watcher looks a moment after the change. */
async function change(type: 'wifi' | 'cellular'): Promise<void> {
  setNetwork(type);
  await pass(1300);
}

async function watchFrom(location: Location): Promise<void> {
  await done(vpnMachine.connect(location));
  remove = registerNetworkSwitchWatcher();
  await pass(1300);
}

beforeEach(async () => {
  events = [];
  setAnalytics({ trackNow: (name, properties = {}) => events.push([name, properties]) });
  await prepareConnection([berlin, frankfurt, mobile, paris]);
  // The simulated servers answer with the pings of the catalogue until a test sets others.
  for (const location of [berlin, frankfurt, mobile, paris]) setPing(location, location.ping!);
});
afterEach(async () => {
  remove();
  // One case marks this server as failed, which would keep it from being chosen in later tests.
  forgetFailure(mobile);
  setAnalytics(null);
  await endConnection();
});

it('moves the running tunnel to a cellular server and back', async () => {
  await watchFrom(berlin);
  await change('cellular');
  expect(vpn.connectedUri()).toBe(uriOf(mobile));
  expect(usedLocation()).toBe('mobile');
  expect(await origin()).toBe('berlin');

  await pass(30_000);
  await change('wifi');
  expect(vpn.connectedUri()).toBe(uriOf(berlin));
  expect(await origin()).toBeNull();
  expect(decisions()).toEqual([
    ['switch', 'lte_preferred', true],
    ['switch', 'returned_to_origin', true],
  ]);
  expect(results()).toEqual([
    ['fast', null],
    ['fast', null],
  ]);
  // Longer than the three waits of a delivery together, 1.5 + 5 + 15 = 21.5 seconds.
  await pass(30_000);
  expect(announced()).toMatchObject([
    { old_location_id: 'berlin', new_location_id: 'mobile', direction: 'to_cellular' },
    { old_location_id: 'mobile', new_location_id: 'berlin', direction: 'to_wifi' },
  ]);
});

describe('while another application is in front', () => {
  beforeEach(async () => {
    await watchFrom(berlin);
    await pass(9000);
    simulated.world.appState.set('background');
  });

  // Out of sight 10 ms have to do, where `change` allows 1300 in front.
  it('moves the tunnel at once', async () => {
    setNetwork('cellular');
    await pass(10);
    expect(usedLocation()).toBe('mobile');
    setNetwork('wifi');
    await pass(10);
    expect(usedLocation()).toBe('berlin');
  });

  it('leaves a tunnel down that the user stops meanwhile', async () => {
    vpn.controls.delayNext('measureTcpPing', 1000);
    setNetwork('cellular');
    await pass(500);
    // Falls into the measuring. `carryOut` then finds the intent overtaken and returns true, so
    // that nothing is connected or tried again.
    vpn.drop('user');
    await pass(10_000);
    expect(vpn.connectedUri()).toBeNull();
  });

  it('follows a change that comes during a long move', async () => {
    vpn.controls.delayNext('switchServer', 5000);
    setNetwork('cellular');
    await pass(1000);
    // `switchServer` still has about 4 seconds to go. A move asked for during that time is refused
    // with false, so the return has to be tried again when the first move is over.
    setNetwork('wifi');
    await pass(10_000);
    expect(usedLocation()).toBe('berlin');
  });

  it('moves a tunnel that dropped with the old network as soon as it is back', async () => {
    // For these 3 seconds the machine isn't connected, and a move is refused until it is.
    vpn.controls.delayNext('connect', 3000);
    setNetwork('none');
    vpn.drop('serverFailure');
    setNetwork('cellular');
    await pass(5000);
    expect(usedLocation()).toBe('mobile');
    expect(vpn.connectedUri()).toBe(uriOf(mobile));
  });
});

it('leaves a tunnel alone that was up on cellular at the start', async () => {
  setNetwork('cellular');
  await watchFrom(berlin);
  await pass(30_000);
  expect(decisions()).toEqual([]);
  await change('wifi');
  // No move led to cellular here, so no origin was stored to return to.
  expect(decisions()).toEqual([['skipped', 'no_origin_marker', null]]);
});

it('knows a cellular network under the tunnel by its cost', async () => {
  await watchFrom(berlin);
  // The type names only the tunnel, so the cost is the one sign of what lies beneath it.
  simulated.world.network.set((state) => ({ ...state, type: 'vpn', isConnectionExpensive: true }));
  await pass(1300);
  expect(usedLocation()).toBe('mobile');
});

describe('on a cellular network', () => {
  // With `berlin` at 100 the limit is 125, so 126 is too slow; without a known ping any speed will
  // do. When `mobile` has failed or is silent, the best one left is `frankfurt`, which is no
  // cellular server and thus no reason to leave a working tunnel. Only when the tunnel's own
  // server is gone does a regular one become the target.
  it.each([
    [
      'the cellular server is within the allowance',
      berlin,
      () => setPing(mobile, 125),
      'lte_preferred',
      'mobile',
    ],
    ['it is slower than that', berlin, () => setPing(mobile, 126), 'lte_ping_worse', 'berlin'],
    [
      'the ping is not known',
      { ...berlin, ping: undefined },
      () => setPing(mobile, 900),
      'lte_preferred',
      'mobile',
    ],
    ['it is there already', mobile, () => undefined, 'already_best', 'mobile'],
    ['the cellular server has failed of late', berlin, () => markFailed(mobile), 'current_ok', 'berlin'],
    ['no cellular server answers', berlin, () => vpn.setHostDead(hostOf(mobile)), 'current_ok', 'berlin'],
    [
      'its own server is gone',
      mobile,
      () => vpn.setHostDead(hostOf(mobile)),
      'current_unreachable',
      'frankfurt',
    ],
  ])('decides when %s', async (_case, from, prepare, reason, expected) => {
    await watchFrom(berlin);
    // Tells the machine of another location, as `switchFast` does after a native move. It comes
    // before the change, so that the decision starts from there.
    if (from !== berlin) vpnMachine.applyNativeServerSwitch(from, uriOf(from));
    prepare();
    await change('cellular');
    expect(decisions().map(([, why]) => why)).toEqual([reason]);
    expect(usedLocation()).toBe(expected);
  });

  // The place "berlin" leaves only the dead server open to the account, so there is no candidate
  // and the tunnel stays. The place "de" covers the country, and `mobile` may be taken.
  it.each([
    ['berlin', 'berlin'],
    ['de', 'mobile'],
  ])('keeps a free account within its place "%s"', async (defaultLocationId, expected) => {
    const subscription = { id: '1', status: 'free', canConnect: true, defaultLocationId } as Subscription;
    await saveOfflineSession({ subscription });
    await watchFrom(berlin);
    vpn.setHostDead(hostOf(berlin));
    await change('cellular');
    expect(usedLocation()).toBe(expected);
    expect(vpnMachine.getSnapshot().state).toBe('connected');
  });

  it('does nothing when switched off', async () => {
    await storage.setString(APP_STORAGE_KEYS.networkSwitchEnabled, 'false');
    await watchFrom(berlin);
    await change('cellular');
    // Switching it on later doesn't bring back the change that was passed over.
    await storage.setString(APP_STORAGE_KEYS.networkSwitchEnabled, 'true');
    await pass(30_000);
    expect(decisions()).toEqual([['skipped', 'auto_switch_disabled', null]]);
  });

  it('gives up a tunnel that does not come up in time', async () => {
    // No connect comes first, so each of the three attempts finds the machine idle.
    remove = registerNetworkSwitchWatcher();
    await pass(1300);
    await change('cellular');
    await pass(60_000);
    expect(decisions().map(([, reason]) => reason)).toEqual([
      'vpn_state_idle',
      'vpn_state_idle',
      'vpn_state_idle',
      'pending_attempts_exhausted',
    ]);
  });
});

describe('when the running tunnel cannot be moved', () => {
  beforeEach(async () => {
    await watchFrom(berlin);
    // Only the next call fails, which sends `carryOut` on to `switchLocation`.
    vpn.controls.failNext('switchServer');
  });

  it('connects anew', async () => {
    await change('cellular');
    expect(vpn.connectedUri()).toBe(uriOf(mobile));
    expect(results()).toEqual([['reconnect', null]]);
    // Where the user wants to be.
    expect(await storage.getSelectedLocation()).toMatchObject({ id: 'berlin' });
  });

  it('does not take a failed connect for a move, and tries again', async () => {
    vpn.refuseNext('CONNECTION_TIMEOUT');
    await change('cellular');
    expect(vpnMachine.getSnapshot().state).toBe('error');
    expect(results()).toEqual([['reconnect', 'SWITCH_FAILED']]);
    // The origin is stored before the attempt, so a failed move leaves the way back in place. The
    // announcement comes only after a success.
    expect(await origin()).toBe('berlin');

    await pass(20_000);
    expect(announced()).toEqual([]);
    expect(usedLocation()).toBe('mobile');
    expect(await origin()).toBe('berlin');
    await change('wifi');
    expect(usedLocation()).toBe('berlin');
  });

  it('keeps the way back when the session refuses', async () => {
    await shutVpn();
    await change('cellular');
    // A refusal isn't tried again: `carryOut` records it and returns true, without touching the
    // origin.
    expect(results()).toEqual([['reconnect', 'SESSION_NOT_ALLOWED']]);
    expect(await origin()).toBe('berlin');
  });

  it('leaves the connection to a user who acts meanwhile', async () => {
    vpn.controls.delayNext('switchServer', 1000);
    await change('cellular');
    await done(vpnMachine.disconnect());
    await pass(5000);
    expect(vpnMachine.getSnapshot().state).toBe('idle');
    // The move was overtaken, which counts neither as a success nor as a failure.
    expect(results()).toEqual([]);
  });

  it('keeps no way back from a server that the user picks while the others are measured', async () => {
    vpn.controls.delayNext('measureTcpPing', 1000);
    await change('cellular');
    await done(vpnMachine.switchLocation(frankfurt));
    await pass(5000);
    // The user's choice changes the intent while the pings are read, and `carryOut` checks that
    // before it stores an origin. Otherwise the return to Wi-Fi would take the tunnel away from
    // `frankfurt`.
    expect(await origin()).toBeNull();
    await change('wifi');
    expect(usedLocation()).toBe('frankfurt');
  });
});

describe('back on Wi-Fi', () => {
  // Starts on cellular, so that the watcher sees no change yet, and writes by hand the origin that
  // a move would have left.
  const returnTo = async (originId: string) => {
    setNetwork('cellular');
    await watchFrom(mobile);
    await storage.setString(APP_STORAGE_KEYS.networkSwitchOriginLocationId, originId);
  };

  // `paris` is listed, but an origin is looked for only in the country of the current server.
  it.each([
    ['mobile', ['stay', 'already_at_origin', null]],
    ['paris', ['skipped', 'origin_unavailable', null]],
  ])('forgets the origin "%s" that it cannot return to', async (id, decision) => {
    await returnTo(id);
    await change('wifi');
    expect(decisions()).toEqual([decision]);
    expect(await origin()).toBeNull();
  });

  it('goes to a regular server of the country when the origin is gone from the list', async () => {
    // An id missing from the list may belong to a renewed line. As the tunnel is on a cellular
    // server, the fastest regular one stands in: `frankfurt` with 60 against `berlin` with 100.
    await returnTo('gone');
    await change('wifi');
    expect(usedLocation()).toBe('frankfurt');
    expect(await origin()).toBeNull();
  });

  it('returns also after a time without any network', async () => {
    await returnTo('berlin');
    setNetwork('none');
    await pass(5000);
    await change('wifi');
    expect(usedLocation()).toBe('berlin');
  });

  it('tries an origin that does not answer the next time', async () => {
    await returnTo('berlin');
    vpn.setHostDead(hostOf(berlin));
    await change('wifi');
    // This decision counts as final for the present change, so nothing more is tried until the
    // network changes again.
    expect(decisions()).toEqual([['stay', 'origin_unreachable', false]]);

    vpn.setHostDead(hostOf(berlin), false);
    setNetwork('cellular');
    await pass(1300);
    await storage.setString(APP_STORAGE_KEYS.networkSwitchOriginLocationId, 'berlin');
    await change('wifi');
    expect(usedLocation()).toBe('berlin');
  });
});

it('announces no move of an account that has left meanwhile', async () => {
  await watchFrom(berlin);
  await pass(5000);
  await change('cellular');
  expect(results()).toHaveLength(1);
  // The move is done after 1300 ms, but the first delivery waits 1500, so the session ends in
  // between and the event is dropped unsent.
  storage.invalidateSession();
  await pass(30_000);
  expect(announced()).toEqual([]);
});

it('announces a move once, however often the delivery fails', async () => {
  await watchFrom(berlin);
  await pass(5000);
  jest.mocked(apiService.ingestUserEvent).mockResolvedValue({ success: false });
  await change('cellular');
  await pass(30_000);
  // The first attempt queues the event and the later ones only flush the queue: several sendings,
  // but a single entry.
  expect(announced().length).toBeGreaterThan(1);
  const queue = JSON.parse((await storage.getString('@corvath:event_queue_v1')) ?? '[]') as {
    type: string;
  }[];
  expect(queue.map(({ type }) => type)).toEqual(['network_switched_to_lte']);
});
