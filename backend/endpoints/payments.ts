/*
 * Shows plans and offers, opens payments and reports on them. Both checkout endpoints hand payOnce
 * a callback that checks the caller, compares the price the client saw with the current one and
 * opens the payment. Payments are kept in state.commerce, from which the status and history
 * endpoints read. A checkout with a saved method succeeds at once, and StoreKit purchases are
 * confirmed by a route of their own.
 */
import type { FastifyInstance } from 'fastify';
import { Backend, bodyOf, Caller, callerOf, Json, ok, optionalCaller, param, Refusal, text } from '../http';
import { addDays, openPayment, paymentRecord, payOnce } from '../payments';
import { firstMonthOffer, growthOffers, PERIOD_DAYS, planRecords, priceOf, rateOf } from '../prices';
import { planStatus } from '../plans';
import { extraDeviceOffer } from './extraDevice';

/** Plans, offers and payments. */
export function paymentEndpoints(app: FastifyInstance, { state }: Backend): void {
  app.get('/plans/', async (request) => {
    // The plan list is open to visitors without a session; for them current_plan and
    // first_month_offer are null.
    const account = optionalCaller(state, request)?.account;
    const period = account?.plan.period;
    const paid = account && period && planStatus(account.plan) === 'paid';
    // current_plan and the fields after it stand beside what ok returns, not inside it.
    return {
      ...ok(planRecords()),
      current_plan: paid
        ? {
            rate_id: period.rateId,
            period: period.id,
            devices: account.plan.maxDevices,
            title: rateOf(period.rateId).title,
          }
        : null,
      first_month_offer: account ? firstMonthOffer(state, account) : null,
      experiments: { first_month_discount: { enabled: true, variant: 'treatment', bucket: 42 } },
    };
  });

  app.get('/growth/offers/', async (request) => {
    const { account } = callerOf(state, request);
    return ok({
      offers: growthOffers(account),
      has_first_connected: account.devices.some((device) => device.vpnState !== null),
      experiments: {
        recurring_paywall: { enabled: false, variant: 'control', bucket: 42, rollout_percent: 0 },
        session_cap: { enabled: false, variant: 'control', bucket: 42, rollout_percent: 0 },
      },
    });
  });

  app.post('/payments/yookassa/create/', async (request) => {
    const caller = callerOf(state, request);
    const contact = request.headers['x-corvath-checkout-email'] === 'contact';
    // The checks sit inside the callback, so they run only when payOnce calls it for a new
    // payment.
    const payment = payOnce(state, request, caller, () => {
      refuseChild(caller);
      requireReceiptAddress(caller, contact);
      const body = bodyOf(request);
      const tariffId = text(body, 'tariff_id');
      const order = { tariffId, rateId: body.rate_id, offerId: text(body, 'offer_id') };
      const amountRub = priceOf(state, caller.account, order);
      if (amountRub === null) throw new Refusal(400, 'tariff_not_found', 'Такого тарифа нет');
      // The client sends the price it showed, and the payment opens only if that still holds. If
      // it showed 299 and the price is now 349, the request is refused. "299" as text passes for
      // 299, while a missing amount becomes NaN and never matches.
      if (amountRub !== Number(body.amount_rub)) {
        throw new Refusal(400, 'price_changed', 'Цена изменилась. Обновите список тарифов.');
      }
      const addon = tariffId === 'addon';
      const rate = rateOf(body.rate_id);
      // An add-on carries no plan, since it buys traffic and leaves period, devices and renewal
      // alone.
      return openPayment(state, caller.account, {
        kind: addon ? 'addon' : 'plan',
        amountRub,
        title: addon ? '+3 ГБ' : rate.title,
        period: tariffId,
        method: methodIn(body),
        plan: addon
          ? null
          : {
              id: tariffId,
              days: PERIOD_DAYS[tariffId] ?? 30,
              // An offer is for this payment only: it renews at the full price.
              amountRub: priceOf(state, caller.account, { ...order, offerId: '' }) ?? amountRub,
              rateId: rate.id,
              devices: Math.max(rate.devices, Number(body.devices) || 1),
              autoRenew: body.auto_renew === true,
              saveMethod: body.save_payment_method === true,
            },
      });
    });
    return ok(paymentRecord(payment, state.commerce));
  });

  app.get('/payments/yookassa/:id/', async (request) => {
    const { account } = callerOf(state, request);
    const payment = state.commerce.payments.get(param(request, 'id'));
    // An unknown id yields undefined, which differs from the account id too, so a foreign payment
    // looks the same as one that does not exist.
    if (payment?.accountId !== account.id) throw new Refusal(404, 'payment_not_found', 'Платёж не найден');
    return ok(paymentRecord(payment, state.commerce));
  });

  app.get('/payments/history/', async (request) => {
    const { account, session } = callerOf(state, request);
    // The amount that checks a new card is given back.
    const own = [...state.commerce.payments.values()].filter(
      (payment) => payment.accountId === account.id && payment.kind !== 'card',
    );
    // A guest who has paid may see those payments; only a guest with nothing to show is asked to
    // sign in.
    if (session.role === 'guest' && own.length === 0)
      throw new Refusal(403, 'identity_required', 'Войдите, чтобы увидеть платежи');
    return ok(
      own.reverse().map((payment) => ({
        id: payment.id,
        created_at: payment.createdAt,
        amount_rub: payment.amountRub,
        currency: 'RUB',
        status: payment.status,
        tariff_id: payment.period,
        tariff_label: payment.title,
        payment_method_type: payment.method,
      })),
    );
  });

  app.get('/devices/extra-offer/', async (request) => ok(extraDeviceOffer(callerOf(state, request).account)));

  app.post('/devices/extra-checkout/', async (request) => {
    const caller = callerOf(state, request);
    const contact = request.headers['x-corvath-checkout-email'] === 'contact';
    const payment = payOnce(state, request, caller, () => {
      const { account } = caller;
      const body = bodyOf(request);
      const offer = extraDeviceOffer(account);
      if (!offer.available) throw new Refusal(400, 'no_paid_subscription', 'Нужна оплаченная подписка');
      refuseChild(caller);
      requireReceiptAddress(caller, contact);
      // Here both expectations are optional, unlike the plan checkout, where the amount is
      // required. A client that sends an end date or a price has it checked, because the price of
      // an extra device belongs to the current subscription end.
      const moved = text(body, 'expected_sub_end') && text(body, 'expected_sub_end') !== offer.subEnd;
      if (moved || (body.amount_rub !== undefined && Number(body.amount_rub) !== offer.priceNow)) {
        throw new Refusal(400, 'extra_price_changed', 'Цена изменилась');
      }
      const saved = body.checkout_mode === 'saved';
      if (saved && !account.plan.paymentMethod) {
        throw new Refusal(400, 'saved_method_unavailable', 'Нет сохранённого способа оплаты');
      }
      // The revision shows which saved method the user agreed to charge. If it was replaced in the
      // meantime, nothing is charged and the client has to ask again.
      if (saved && body.saved_method_revision !== account.plan.paymentMethod?.revision) {
        throw new Refusal(400, 'saved_method_changed', 'Способ оплаты изменился');
      }
      const slot = openPayment(state, account, {
        kind: 'extra_device',
        amountRub: offer.priceNow as number,
        title: 'Дополнительное устройство',
        method: methodIn(body),
      });
      // A saved method needs no further step by the user, so the payment is closed and the limit
      // raised right here, say from 3 devices to 4. Otherwise the limit stays as it is at this
      // point.
      if (saved) {
        Object.assign(slot, { status: 'succeeded', paidAt: Date.now() });
        account.plan.maxDevices += 1;
      }
      return slot;
    });
    return ok(paymentRecord(payment, state.commerce));
  });

  app.get('/payments/storekit/catalog/', async (request) => {
    const { account } = callerOf(state, request);
    return ok({
      products: [{ id: 'corvath.month' }, { id: 'corvath.year' }],
      purchase_available: planStatus(account.plan) !== 'paid',
      app_account_token: account.id,
      has_apple_subscription: false,
    });
  });

  app.post('/payments/storekit/confirm/', async (request) => {
    const { account } = callerOf(state, request);
    if (!text(bodyOf(request), 'signed_transaction')) {
      throw new Refusal(400, 'invalid_transaction', 'Покупка не подтверждена');
    }
    addDays(account, 30);
    return ok({});
  });
}

/**
 * An unknown or missing method counts as a bank card instead of being refused.
 */
function methodIn(body: Json) {
  const method = text(body, 'payment_method_type');
  return method === 'sbp' || method === 'sberbank' ? method : 'bank_card';
}

/**
 * Child sessions share the owner's account but may not spend on it. Checkouts call this before
 * they open a payment.
 */
export function refuseChild({ session }: Caller): void {
  if (session.role === 'child') throw new Refusal(400, 'owner_required', 'Оплачивает владелец подписки');
}

/** The receipt goes to the account's own address, or to the contact address where the client allows it. */
function requireReceiptAddress({ account }: Caller, contactAllowed: boolean): void {
  // The account's own address is enough on its own. checkoutEmail counts only when the request
  // header said 'contact'; without that header it is ignored, even if it is filled in.
  if (account.email || (contactAllowed && account.checkoutEmail)) return;
  throw new Refusal(400, 'email_required', 'Укажите почту для чека');
}
