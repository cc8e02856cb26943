/*
 * Plays whole purchases through the service against a test backend: a plan, an extra device slot
 * and a gift. turn switches the backend into a named situation, pay settles a pending payment, and
 * backend.state shows what was really recorded. The tests lean on two guards, the idempotency key
 * that identifies a purchase and the session epoch that ties it to one sign-in.
 */
import { apiService as service } from '@/api/apiService';
import { signInAsOwner, backendForTests } from '@/api/testBackend';
import { storage } from '@/core/storage';

const backend = backendForTests();
const { lastRequest, pay, turn } = backend;

describe('purchases', () => {
  const order = {
    tariff_id: 'month',
    amount_rub: 399,
    rate_id: 2,
    auto_renew: true,
    save_payment_method: true,
  };

  test('a lost answer never becomes a second payment', async () => {
    await signInAsOwner('buyer@corvath.example');
    // Emptied so that the size checked below counts this test's payments alone.
    backend.state.commerce.payments.clear();
    // The backend records the payment but its answer doesn't arrive, so the first call fails and
    // the second, under the same key, has to find that payment.
    turn('next-payment-lost');
    expect(await service.createYooKassaPayment(order, 'pay:1')).toMatchObject({ success: false });
    const { data: payment } = await service.createYooKassaPayment(order, 'pay:1');
    expect(backend.state.commerce.payments.size).toBe(1);
    expect(payment).toMatchObject({ status: 'pending', amount_rub: 399 });
    expect(lastRequest().headers).toMatchObject({
      'idempotency-key': 'pay:1',
      'x-corvath-checkout-email': 'contact',
    });
    // A key stands for one order: reusing pay:1 for a yearly plan is a conflict, not a new
    // payment.
    expect(await service.createYooKassaPayment({ ...order, tariff_id: 'year' }, 'pay:1')).toMatchObject({
      errorCode: 'idempotency_conflict',
    });

    await pay(payment!.payment_id!);
    expect((await service.getYooKassaPaymentStatus(payment!.payment_id!)).data?.status).toBe('succeeded');
    expect(await service.getTariffs()).toMatchObject({
      success: true,
      currentPlan: { rate_id: 2, period: 'month' },
      firstMonthOffer: null,
      firstMonthExperiment: { variant: 'treatment' },
    });
    expect((await service.getPaymentHistory()).data).toMatchObject([{ amount: 399, status: 'succeeded' }]);
  });

  test('one more device slot is paid with the saved card', async () => {
    await signInAsOwner('slots@corvath.example');
    turn('plan-paid');
    const { data: offer } = await service.getExtraDeviceOffer();
    // The price and the card's revision are copied from the offer just read.
    const body = {
      amount_rub: offer!.priceNow,
      checkout_mode: 'saved',
      saved_method_revision: offer!.savedMethodRevision,
    };
    const epoch = storage.getSessionEpoch();
    expect((await service.createExtraDeviceCheckout(body, 'pay:2', epoch)).data?.status).toBe('succeeded');
    expect((await service.getMobileMe()).data?.subscription.maxDevices).toBe(6);
    // An epoch one ahead matches no current session. The fresh key pay:3 makes sure that the
    // refusal can't come from the earlier purchase.
    expect(await service.createExtraDeviceCheckout(body, 'pay:3', epoch + 1)).toEqual({
      success: false,
      error: 'Session changed',
    });
  });

  test('a gift goes from its buyer to somebody else', async () => {
    await signInAsOwner('giver@corvath.example');
    const { data: payment } = await service.createGiftOrder({ productId: 'gift_month' }, 'gift:1');
    const orderId = payment!.giftOrderId;
    // The order exists before it is paid, but its code is held back until then.
    expect((await service.getGiftOrder(orderId)).data).not.toHaveProperty('code');
    await pay(payment!.paymentId);
    const { code } = (await service.getGiftOrder(orderId)).data!;
    expect(await service.redeemGift(code!)).toMatchObject({ errorCode: 'self_redeem_not_allowed' });
    // Rotation keeps the order and replaces its code, so the old code is unknown from here on.
    const fresh = (await service.rotateGiftOrder(orderId)).data!.code!;
    expect(await service.previewGift(code!)).toMatchObject({ errorCode: 'gift_not_found' });

    await signInAsOwner('friend@corvath.example');
    expect((await service.previewGift(fresh)).data).toMatchObject({ status: 'ready', days: 30 });
    expect((await service.redeemGift(fresh)).data).toMatchObject({ daysAdded: 30, order: { id: orderId } });
    expect((await service.getMobileMe()).data?.subscription.status).toBe('paid');
  });
});
