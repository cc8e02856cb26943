/*
 * Drives the widget's connect and disconnect requests through the bridge and the VPN machine on a
 * simulated platform. A request arrives either as a link event, sent by `press`, or as an action
 * kept on the native side with `background.pressWidget`, which the bridge fetches after its first
 * delay or on a return to the foreground. The tests move time on with `pass`, then read the
 * outcome from the simulated tunnel, the machine's snapshot and storage. Each test installs its
 * own bridge and removes it before the connection is ended.
 */
import { appEvents } from '@/core/events';
import { storage } from '@/core/storage';
import { VPN_SUBSCRIPTION_ACCESS_KEY } from '@/core/subscription';
import { allowVpn, shutVpn } from '@/core/testing';
import { simulated } from '@/platform/testing';
import { done, endConnection, pass, place, prepareConnection, uriOf } from './testConnection';
import { setAccountReader } from './gates';
import { vpnMachine } from './vpnMachine';
import { installWidgetVpnBridge } from './widgetActions';

const { background, vpn, world } = simulated;
const berlin = place('berlin', 'DE', { ping: 40 });
const paris = place('paris', 'FR', { ping: 30 });
let remove: () => void;

const press = (action: 'connect' | 'disconnect', locationId?: string) =>
  appEvents.emit('ZavoruzAzuDeepLink', { action, locationId });
const allow = (on: boolean) => (on ? allowVpn() : shutVpn());
const automatic = () => storage.getString('@corvath:smart_location_mode');
const connects = () => vpn.controls.calls.filter(({ operation }) => operation === 'connect').length;

beforeEach(async () => {
  await prepareConnection([berlin, paris]);
  remove = installWidgetVpnBridge();
});
afterEach(async () => {
  remove();
  await endConnection();
});

describe('a press on the widget', () => {
  // The first test of this file: after it, the machine knows whether a tunnel runs.
  it('leaves a tunnel as it is that has run since before the start', async () => {
    const kept = { uri: uriOf(berlin), startedAt: 1, permission: true, dataConsent: true };
    vpn.configure({ load: () => JSON.stringify(kept) });
    // Until this slow status arrives the machine doesn't know of the tunnel. The press has to wait
    // for it; then it finds 'connected' and returns without connecting to Paris.
    vpn.controls.delayNext('getStatus', 800);
    press('connect', 'paris');
    await pass(2000);
    expect(vpnMachine.getSnapshot().state).toBe('connected');
    expect(connects()).toBe(0);
  });

  it('connects to its location and disconnects', async () => {
    await storage.setString('@corvath:network_switch_origin_location_id', 'paris');
    press('connect', 'berlin');
    await pass(100);
    expect(vpn.connectedUri()).toBe(uriOf(berlin));
    expect(await automatic()).toBe('false');
    expect(await storage.getSelectedLocation()).toMatchObject({ id: 'berlin' });
    expect(await storage.getString('@corvath:network_switch_origin_location_id')).toBeNull();

    press('connect', 'paris');
    await pass(100);
    expect(vpn.connectedUri()).toBe(uriOf(berlin));
    press('disconnect');
    await pass(100);
    expect(vpn.connectedUri()).toBeNull();
  });

  // Neither id matches an offered location, so the machine is asked to connect without one. Only
  // "auto" turns the automatic mode on; any other id turns it off.
  it.each([
    ['auto', 'true'],
    ['gone', 'false'],
  ])('leaves the choice to the application for "%s"', async (id, mode) => {
    await storage.setSelectedLocation(paris);
    vpn.setPing('paris.example', 5);
    press('connect', id);
    await pass(100);
    expect(vpn.connectedUri()).toBe(uriOf(paris));
    expect(await automatic()).toBe(mode);
  });

  it('waits until the machine has come to rest', async () => {
    await done(vpnMachine.connect(berlin));
    // Longer than the 12 tries of 400 ms, 4800 ms in all, so polling alone would give up. The
    // request must be handed to the machine while it is still disconnecting.
    vpn.controls.delayNext('disconnect', 8000);
    press('disconnect');
    await pass(500);
    press('connect', 'paris');
    await pass(400);
    expect(vpnMachine.getSnapshot().state).toBe('disconnecting');
    await pass(8000);
    expect(vpn.connectedUri()).toBe(uriOf(paris));
  });

  it('does so also when the application is left at once', async () => {
    await done(vpnMachine.connect(berlin));
    vpn.controls.delayNext('disconnect', 1000);
    press('disconnect');
    await pass(500);
    press('connect', 'paris');
    // Once the application isn't active the bridge skips the permission question, which can't be
    // shown there, and goes straight on to the connect.
    world.appState.set('background');
    await pass(600);
    expect(vpn.connectedUri()).toBe(uriOf(paris));
  });

  it.each([
    ['a plan that has renewed', 'true'],
    ['free traffic that was used up and is there again', 'false'],
  ])('connects on %s since', async (_case, access) => {
    await allowVpn(-1000);
    await storage.setString(VPN_SUBSCRIPTION_ACCESS_KEY, access);
    setAccountReader(allowVpn);
    press('connect', 'berlin');
    await pass(100);
    expect(vpn.connectedUri()).toBe(uriOf(berlin));
  });

  it.each([true, false])(
    'asks for the permission that a new phone lacks, and obeys the answer: %s',
    async (answer) => {
      vpn.configure({ askPermission: async () => answer });
      vpn.grant({ permission: false, dataConsent: true });
      press('connect', 'berlin');
      await pass(100);
      expect(vpn.connectedUri()).toBe(answer ? uriOf(berlin) : null);
      // A refusal is final: `false` is an answer, so the question isn't repeated as it is for
      // null, and the retry loop has already been left.
      await pass(20_000);
      expect(connects()).toBe(answer ? 1 : 0);
      expect(vpnMachine.getSnapshot().context.error).toBeNull();
    },
  );

  it('is dropped when the session lets nothing through for five seconds', async () => {
    await allow(false);
    press('connect', 'berlin');
    // The tries end after 4800 ms, so access granted at 5000 ms comes too late.
    await pass(5000);
    await allow(true);
    await pass(5000);
    expect(connects()).toBe(0);
  });

  // The two are noticed differently: a press raises the request counter, the screen only changes
  // the machine's connection intent.
  it.each([
    ['on the widget', () => press('disconnect')],
    ['on the screen', () => void vpnMachine.disconnect()],
  ])('gives way to a later disconnect %s', async (_case, disconnect) => {
    await allow(false);
    press('connect', 'berlin');
    await pass(1000);
    disconnect();
    await allow(true);
    await pass(5000);
    expect(connects()).toBe(0);
  });

  it('outlives the sign-in that it waits for', async () => {
    await allow(false);
    press('connect', 'berlin');
    await pass(1000);
    // With the session ended, the intent change from the next disconnect no longer counts as the
    // user's wish, so the press stays valid.
    storage.invalidateSession();
    await done(vpnMachine.disconnect());
    await allow(true);
    await pass(1000);
    expect(vpn.connectedUri()).toBe(uriOf(berlin));
  });
});

describe('a press while the application was closed', () => {
  it('is carried out once the start is over, and on later returns', async () => {
    // A stored action other than 'disconnect' is taken as a connect; the same word in a link would
    // be ignored.
    background.pressWidget('reconnect' as 'connect', 'paris');
    world.appState.set('background');
    world.appState.set('active');
    // The return to the foreground just before must not fetch the action, since the first flush is
    // due only at 8000 ms.
    await pass(7900);
    expect(connects()).toBe(0);
    await pass(300);
    expect(vpn.connectedUri()).toBe(uriOf(paris));
    expect(await storage.getString('@corvath:deep_link_connect_location_id')).toBe('paris');

    background.pressWidget('disconnect');
    world.appState.set('background');
    world.appState.set('active');
    await pass(100);
    expect(vpn.connectedUri()).toBeNull();
  });

  it('is carried out at once when the application is left before that', async () => {
    background.pressWidget('connect', 'paris');
    await pass(1000);
    world.appState.set('background');
    await pass(100);
    expect(vpn.connectedUri()).toBe(uriOf(paris));
  });

  it('does not undo what the user did after the start', async () => {
    background.pressWidget('disconnect');
    await pass(3000);
    // This changes the intent recorded when the bridge was installed, so the flush at 8000 ms
    // fetches the older disconnect and drops it.
    await done(vpnMachine.connect(berlin));
    await pass(6000);
    expect(vpn.connectedUri()).toBe(uriOf(berlin));
  });

  it('gives way to what the user asked for since', async () => {
    background.pressWidget('connect', 'paris');
    // The fetch runs from 8000 to 9000 ms and the press falls at 8100, so the check for newer
    // requests has to follow the answer.
    background.controls.delayNext('consumePendingWidgetAction', 1000);
    await pass(8100);
    press('disconnect');
    await pass(5000);
    expect(connects()).toBe(0);
  });
});
