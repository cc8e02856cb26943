/*
 * Runs endpoint methods against a simulated backend and compares whole results, so it pins down
 * the contract that the screens rely on: a usable answer becomes `success: true` with data, an
 * unusable one becomes `success: false` with a text. The first test sets the backend up and walks
 * through a table of reads. The next two feed in damaged records and look at what is kept. The
 * last sends one malformed body to many methods, each of which must answer with its own wording.
 * Signing in comes first wherever the backend is asked.
 */
import { normalizeIncident } from './telemetry';
import { apiService as service } from '@/api/apiService';
import { signInAsOwner, backendForTests } from '@/api/testBackend';
import { getDeviceId } from '@/core/identity';

/**
 * Shared by the tests here: `turn` changes what the simulated backend holds, while `failNext`
 * prepares the answer to a coming request whose path fits.
 */
const backend = backendForTests();
const { failNext, turn } = backend;

/** Every method that answers with an `ApiResult`, and what a user in good standing gets from it. */
test('each read method brings its record', async () => {
  // The setup precedes the reads because several expectations depend on it: the paid status, the
  // open incident, the survey and the message card come from the turns, and the device list has
  // its entry through the registration.
  await signInAsOwner();
  turn('plan-paid');
  turn('incident-start');
  turn('survey-on');
  turn('message-card');
  await service.registerCurrentDevice();
  const deviceId = await getDeviceId();

  // Each row holds a label, the call and the part of the data that must be there. Most methods are
  // handed over bare, so they have to work without `this`; a wrapper is needed only where
  // arguments are passed.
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
      [{ status: 'investigating', severity: 'degraded', resolvedAt: null }],
    ],
  ];
  // The reads run one after another on the same backend state.
  for (const [name, read, data] of reads) {
    // The label is compared along with the answer so that a failed comparison shows which method
    // it was. Objects may have more fields than the table names, but arrays must match in length:
    // `[]` means no entries, and the gift catalogue must have exactly three.
    expect([name, await read()]).toMatchObject([name, { success: true, data }]);
  }
});

// Updates that can't be read are kept with default values instead of being dropped, so the two
// entries, `null` and one with an object as its message, give two updates.
test('an incident without a status, or with objects for texts, can still be shown', () => {
  const record = { id: 5, title: { en: 'Down' }, summary: 'Some servers', updates: [null, { message: {} }] };
  expect(normalizeIncident(record)).toMatchObject({
    id: '5',
    title: '',
    summary: 'Some servers',
    status: 'investigating',
    updates: [
      { status: 'investigating', message: '' },
      { status: 'investigating', message: '' },
    ],
  });
});

// Rows without an id are dropped, while a row with an id stays and loses only its unusable fields.
test('the lists of support leave out what is no record', async () => {
  await signInAsOwner();
  // The path covers tickets and messages alike, so one helper serves both lists.
  const answerWith = (data: unknown) => failNext({ path: '/support/', body: { success: true, data } });
  // Of four entries only the last has an id. Its count `'3'` becomes the number 3, the object
  // given as subject is left out, and `'Hi'` is no message record, so `lastMessage` becomes null.
  answerWith([
    null,
    'ticket',
    { subject: 'without an id' },
    { id: 7, unreadForUser: '3', subject: {}, lastMessage: 'Hi' },
  ]);
  expect(await service.getSupportTickets()).toEqual({
    success: true,
    data: [{ id: 7, unreadForUser: 3, lastMessage: null }],
  });
  // The message text keeps its outer spaces. Of the attachments, null goes and the other stays
  // without `size`, since `'large'` is no number.
  answerWith([null, { id: '1', text: ' Hi ', attachments: [null, { id: 2, size: 'large' }] }]);
  expect(await service.getSupportMessages(7)).toEqual({
    success: true,
    data: [{ id: '1', text: ' Hi ', attachments: [{ id: 2 }] }],
  });
});

// The body carries no error text of its own, so what comes back must be the fallback text that
// each method supplies.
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
    // Prepared anew for every call, with a path that fits whichever endpoint the method uses.
    failNext({ path: '/', body: { success: false, data: null } });
    // Compared with `toEqual`, so a further defined field, such as an HTTP status, would fail the
    // test.
    expect(await call()).toEqual({ success: false, error: text });
  }
});
