/*
 * Lets the owner of an account switch automatic renewal, accept a discount for keeping it, extend
 * the period and bind a card. The account's plan and state.commerce hold everything between
 * requests, so several routes work as pairs: a retention offer is stored by one request and
 * redeemed by a later one, and a card binding is a payment opened first and asked about by its id
 * afterwards. The renewal revision ties an offer or an update to the terms the client last saw.
 * The update route makes its checks before it touches the plan.
 */
import { randomUUID } from 'node:crypto';
import type { FastifyInstance } from 'fastify';
import { Backend, bodyOf, callerOf, ok, ownerOf, Refusal, text } from '../http';
import { addDays, openPayment, paymentRecord } from '../payments';
import { subscriptionRecord } from '../records';
import { renewalRecord } from '../renewal';
import { DAY, inFuture, now, planStatus } from '../plans';

const RETENTION_PERCENT = 20;

/** The automatic renewal, the offer that keeps it, and the payment method behind it. */
export function renewalEndpoints(app: FastifyInstance, { state }: Backend): void {
  app.patch('/subscription/update_subscription/', async (request) => {
    const { account } = ownerOf(state, request);
    const { plan } = account;
    const body = bodyOf(request);
    const summary = renewalRecord(plan);
    const expected = text(body, 'expectedRenewalRevision');
    // A client that sends no expected revision skips this check. If it sends one and there is no
    // renewal summary, that is a conflict too, because undefined differs from the text sent.
    if (expected && expected !== summary?.revision) {
      throw new Refusal(409, 'renewal_revision_conflict', 'Условия продления изменились');
    }
    // Needed just for switching on: false or an absent autoRenew passes, so renewal can be
    // switched off without a payment method.
    if (body.autoRenew === true && !plan.paymentMethod) {
      throw new Refusal(409, 'payment_method_required', 'Добавьте способ оплаты');
    }
    const offerId = text(body, 'retentionOfferId');
    if (offerId) {
      const offer = state.commerce.retentionOffers.get(account.id);
      // With no stored offer the left side compares undefined with the id and is already true, so
      // expires_at is read from an existing offer. An offer replaced by a newer one fails on its
      // id.
      if (offer?.offer_id !== offerId || Date.parse(String(offer.expires_at)) <= Date.now()) {
        throw new Refusal(409, 'retention_offer_unavailable', 'Предложение больше не действует');
      }
      plan.retention = {
        percent: RETENTION_PERCENT,
        reason: text(body, 'retentionReason'),
        acceptedAt: now(),
      };
      // An offer is redeemed once; sending the same id again finds nothing here and is refused.
      state.commerce.retentionOffers.delete(account.id);
    }
    // The type check tells false from absent, so accepting an offer without sending autoRenew
    // leaves the setting as it was.
    if (typeof body.autoRenew === 'boolean') plan.autoRenew = body.autoRenew;
    return ok(subscriptionRecord(account));
  });

  app.post('/subscription/retention_offer/', async (request) => {
    const { account } = ownerOf(state, request);
    const renewal = renewalRecord(account.plan);
    const offered = renewal?.enabled && renewal.payment_method_available && !account.plan.retention;
    if (!offered) return ok({ offer: null, renewal });
    const known = state.commerce.retentionOffers.get(account.id);
    // Asking again under the same renewal revision returns the stored offer with its offer_id, so
    // an id the client already holds isn't replaced. A changed revision makes a new one. The price
    // is rounded to whole minor units: 29900 becomes 29900 * 80 / 100 = 23920.
    const offer =
      known && known.source_revision === renewal.revision
        ? known
        : {
            offer_id: randomUUID(),
            percent: RETENTION_PERCENT,
            amount_minor: Math.round(((renewal.amount_minor as number) * (100 - RETENTION_PERCENT)) / 100),
            currency: 'RUB',
            period_days: renewal.period_days,
            next_charge_at: renewal.next_charge_at,
            expires_at: inFuture(DAY),
            source_revision: renewal.revision,
          };
    state.commerce.retentionOffers.set(account.id, offer);
    return ok({ offer, renewal });
  });

  app.post('/subscription/renew/', async (request) => {
    const { account } = ownerOf(state, request);
    if (!account.plan.paymentMethod || !account.plan.period) {
      throw new Refusal(409, 'payment_method_required', 'Добавьте способ оплаты');
    }
    addDays(account, account.plan.period.days);
    return ok(subscriptionRecord(account));
  });

  app.get('/subscription/payment-method/', async (request) => {
    const { account, session } = callerOf(state, request);
    return ok({ available: session.role === 'owner' && planStatus(account.plan) === 'paid' });
  });

  app.post('/subscription/payment-method/', async (request) => {
    const { account } = ownerOf(state, request);
    const token = text(bodyOf(request), 'binding_token');
    // Without a token a binding begins: a card payment of one rouble is opened, and its id is the
    // binding_token that the client sends back to learn the outcome.
    if (!token) {
      const payment = openPayment(state, account, { kind: 'card', amountRub: 1, title: 'Привязка карты' });
      const { confirmation } = paymentRecord(payment, state.commerce);
      return ok({
        status: 'pending',
        confirmation_url: confirmation?.confirmation_url,
        binding_token: payment.id,
      });
    }
    const payment = state.commerce.payments.get(token);
    // An unknown token, another account's payment and a payment of another kind get the same
    // answer.
    if (payment?.accountId !== account.id || payment.kind !== 'card') {
      throw new Refusal(400, 'invalid_card_binding', 'Привязка не найдена');
    }
    if (payment.status !== 'succeeded') {
      const { confirmation } = paymentRecord(payment, state.commerce);
      // Spreading an undefined confirmation adds nothing, so the link and the token are sent
      // together or not at all.
      return ok({
        status: payment.status,
        ...(confirmation && { confirmation_url: confirmation.confirmation_url, binding_token: token }),
      });
    }
    return ok({ status: 'active', subscription: subscriptionRecord(account) });
  });
}
