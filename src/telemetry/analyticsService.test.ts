/*
 * Runs the analytics service against a simulated device store, a simulated AppMetrica SDK and a
 * test backend, and checks what ends up in each. Events pass from track into the stored queue and
 * from there, by flush, to the backend, so most tests compare the stored list with the received
 * one. A new service on the same store plays the part of a restarted application. Before each test
 * consent is given, a guest is signed in and the first start is marked as past; afterwards each
 * service is switched off.
 */
import { apiService } from '@/api/apiService';
import { backendForTests, signInAsGuest } from '@/api/testBackend';
import { BUILD_ENV } from '@/core/config';
import { getDeviceId } from '@/core/identity';
import { storage } from '@/core/storage';
import { simulated } from '@/platform/testing';
import { until } from '@/tools/testUntil';
import { AnalyticsService } from './analyticsService';
import type { AnalyticsEvent } from './eventRecord';
import { chooseTelemetry, everySecret, leaked, SECRETS } from './testConsent';

const QUEUE_KEY = '@corvath:analytics_queue_v1';
const backend = backendForTests();
const sdk = simulated.telemetry.analytics;

let services: AnalyticsService[] = [];

/** A new process: it knows what the device has kept. */
function start(): AnalyticsService {
  const service = new AnalyticsService();
  services.push(service);
  return service;
}

/**
 * Reads the device's store and not the service's memory, so it shows what a restart would find.
 */
const stored = (): AnalyticsEvent[] => JSON.parse(simulated.keyValue.entries.get(QUEUE_KEY) ?? '[]');
const typesOf = (events: { event_type?: unknown }[]) => events.map(({ event_type }) => event_type);
const received = () => backend.state.reported.analytics as unknown as AnalyticsEvent[];

beforeEach(async () => {
  // Emptied in place, because the backend goes on adding to this same array.
  received().length = 0;
  await chooseTelemetry(true);
  await signInAsGuest();
  // Not the first start of this installation.
  simulated.keyValue.entries.set('@corvath:analytics_first_open_sent', 'true');
});

afterEach(async () => {
  // Ends their timers.
  for (const service of services) await service.setEnabled(false);
  services = [];
  BUILD_ENV.APPMETRICA_API_KEY = '';
  jest.restoreAllMocks();
});

test('the service is not loaded before the user has consented, and collects nothing by itself', async () => {
  BUILD_ENV.APPMETRICA_API_KEY = '2f3b8a54-3a38-4d5c-9d7a-3b7d4a3f0c11';
  await chooseTelemetry(false);
  const service = start();
  await service.track('vpn_permission_prompted');
  expect(sdk.calls).toEqual([]);

  await service.setEnabled(true);
  await service.track(
    'soft_paywall_viewed',
    { plan: { id: 7 }, offer: null, price: 99 },
    { status: 'shown' },
  );
  // There is no app_opened here: the first track already ran init while consent was missing, init
  // runs once, and giving consent later doesn't record the opening.
  expect(sdk.calls.map(({ operation }) => operation)).toEqual([
    'activate',
    'setDataSendingEnabled',
    'reportEvent',
  ]);
  const settings = sdk.calls[0]!.args[0] as Record<string, unknown>;
  // Whatever else is handed to the SDK has to be false, which is how its own collecting stays off.
  // A setting that gets switched on shows up in this list.
  expect(Object.keys(settings).filter((name) => settings[name] !== false)).toEqual([
    'apiKey',
    'appVersion',
    'sessionTimeout',
  ]);
  // The SDK gets the event once, under its main name, so there is no alias_of. Objects arrive as
  // JSON text and null values are dropped.
  const [name, attributes] = sdk.calls[2]!.args as [string, Record<string, unknown>];
  expect(name).toBe('paywall_view');
  expect(attributes).toMatchObject({ plan: '{"id":7}', price: 99, status: 'shown', source: 'mobile_client' });
  expect(attributes).not.toHaveProperty('offer');
  expect(attributes).not.toHaveProperty('alias_of');

  // The key to a guest's account.
  const id = await getDeviceId();
  // The id is hidden under two plain keys and inside an object. The field kept proves that the
  // event itself was still reported.
  await service.track('registered', { device_id: id, guest_id: id, sizes: { of: id }, kept: 1 });
  expect(sdk.calls.at(-1)!.args[1]).toMatchObject({ kept: 1 });
  expect(JSON.stringify(sdk.calls)).not.toContain(id);

  await service.setEnabled(false);
  expect(sdk.calls.at(-1)).toEqual({ operation: 'setDataSendingEnabled', args: [false] });
});

// The first expected name is the main record and a second one is its copy. The name constructor is
// also a property of every plain object, so it shows that such a name is recorded as it stands.
test.each([
  ['plans_viewed', ['paywall_view']],
  ['soft_paywall_viewed', ['paywall_view', 'plans_viewed']],
  ['connect', ['connect', 'vpn_connect_success']],
  ['first_connect', ['first_connect']],
  ['payment_failed', ['purchase_failed']],
  ['constructor', ['constructor']],
])('%s is recorded as %j', async (given, expected) => {
  const service = start();
  await service.init();
  await service.track(given);
  // Leaves out app_opened, which init has put first.
  const events = stored().slice(1);
  expect(typesOf(events)).toEqual(expected);
  // The main record has no alias_of, and the copy names the main record. For connect this gives
  // undefined and then connect.
  expect(events.map(({ payload }) => payload.alias_of)).toEqual(
    [undefined, expected[0]].slice(0, events.length),
  );
});

test('events reach the backend with their context and without secrets', async () => {
  const service = start();
  service.setUser(42, 'account', 'tg7');
  service.setUserStatus('active');
  service.setCurrentScreen('Plans');
  await service.track(
    'support_error',
    {
      reason: everySecret(),
      email: SECRETS.email,
      nested: { list: [SECRETS.uri], accessToken: 'plain' },
      screen: 'forged',
    },
    { errorCode: `FAILED ${SECRETS.email}`, status: 'failed', durationMs: 12 },
  );
  await service.flush();
  expect(typesOf(received())).toEqual(['app_opened', 'support_error']);
  expect(leaked(received())).toEqual([]);
  expect(received()[1]).toMatchObject({
    event_id: expect.stringMatching(/^evt_/),
    install_id: expect.stringMatching(/^install_/),
    device_id: expect.stringMatching(/./),
    screen: 'Plans',
    status: 'failed',
    duration_ms: 12,
    source: 'mobile_client',
    payload: {
      email: '[REDACTED]',
      nested: { accessToken: '[REDACTED]' },
      screen: 'Plans',
      user_status: 'active',
      user_id: '42',
      account_id: 'tg7',
    },
  });
  expect(stored()).toEqual([]);
});

test('events of the very start keep their order, their install id and each other', async () => {
  simulated.keyValue.entries.delete('@corvath:analytics_first_open_sent');
  const service = start();
  await Promise.all([
    service.init(),
    service.track('one'),
    service.track('two'),
    service.trackScreen('Home'),
  ]);
  await service.track('three');
  const events = stored();
  // Compared without order, because track waits for the ids but not for a running init, so one may
  // be stored before app_opened. The single first_open is recorded under two names.
  expect(typesOf(events).sort()).toEqual(
    ['app_opened', 'app_opened_first_time', 'first_open', 'one', 'screen_viewed', 'three', 'two'].sort(),
  );
  // The calls run at the same time on a device without an install id; they have to share one
  // creation of it, or each could get its own.
  expect(new Set(events.map(({ install_id }) => install_id)).size).toBe(1);
  expect(events[0]!.install_id).toMatch(/^install_/);

  const next = start();
  await next.track('four');
  expect(typesOf(stored()).slice(-2)).toEqual(['app_opened', 'four']);
});

test('a full queue that changes during a delivery loses and repeats nothing unsent', async () => {
  // The queue keeps 300 events. Of these 400, old101 to old399 remain, which makes 299, and
  // app_opened is the 300th.
  const old = Array.from({ length: 400 }, (_, index) => ({
    event_id: `old${index}`,
    event_type: index === 101 ? 'purchase_start' : 'step',
  }));
  simulated.keyValue.entries.set(QUEUE_KEY, JSON.stringify(old));
  const service = start();
  const deliver = apiService.ingestAnalyticsEvents;
  // Two events arrive after the backend has taken the first batch but before the service removes
  // it from the queue, which is full at that moment.
  jest.spyOn(apiService, 'ingestAnalyticsEvents').mockImplementationOnce(async (events) => {
    const answer = await deliver(events);
    await Promise.all([service.track('late'), service.track('later')]);
    return answer;
  });
  await service.init();
  expect(stored()).toHaveLength(300);
  // Opening the application has pushed out the oldest that no purchase depends on.
  expect(stored()[0]!.event_id).toBe('old101');
  while (stored().length > 0) await service.flush();
  const ids = received().map(({ event_id }) => event_id);
  // These are the 300 stored events and the two late ones. The count would be lower if an unsent
  // event were pushed out or removed along with the batch, and the ids would repeat if a delivered
  // one stayed.
  expect(ids).toHaveLength(302);
  expect(new Set(ids).size).toBe(302);
  expect(typesOf(received()).slice(-3)).toEqual(['app_opened', 'late', 'later']);
});

test('failed deliveries back off, and a restart in between neither loses nor repeats an event', async () => {
  const service = start();
  await service.track('one');
  const send = jest.spyOn(apiService, 'ingestAnalyticsEvents').mockResolvedValue({ success: false });
  let now = Date.now();
  // The wait doubles from 5 seconds; the seventh would be 320 and is cut to 300. In each round the
  // first flush sends and fails, and the second, one millisecond before the wait ends, must not
  // send.
  for (const [index, seconds] of [5, 10, 20, 40, 80, 160, 300, 300].entries()) {
    await service.flush(now);
    now += seconds * 1000;
    await service.flush(now - 1);
    expect(send).toHaveBeenCalledTimes(index + 1);
  }
  send.mockRestore();

  backend.failNext({ path: '/analytics/events/', status: 503 });
  // The wait is kept in memory only, so the new service may send at once, and after its own
  // failure it starts again at 5 seconds.
  const next = start();
  await next.track('two');
  await next.flush(now);
  expect(received()).toEqual([]);
  await next.flush(now + 5000);
  // app_opened appears twice because each of the two services has recorded its own start.
  expect(typesOf(received())).toEqual(['app_opened', 'one', 'app_opened', 'two']);
  expect(stored()).toEqual([]);
});

test('events whose answer got lost count once, and don’t go out again once the user has objected', async () => {
  const requests = () => backend.state.requests.filter(({ path }) => path === '/analytics/events/');
  const service = start();
  await service.track('one');
  // Both requests of the first flush reach the backend, but neither is answered: the second is the
  // try at the fallback origin.
  backend.failNext({ path: '/analytics/events/', loseAnswer: true, times: 2 });
  await service.flush();
  expect(stored()).toHaveLength(2);
  await service.flush(Date.now() + 5000);
  // Two requests belong to the first flush and one to the second. The backend got the same events
  // each time, yet they count once.
  expect(requests()).toHaveLength(3);
  expect(typesOf(received())).toEqual(['app_opened', 'one']);
  expect(stored()).toEqual([]);

  await service.track('two');
  const endDelivery = backend.holdNextAnswer({ path: '/analytics/events/', loseAnswer: true });
  const delivery = service.flush();
  // Now the event has arrived while its answer is still held back, so the objection falls in the
  // middle of the delivery.
  await until(() => received().length === 3);
  await service.setEnabled(false);
  endDelivery();
  await delivery;
  // The fourth request is the held one. Without the abort in setEnabled, the lost answer would
  // lead to a fifth at the fallback origin.
  expect(requests()).toHaveLength(4);
});

test('an event that the service never takes doesn’t keep the others from it', async () => {
  const service = start();
  for (const name of ['one', 'bad', 'two', 'three']) await service.track(name);
  const deliver = apiService.ingestAnalyticsEvents;
  const send = jest.spyOn(apiService, 'ingestAnalyticsEvents').mockImplementation(async (events) => {
    const isRefused = typesOf(events as AnalyticsEvent[]).includes('bad');
    return isRefused ? { success: false, httpStatus: 422 } : deliver(events);
  });
  // The five events are refused together and split into two and three. The first two pass; the
  // three are refused and split into bad alone, which is given up, and the last two, which pass.
  // The halves go to the front of the line, so the order holds.
  await service.flush();
  expect(typesOf(received())).toEqual(['app_opened', 'one', 'two', 'three']);
  expect(stored()).toEqual([]);

  // Nor does a service that asks for patience lose any.
  send.mockResolvedValue({ success: false, httpStatus: 429 });
  await service.track('later');
  await service.flush();
  expect(typesOf(stored())).toEqual(['later']);
});

test('what one account did never travels under the next one’s token', async () => {
  const service = start();
  await service.track('before_sign_in');
  service.setUser(42);
  await service.track('of_the_first');
  // Begun under the first account but not yet recorded when the session ends, so it must be
  // dropped and not stored afterwards.
  const endRecording = service.track('plans_viewed');
  storage.invalidateSession();
  await endRecording;
  await service.track('between');
  service.setUser(43);
  await service.track('of_the_second');
  await service.flush();
  // Events without a user survive the change of account. The one recorded in between has none
  // either, because the end of the session resets the user.
  expect(typesOf(received())).toEqual(['app_opened', 'before_sign_in', 'between', 'of_the_second']);
  expect(JSON.stringify(received())).not.toContain('"42"');
});

test('what leads to another account is told of the device', async () => {
  const service = start();
  service.setUser(42, 'account', 'telegram-42');
  await service.track('auth_started', { method: 'email' });
  const endRecording = service.track('device_limit_logout');
  storage.invalidateSession();
  await endRecording;
  await service.flush();
  // app_opened is missing because init recorded it after setUser, so it belonged to the account
  // and went with it. The other two are told of the device from the start.
  expect(typesOf(received())).toEqual(['auth_started', 'device_limit_logout']);
  expect(JSON.stringify(received())).not.toMatch(/"(telegram-)?42"/);
});

test('an event is told of whoever was here when it happened', async () => {
  const service = start();
  const recorded = service.track('before_the_sign_in');
  // track notes the user before its first wait, so this sign-in comes too late to change the
  // event.
  service.setUser(43);
  await recorded;
  await service.flush();
  const event = received().find(({ event_type }) => event_type === 'before_the_sign_in');
  expect(event?.payload).toMatchObject({ identity_type: 'device' });
  expect(event?.payload).not.toHaveProperty('user_id');
});

test('a sign-in at whatever moment of a delivery keeps back what the account before did', async () => {
  const service = start();
  let epoch = 0;
  const late: unknown[] = [];
  jest.spyOn(apiService, 'ingestAnalyticsEvents').mockImplementation(async (events) => {
    // Looks at the epoch at the moment of the call: a batch handed over after the session has
    // changed would go out under the next token.
    if (storage.getSessionEpoch() !== epoch) late.push(...typesOf(events as AnalyticsEvent[]));
    return { success: true, data: null };
  });
  for (let moment = 0; moment < 20; moment++) {
    service.setUser(42);
    epoch = storage.getSessionEpoch();
    await service.track('of_the_first');
    const delivery = service.flush();
    // Each pass lets one round of promise callbacks go by. The session therefore ends a little
    // later in every round, at another step of the flush.
    for (let passed = 0; passed < moment; passed++) await null;
    storage.invalidateSession();
    await delivery;
  }
  expect(late).toEqual([]);
});

test('without consent nothing is recorded, and what was stored goes', async () => {
  const service = start();
  await service.track('before');
  expect(stored()).toHaveLength(2);

  const deliver = apiService.ingestAnalyticsEvents;
  jest.spyOn(apiService, 'ingestAnalyticsEvents').mockImplementationOnce(async (events) => {
    // Consent is withdrawn and given again during the delivery. The flush belongs to the earlier
    // choice, so it must neither bring back the old events nor touch the new one.
    await service.setEnabled(false);
    await service.setEnabled(true);
    await service.track('after');
    return deliver(events);
  });
  await service.flush();
  expect(typesOf(stored())).toEqual(['after']);

  await service.setEnabled(false);
  await service.track('refused');
  await service.flush();
  expect(stored()).toEqual([]);
  expect(simulated.keyValue.entries.get('@settings:analytics')).toBe('false');

  // Plays a queue left over from an earlier run although the stored choice is no. The first event
  // of the new service has to empty it.
  simulated.keyValue.entries.set(QUEUE_KEY, '[{"event_id":"a","event_type":"left"}]');
  const next = start();
  await next.track('refused');
  expect(simulated.keyValue.entries.get(QUEUE_KEY)).toBe('[]');
  expect(typesOf(received())).toEqual(['app_opened', 'before']);
});

test('a choice that can’t be stored is reported, and the queue goes all the same', async () => {
  const service = start();
  await service.track('before');
  // The write that fails is that of the choice. The emptied queue is written in a finally block,
  // so it is stored before the error reaches the caller.
  simulated.keyValue.controls.failNext('setItem');
  await expect(service.setEnabled(false)).rejects.toThrow();
  expect(stored()).toEqual([]);
});

test('a fault of the store or of an event costs at most that event', async () => {
  const service = start();
  await service.init();
  // The event whose write fails stays in the queue's memory and reaches the store with a later
  // write.
  simulated.keyValue.controls.failNext('setItem');
  await service.track('kept');
  // JSON can't express a BigInt, so this event can't be stored. It must not block the writing of
  // those after it.
  await service.track('unwritable', { size: 10n });
  await service.track('next');
  expect(typesOf(stored())).toEqual(['app_opened', 'kept', 'next']);
});

test.each([
  [120_000, true],
  [119_999, false],
])('%i ms in the background make a new session: %s', (ms, rotates) => {
  const service = start();
  // Without an earlier noteBackground there is no absence to measure, so the session stays.
  expect(service.noteForeground(5)).toBe(false);
  const before = service.getSessionId();
  service.noteBackground(1000);
  // The limit itself counts as long enough: 120,000 ms rotate the session, one less doesn't.
  expect(service.noteForeground(1000 + ms)).toBe(rotates);
  expect(service.getSessionId() !== before).toBe(rotates);
});
