/*
 * Redeems a gift as one account, then swaps in another and expects the screen with the first one's
 * result to close.
 */
import { act, fireEvent, screen } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import type { GiftRedemption } from '@/api/endpoints/commerce';
import { account, renderScreen } from '../testScreen';
import { GiftRedeemScreen } from './GiftRedeemScreen';

test('what one account got is not told to the next', async () => {
  jest
    .spyOn(apiService, 'previewGift')
    .mockResolvedValue({ success: true, data: { status: 'ready', days: 30, title: 'A month' } });
  jest
    .spyOn(apiService, 'redeemGift')
    .mockResolvedValue({ success: true, data: { daysAdded: 30 } as GiftRedemption });
  const ann = account({}, { refreshSessionAfterPurchase: async () => undefined });
  jest.spyOn(apiService, 'getMobileMe').mockResolvedValue({
    success: true,
    data: { subscription: ann.subscription! },
  } as Awaited<ReturnType<typeof apiService.getMobileMe>>);

  // The token stands in the route as it would after a link, so the redeem button appears without
  // any typing.
  const { route, redrawWith } = await renderScreen('GiftRedeem', GiftRedeemScreen, ann, {
    token: 'CRVT-ABCD-EFGH-JKLM-2345',
  });
  fireEvent.press(await screen.findByRole('button', { name: 'Redeem gift' }));
  await screen.findByText(/^30 days were added/);
  // Only the user id differs, which must be enough to count as another account.
  await act(async () => redrawWith({ ...ann, user: { ...ann.user!, id: '2' } }));
  expect(route()?.name).toBe('About');
});
