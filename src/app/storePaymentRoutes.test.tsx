/*
 * Renders the payment page's route while the store's billing country changes, and checks whether
 * the page or the notice of unavailability stands there. The page itself is mocked to draw
 * nothing, so a test recognises it by the absence of the notice's texts.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react-native';
import { queryClient } from '@/queries/queryClient';
import { account, renderScreen } from '@/screens/testScreen';
import { PaymentWebViewRoute } from './storePaymentRoutes';

const mockCountry = jest.fn<Promise<string | undefined>, []>();
// Jest lifts this call above the imports. The arrow function reads mockCountry only when the
// country is asked for, after the constant has been set.
jest.mock('@/platform/playDistribution', () => ({
  PlayDistributionNativeModule: { getBillingCountry: () => mockCountry() },
}));
jest.mock('@/screens/checkout/PaymentWebViewScreen', () => ({ PaymentWebViewScreen: () => null }));

beforeEach(() => mockCountry.mockReset());

test('a Play build asks where its user is billed, and opens what was wanted by itself', async () => {
  let answer = (_country: string) => {};
  mockCountry.mockResolvedValueOnce('DE');
  // Holds the second answer back until the test calls answer, so the retry is seen pending before
  // 'RU' arrives.
  mockCountry.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  await renderScreen('PaymentWebView', PaymentWebViewRoute, account(), {});
  await screen.findByText(/^Purchases are currently unavailable/);
  fireEvent.press(screen.getByText('Retry'));
  await waitFor(() => expect(mockCountry).toHaveBeenCalledTimes(2));
  answer('RU');
  await waitFor(() => expect(screen.queryByText(/^Purchases are/)).not.toBeOnTheScreen());
});

test('a store that does not answer for once closes no payment page', async () => {
  mockCountry.mockResolvedValueOnce('RU').mockRejectedValueOnce(new Error('Billing service disconnected'));
  await renderScreen('PaymentWebView', PaymentWebViewRoute, account(), {});
  await waitFor(() => expect(screen.queryByText('Plans')).not.toBeOnTheScreen());
  // This second lookup is the one that rejects; the 'RU' from the first must keep the page open.
  await act(() => queryClient.refetchQueries());
  expect(mockCountry).toHaveBeenCalledTimes(2);
  expect(screen.queryByText('Plans')).toBeNull();
});
