/*
 * Checks how often the two hooks redraw and when they offer a retry. Two components without output
 * push each result into `drawn`, so an array's length counts the renders and its last entry is
 * what a screen would show now. The real machine runs over a simulated tunnel, and its changes are
 * made inside `act` so that the renders are done before anything is compared.
 */
import { act, render } from '@testing-library/react-native';
import type { Location } from '@/core/records';
import { simulated } from '@/platform/testing';
import { done, endConnection, pass, place, prepareConnection } from './testConnection';
import { useVpn, useVpnSession, type VpnViewState, type VpnViewStateWithTraffic } from './useVpn';
import { vpnMachine } from './vpnMachine';

const berlin = place('berlin', 'DE');
const drawn = { full: [] as VpnViewStateWithTraffic[], session: [] as VpnViewState[] };

function Full() {
  drawn.full.push(useVpn());
  return null;
}

function Session() {
  drawn.session.push(useVpnSession());
  return null;
}

const connect = (location: Location) => act(() => done(vpnMachine.connect(location)));
const seconds = async (count: number) => {
  // Each second gets an `act` of its own: several ticks inside one could be merged into a single
  // render, and the count below would fall short.
  for (let second = 0; second < count; second++) await act(() => pass(1000));
};

beforeEach(async () => {
  await prepareConnection([berlin]);
  drawn.full = [];
  drawn.session = [];
  render(
    <>
      <Full />
      <Session />
    </>,
  );
});
afterEach(() => act(endConnection));

it('redraws a clock every second and a status only when it changes', async () => {
  await connect(berlin);
  const status = drawn.session.at(-1)!;
  expect(status).toMatchObject({ state: 'connected', isConnected: true, isBusy: false, canRetry: false });
  expect(status.location?.id).toBe('berlin');
  // The actions are made once for the module, so a screen may use them as dependencies without
  // running its effects again.
  expect(drawn.full.at(-1)!.connect).toBe(drawn.full[0]!.connect);

  const before = { full: drawn.full.length, session: drawn.session.length };
  await seconds(5);
  expect(drawn.full.length - before.full).toBe(5);
  expect(drawn.full.at(-1)).toMatchObject({ connectionTime: 5, connectionTimeFormatted: '00:05' });
  expect(drawn.full.at(-1)!.bytesReceived).toBeGreaterThan(0);
  expect(drawn.session).toHaveLength(before.session);

  // A new ping is worth showing, the seconds beside it are not.
  act(() => {
    vpnMachine.applyNativeServerSwitch({ ...berlin, ping: 31 }, 'vless://u@berlin.example:443');
  });
  await seconds(3);
  // Only the location's id, ping and name are compared: the switch to ping 31 gives one redraw,
  // the three ticks after it none.
  expect(drawn.session).toHaveLength(before.session + 1);
  expect(drawn.session.at(-1)!.location?.ping).toBe(31);
});

it('offers a retry until the attempts are used up or the error is final', async () => {
  simulated.vpn.refuseNext('CONNECTION_TIMEOUT');
  await connect(berlin);
  // `canRetry` needs a retryable error and fewer attempts than `maxAttempts`; one failed attempt
  // leaves it true.
  expect(drawn.session.at(-1)).toMatchObject({ hasError: true, attempts: 1, canRetry: true });

  await act(() => done(vpnMachine.disconnect()));
  simulated.vpn.refuseNext('VPN_PERMISSION_DENIED');
  await connect(berlin);
  expect(drawn.session.at(-1)).toMatchObject({ hasError: true, canRetry: false });
  act(() => drawn.session.at(-1)!.reset());
  expect(drawn.session.at(-1)).toMatchObject({ isIdle: true, error: null, attempts: 0 });
});
