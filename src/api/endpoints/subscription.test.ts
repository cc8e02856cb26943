/*
 * Checks subscriptions, server lines, renewal offers and payment method binding through the shared
 * service against a backend made for tests. Each test brings the account into a state with
 * `signInAsOwner` and `turn`, or prepares one answer with `failNext`, and compares the whole
 * result where absent fields matter. The order of steps counts, because a paid plan, a used offer
 * or a finished payment changes what the next call returns.
 */
import axios from 'axios';

import type { Fault } from '../../../backend/remoteControl';
import { apiService as service } from '@/api/apiService';
import { signInAsOwner, backendForTests } from '@/api/testBackend';
import { getDeviceId } from '@/core/identity';
import { storage } from '@/core/storage';

const backend = backendForTests();
const { failNext, pay, turn } = backend;

test('the subscription comes as a link, as text and as one server line', async () => {
  await signInAsOwner('servers@corvath.example');
  turn('plan-paid');
  await service.registerCurrentDevice();
  const { data: source } = await service.getVlessSubscription();
  expect(source!.configs.length).toBeGreaterThan(5);
  // The text behind the link also names servers of another protocol, as the pattern below shows;
  // `configs` must hold the VLESS lines only.
  expect(source!.configs.every((line) => line.startsWith('vless://'))).toBe(true);
  // Fetched with plain axios, as a reader of the link would do without the application's session.
  const link = await axios.get(source!.subscription_url);
  expect(link.headers['access-control-allow-origin']).toBe('*');
  // The class `[^]*` also matches line breaks, so the three parts may be far apart but must come
  // in this order.
  expect(link.data).toMatch(/#profile-update-interval: 12[^]*happ:\/\/routing[^]*hysteria2:/);

  const { data: locations } = await service.getLocations();
  expect(locations!.filter(({ countryCode }) => countryCode === 'DE')).toHaveLength(2);
  expect(locations!.filter(({ isLte }) => isLte)).toHaveLength(1);
  const line = await service.getVlessConfig(await getDeviceId(), 'usa');
  expect(line.data).toMatch(/^vless:.*@usa\.nodes/);

  // The empty text is never decoded and the other cannot be. Both still give a successful result
  // with no lines, and the missing address becomes empty text.
  for (const subscription_base64 of ['', '%%%']) {
    failNext({ path: '/subscription/vless/', body: { success: true, data: { subscription_base64 } } });
    expect((await service.getVlessSubscription()).data).toEqual({
      subscription_url: '',
      subscription_base64,
      configs: [],
    });
  }
});

test('without a session nobody asks for a subscription', async () => {
  await storage.clearAuth();
  // Counting requests before and after proves that the refusal happened on the device, without
  // asking the backend.
  const before = backend.state.requests.length;
  expect(await service.getVlessSubscription()).toEqual({ success: false, error: 'Нет данных подписки' });
  expect(backend.state.requests).toHaveLength(before);
});

describe('renewal', () => {
  test('is switched under the revision that the user saw, with at most one offer to stay', async () => {
    await signInAsOwner('renewal@corvath.example');
    turn('plan-paid');
    const { data: offer } = await service.getRenewalRetentionOffer();
    expect(offer).toMatchObject({ percent: 20, amount_minor: 23920 });
    // The revision travels with the offer, which ties the change to the state of the renewal that
    // the user was shown.
    const accept = { retentionOfferId: offer!.offer_id, expectedRenewalRevision: offer!.source_revision };
    expect((await service.updateSubscription(true, accept)).data).toMatchObject({ autoRenew: true });
    // The first change has moved the renewal on, so the same revision is now stale and is answered
    // with a conflict.
    expect(await service.updateSubscription(false, accept)).toMatchObject({
      success: false,
      httpStatus: 409,
    });
    // Having no offer left is a success with null, not an error.
    expect(await service.getRenewalRetentionOffer()).toEqual({ success: true, data: null });
  });

  test('an offer that is missing or broken is no offer', async () => {
    await signInAsOwner();
    // Empty data lacks the `offer` key, which differs from an explicit null and so counts as
    // broken. A refusal in the body and a server error both count as temporary.
    const answers: [Fault, string][] = [
      [{ path: '/subscription/retention_offer/', body: { success: true, data: {} } }, 'invalid_offer'],
      [{ path: '/subscription/retention_offer/', body: { success: false } }, 'temporarily_unavailable'],
      [{ path: '/subscription/retention_offer/', status: 500 }, 'temporarily_unavailable'],
    ];
    for (const [fault, error] of answers) {
      failNext(fault);
      expect(await service.getRenewalRetentionOffer()).toEqual({ success: false, error });
    }
  });

  test('a payment method is bound through the provider', async () => {
    await signInAsOwner('card@corvath.example');
    // Read after signing in, because the binding calls belong to the session with this number.
    const epoch = storage.getSessionEpoch();
    expect(await service.getPaymentMethodBindingAvailability(epoch)).toBe(false);
    turn('plan-paid');
    expect(await service.getPaymentMethodBindingAvailability(epoch)).toBe(true);
    const { data } = await service.bindPaymentMethod(epoch);
    const token = (data as { binding_token: string }).binding_token;
    // The same call with a token starts nothing new: it asks about the binding, which stays
    // pending until the payment is made.
    expect((await service.bindPaymentMethod(epoch, token)).data?.status).toBe('pending');
    await pay(token);
    expect((await service.bindPaymentMethod(epoch, token)).data).toMatchObject({
      status: 'active',
      subscription: { cardLast4: '4242' },
    });
    expect(await service.bindPaymentMethod(epoch, 'other')).toMatchObject({
      errorCode: 'invalid_card_binding',
    });
  });
});
