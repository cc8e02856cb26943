/*
 * Throws a random but repeatable series of user actions, system events and faults at the VPN
 * machine, then makes one last request and checks that its outcome stands. Each seed drives a
 * single number generator that picks the events, their arguments and the pauses between them, so a
 * failing seed can be replayed. The machine, the simulated tunnel and a subscriber must agree in
 * the end.
 */
import { storage } from '@/core/storage';
import { VPN_SUBSCRIPTION_ACCESS_KEY } from '@/core/subscription';
import { simulated } from '@/platform/testing';
import { endConnection, pass, place, prepareConnection, uriOf } from './testConnection';
import { vpnMachine } from './vpnMachine';

const { vpn, world } = simulated;
const places = [place('berlin', 'DE'), place('frankfurt', 'DE'), place('paris', 'FR')];
const CAUSES = ['user', 'serverFailure', 'system', 'configChanged', 'control_traffic_failed'];
const REFUSALS = ['CONTROL_TRAFFIC_FAILED', 'CONNECTION_TIMEOUT', 'unknown'];
const SLOW = ['connect', 'disconnect', 'getStatus'];

/** Always the same numbers for a seed, each below `limit`. */
function numbersFrom(seed: number) {
  let state = seed * 7919;
  return (limit: number) => {
    // The product can exceed what a double holds exactly, but it is rounded the same way in each
    // run. Seed 1 starts at 7919 and moves to 626273788, about 0.29 of the modulus, so a limit of
    // 10 gives 2.
    state = (state * 1103515245 + 12345) % 2147483648;
    return Math.floor((state / 2147483648) * limit);
  };
}

/** Everything that users, the system and the backend do to a connection. */
function disturbances(below: (limit: number) => number): (() => unknown)[] {
  const any = <T>(list: readonly T[]): T => list[below(list.length)]!;
  const isStopping = () => vpnMachine.getSnapshot().state === 'disconnecting';
  // The numbers are drawn when an entry runs, not when the list is built; the order of the draws
  // is part of what a seed repeats.
  return [
    () => vpnMachine.connect(any(places)),
    () => vpnMachine.connect(),
    () => vpnMachine.disconnect(),
    () => vpnMachine.switchLocation(any(places)),
    () => vpnMachine.retry(),
    () => vpnMachine.reset(),
    () => vpnMachine.syncWithNativeTunnelState(),
    () => vpn.drop(any(CAUSES)),
    () => isStopping() || vpn.dropAndRestore(below(4000)),
    () => isStopping() || vpn.startFromOutside(uriOf(any(places))),
    () => vpn.refuseNext(any(REFUSALS)),
    () => vpn.controls.delayNext(any(SLOW), below(any([500, 5000, 150_000]))),
    () => storage.setString(VPN_SUBSCRIPTION_ACCESS_KEY, String(below(2) === 0)),
    () => world.appState.set(any(['active', 'background'])),
    () => simulated.setNetwork(any(['wifi', 'cellular', 'none'])),
  ];
}

beforeEach(() => prepareConnection(places));
afterEach(endConnection);

it.each(Array.from({ length: 150 }, (_, index) => index + 1))(
  'the last request wins over whatever happened before it (%i)',
  async (seed) => {
    const below = numbersFrom(seed);
    const disturb = disturbances(below);
    let heard = vpnMachine.getSnapshot();
    const unsubscribe = vpnMachine.subscribe((snapshot) => {
      heard = snapshot;
    });
    // Between 2 and 11 events; seed 1 draws a 2 here and gets 4.
    for (let left = 2 + below(10); left > 0; left--) {
      // Not awaited, so that later events hit requests that are still running.
      void disturb[below(disturb.length)]!();
      // About one event in three follows without a pause. The nested draw favours short pauses,
      // all below 6 seconds.
      if (below(3) > 0) await pass(below(below(6000) + 1));
    }
    // Planned faults, network, visibility and access are put right first, so that nothing but
    // leftovers of the earlier events could spoil the last request.
    vpn.controls.reset();
    simulated.setNetwork('wifi');
    world.appState.set('active');
    await storage.setString(VPN_SUBSCRIPTION_ACCESS_KEY, 'true');

    const target = seed % 2 === 0 ? places[below(places.length)]! : null;
    const request = target ? vpnMachine.switchLocation(target) : vpnMachine.disconnect();
    // Time has to pass before the request is awaited, as it may depend on simulated timers. It
    // also outlasts the longest planned delay of 150 seconds.
    await pass(400_000);
    await request;
    expect(vpnMachine.getSnapshot()).toMatchObject({
      state: target ? 'connected' : 'idle',
      reconnectScheduledAt: null,
      isStarting: false,
      ...(target && { context: { location: { id: target.id }, vlessConfig: uriOf(target) } }),
    });
    expect(vpn.connectedUri()).toBe(target && uriOf(target));
    expect(heard.state).toBe(vpnMachine.getSnapshot().state);
    expect(heard.reconnectScheduledAt).toBeNull();
    unsubscribe();
  },
);
