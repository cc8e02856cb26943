import { place } from '@/core/testing';
import { simulated } from '@/platform/testing';
import { endConnection, hostOf, pass, prepareConnection } from './testConnection';
import { vpnMachine } from './vpnMachine';

jest.mock('@/platform/deviceInfo', () => ({
  deviceInfo: { ...jest.requireActual('@/platform/deviceInfo').deviceInfo, isTV: true },
}));

const { vpn } = simulated;
const locations = [place('se-1', 'SE'), place('fi-1', 'FI'), place('de-1', 'DE')];

/** Waits for all tries that follow a press, and tells where the last one went. */
async function connectAnywhere() {
  void vpnMachine.connect(null);
  await pass(20_000);
  const { state, context } = vpnMachine.getSnapshot();
  return `${state} ${context.location?.id}`;
}

test('where nobody has chosen, a server that fails twice is left for another country', async () => {
  await prepareConnection(locations);
  locations.forEach((location, index) => vpn.setPing(hostOf(location), 20 + index));
  expect(await connectAnywhere()).toBe('connected se-1');
  await vpnMachine.disconnect();

  // Without a network, a failure says nothing about the server.
  simulated.setNetwork('none');
  await connectAnywhere();
  await vpnMachine.disconnect();
  simulated.setNetwork('wifi');
  expect(await connectAnywhere()).toBe('connected se-1');
  await vpnMachine.disconnect();

  // It still answers pings, but lets no traffic through.
  vpn.refuseNext('CONTROL_TRAFFIC_FAILED');
  expect(await connectAnywhere()).toBe('connected se-1');
  // Once a tunnel has held, a single failure no longer counts.
  await pass(60_000);
  await vpnMachine.disconnect();
  for (let tries = 0; tries < 2; tries++) vpn.refuseNext('CONTROL_TRAFFIC_FAILED');
  expect(await connectAnywhere()).toBe('connected fi-1');
  await endConnection();
});
