import { act, fireEvent, screen } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import { SUPPORT_TELEGRAM_URL } from '@/core/config';
import { links } from '@/platform/links';
import { simulated } from '@/platform/testing';
import { renderThemed } from '@/ui/testing';
import { RecoveryActions } from './RecoveryActions';

jest.useFakeTimers();

const press = async (name: string) => {
  await act(async () => fireEvent.press(screen.getByRole('button', { name })));
};

test('leads to the support, and says when it could not', async () => {
  await renderThemed(<RecoveryActions />);
  expect(screen.queryByText('Disconnect VPN')).toBeNull();
  const open = jest.spyOn(links, 'openURL').mockRejectedValueOnce(new Error('No application for it'));
  await press('Email support');
  screen.getByText("That didn't work. Try another way to reach support.");
  open.mockRestore();
  await press('Support on Telegram');
  expect(simulated.world.openedLinks).toEqual([SUPPORT_TELEGRAM_URL]);
  expect(screen.queryByRole('alert')).toBeNull();
});

test('shows a report that can be copied and put away', async () => {
  jest.spyOn(apiService, 'getLocations').mockResolvedValue({ success: false });
  await renderThemed(<RecoveryActions allowDisconnect />);
  await press('View diagnostics');
  const report = await screen.findByText(/^Corvath connection diagnostics/);
  await press('Copy');
  expect(simulated.world.copied).toBe(report.props.children);
  await press('Close');
  expect(screen.queryByText(/^Corvath connection diagnostics/)).toBeNull();
});
