/*
 * Renders the payment history screen over a stubbed `getPaymentHistory` and checks the visible
 * texts. The cases cover the totals and row wording, a failed read followed by an empty history,
 * and a start without a network.
 */
import { onlineManager } from '@tanstack/react-query';
import { act, screen, userEvent } from '@testing-library/react-native';
import type { PaymentHistoryItem } from '@/api/commerceRecords';
import { apiService } from '@/api/apiService';
import { account, renderScreen } from '../testScreen';
import { PayHistoryScreen } from './PayHistoryScreen';

/**
 * A paid card payment by default; `over` is spread last, so a test names just the fields that
 * differ.
 */
const payment = (id: string, over: Partial<PaymentHistoryItem> = {}): PaymentHistoryItem => ({
  id,
  createdAt: '2026-03-04T12:00:00Z',
  amount: 299,
  currency: 'RUB',
  status: 'succeeded',
  period: 'month',
  tariffLabel: null,
  method: 'bank_card',
  ...over,
});
const answer = (data: PaymentHistoryItem[]) =>
  jest.spyOn(apiService, 'getPaymentHistory').mockResolvedValue({ success: true, data });
const open = () => renderScreen('PayHistory', PayHistoryScreen, account());

afterEach(() => jest.restoreAllMocks());

test('sums what was paid by currency and says how each payment went', async () => {
  answer([
    payment('1'),
    payment('2', { amount: 499 }),
    payment('3', { amount: 5, currency: 'USD', tariffLabel: 'Card' }),
    payment('4', { amount: null, currency: null, method: 'app_store' }),
    payment('5', { status: 'failed', period: 'three_months' }),
    payment('6', { status: 'canceled', period: null, method: null }),
  ]);
  await open();
  await screen.findByText(/798.* · .*5/);
  // Payments 1 to 4 succeeded. The rubles add up to 299 + 499 = 798 and the dollars to 5; the
  // fourth has no amount, so it counts as successful, adds nothing and shows a dash.
  screen.getByText('Successful payments · 4');
  screen.getByText('—');
  screen.getByText('03/04/2026 · Failed · Card');
  screen.getByText('Cancelled');
  expect(screen.getAllByText('03/04/2026')).toHaveLength(2);
});

test('a history that could not be read is asked for again; an empty one says so', async () => {
  const read = jest
    .spyOn(apiService, 'getPaymentHistory')
    .mockResolvedValue({ success: false, error: 'Network Error' });
  await open();
  await screen.findByText('History unavailable');
  // Also unsuccessful, yet this error code is to be read as an empty history instead of a failure.
  read.mockResolvedValue({ success: false, errorCode: 'identity_required' });
  await userEvent.setup().press(screen.getByRole('button', { name: 'Retry' }));
  await screen.findByText('No payments');
});

test('without a network it is unavailable, not on its way; it comes by itself later', async () => {
  answer([payment('1')]);
  // Set before rendering, so that the first read is already held back.
  onlineManager.setOnline(false);
  const { UNSAFE_root } = await open();
  screen.getByText('History unavailable');
  await userEvent.setup().press(screen.getByRole('button', { name: 'Retry' }));
  // The retry waits for the network too, and the wheel must not turn meanwhile. `findByProps`
  // throws unless exactly one element matches.
  UNSAFE_root.findByProps({ refreshing: false });
  // Lets the held read go on without another press.
  act(() => onlineManager.setOnline(true));
  await screen.findByText('Successful payments · 1');
});
