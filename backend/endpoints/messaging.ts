/*
 * Keeps what the service may send to a user and what the user did with it. Push tokens and
 * preferences live in the account's messaging record, while surveys and in-app messages come from
 * state.control and are filtered by that record's finished list. Events from the client are
 * appended to state.reported, and some of them also end a survey or message for the account.
 */
import type { FastifyInstance } from 'fastify';
import { inLanguage } from '../examples';
import { Backend, bodyOf, callerOf, Json, ok, param, queryOf, text } from '../http';

const PREFERENCES = {
  enabled: true,
  push: { transactional: true, operational: true, behavioral: true, marketing: true },
  quiet_hours: { enabled: false, from: '22:00', to: '09:00', tz: 'Europe/Moscow' },
  hide_content_on_lockscreen: false,
};

/** Push tokens and preferences, surveys, in-app messages and store reviews. */
export function messagingEndpoints(app: FastifyInstance, { state }: Backend): void {
  app.post('/user/fcm-token/', async (request) => {
    const { messaging } = callerOf(state, request).account;
    const body = bodyOf(request);
    const [token, deviceId] = [text(body, 'fcm_token'), text(body, 'device_id')];
    // Dropping the device's earlier entry first keeps one token per device, so a renewed token
    // replaces the old one.
    messaging.pushTokens = messaging.pushTokens.filter((one) => one.deviceId !== deviceId);
    messaging.pushTokens.push({ token, deviceId, platform: text(body, 'platform') });
    return ok({});
  });

  app.post('/user/fcm-token/remove/', async (request) => {
    const { messaging } = callerOf(state, request).account;
    const { device_id: deviceId, fcm_token: token } = bodyOf(request);
    // An entry stays only if both device and token differ. With A/t1 and B/t2 stored, a request
    // for device A and token t2 removes both.
    messaging.pushTokens = messaging.pushTokens.filter(
      (one) => one.deviceId !== deviceId && one.token !== token,
    );
    return ok({});
  });

  app.get('/user/push-preferences/', async (request) =>
    ok({ enabled: callerOf(state, request).account.messaging.pushEnabled }),
  );

  app.patch('/user/push-preferences/', async (request) => {
    const { messaging } = callerOf(state, request).account;
    // Only a literal true switches push on; a missing field or the text "true" switches it off.
    messaging.pushEnabled = bodyOf(request).enabled === true;
    return ok({ enabled: messaging.pushEnabled });
  });

  app.get('/user/notification-preferences/', async (request) =>
    ok(merged(PREFERENCES, callerOf(state, request).account.messaging.preferences)),
  );

  app.patch('/user/notification-preferences/', async (request) => {
    const { messaging } = callerOf(state, request).account;
    messaging.preferences = merged(messaging.preferences, bodyOf(request));
    return ok(merged(PREFERENCES, messaging.preferences));
  });

  app.post('/user/push-opened/', async (request) => {
    callerOf(state, request);
    state.reported.openedPushes.push(bodyOf(request));
    return ok({});
  });

  app.get('/surveys/active/', async (request) => {
    const { messaging } = callerOf(state, request).account;
    const { key } = queryOf(request);
    // The prefix keeps a survey and an in-app message with the same key apart in the shared
    // finished list. Without a key in the query every unfinished survey qualifies, and the first
    // is returned.
    const open = state.control.surveys.filter(
      (survey) => (!key || survey.key === key) && !messaging.finished.includes(`survey:${survey.key}`),
    );
    const [survey] = open;
    return ok({ survey: survey ? inLanguage(survey, request.headers['accept-language']) : null });
  });

  app.post('/surveys/:key/events/', async (request) => {
    const { messaging } = callerOf(state, request).account;
    const { event } = bodyOf(request);
    const key = param(request, 'key');
    state.reported.engagement.push({ survey: key, event });
    // Being shown leaves a survey open, so it can come back; any other event ends it for this
    // account. Sending responses does not end it, which takes an event.
    if (event !== 'shown') messaging.finished.push(`survey:${key}`);
    return ok({});
  });

  app.post('/surveys/:key/responses/', async (request) => {
    callerOf(state, request);
    state.reported.engagement.push({ survey: param(request, 'key'), ...bodyOf(request) });
    return ok({});
  });

  app.get('/in-app/messages/', async (request) => {
    const { messaging } = callerOf(state, request).account;
    const { key, locale } = queryOf(request);
    const open = state.control.messages.filter(
      (message) => (!key || message.key === key) && !messaging.finished.includes(`in_app:${message.key}`),
    );
    // The language comes from the locale query field here, whereas surveys use the accept-language
    // header.
    return ok({ messages: open.map((message) => inLanguage(message, locale)) });
  });

  app.post('/in-app/:key/events/', async (request) => {
    const { messaging } = callerOf(state, request).account;
    const { event } = bodyOf(request);
    const key = param(request, 'key');
    state.reported.engagement.push({ message: key, event });
    // Nobody closes a toast, so being shown ends it.
    const isToast = state.control.messages.some((one) => one.key === key && one.surface === 'toast');
    if (event !== 'shown' || isToast) messaging.finished.push(`in_app:${key}`);
    return ok({});
  });

  app.get('/review/permission/', async (request) => {
    callerOf(state, request);
    const allow = state.control.reviewAllowed;
    return ok({ allow, reason: allow ? 'ok' : 'cooldown', cooldown_until: null });
  });

  app.post('/review/outcome/', async (request) => {
    callerOf(state, request);
    state.reported.engagement.push({ review: bodyOf(request).outcome });
    // The flag sits in state.control, not in the account, so one reported outcome turns the
    // permission answer to 'cooldown' for all callers.
    state.control.reviewAllowed = false;
    return ok({});
  });
}

/** Lays a partial record over a whole one, one level deep. */
function merged(base: Json, patch: Json): Json {
  const result = { ...base };
  for (const [key, value] of Object.entries(patch)) {
    const nested = typeof value === 'object' && value !== null && !Array.isArray(value);
    // Given push {transactional: true, marketing: true} and the patch {push: {marketing: false}},
    // transactional survives. Arrays, null and plain values replace the old value whole. New
    // objects are built throughout, so PREFERENCES itself is not changed.
    result[key] = nested ? { ...(base[key] as Json | undefined), ...value } : value;
  }
  return result;
}
