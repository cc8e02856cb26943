/*
 * Runs the recovery links against the simulated platform and checks both the effect and the
 * failure message. Each test makes an action fail or succeed by its own means: a mocked link
 * opener, a failing service answer, or a simulated tunnel told to refuse the stop.
 */
import { act, fireEvent, screen } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import { SUPPORT_TELEGRAM_URL } from '@/core/config';
import { links } from '@/platform/links';
import { simulated } from '@/platform/testing';
import { renderThemed, settle } from '@/ui/testing';
import { done, endConnection, place, prepareConnection } from '@/vpn/testConnection';
import { vpnMachine } from '@/vpn/vpnMachine';
import { RecoveryActions } from './RecoveryActions';

jest.useFakeTimers();

/**
 * The async `act` lets the promises started by the press settle before the next check.
 */
const press = async (name: string) => {
  await act(async () => fireEvent.press(screen.getByRole('button', { name })));
};

test('leads to the support, and says when it could not', async () => {
  await renderThemed(<RecoveryActions />);
  expect(screen.queryByText('Disconnect VPN')).toBeNull();
  const open = jest.spyOn(links, 'openURL').mockRejectedValueOnce(new Error('No application for it'));
  await press('Email support');
  screen.getByText("That didn't work. Try another way to reach support.");
  // Brings back the simulated opener, so the next link is recorded. The list then holds one
  // address, as the failed attempt never got there.
  open.mockRestore();
  await press('Support on Telegram');
  expect(simulated.world.openedLinks).toEqual([SUPPORT_TELEGRAM_URL]);
  expect(screen.queryByText(/^That didn't work/)).toBeNull();
});

test('shows a report that can be copied and put away', async () => {
  // The diagnostics must still give a report when the service doesn't answer with locations.
  jest.spyOn(apiService, 'getLocations').mockResolvedValue({ success: false });
  await renderThemed(<RecoveryActions allowDisconnect />);
  await press('View diagnostics');
  const report = await screen.findByText(/^Corvath connection diagnostics/);
  await press('Copy');
  expect(simulated.world.copied).toBe(report.props.children);
  await press('Close');
  expect(screen.queryByText(/^Corvath connection diagnostics/)).toBeNull();
});

test('says when the tunnel could not be stopped', async () => {
  await prepareConnection([place('berlin', 'DE')]);
  await done(vpnMachine.connect());
  await renderThemed(<RecoveryActions allowDisconnect />);
  // Fails a single stop, so the second press goes through and clears the message.
  simulated.vpn.controls.failNext('disconnect');
  await press('Disconnect VPN');
  await settle(100);
  screen.getByText(/^That didn't work/);
  await press('Disconnect VPN');
  await settle(100);
  expect(screen.queryByText(/^That didn't work/)).toBeNull();
  // Ends the connection that this test prepared, so it doesn't reach into another.
  await endConnection();
});
