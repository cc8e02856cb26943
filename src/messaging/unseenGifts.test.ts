/*
 * Takes one gift order from checkout to its announcement while two accounts alternate on the same
 * device. Alert and navigation are mocked, so the callback handed to an alert is called by hand.
 * The steps build on one another: payment, the first news, closing it under another account, and
 * ending the attempt.
 */
import { endGiftAttempt, findUnseenGifts } from '@/commerce/giftAttempts';
import { enterAs, shopForTests } from '@/commerce/testPurchase';
import * as navigate from '@/navigation/navigate';
import * as alerts from '@/platform/alerts';
import { createGiftCheckout } from '@/screens/gifts/giftCheckout';
import { tellOfUnseenGifts } from './unseenGifts';

const shop = shopForTests();
const alert = jest.spyOn(alerts, 'showAlert').mockImplementation(() => undefined);
const goTo = jest.spyOn(navigate, 'navigateRoot').mockImplementation(() => undefined);
const PRODUCT = { id: 'gift_month', title: 'A month', days: 30, amountRub: 199 };

test('a gift that was paid for without its page is told of to its buyer alone, until its code was seen', async () => {
  const ann = await enterAs('ann@corvath.example');
  const checkout = createGiftCheckout(PRODUCT, ann, { pay() {}, paid() {}, priceMoved() {} });
  await checkout.prepare();
  await checkout.pay();
  expect(await tellOfUnseenGifts()).toBe(true);
  // The network may only be coming back after the bank.
  shop.failNext({ path: '/gifts/orders/', status: 503, times: 4 });
  expect(await tellOfUnseenGifts()).toBe(true);
  shop.state.control.faults = [];
  const { id, giftId } = shop.payments()[0]!;
  await shop.pay(id);

  await enterAs('ben@corvath.example');
  expect(await tellOfUnseenGifts()).toBe(false);
  expect(alert).not.toHaveBeenCalled();

  await enterAs('ann@corvath.example');
  await tellOfUnseenGifts();
  await tellOfUnseenGifts();
  // A note, which the next window shows again, and no question.
  const note = ['Your gift is ready', expect.any(String), undefined, expect.any(Function)];
  expect(alert.mock.calls).toEqual([note]);

  // The news is still open when the next account comes, and is closed by it.
  await enterAs('ben@corvath.example');
  // The callback kept the session check of the buyer who was told, so under the other account it
  // navigates nowhere.
  alert.mock.calls[0]![3]!();
  expect(goTo).not.toHaveBeenCalled();
  await enterAs('ann@corvath.example');
  await tellOfUnseenGifts();
  // The key in the told set includes the session epoch, so the same gift is announced again after
  // a new sign-in.
  expect(alert.mock.calls).toEqual([note, note]);
  alert.mock.calls[1]![3]!();
  expect(goTo).toHaveBeenCalledWith('GiftSuccess', { orderId: giftId });

  // Going to the page doesn't end the attempt by itself; the gift stays on the list until
  // endGiftAttempt.
  expect(await findUnseenGifts()).toHaveLength(1);
  await endGiftAttempt(giftId!);
  expect(await findUnseenGifts()).toEqual([]);
});
