import axios from 'axios';

import type { RunningBackend } from '../../../backend/server';
import type { Fault } from '../../../backend/remoteControl';
import { turnSwitch } from '../../../backend/switches';
import { apiService } from '@/api/apiService';
import { connectTestBackend, signInAsGuest, signInAsOwner } from '@/api/testBackend';
import { getDeviceId } from '@/core/identity';
import { storage } from '@/core/storage';

// The device's forms need the device's network stack; the browser's run here.
jest.mock('@/platform/formParts', () => jest.requireActual('@/platform/formParts/index.web'));

let backend: RunningBackend;
const service = apiService;

beforeAll(async () => {
  backend = await connectTestBackend();
});
afterAll(() => backend.close());
afterEach(() => {
  backend.state.control.faults = [];
  backend.state.requests.length = 0;
});

const turn = (name: string) => expect(turnSwitch(backend.state, name)).toBe(true);
const failNext = (fault: Fault) => backend.state.control.faults.push(fault);
const lastRequest = () => backend.state.requests.at(-1)!;

/** Every method that answers with an `ApiResult`, and what a user in good standing gets from it. */
test('each read method brings its record', async () => {
  await signInAsOwner();
  turn('plan-paid');
  turn('incident-start');
  turn('survey-on');
  turn('message-card');
  await service.registerCurrentDevice();
  const deviceId = await getDeviceId();

  const reads: [string, () => Promise<unknown>, unknown][] = [
    ['me', service.getMobileMe, { role: 'owner', subscription: { status: 'paid', canConnect: true } }],
    ['user', service.getUser, { role: 'owner', email: 'owner@corvath.example' }],
    ['status', service.getAppUserStatus, { is_active: true, trial_days_left: 30 }],
    ['subscription', service.getSubscription, { isActive: true, renewalSummary: { enabled: true } }],
    ['quick link', service.getSubscriptionQuickLink, { user_id: expect.any(String) }],
    ['devices', service.getDevices, [{ clientDeviceId: deviceId, isCurrent: true, kind: 'app' }]],
    ['pulse', service.getPulseToken, { registered: true, intervalSeconds: 60, ttlSeconds: 3600 }],
    ['config', service.getAppConfig, { feature_flags: { mobile_explicit_auto_renew_v1: true } }],
    ['streak', service.getStreak, { current: 0, state: 'broken' }],
    ['extra device', service.getExtraDeviceOffer, { available: true, checkoutMode: 'saved' }],
    ['gift catalogue', service.getGiftCatalog, [{ id: 'gift_month', days: 30, amountRub: 199 }, {}, {}]],
    ['own gifts', service.getMyGiftOrders, []],
    ['tickets', service.getSupportTickets, []],
    ['history', service.getPaymentHistory, []],
    ['offers', service.getGrowthOffers, { offers: expect.any(Array), hasFirstConnected: false }],
    ['survey', service.getActiveSurvey, { survey: { key: 'first_week' } }],
    ['messages', () => service.getInAppMessages('ru'), { messages: [{ surface: 'home_card' }] }],
    ['review', service.getReviewPermission, { allow: true }],
    ['push', service.getPushPreferences, { enabled: true }],
    ['notifications', service.getNotificationPreferences, { push: { marketing: true } }],
    ['social proof', service.getSocialProof, { items: expect.any(Array) }],
    ['protection', () => service.getProtectionProof(true, 'ru'), { protected: true }],
    ['deletion', service.accountDeletion, { target_days: 30, apple_linked: false }],
    [
      'incidents',
      service.getServiceIncidents,
      { incidents: [{ status: 'investigating', severity: 'degraded', resolvedAt: null }] },
    ],
  ];
  for (const [name, read, data] of reads) {
    expect([name, await read()]).toMatchObject([name, { success: true, data }]);
  }
});

test('a malformed 2xx answer gives the text of the method', async () => {
  await signInAsOwner();
  const texts: [string, () => Promise<unknown>][] = [
    ['Неверный формат ответа /me', service.getMobileMe],
    ['Неверный формат ответа quick-link', service.getSubscriptionQuickLink],
    ['Нет данных подписки', service.getVlessSubscription],
    ['Неверный формат ответа от сервера', () => service.authenticateWithToken('t')],
    ['Не удалось получить токен привязки', service.getTelegramLinkToken],
    ['Неверный ответ verify', () => service.authEmailVerify('a@b.example', '1')],
    ['Неверный или просроченный токен', () => service.authEmailComplete('t')],
    ['Ошибка отправки', () => service.authEmailStart('a@b.example')],
    ['Ошибка социального входа', () => service.authSocial('apple', 't')],
    ['Неверный ответ claim', () => service.claimDeviceInvite('1', 'd', 'n', 'android')],
    ['Подарок не найден', () => service.getGiftOrder('1')],
    ['Неверный формат истории платежей', service.getPaymentHistory],
    ['Неверный формат app-config', service.getAppConfig],
    ['Неверный формат статуса инфраструктуры', service.getServiceIncidents],
    ['Неверный формат тикетов поддержки', service.getSupportTickets],
    ['Неверный формат ответа', () => service.saveFCMToken('t')],
    ['Не удалось получить опрос', service.getActiveSurvey],
  ];
  for (const [text, call] of texts) {
    failNext({ path: '/', body: { success: false, data: null } });
    expect(await call()).toEqual({ success: false, error: text });
  }
});

describe('guests', () => {
  test('register with whatever field holds the token, and are found again', async () => {
    const first = await signInAsGuest();
    expect(first).toMatchObject({ success: true, data: { trial_end: null, me: { role: 'guest' } } });
    expect(await storage.getAuthToken()).toBe(first.data?.token);
    expect((await signInAsGuest()).data?.guest_id).toBe(first.data?.guest_id);

    failNext({ path: '/devices/register/', body: { success: true, data: { token: 'only' } } });
    expect((await signInAsGuest()).data).toEqual({
      guest_id: await getDeviceId(),
      token: 'only',
      trial_end: null,
      expires_at: null,
    });
    failNext({ path: '/devices/register/', body: { success: true, data: { user: { id: 1 } } } });
    expect(await signInAsGuest()).toEqual({
      success: false,
      error: 'Сервер не вернул access token после регистрации устройства',
    });
    expect(await storage.getAuthToken()).toBe('only');
  });

  test('become owners of their account with an e-mail address, or of the one that has it', async () => {
    await signInAsOwner('taken@corvath.example');
    await storage.clearAuth();
    const { data: guest } = await signInAsGuest();
    const bind = async (email: string) => {
      const started = await service.emailBindStart(email);
      return service.emailBindVerify(started.data!.challenge_id, '424242');
    };
    const bound = await bind('new@corvath.example');
    expect(bound).toMatchObject({
      success: true,
      data: { role: 'owner', user: { id: guest!.guest_id, email: 'new@corvath.example' } },
    });
    await storage.setAuthToken((bound.data as { accessToken: string }).accessToken);

    expect(await bind('taken@corvath.example')).toEqual({ success: false, errorCode: 'email_conflict' });
    expect(await bind('second@corvath.example')).toEqual({
      success: true,
      data: { switched_account: false, emailVerified: true, email: 'second@corvath.example' },
    });
    const { data: started } = await service.emailBindStart('x@corvath.example');
    failNext({ path: '/auth/email-bind/verify/', status: 409, code: 'email_conflict' });
    expect(await service.emailBindVerify(started!.challenge_id, '424242')).toEqual({
      success: false,
      errorCode: 'EMAIL_BIND_VERIFY_FAILED',
    });
    expect(await service.emailBindStart('no address')).toEqual({
      success: false,
      errorCode: 'EMAIL_BIND_START_FAILED',
    });
  });
});

describe('sign-in', () => {
  test('refusals keep the code of the backend', async () => {
    await service.authEmailStart('a@corvath.example');
    expect(await service.authEmailVerify('a@corvath.example', '000000')).toMatchObject({
      success: false,
      errorCode: 'email_code_invalid',
      httpStatus: 400,
    });
    turn('next-email-limited');
    expect(await service.authEmailStart('a@corvath.example')).toMatchObject({
      errorCode: 'rate_limited',
      httpStatus: 429,
    });
    failNext({ path: '/auth/email/start/', body: { success: false, error: 'Почта не работает' } });
    expect(await service.authEmailStart('a@corvath.example')).toEqual({
      success: false,
      error: 'Почта не работает',
    });
  });

  test('the link of the e-mail signs in without storing tokens', async () => {
    await storage.clearAuth();
    await service.authEmailStart('link@corvath.example');
    const { linkToken } = backend.state.emailCodes.get('link@corvath.example')!;
    expect(await service.authEmailComplete(linkToken)).toMatchObject({
      success: true,
      data: { role: 'owner', accessToken: expect.any(String) },
    });
    expect(await storage.getAuthToken()).toBeNull();
  });

  test('the role follows the account session, not the role text', async () => {
    const roles: [object, string][] = [
      [{ role: 'owner' }, 'unknown'],
      [{ user_role: 'child' }, 'child'],
      [{ role: 'guest', accountSession: { version: 2, kind: 'identity', canManageAccount: true } }, 'owner'],
    ];
    for (const [fields, role] of roles) {
      failNext({ path: '/auth/telegram/', body: { success: true, data: { accessToken: 'a', ...fields } } });
      expect((await service.authenticateWithToken('t')).data?.role).toBe(role);
    }
    failNext({ path: '/auth/telegram/', body: { success: true, data: { user: { id: 1 } } } });
    expect(await service.authenticateWithToken('t')).toEqual({
      success: false,
      error: 'Сервер не вернул access token',
    });
  });

  test('the Telegram bot confirms a login and links an account', async () => {
    const { data: link } = await service.getTelegramLinkToken();
    expect((await service.getTelegramLoginStatus(link!.link_token)).data?.status).toBe('pending');
    turn('telegram-confirm');
    const status = await service.getTelegramLoginStatus(link!.link_token);
    expect(status.data).toMatchObject({ status: 'linked', role: 'owner', user: { telegramId: '700100' } });

    await signInAsOwner('other@corvath.example');
    const { data: wanted } = await service.createTelegramLink();
    turn('telegram-confirm');
    expect((await service.getTelegramLinkStatus(wanted!.token!)).data?.status).toBe('conflict');
  });

  test('a conversion without a token leaves the stored one alone', async () => {
    await signInAsGuest();
    const token = await storage.getAuthToken();
    failNext({
      path: '/app-user/convert/',
      body: { success: true, data: { accessToken: '', role: 'guest' } },
    });
    expect((await service.convertAppUser('t')).data?.role).toBe('guest');
    expect(await storage.getAuthToken()).toBe(token);
  });
});

test('account deletion needs whole days, and a receipt once confirmed', async () => {
  await signInAsOwner();
  expect((await service.accountDeletion(true)).data?.request?.receipt).toMatch(/^[0-9a-f]{32}$/);
  failNext({ path: '/account/deletion/', body: { success: true, data: { target_days: 30.5 } } });
  expect(await service.accountDeletion()).toEqual({ success: false });
  failNext({ path: '/account/deletion/', body: { success: true, data: { target_days: 30 } } });
  expect(await service.accountDeletion(true)).toEqual({ success: false });
});

describe('devices', () => {
  test('only the owner changes them, and never the one in use', async () => {
    await signInAsOwner('devices@corvath.example');
    turn('plan-paid');
    await service.registerCurrentDevice();
    turn('slots-full');
    const { data: devices } = await service.getDevices();
    const [own, other] = devices!;
    await storage.setCurrentDeviceId(own!.clientDeviceId!);

    expect(await service.deleteDevice(own!.id, own!.clientDeviceId)).toEqual({
      success: false,
      error: 'Нельзя удалить текущее устройство',
    });
    expect((await service.updateDeviceName(other!.id, 'Дача', 'tablet')).data).toMatchObject({
      name: 'Дача',
      displayFormFactor: 'tablet',
    });
    expect(await service.deleteDevice(other!.id, null)).toEqual({ success: true, data: undefined });
    expect((await service.getDevices()).data).toHaveLength(4);

    await storage.setUserRole('child');
    backend.state.requests.length = 0;
    expect((await service.deleteDevice(other!.id)).error).toBe('Недостаточно прав для удаления устройства');
    expect((await service.createDeviceInvite()).error).toBe('Только владелец может создавать приглашения');
    expect(backend.state.requests).toEqual([]);
  });

  test('a full account refuses this device and says who holds the slots', async () => {
    await signInAsOwner('full@corvath.example');
    turn('slots-taken-by-others');
    expect(await service.registerCurrentDevice()).toMatchObject({
      success: false,
      errorCode: 'device_limit_exceeded',
      errorData: { limit: 1, used: 1, devices: [{ name: 'Phone 1' }], extraDevice: { available: false } },
    });
  });

  test('other clients get the subscription link, or the reason why not', async () => {
    await signInAsOwner('links@corvath.example');
    turn('plan-paid');
    const created = await service.createSubscriptionDevice('android_tv', '  ');
    expect(created).toMatchObject({
      ok: true,
      device: { kind: 'subscription', clientDeviceId: null },
      connect: { recommendedClientId: 'happ', qrSvg: expect.stringMatching(/^<svg/) },
    });
    expect(lastRequest().body).toEqual({ platform: 'android_tv' });
    if (created.ok) {
      expect((await service.getSubscriptionDeviceConnect(created.device.id)).data).toEqual(created.connect);
    }
    expect(await service.createSubscriptionDevice('phone')).toMatchObject({ reason: 'bad_platform' });
    turn('slots-full');
    expect(await service.createSubscriptionDevice('ios')).toMatchObject({
      reason: 'device_limit',
      message: 'Все места для устройств заняты',
      limit: 5,
      used: 5,
    });
    const refusals: [Fault, string][] = [
      [{ path: '/', status: 409, code: 'device_limit_exceeded' }, 'unknown'],
      [{ path: '/', status: 403, code: 'child_forbidden' }, 'forbidden'],
      [{ path: '/', status: 403, code: 'other' }, 'not_active'],
      [{ path: '/', body: { success: true, data: {} } }, 'unknown'],
    ];
    for (const [fault, reason] of refusals) {
      failNext(fault);
      expect(await service.createSubscriptionDevice('ios')).toMatchObject({ ok: false, reason });
    }
  });
});

test('the subscription comes as a link, as text and as one server line', async () => {
  await signInAsOwner('servers@corvath.example');
  turn('plan-paid');
  await service.registerCurrentDevice();
  const { data: source } = await service.getVlessSubscription();
  expect(source!.configs.length).toBeGreaterThan(5);
  expect(source!.configs.every((line) => line.startsWith('vless://'))).toBe(true);
  const link = await axios.get(source!.subscription_url);
  expect(link.headers['access-control-allow-origin']).toBe('*');
  expect(link.data).toMatch(/#profile-update-interval: 12[^]*happ:\/\/routing[^]*hysteria2:/);

  const { data: locations } = await service.getLocations();
  expect(locations!.filter(({ countryCode }) => countryCode === 'DE')).toHaveLength(2);
  expect(locations!.filter(({ isLte }) => isLte)).toHaveLength(1);
  const line = await service.getVlessConfig(await getDeviceId(), 'usa');
  expect(line.data).toMatch(/^vless:.*@usa\.nodes/);

  for (const subscription_base64 of ['', '%%%']) {
    failNext({ path: '/subscription/vless/', body: { success: true, data: { subscription_base64 } } });
    expect((await service.getVlessSubscription()).data).toEqual({
      subscription_url: '',
      subscription_base64,
      configs: [],
    });
  }
});

describe('renewal', () => {
  test('is switched under the revision that the user saw, with at most one offer to stay', async () => {
    await signInAsOwner('renewal@corvath.example');
    turn('plan-paid');
    const { data: offer } = await service.getRenewalRetentionOffer();
    expect(offer).toMatchObject({ percent: 20, amount_minor: 23920 });
    const accept = { retentionOfferId: offer!.offer_id, expectedRenewalRevision: offer!.source_revision };
    expect((await service.updateSubscription(true, accept)).data).toMatchObject({ autoRenew: true });
    expect(await service.updateSubscription(false, accept)).toMatchObject({
      success: false,
      httpStatus: 409,
    });
    expect(await service.getRenewalRetentionOffer()).toEqual({ success: true, data: null });
  });

  test('an offer that is missing or broken is no offer', async () => {
    await signInAsOwner();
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
    const epoch = storage.getSessionEpoch();
    expect(await service.getPaymentMethodBindingAvailability(epoch)).toBe(false);
    turn('plan-paid');
    expect(await service.getPaymentMethodBindingAvailability(epoch)).toBe(true);
    const { data } = await service.bindPaymentMethod(epoch);
    const token = (data as { binding_token: string }).binding_token;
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

const pay = (paymentId: string) => axios.post(`${backend.url}/pay/${paymentId}/pay`);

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
    backend.state.commerce.payments.clear();
    // One for each origin: the client asks the other one when the first doesn't answer.
    turn('next-payment-lost');
    turn('next-payment-lost');
    expect(await service.createYooKassaPayment(order, 'pay:1')).toMatchObject({ success: false });
    const { data: payment } = await service.createYooKassaPayment(order, 'pay:1');
    expect(backend.state.commerce.payments.size).toBe(1);
    expect(payment).toMatchObject({ status: 'pending', amount_rub: 399 });
    expect(lastRequest().headers).toMatchObject({
      'idempotency-key': 'pay:1',
      'x-corvath-checkout-email': 'contact',
    });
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
    const body = {
      amount_rub: offer!.priceNow,
      checkout_mode: 'saved',
      saved_method_revision: offer!.savedMethodRevision,
    };
    const epoch = storage.getSessionEpoch();
    expect((await service.createExtraDeviceCheckout(body, 'pay:2', epoch)).data?.status).toBe('succeeded');
    expect((await service.getMobileMe()).data?.subscription.maxDevices).toBe(6);
    expect(await service.createExtraDeviceCheckout(body, 'pay:3', epoch + 1)).toEqual({
      success: false,
      error: 'Session changed',
    });
  });

  test('a gift goes from its buyer to somebody else', async () => {
    await signInAsOwner('giver@corvath.example');
    const { data: payment } = await service.createGiftOrder({ productId: 'gift_month' }, 'gift:1');
    const orderId = payment!.giftOrderId;
    expect((await service.getGiftOrder(orderId)).data).not.toHaveProperty('code');
    await pay(payment!.paymentId);
    const { code } = (await service.getGiftOrder(orderId)).data!;
    expect(await service.redeemGift(code!)).toMatchObject({ errorCode: 'self_redeem_not_allowed' });
    const fresh = (await service.rotateGiftOrder(orderId)).data!.code!;
    expect(await service.previewGift(code!)).toMatchObject({ errorCode: 'gift_not_found' });

    await signInAsOwner('friend@corvath.example');
    expect((await service.previewGift(fresh)).data).toMatchObject({ status: 'ready', days: 30 });
    expect((await service.redeemGift(fresh)).data).toMatchObject({ daysAdded: 30, order: { id: orderId } });
    expect((await service.getMobileMe()).data?.subscription.status).toBe('paid');
  });
});

describe('joining an account', () => {
  test('by invite code: the claim takes the role text at its word', async () => {
    await signInAsOwner('host@corvath.example');
    turn('plan-paid');
    await storage.setCurrentDeviceId('dev-1');
    const { data: invite } = await service.createDeviceInvite();
    expect(invite!.code).toMatch(/^\d{6}$/);
    expect(lastRequest().headers['idempotency-key']).toBe('invite:dev-1');

    const claim = () => service.claimDeviceInvite(invite!.code, 'tv-1', 'TV', 'android');
    expect((await claim()).data).toMatchObject({ role: 'child', user: { email: 'host@corvath.example' } });
    expect(await storage.getCurrentDeviceId()).toBe('tv-1');
    expect((await claim()).success).toBe(true);
    expect(await service.claimDeviceInvite(invite!.code, 'tv-2', 'TV', 'android')).toMatchObject({
      errorCode: 'invite_code_unavailable',
    });
    for (const [sent, role] of [
      ['admin', 'child'],
      ['owner', 'owner'],
    ]) {
      failNext({ path: '/device-invites/claim/', body: { success: true, data: { token: 't', role: sent } } });
      expect((await claim()).data?.role).toBe(role);
    }
  });

  test('by TV pairing', async () => {
    await signInAsOwner('living-room@corvath.example');
    const started = await service.startTvPairing('tv-9', 'Living room');
    const { challenge, secret } = started.data as { challenge: string; secret: string };
    expect([challenge, secret].map((text) => text.length)).toEqual([32, 64]);
    expect(await service.approveTvPairing(challenge)).toMatchObject({ errorCode: 'subscription_inactive' });
    turn('plan-paid');
    expect((await service.pollTvPairing(challenge, secret, 'tv-9')).data).not.toHaveProperty('accessToken');
    expect((await service.previewTvPairing(challenge)).data).toEqual({ device_name: 'Living room' });
    expect((await service.approveTvPairing(challenge)).success).toBe(true);
    expect(await service.pollTvPairing(challenge, secret, 'tv-9')).toMatchObject({
      success: true,
      data: { accessToken: expect.any(String), role: 'child' },
    });
    expect(await service.approveTvPairing(challenge)).toMatchObject({
      errorCode: 'pairing_already_approved',
      httpStatus: 409,
    });
  });
});

test('an identity is unlinked under a key that can be asked about', async () => {
  const { user } = await signInAsOwner('identity@corvath.example');
  backend.state.accounts.get(String(user.id))!.telegramId = '5005';
  const post = (path: string, body: object, key?: string) =>
    service.accessOperationRequest({ method: 'post', path, body, key });
  const inventory = await service.accessOperationRequest({ method: 'get', path: '/account/identities/' });
  const payload = {
    identity_id: 'telegram',
    expected_revision: (inventory.data as { revision: string }).revision,
  };
  const key = 'access:11111111-1111-4111-8111-111111111111';
  await expect(post('/account/identities/unlink/', { payload }, key)).rejects.toMatchObject({
    code: 'reauth_required',
  });
  const start = await post('/account-actions/reauth/start/', { action: 'unlink_identity', payload });
  const { challenge_id } = start.data as { challenge_id: string };
  const proof = await post('/account-actions/reauth/verify/', { challenge_id, code: '424242' });
  const receipt = await post('/account/identities/unlink/', { payload, ...(proof.data as object) }, key);
  expect(receipt.data).toMatchObject({ status: 'succeeded', unlinked_identity_id: 'telegram' });
  expect(await post('/account/identities/operations/lookup/', {}, key)).toEqual(receipt);
});

describe('messages and reports', () => {
  test('a push token refused with 405 is sent once more, any other refusal not', async () => {
    await signInAsOwner();
    backend.state.requests.length = 0;
    failNext({ path: '/user/fcm-token/', status: 405 });
    expect((await service.saveFCMToken('t1', { deviceId: 'd', platform: 'android' })).success).toBe(true);
    expect(backend.state.requests.map(({ body }) => body)).toEqual(
      Array(2).fill({ fcm_token: 't1', device_id: 'd', platform: 'android' }),
    );
    backend.state.requests.length = 0;
    failNext({ path: '/user/fcm-token/', status: 404 });
    expect((await service.saveFCMToken('t1')).success).toBe(false);
    expect(backend.state.requests).toHaveLength(1);
  });

  test('keys with slashes stay one segment of the path', async () => {
    await signInAsOwner();
    await service.postSurveyEvent('a/../b', 'shown');
    expect(backend.state.reported.engagement.at(-1)).toEqual({ survey: 'a/../b', event: 'shown' });
    await service.getActiveSurvey({ event: 'connected', screen: '' });
    expect(lastRequest().query).toEqual({ event: 'connected' });
  });

  test('a diagnostic report goes as JSON, or as a form with its log', async () => {
    await signInAsOwner();
    const report = { kind: 'manual', device: { model: 'Pixel' }, note: null };
    expect(await service.submitDiagnosticsReport(report)).toMatchObject({ status: 201 });
    expect(lastRequest().body).toEqual(report);
    const sent = await service.submitDiagnosticsReport(report, { text: 'строка', filename: 'log.txt' });
    expect(sent).toEqual({
      status: 201,
      id: expect.any(String),
      shortId: expect.stringMatching(/^[0-9A-F]{6}$/),
    });
    expect(backend.state.reported.diagnostics.at(-1)).toEqual({
      kind: 'manual',
      device: '{"model":"Pixel"}',
      bundle: 'строка',
    });
    failNext({ path: '/diagnostics/reports/', status: 429 });
    expect(await service.submitDiagnosticsReport(report)).toEqual({ status: 429 });
    const signal = AbortSignal.abort();
    expect(await service.submitDiagnosticsReport(report, null, signal)).toEqual({ status: 0 });
  });

  test('a conversation with support, with a file', async () => {
    await signInAsOwner('chat@corvath.example');
    const { data: ticket } = await service.createSupportTicket('Не подключается', 'Связь');
    jest.spyOn(globalThis, 'fetch').mockResolvedValue({ blob: async () => new Blob(['hello']) } as Response);
    const file = { uri: 'blob:picked', name: 'log.txt', type: 'text/plain' };
    const { data: attachment } = await service.uploadSupportAttachment(ticket!.id, file);
    await service.sendSupportMessage(ticket!.id, '', [attachment!.id]);
    turn('support-reply');
    expect((await service.getSupportTickets()).data).toMatchObject([
      { status: 'answered', unreadForUser: 1 },
    ]);
    expect((await service.getSupportMessages(ticket!.id)).data).toMatchObject([
      { senderType: 'user', text: 'Не подключается' },
      { attachments: [{ original_name: 'log.txt', size: 5 }] },
      { senderType: 'agent' },
    ]);
    await service.markSupportTicketRead(ticket!.id);
    expect((await service.closeSupportTicket(ticket!.id)).data).toMatchObject({
      status: 'closed',
      unreadForUser: 0,
    });
  });
});
