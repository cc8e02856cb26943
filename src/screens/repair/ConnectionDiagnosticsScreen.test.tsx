/*
 * Renders the diagnostics screen with the self-test and the ticket requests mocked, then asserts
 * on the texts, the buttons and the current route. The mocks must stand before the rendering,
 * because the screen starts its first check as soon as it mounts.
 */
import { screen, userEvent } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import { getCachedSupportTickets } from '@/queries/support';
import * as selfTest from '@/telemetry/selfTest';
import { account, renderScreen } from '../testScreen';
import { ConnectionDiagnosticsScreen } from './ConnectionDiagnosticsScreen';

const user = userEvent.setup();
type Checks = selfTest.DiagnosticCheck[];

/**
 * The cast lets a test leave out fields such as vpnState, which RepairSummary then treats as not
 * connected. With the default of false for nativeConnected, the summary counts the user as
 * unprotected unless a test says otherwise.
 */
async function openWith(checks: Checks, nativeConnected: boolean | null = false) {
  jest
    .spyOn(selfTest, 'runConnectionDiagnostics')
    .mockResolvedValue({ checks, nativeConnected } as selfTest.ConnectionDiagnosticsResult);
  jest.spyOn(apiService, 'getSupportTickets').mockResolvedValue({ success: true, data: [] });
  return renderScreen('ConnectionDiagnostics', ConnectionDiagnosticsScreen, account());
}
afterEach(() => jest.restoreAllMocks());

test('what was not checked is no problem, and without a problem there is nothing to repair', async () => {
  await openWith([
    { id: 'server', status: 'pass', value: '42' },
    { id: 'tunnel', status: 'skipped', value: 'idle' },
  ]);
  screen.getByText('Everything works');
  screen.getByText('42 ms');
  screen.getByText('Not checked');
  expect(screen.getByRole('button', { name: 'Fix connection' })).toBeDisabled();
});

// Only a definite false brings up the warning. With null the module gave no answer, so the screen
// must not claim that the tunnel is down.
test.each([
  [false, 1],
  [null, 0],
  [true, 0],
])(
  'when the module answers %s to whether a tunnel runs, "Not protected" stands there %i times',
  async (answer, times) => {
    await openWith([{ id: 'network', status: 'pass' }], answer);
    screen.getByText('Everything works');
    expect(screen.queryAllByText('Not protected')).toHaveLength(times);
  },
);

test('the report becomes a ticket, in whose chat the user lands; one that could not be sent keeps the screen', async () => {
  // Only the first sending is answered with a failure; the answer for the second is queued below,
  // just before the button is pressed again.
  const create = jest
    .spyOn(apiService, 'createSupportTicket')
    .mockResolvedValueOnce({ success: false, httpStatus: 503 });
  const { route } = await openWith([{ id: 'network', status: 'fail', value: 'none' }]);
  screen.getByText('Issues found: 1');
  await user.press(screen.getByRole('button', { name: 'Send to support' }));
  screen.getByText("Couldn't send the results. Try again.");
  expect(route()?.name).toBe('ConnectionDiagnostics');

  create.mockResolvedValueOnce({ success: true, data: { id: 42, subject: 'Connection problem' } });
  await user.press(screen.getByRole('button', { name: 'Send to support' }));
  expect(create).toHaveBeenLastCalledWith(
    expect.stringContaining('check_network: fail (none)'),
    'Connection problem',
  );
  // The new ticket must be in the cache as well, not just in the route.
  expect(getCachedSupportTickets()).toMatchObject([{ id: 42 }]);
  // The id is a number in the ticket but a string in the route's params, as the screen converts
  // it.
  expect(route()).toMatchObject({
    name: 'SupportChat',
    params: { ticketId: '42', source: 'connection_diagnostics' },
  });
});
