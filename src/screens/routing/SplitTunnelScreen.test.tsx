/*
 * Runs the app exclusion screen against a simulated VPN module and checks both what the user sees
 * and what the module holds in the end. Each test starts with two exclusions, one for an installed
 * application and one for an application that is gone. Failures are armed for a single call, so a
 * second try in the same test succeeds.
 */
import { act, fireEvent, screen, userEvent } from '@testing-library/react-native';
import { NativeModules } from 'react-native';
import * as alerts from '@/platform/alerts';
import { simulated } from '@/platform/testing';
import { account, renderScreen } from '../testScreen';
import { SplitTunnelScreen } from './SplitTunnelScreen';

const user = userEvent.setup();
const open = () => renderScreen('SplitTunnel', SplitTunnelScreen, account());
const save = () => user.press(screen.getByRole('button', { name: 'Save' }));
/**
 * Asks the native module, not the screen, so it shows what was really saved.
 */
const excluded = () => NativeModules.VPNModule.getSplitTunnelApps();

// Has to run before the screen opens, since the exclusions are read on mount.
beforeEach(() => simulated.vpn.module.setSplitTunnelApps!(['org.example.maps', 'org.example.gone']));
afterEach(() => jest.restoreAllMocks());

test('an application is taken out of the tunnel; one that is no longer installed stays out', async () => {
  const { route } = await open();
  expect(screen.getByRole('checkbox', { name: 'Maps' })).toBeChecked();
  expect(screen.queryByText('org.example.gone')).toBeNull();

  // Capitals and outer spaces do not matter to the search: " BANK " finds City Bank. The row is
  // awaited because the list may follow the typed text a render later.
  fireEvent.changeText(screen.getByLabelText('Search apps'), ' BANK ');
  await user.press(await screen.findByRole('checkbox', { name: 'City Bank' }));
  // Back to the stored choice, so the Save button goes away; the third press excludes the
  // application again.
  await user.press(screen.getByRole('checkbox', { name: 'City Bank' }));
  expect(screen.queryByRole('button', { name: 'Save' })).toBeNull();
  await user.press(screen.getByRole('checkbox', { name: 'City Bank' }));
  await save();
  // What was excluded keeps its place and the new one goes to the end. The application that is
  // gone was never listed, yet saving does not drop it.
  expect(await excluded()).toEqual(['org.example.maps', 'org.example.gone', 'org.example.bank']);
  expect(route()?.name).toBe('About');
});

test('exclusions that can not be read offer another try, never a choice that would wipe them', async () => {
  // Armed before the screen opens, as the first read happens on mount. Retry then reads normally.
  simulated.vpn.controls.failNext('getSplitTunnelApps', new Error('busy'));
  await open();
  screen.getByText('Try again later.');
  expect(screen.queryByRole('checkbox')).toBeNull();
  await user.press(screen.getByRole('button', { name: 'Retry' }));
  expect(screen.getByRole('checkbox', { name: 'Maps' })).toBeChecked();
});

test('a refused save says so without technical words and keeps the choice', async () => {
  const alert = jest.spyOn(alerts, 'showAlert').mockImplementation(() => undefined);
  const { route } = await open();
  await user.press(screen.getByRole('checkbox', { name: 'Taxi' }));
  // Fails one save only, so the second press on Save goes through with the choice that was kept.
  simulated.vpn.controls.failNext('setSplitTunnelApps', new Error('ENOSPC'));
  await save();
  // Title and message are compared in full, which shows that the ENOSPC of the module does not
  // reach the user.
  expect(alert.mock.calls[0]!.slice(0, 2)).toEqual(["Couldn't save", 'Please try again.']);
  expect(route()?.name).toBe('SplitTunnel');
  expect(screen.getByRole('checkbox', { name: 'Taxi' })).toBeChecked();
  await save();
  expect(await excluded()).toContain('org.example.taxi');
});

test('whoever leaves with a choice that is not saved is asked about it', async () => {
  const alert = jest.spyOn(alerts, 'showAlert').mockImplementation(() => undefined);
  const { route, goBack } = await open();
  await user.press(screen.getByRole('checkbox', { name: 'Taxi' }));
  await goBack();
  expect(route()?.name).toBe('SplitTunnel');
  const [title, , buttons] = alert.mock.calls[0]!;
  expect(title).toBe('App exclusions');
  // Calls the handler as a press would. It both saves and completes the leaving that was held up,
  // hence About.
  await act(async () => buttons!.find(({ text }) => text === 'Save')!.onPress!());
  expect(await excluded()).toContain('org.example.taxi');
  expect(route()?.name).toBe('About');
});
