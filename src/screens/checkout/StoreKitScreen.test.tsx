/*
 * Buys a subscription through the route for plans with a simulated StoreKit, from the price on the
 * card to the confirmation and one refresh of the session.
 */
import { screen } from '@testing-library/react-native';
import { SubscriptionPlansRoute } from '@/app/storePaymentRoutes';
import { enterAs, shopForTests } from '@/commerce/testPurchase';
import type { StoreKitModule } from '@/platform/storeKit';
import { press } from '@/screens/signIn/testNavigator';
import { account, renderScreen } from '@/screens/testScreen';

// The product takes whatever id is asked for, so the test doesn't depend on the ids in the
// catalogue.
jest.mock('@/platform/storeKit', () => {
  const store: StoreKitModule = {
    products: async ([id]) => [{ id: id!, name: 'Corvath', description: 'All locations', price: '$4.99' }],
    transactions: async () => [],
    purchase: async () => ({ status: 'purchased', id: 't1', signedTransaction: 'signed' }),
    finish: async () => undefined,
  };
  return { StoreKitNativeModule: store };
});

const shop = shopForTests();

test('a build of the App Store sells there, where other builds show the plans', async () => {
  await enterAs('apple@corvath.example');
  shop.turn('plan-free');
  const refreshSessionAfterPurchase = jest.fn(async () => undefined);
  await renderScreen('Plans', SubscriptionPlansRoute, account({}, { refreshSessionAfterPurchase }));
  await screen.findByText(/\$4\.99 per month/);
  await press('Subscribe for $4.99');
  await screen.findByText('Subscription active');
  // The screen ignores a failed refresh, so the confirmation text alone wouldn't show that the
  // refresh was made.
  expect(refreshSessionAfterPurchase).toHaveBeenCalledTimes(1);
});
