/*
 * Plays out what happens to a running tunnel when its server dies, refuses or loses the network,
 * with the whole machine at work on simulated servers. Each test starts a connect without awaiting
 * it, lets time go by with pass, causes a failure and then looks at which address the tunnel has.
 * The outcomes rest on the verdict in destination.ts: a silent server is blamed at once if others
 * answer, one that answers gets a second try, and none is blamed when all are silent.
 */
import { storage } from '@/core/storage';
import { automaticLocation } from '@/core/storedChoices';
import { simulated } from '@/platform/testing';
import { createLocationChoice } from './locationChoice';
import { endConnection, hostOf, pass, place, prepareConnection, uriOf } from './testConnection';
import { vpnMachine } from './vpnMachine';

const { vpn, world } = simulated;
/**
 * The pings decide who stands in. After berlin, frankfurt (30) is the next regular one of its
 * country and vienna (25) the fastest regular one of all; mobile would beat both with 5, but is a
 * cellular server.
 */
const mobile = place('mobile', 'DE', { ping: 5, isLte: true });
const berlin = place('berlin', 'DE', { ping: 20 });
const frankfurt = place('frankfurt', 'DE', { ping: 30 });
const vienna = place('vienna', 'AT', { ping: 25 });
const all = [berlin, mobile, frankfurt, vienna];

beforeEach(async () => {
  await prepareConnection(all);
  vpn.configure({ latencyMs: 150 });
  vpn.grant({ permission: true, dataConsent: true });
  all.forEach((each) => vpn.setPing(hostOf(each), each.ping!));
});
afterEach(async () => {
  vpn.configure({ latencyMs: 0 });
  await endConnection();
});

test.each([
  ['by hand, for the next of its country', false, 'active', frankfurt],
  ['by hand, for the next of its country, in the pocket', false, 'background', frankfurt],
  ['by the application, for the fastest', true, 'active', vienna],
  ['by the application, for the fastest, in the pocket', true, 'background', vienna],
] as const)('a tunnel whose server dies leaves it: %s', async (_case, isAutomatic, appState, next) => {
  await automaticLocation.write(isAutomatic);
  void vpnMachine.connect(isAutomatic ? null : berlin);
  await pass(3000);
  expect(vpn.connectedUri()).toBe(uriOf(berlin));
  world.appState.set(appState);
  // The host dies before the drop, so that measuring it after the failure finds it silent and one
  // failure is enough to leave it.
  vpn.setHostDead(hostOf(berlin));
  vpn.drop('serverFailure');
  await pass(4000);
  expect(vpn.connectedUri()).toBe(uriOf(next));
  // What stands in is nobody's choice.
  expect((await storage.getSelectedLocation())?.id).toBe('berlin');
  world.appState.set('active');
});

test.each(['active', 'background'] as const)(
  'a server that takes each tunnel and soon lets nothing through is left at the second drop: %s',
  async (appState) => {
    void vpnMachine.connect(berlin);
    await pass(1000);
    world.appState.set(appState);
    // Berlin still answers pings, so its first drop is forgiven and the tunnel returns there. The
    // second comes about 35 seconds later, counts, and sends it to frankfurt: holding for 30
    // seconds doesn't earn another second try.
    for (const next of [berlin, frankfurt]) {
      await pass(30_000);
      vpn.drop('CONTROL_TRAFFIC_FAILED');
      await pass(5000);
      expect(vpn.connectedUri()).toBe(uriOf(next));
    }
    // A tunnel that held may break once.
    await pass(60_000);
    // After a full minute the second try is granted anew, so this drop leaves the tunnel on
    // frankfurt.
    vpn.drop('CONTROL_TRAFFIC_FAILED');
    await pass(5000);
    expect(vpn.connectedUri()).toBe(uriOf(frankfurt));
    world.appState.set('active');
  },
);

test('in the pocket, a tunnel that broke is back at once though some server is silent', async () => {
  void vpnMachine.connect(berlin);
  await pass(1000);
  world.appState.set('background');
  // The verdict takes the first answer among the other servers, so a silent one must not hold up
  // the return beyond the 500 ms below.
  vpn.setHostDead(hostOf(mobile));
  vpn.drop('serverFailure');
  await pass(500);
  expect(vpn.connectedUri()).toBe(uriOf(berlin));
  world.appState.set('active');
});

test.each([
  ['by hand', false, 'frankfurt'],
  ['on automatic', true, 'vienna'],
])(
  'who switches off and on again leaves a server that refuses tunnels, until it is picked: %s',
  async (_case, isAutomatic, next) => {
    await automaticLocation.write(isAutomatic);
    await storage.setSelectedLocation(berlin);
    // One switch on and off. The location is read before the disconnect, and shows where this
    // press went even if the tunnel was refused.
    const press = async ({ isRefused = true } = {}) => {
      if (isRefused) vpn.refuseNext('CONTROL_TRAFFIC_FAILED');
      void vpnMachine.connect();
      await pass(1000);
      const { location } = vpnMachine.getSnapshot().context;
      void vpnMachine.disconnect();
      await pass(1000);
      return location?.id;
    };
    expect([await press(), await press(), await press({ isRefused: false })]).toEqual([
      'berlin',
      'berlin',
      next,
    ]);
    const { choose } = createLocationChoice({ storage, vpn: vpnMachine });
    await choose(berlin, { wasAutomatic: isAutomatic, leave: () => undefined });
    // Both presses are refused again, yet both go to berlin: picking it lifts the old failure and
    // also renews the second try. Without the latter, the first refusal would count and the second
    // press would go elsewhere.
    expect([await press(), await press()]).toEqual(['berlin', 'berlin']);
  },
);

test('a commuter’s tunnel comes back where it was, however often the network goes', async () => {
  void vpnMachine.connect(berlin);
  await pass(1000);
  world.appState.set('background');
  for (let rides = 0; rides < 6; rides++) {
    // With every host silent, the verdict is that no server is to blame, so six such rides in a
    // row must not add up against berlin.
    all.forEach((each) => vpn.setHostDead(hostOf(each)));
    vpn.drop('serverFailure');
    await pass(5000);
    all.forEach((each) => vpn.setHostDead(hostOf(each), false));
    simulated.setNetwork('none');
    await pass(4000);
    simulated.setNetwork('cellular');
    await pass(70_000);
  }
  expect(vpn.connectedUri()).toBe(uriOf(berlin));
  world.appState.set('active');
});

test('once the machine has given up, a tunnel that the system brings back is kept up again', async () => {
  void vpnMachine.connect(berlin);
  await pass(1000);
  all.forEach((each) => vpn.setHostDead(hostOf(each)));
  vpn.drop('serverFailure');
  await pass(60_000);
  expect(vpnMachine.getSnapshot()).toMatchObject({ state: 'error', reconnectScheduledAt: null });

  all.forEach((each) => vpn.setHostDead(hostOf(each), false));
  // The tunnel comes up without a call to connect, and the machine must take it over to restore it
  // after the drop.
  vpn.startFromOutside(uriOf(berlin));
  await pass(1000);
  vpn.drop('serverFailure');
  await pass(5000);
  expect(vpn.connectedUri()).toBe(uriOf(berlin));

  // After a disconnect the same start from outside obliges the machine to nothing: the tunnel that
  // drops stays down.
  void vpnMachine.disconnect();
  await pass(10_000);
  vpn.startFromOutside(uriOf(berlin));
  await pass(1000);
  vpn.drop('serverFailure');
  await pass(5000);
  expect(vpn.connectedUri()).toBeNull();
});
