/*
 * Sells days of service as gift codes and adds them to the account that redeems one. An order
 * creates a pending gift together with its payment, and the two are tied by the gift's id. A gift
 * has to be ready before its code can be replaced or redeemed, and redeeming ends its course.
 * Guests can neither order nor redeem, and neither can members of somebody else's account.
 */
import { randomInt } from 'node:crypto';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { Backend, bodyOf, Caller, callerOf, ok, param, Refusal, text } from '../http';
import type { Gift } from '../commerceState';
import { addDays, openPayment, paymentRecord, payOnce } from '../payments';
import { now } from '../plans';
import { BackendState, newId } from '../state';
import { refuseChild } from './payments';

/**
 * The ids are what an order names. Both titles stay on the server; productsFor sends one.
 */
const PRODUCTS = [
  { id: 'gift_month', ru: 'Месяц Corvath', en: 'A month of Corvath', days: 30, amount_rub: 199 },
  { id: 'gift_quarter', ru: 'Три месяца Corvath', en: 'Three months of Corvath', days: 90, amount_rub: 549 },
  { id: 'gift_year', ru: 'Год Corvath', en: 'A year of Corvath', days: 365, amount_rub: 1490 },
];

/** The gifts for sale, with titles in the language that the application asks for. */
function productsFor({ headers }: FastifyRequest) {
  // Looks only at the start of the header: "ru-RU,en" gives Russian, "en,ru" gives English, and so
  // does a missing header.
  const isRussian = headers['accept-language']?.startsWith('ru');
  return PRODUCTS.map(({ ru, en, ...product }) => ({ ...product, title: isRussian ? ru : en }));
}

/** Days of service that one account buys and another redeems. */
export function giftEndpoints(app: FastifyInstance, { state }: Backend): void {
  app.get('/gifts/catalog/', async (request) => {
    refuseGuest(callerOf(state, request));
    return ok({ products: productsFor(request) });
  });

  app.post('/gifts/orders/', async (request) => {
    const caller = callerOf(state, request);
    // The checks and the new gift are inside the callback, so nothing is created unless payOnce
    // runs it.
    const payment = payOnce(state, request, caller, () => {
      refuseGuest(caller);
      refuseChild(caller);
      // The title comes from the list in the request's language and is stored with the gift, so it
      // keeps that language later on.
      const product = productsFor(request).find((one) => one.id === bodyOf(request).product_id);
      if (!product) throw new Refusal(400, 'product_not_found', 'Такого подарка нет');
      const gift: Gift = {
        id: newId(state),
        accountId: caller.account.id,
        days: product.days,
        amountRub: product.amount_rub,
        title: product.title,
        status: 'pending',
        code: newCode(),
        createdAt: now(),
        purchasedAt: null,
        redeemedAt: null,
      };
      // Stored before the payment is opened, so the id that the payment carries already leads to a
      // gift.
      state.commerce.gifts.set(gift.id, gift);
      const { amountRub, title, id: giftId } = gift;
      return openPayment(state, caller.account, { kind: 'gift', amountRub, title, giftId });
    });
    // The gift's id is read from the payment, as the gift itself exists only inside the callback.
    return ok({ ...paymentRecord(payment, state.commerce), gift_order_id: payment.giftId });
  });

  app.get('/gifts/orders/mine/', async (request) => {
    const caller = callerOf(state, request);
    refuseGuest(caller);
    const { account } = caller;
    // The map keeps the order of creation, so reversing puts the newest first. The filter has made
    // a new array, and the stored order stays.
    const own = [...state.commerce.gifts.values()].filter((gift) => gift.accountId === account.id);
    return ok({ orders: own.reverse().map(giftRecord) });
  });

  app.get('/gifts/orders/:id/', async (request) => ok(giftRecord(ownGift(state, request))));

  app.post('/gifts/orders/:id/rotate/', async (request) => {
    const gift = ownGift(state, request);
    if (gift.status !== 'ready') throw new Refusal(409, 'gift_unavailable', 'Подарок уже недоступен');
    // The old code stops working at once, since redeemable compares with the current one.
    gift.code = newCode();
    return ok(giftRecord(gift));
  });

  app.post('/gifts/preview/', async (request) => {
    // The code goes through the same checks as when redeeming, but nothing is changed, so a
    // preview can be repeated.
    const { status, days, title } = redeemable(state, request);
    return ok({ status, days, title });
  });

  app.post('/gifts/redeem/', async (request) => {
    const { account, session } = callerOf(state, request);
    // The role is checked before the code, so a guest hears about the account whether or not the
    // code is right.
    if (session.role === 'guest') throw new Refusal(403, 'account_required', 'Сначала сохраните аккаунт');
    if (session.role === 'child') {
      throw new Refusal(403, 'invited_account_not_allowed', 'Войдите в собственный аккаунт');
    }
    const gift = redeemable(state, request);
    if (gift.accountId === account.id) {
      throw new Refusal(409, 'self_redeem_not_allowed', 'Нельзя активировать собственный подарок');
    }
    // Nothing is awaited between the check and this line, so two requests with one code cannot
    // both get through: the second finds the gift redeemed.
    gift.status = 'redeemed';
    gift.redeemedAt = now();
    addDays(account, gift.days);
    return ok({
      order: giftRecord(gift),
      subscription_expires_at: account.plan.endsAt,
      days_added: gift.days,
    });
  });
}

/** A guest would not find the gift again after a change of phone. */
function refuseGuest({ session }: Caller): void {
  if (session.role !== 'guest') return;
  throw new Refusal(403, 'identity_required', 'Подтвердите email или Telegram, чтобы дарить подарки');
}

function redeemable(state: BackendState, request: FastifyRequest): Gift {
  const code = text(bodyOf(request), 'code');
  if (!/^CRVT(-[2-9A-HJ-NP-Z]{4}){4}$/.test(code)) {
    throw new Refusal(400, 'invalid_code_format', 'Проверьте код подарка');
  }
  const gift = [...state.commerce.gifts.values()].find((one) => one.code === code);
  if (!gift) throw new Refusal(404, 'gift_not_found', 'Подарок не найден');
  // Each state has its own error, so the client can say what happened; only a ready gift gets past
  // these checks.
  if (gift.status === 'pending') throw new Refusal(409, 'gift_not_paid', 'Подарок ещё не оплачен');
  if (gift.status === 'redeemed') {
    throw new Refusal(409, 'gift_already_redeemed', 'Подарок уже активирован');
  }
  if (gift.status === 'canceled') throw new Refusal(410, 'gift_unavailable', 'Подарок недоступен');
  return gift;
}

function ownGift(state: BackendState, request: FastifyRequest): Gift {
  const { account } = callerOf(state, request);
  const gift = state.commerce.gifts.get(param(request, 'id'));
  // A gift that does not exist gives undefined here, which differs from the id as well, so it and
  // somebody else's gift get the same answer.
  if (gift?.accountId !== account.id) throw new Refusal(404, 'gift_not_found', 'Подарок не найден');
  return gift;
}

function giftRecord(gift: Gift) {
  // The code and the links made from it are left out until the gift is paid, and for a canceled
  // one. They stay visible after redeeming.
  const paid = gift.status === 'ready' || gift.status === 'redeemed';
  return {
    id: gift.id,
    status: gift.status,
    days: gift.days,
    amount_rub: gift.amountRub,
    created_at: gift.createdAt,
    purchased_at: gift.purchasedAt,
    redeemed_at: gift.redeemedAt,
    ...(paid && {
      code: gift.code,
      deep_link: `zavoruzazu://gift?token=${gift.code}`,
      share_url: `https://corvath.example/gift#token=${gift.code}`,
    }),
  };
}

/**
 * These 32 characters have to match the pattern in redeemable; a character added only here would
 * make codes that are refused.
 */
const ALPHABET = '23456789ABCDEFGHJKLMNPQRSTUVWXYZ';

function newCode(): string {
  // Sixteen characters are drawn, then cut into four groups. The search for the prefix comes
  // before the hyphens, so letters that would spell it across two groups lead to a new draw too.
  const code = Array.from({ length: 16 }, () => ALPHABET[randomInt(ALPHABET.length)]).join('');
  // Clients read what follows the last prefix.
  return code.includes('CRVT') ? newCode() : ['CRVT', ...code.match(/.{4}/g)!].join('-');
}
