/*
 * Checks the receipt twice over: describePurchase by itself, as words in two languages, and the
 * whole screen, with its session refresh, annual offer and closing for another account.
 */
import { fireEvent, screen } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import { normalizeGrowthOffer } from '@/api/commerceRecords';
import { i18n } from '@/i18n/i18n';
import { account, renderScreen } from '@/screens/testScreen';
import { PaySuccessScreen } from './PaySuccessScreen';
import { describePurchase } from './paidPurchase';

// The first row has no params at all and falls back to a year, a zero amount and the default
// method; the others vary devices, method, language and the add-on.
test.each([
  [undefined, 'en', ['1 year', '0 ₽ for 1 year', 'YooKassa']],
  [
    { planId: '3m', amountRub: 1197, devices: 5, method: 'sbp' },
    'en',
    ['3 mo · 5 dev.', '1 197 ₽ for 3 mo', 'SBP'],
  ],
  [{ planId: '3m', amountRub: 597, devices: 3 }, 'en', ['3 mo · 3 devices', '597 ₽ for 3 mo', 'YooKassa']],
  [{ planId: '3m', amountRub: 1197, devices: 5 }, 'ru', ['3 мес · 5 устр.', '1 197 ₽ за 3 мес', 'YooKassa']],
  [
    { planId: 'addon', amountRub: 79, method: 'bank_card' },
    'en',
    ['+3 GB of traffic', '79 ₽ for +3 GB of traffic', 'Card'],
  ],
])('%j is told in words in %s', async (params, language, words) => {
  await i18n.changeLanguage(language);
  const { plan, method, ...purchase } = describePurchase(params, i18n.t);
  // Prices part their thousands with a non-breaking space, which looks the same in a failure
  // message, so it is made plain before comparing.
  const paid = i18n.t('paySuccess.paidLine', purchase).replaceAll('\u00a0', ' ');
  // Set back before the check, so that a failing Russian row doesn't leave its language to the
  // next tests.
  await i18n.changeLanguage('en');
  expect([plan, paid, method]).toEqual(words);
});

test('the purchase takes effect at once; a monthly buyer is offered the year, and done leads to the start', async () => {
  const upgrade = normalizeGrowthOffer({
    id: 'upgrade_year',
    amount_rub: 2591,
    period_id: 'year',
    metadata: { savings_rub: 1798 },
  })!;
  jest
    .spyOn(apiService, 'getGrowthOffers')
    .mockResolvedValue({ success: true, data: { offers: [upgrade] } } as never);
  const refreshSessionAfterPurchase = jest.fn(async () => undefined);
  const { route } = await renderScreen(
    'PaySuccess',
    PaySuccessScreen,
    account({}, { refreshSessionAfterPurchase }),
    { planId: 'year', amountRub: 399, devices: 5 },
  );
  expect(refreshSessionAfterPurchase).toHaveBeenCalledTimes(1);
  fireEvent.press(await screen.findByText('Switch to annual'));
  expect(route()).toMatchObject({ name: 'GrowthOffer', params: { offerId: 'upgrade_year' } });
  // The offer now lies over the receipt, which hides its button from ordinary queries. The button
  // is pressed all the same to see where it leads.
  fireEvent.press(screen.getByText('Done', { includeHiddenElements: true }));
  expect(route()?.name).toBe('About');
});

test('the receipt stays when the account is read anew, and closes for the next one', async () => {
  const session = (id: string | number) =>
    account({}, { user: { id }, refreshSessionAfterPurchase: async () => undefined });
  const { route, redrawWith } = await renderScreen('PaySuccess', PaySuccessScreen, session('7'));
  // The id changes from text to number but names the same account, so the receipt must stay; 8 is
  // another account and closes it.
  redrawWith(session(7));
  expect(route()?.name).toBe('PaySuccess');
  redrawWith(session(8));
  expect(route()?.name).toBe('About');
});
